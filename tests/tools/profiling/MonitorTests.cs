/*
 * Covers the helpers for profiling: byte counts as text, CSV and binary files, the log file, the
 * prefab bench and the flight over a scene. The tests don't build on each other, but the log and
 * the loader in CoreSetting are static, so what a test sets there outlives its own objects.
 */
using System.Data;
using Client.Tools;
using Engine;
using Engine.Scenes;
using Engine.Tests;
using Vexmoor.Base;

namespace Client.Tests;

public sealed class MonitorTests : EngineTest {
    [Fact]
    public void Sizes_are_written_as_people_read_them() {
        // The next unit begins at 1024 itself, and zeros at the end are left out.
        Assert.Equal(["0Byte", "1023Byte", "1KB", "1.5KB", "1MB", "1GB"],
            ((long[])[0, 1023, 1024, 1536, 1 << 20, 1 << 30]).Select(ConverUtils.ByteConversionGBMBKB));
        // Here the next unit begins only above 1024: 1048576 is still 1024.00 KB, and one byte
        // more makes 1.00 MB. TB is the last unit, so 2^60 bytes are 2^20 of them.
        Assert.Equal(["512.00 B", "1024.00 B", "1.50 KB", "1024.00 KB", "1.00 MB", "-5.00 B", "1048576.00 TB"],
            ((long[])[512, 1024, 1536, 1048576, 1048577, -5, 1L << 60]).Select(PerformanceData.FormatBytes));
    }

    [Fact]
    public void Files_give_back_what_was_written() {
        var table = new DataTable();
        table.Columns.Add("place");
        table.Columns.Add("说明");
        // A comma, quotes and a line break would each tear a cell apart if it weren't quoted.
        table.Rows.Add("quay, north", "a \"slow\"\nplace");
        string file = Path.Combine(TemporaryFolder, "slow.csv");
        CSVHelper.SaveCSV(table, file);
        Assert.Equal(table.Rows[0].ItemArray, CSVHelper.OpenCSV(file).Rows[0].ItemArray);
        // One cell under two headings is refused, not filled up.
        File.WriteAllText(file, "a,b\n1\n");
        Assert.Throws<InvalidDataException>(() => CSVHelper.OpenCSV(file));

        var infos = new MonitorInfos { MonitorInfoList = [new() { FrameIndex = 1 }, new() { FrameIndex = 2, TotalAllocatedMemory = 3 }] };
        FileManager.WriteBinaryDataToFile(file, infos);
        Assert.Equal(132, new FileInfo(file).Length);
        FileManager.ReadBinaryDataFromFile(file, ref infos);
        // Reading adds to the list that is handed in: the two from the file follow the two in
        // memory.
        Assert.Equal([1, 2, 1, 2], infos.MonitorInfoList.Select(static info => info.FrameIndex));
        Assert.Throws<InvalidOperationException>(() => FileManager.CreateDir(Path.GetDirectoryName(Folders.Persistent)));
    }

    [Fact]
    public void A_log_that_can_t_be_written_doesn_t_log_itself() {
        // An error that LogToFile logs comes back to it by this event.
        Log.Written += LogManager.LogToFile;
        LogManager.CreateLogFile(Path.Combine(TemporaryFolder, "log.txt"));
        LogManager.CreateLogFile(Path.Combine(TemporaryFolder, "next.txt"));
        LogManager.Log("x");
        LogManager.CloseLogFile();
        Assert.Contains("[Log]</font>x</font>", File.ReadAllText(Path.Combine(TemporaryFolder, "next.txt")));
        // The log is closed and its folder gone, so the next line can't be written anywhere.
        Directory.Delete(Folders.Persistent, true);
        LogManager.LogToFile(LogKind.Info, "nowhere to go");
        Directory.CreateDirectory(Folders.Persistent);
        LogManager.CloseLogFile();
        Assert.Contains("DirectoryNotFoundException", TakeError());
    }

    [Fact]
    public void A_bench_that_never_began_leaves_the_game_its_loader() {
        var loader = CoreSetting.m_kResourceLoader = new Templates();
        // Destroyed before any frame has run: its end mustn't put back a loader that it never took
        // away.
        new SceneObject().Add<TestPrefabPool>().SceneObject.DestroyNow();
        Assert.Same(loader, CoreSetting.m_kResourceLoader);
        CoreSetting.m_kResourceLoader = null;
    }

    [Fact]
    public void A_flight_covers_a_scene_in_strips() {
        var tool = new SceneObject { Active = false }.Add<CP_SceneProfilerTools>();
        tool.Plan(new(0, 0), new(100, 200));
        // The strips lie 20 apart within the width of 100, with none on either edge.
        Assert.Equal([20f, 40, 60, 80], tool.Strips.Select(static strip => strip.X));
        Assert.Equal(50, tool.TotalTime);
        tool.CalculateProfilerTime(Scene.Active);
        Assert.True(tool.IsFlying);
        tool.SwitchTestScene(" ");                      // somebody left the field empty: the flight has nothing below it any more
        Assert.False(tool.IsFlying);
    }
}
