/*
 * Runs the library's built-in self check and reads its course from the log messages. Each test
 * puts a RecordingLogger in place of the static logger and takes it out again by disposing it, so
 * messages must be read from that logger's list. A small failing tester shows what a broken check
 * leaves behind.
 */
namespace TqSceneSpace.Tests;

public class SelfCheckTests {
    [Fact]
    public void Self_check_passes_and_reports_its_suites_in_order() {
        using RecordingLogger logger = new();
        TqSceneSpaceTest.Run();

        string[] suites = [
            "TesterLog", "TesterIntVector2", "TesterSpacePosition", "TesterSpaceCommon",
            "TesterSimpleWalkPos", "TesterSceneSpaceStatic", "TesterSceneSpaceDynamic", "TesterPriorityQueue",
        ];
        // The lines framing the whole run have shorter rows of equals signs, so this filter leaves
        // them out.
        Assert.Equal(
            suites.SelectMany(suite => new[] { $"Info ============= {suite} Begin =============", $"Info ============= {suite} End =============" }),
            logger.Lines.Where(line => line.StartsWith("Info ============= ")));
        Assert.Equal("Info ========== TqSceneSpace Test Begin ==========", logger.Lines[0]);
        Assert.Equal("Info ========== TqSceneSpace Test End ==========", logger.Lines[^1]);
        // The first word is the level RecordingLogger puts in front, so this shows that each level
        // reaches its own method.
        Assert.Equal(
            ["Debug", "Info", "Warn", "Error", "Fatal"],
            logger.Lines.Where(line => line.EndsWith(" Log Test ....")).Select(line => line.Split(' ')[0]));
    }

    [Fact]
    public void Failing_check_is_reported_and_ends_the_run() {
        using RecordingLogger logger = new();
        Exception failure = Assert.ThrowsAny<Exception>(new FailingTester().Run);
        // The exception carries only the name of the check. The two values stand in the logged
        // line.
        Assert.Equal("断言失败: two", failure.Message);
        Assert.Equal("Error ✗ Assertion failed: two - expected value: 2, actual value: 3", logger.Lines[^1]);
    }

    [Fact]
    public void Message_text_is_built_only_for_a_real_logger() {
        int built = 0;
        // Counts its own calls, so the numbers in the messages show that each text is built
        // exactly once.
        string Text() => $"text {++built}";
        SpaceLog.Error(Text);
        Assert.Equal(0, built);

        using (RecordingLogger logger = new()) {
            SpaceLog.Debug(Text);
            SpaceLog.Fatal(Text);
            Assert.Equal(["Debug text 1", "Fatal text 2"], logger.Lines);
        }
        Assert.Same(NullSpaceLogger.Instance, SpaceLog.GetLogger());
    }

    private sealed class FailingTester : TesterBase {
        public override void DoTest() => AreEqual(2, 3, "two");
    }
}
