/*
 * Checks that Pace starts at a wait of 0.5, has reached 8 after twenty calls that each come when
 * the last wait ends, and starts over after a long pause.
 */
using Bay;

namespace Client.Tests;

public sealed class PaceTests {
    [Fact]
    public void Whoever_goes_on_without_end_is_heard_of_less_and_less() {
        var pace = new Pace(0.5, 8);
        double now = 0;
        List<double> waits = [];
        for (int i = 0; i < 20; i++) {
            waits.Add(pace.Next(now));
            now += waits[^1];
        }
        Assert.Equal((0.5, 8), (waits[0], waits[^1]));
        Assert.Equal(0.5, pace.Next(now + 60));
    }
}
