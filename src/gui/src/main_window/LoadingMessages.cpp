/*
 * Maps a number to one of a fixed list of messages for the loading screen; the same number gives
 * the same text, so a caller that wants a steady message must pass a steady number.
 */
#include "main_window/LoadingMessages.h"

#include <iterator>

namespace gui {

const char* GetLoadingMessage(int number) {
  // The array holds pointers to string literals, which live as long as the program, so the
  // returned pointer stays valid and must not be freed.
  constexpr const char* kMessages[] = {
      "(Insert quarter)",
      "Counting photons, one by one",
      "Polishing the chrome",
      "Asking the sun to hold still",
      "Watering the grass",
      "Dusting the shelves",
      "Hiding the cables",
      "Convincing glass to be see-through",
      "Plumping the cushions",
      "Straightening the pictures",
      "Warming up the light bulbs",
      "Chasing the last fireflies",
      "Teaching rays to bounce",
      "Looking for the light switch",
      "Sweeping noise under the rug",
      "Moving the sofa a little to the left",
      "Wiping fingerprints off the lens",
      "Mixing paint",
      "Waiting for the golden hour",
      "Sorting shadows by softness",
      "Letting the plaster dry",
      "Laying out the good towels",
      "Measuring twice",
      "Filling the pool",
      "Putting the books in order of colour",
      "Combing the carpet",
      "Negotiating with gravity",
      "Folding normals the right way out",
      "Brewing coffee for the render threads",
      "Opening the curtains",
      "Rolling dice, a few billion of them",
      "Telling the trees to lean in",
      "Checking the mirror for vampires",
      "Tuning the sky to blue",
      "Stacking firewood",
      "Untangling the extension cord",
      "Making room for the piano",
      "Borrowing a cup of sunlight",
      "Raking the gravel",
      "Almost as fast as light",
  };
  // The cast turns a negative number into a large positive one, and the remainder keeps the index
  // inside the table. With 40 messages, 42 gives index 2, "Polishing the chrome", and -1 gives
  // index 15. Messages can be added or removed without a change here.
  return kMessages[static_cast<unsigned>(number) % std::size(kMessages)];
}

}  // namespace gui
