/*
 * Tests that WholeFile.Write clears away the temporary file of a process that has ended, while it
 * leaves alone files that merely look similar.
 */
using System.Diagnostics;

namespace Engine.Tests;

public sealed class WholeFileTests : EngineTest {
    [Fact]
    public void The_next_write_removes_what_a_killed_program_has_left() {
        // A real process supplies an id that was in use and, once it has ended, belongs to nobody.
        using var ended = Process.Start(new ProcessStartInfo("dotnet", "--version") { RedirectStandardOutput = true })!;
        ended.Ends();
        string path = Path.Combine(TemporaryFolder, "state.json");
        string left = $"{path}.{ended.Id}.tmp";
        // The system's first.
        int running = Process.GetProcesses().Select(static one => one.Id).Where(static id => id > 0 && id != Environment.ProcessId).Min();
        // Each differs from the leftover in one point: its ending, a name instead of an id,
        // another target file, or an id whose process still runs.
        string[] others = [$"{path}.{ended.Id}.old", $"{path}.mine.tmp", $"{TemporaryFolder}/other.json.{ended.Id}.tmp", $"{path}.{running}.tmp"];
        foreach (string file in (string[])[left, .. others]) File.WriteAllText(file, "half");
        WholeFile.Write(path, "whole"u8);
        Assert.Equal("whole", File.ReadAllText(path));
        Assert.False(File.Exists(left));
        Assert.All(others, static file => Assert.True(File.Exists(file), file));
    }
}
