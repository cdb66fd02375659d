# What the bundle gives to the process that loads it, and takes from it.
require "host_test"

class BundleTest < Minitest::Test
  def output_of(*command) = IO.popen([*command, Native::BUNDLE], err: %i[child out], &:read)

  def test_it_exports_its_entry_alone
    assert_equal ["Init_RAZE_Lumentide"], output_of("nm", "--dynamic", "--defined-only", "--just-symbols").split
  end

  def test_it_lacks_only_the_c_api_and_ruby
    lacking = output_of("ldd", "-r").scan(/undefined symbol: (\w+)/).flatten

    assert_empty lacking.grep_v(/\A(SU[A-Z]|rb_|ruby_|__[a-z]+san_|__sanitizer_)/)
    assert_equal Host.sdk == 2026, lacking.any?(/Environment|Workflow/)
    assert_includes lacking, "rb_ary_entry"
  end
end
