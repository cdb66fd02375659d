#!/usr/bin/env python3
"""Prints how far a scene's noisy and denoised pictures are from what it shows, by number of samples.

    denoised_error.py PROGRAM SCENE FOLDER [SAMPLES ...]

The error is the mean squared error after the tone curve (x / (1 + x))^(1/2.2), in millionths. No render is free of
noise, so it is measured against two independent long ones, a and b, as the mean of (x - a)(x - b): their own noise
drops out of that. Renders are kept in FOLDER and used again. Needs oiiotool (Debian: openimageio-tools).
"""
import math
import re
import subprocess
import sys
from pathlib import Path

WIDTH, HEIGHT = 640, 360
LONG_SAMPLES = 512


def run(*command):
    return subprocess.run([str(word) for word in command], check=True, capture_output=True, text=True).stdout


def main(program, scene, folder, *sample_counts):
    Path(folder).mkdir(parents=True, exist_ok=True)
    settings = run(program, scene, "--dump-scene")
    fov = math.radians(float(re.search(r'"perspective_horizontal_fov_deg": ([\d.]+)', settings)[1]))

    # A pixel's random numbers depend on the width of the picture: a margin on both sides makes other ones.
    def render(samples, margin=0, denoise=False):
        """Returns the arguments that make oiiotool load the picture, tone mapped."""
        file = Path(folder) / f"{Path(scene).stem}-{samples}-{'denoised' if denoise else margin}.exr"
        width = WIDTH + 2 * margin
        if not file.exists():
            run(program, scene, "--output", file, "--render.spp", samples, "--post.denoise", denoise,
                "--camera.resolution", f"{width}x{HEIGHT}",
                "--camera.fov", math.degrees(2 * math.atan(math.tan(fov / 2) * width / WIDTH)))
        return ["-i:type=float", file, "--ch", "R,G,B", "--cut", f"{WIDTH}x{HEIGHT}+{margin}+0", "--maxc", 0,
                "--dup", "--addc", 1, "--div", "--powc", 1 / 2.2]

    a, b = render(LONG_SAMPLES, margin=8), render(LONG_SAMPLES, margin=16)

    def error(x):
        statistics = run("oiiotool", *x, *a, "--sub", *x, *b, "--sub", "--mul", "--mulc", 1e6, "--printstats")
        return sum(map(float, re.search(r"Avg: (\S+) (\S+) (\S+)", statistics).groups())) / 3

    print("| samples | noisy | denoised |\n|---|---|---|")
    for samples in sample_counts or (4, 16, 128, 1024):
        print(f"| {samples} | {error(render(samples)):.1f} | {error(render(samples, denoise=True)):.1f} |", flush=True)


if __name__ == "__main__":
    if len(sys.argv) < 4:
        sys.exit(__doc__)
    main(*sys.argv[1:])
