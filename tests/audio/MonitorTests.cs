/*
 * Checks the figures about the running sound engine: sizes as text, a monitor that warns above set
 * limits, and a recorder that keeps the newest looks and writes them to a table. Both need the
 * sounds to run; before Begin the recorder keeps nothing and the monitor refuses to start.
 */
using Client.Audio;
using WwisePerformance;

namespace Client.Tests.Audio;

public sealed class MonitorTests : AudioTest {
    /// <summary>
    /// Units change at 1024: 1536 / 1024 = 1.50 KB. TB is the last unit, so 2^50 bytes stay 1024
    /// TB.
    /// </summary>
    [Theory]
    [InlineData(1023, "1023.00 B")]
    [InlineData(1536, "1.50 KB")]
    [InlineData(1ul << 50, "1024.00 TB")]
    public void Sizes_have_a_fitting_unit(ulong bytes, string text) => Assert.Equal(text, AkMemoryMgr.FormatBytes(bytes));

    [Fact]
    public void The_last_looks_are_kept_and_written_down() {
        var recorder = new Engine.Scenes.SceneObject().Add<WwisePerformanceRecorder>();
        recorder.RecordCurrentData();
        Assert.Equal(0, recorder.GetStatistics().iSampleCount);
        Assert.Null(recorder.ExportToCSV());
        Assert.False(WwisePerformanceMonitor.Instance.StartMonitoring());
        Begin();
        AudioManager.PostEvent2D("Loop");
        Frames(20);
        var monitor = WwisePerformanceMonitor.Instance;
        var warned = new List<uint>();
        monitor.OnVoicesWarning += warned.Add;
        Assert.True(monitor.StartMonitoring());
        monitor.UpdateMonitorData();
        // The one loop is above a limit of 0 voices; under the limits before, the first update
        // gave no warning.
        monitor.SetWarningThresholds(80, 0);
        monitor.UpdateMonitorData();
        Assert.Equal([1u], warned);
        recorder.iMaxRecordCount = 3;
        for (int i = 0; i < 5; i++) recorder.RecordCurrentData();
        Assert.Equal((3, 1u, 1u), (recorder.RecordCount, recorder.GetStatistics().uiAvgVoices, recorder.GetStatistics().uiMinVoices));
        string[] lines = File.ReadAllLines(recorder.ExportToCSV(TemporaryFolder + "/out.csv")!);
        // Three looks are left of five, and a heading makes four lines.
        Assert.Equal((4, 11), (lines.Length, lines[1].Split(',').Length));
        Assert.Null(recorder.ExportToCSV(TemporaryFolder + "/none/out.csv"));
        TakeError();
    }
}
