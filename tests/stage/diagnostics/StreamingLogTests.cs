/*
 * Collects what the log writes and checks two helpers on top of it: StreamingLog, which filters by
 * a switch and a level, and WSDiag, which limits the lines of a scene. Both keep static state, so
 * Dispose puts it back for the tests that follow. Lines are compared only after Log.Flush.
 */
using Client.Stage;
using Engine;
using Engine.Tests;

namespace Stage.Tests;

public sealed class StreamingLogTests : EngineTest {
    readonly List<string> lines = [];

    public StreamingLogTests() => Log.Written += (text, _, _) => lines.Add(text);

    public override void Dispose() {
        (StreamingLog.IsEnableLog, StreamingLog.MinLogLevel) = (false, LogLevel.Debug);
        WSDiag.BeginScene(null);
        base.Dispose();
    }

    [Fact]
    public void Levels_count_unless_a_line_is_forced() {
        StreamingLog.Log("off", LogLevel.Warning);
        StreamingLog.Log("forced", LogLevel.Warning, true);
        (StreamingLog.IsEnableLog, StreamingLog.MinLogLevel) = (true, LogLevel.Warning);
        StreamingLog.Log("low", LogLevel.Debug);
        StreamingLog.Log("high", LogLevel.Warning);
        // Force overrides the switch and the lowest level, but a number outside the known levels
        // still writes nothing.
        StreamingLog.Log("none", (LogLevel)3, true);
        StreamingLog.Log("none", (LogLevel)(-1), true);
        Log.Flush();
        Assert.Equal(["<color=yellow>[WorldStream]</color> forced", "<color=yellow>[WorldStream]</color> high"], lines);
    }

    [Fact]
    public void A_scene_has_200_lines_and_then_a_number() {
        WSDiag.BeginScene("quay");
        // A message that fails to format becomes a line and uses up the allowance like others: 200
        // are written and one is held back. The next BeginScene reports that one, and "again"
        // makes 202.
        for (int i = 0; i < 201; i++) WSDiag.Log(static () => throw new InvalidOperationException());
        WSDiag.BeginScene("next");
        WSDiag.Log("again");
        Log.Flush();
        Assert.Equal(202, lines.Count);
        Assert.EndsWith("[WSDiag] diag-format-failed InvalidOperationException", lines[199]);
        Assert.EndsWith("[WSDiag] scene=quay suppressed 1", lines[200]);
        // Trunc stops at a line break (50) or at 120 characters, and turns null into a text of
        // four.
        Assert.Equal([50, 120, 4], new[] { new string('a', 50) + "\n" + new string('b', 250), new('a', 300), null }.Select(static s => WSDiag.Trunc(s).Length));
    }
}
