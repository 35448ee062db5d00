using System.Diagnostics;

namespace TqSceneSpace;

/// <summary>Checks the library where it runs, and reports through SpaceLog. The first failure ends the run with an exception.</summary>
public static class TqSceneSpaceTest {
    public static void Run() {
        SpaceLog.Info("========== TqSceneSpace Test Begin ==========");
        Stopwatch stopwatch = Stopwatch.StartNew();
        new TesterLog().Run();
        new TesterIntVector2().Run();
        new TesterSpacePosition().Run();
        new TesterSpaceCommon().Run();
        new TesterSimpleWalkPos().Run();
        new TesterSceneSpaceStatic().Run();
        new TesterSceneSpaceDynamic().Run();
        new TesterPriorityQueue().Run();
        stopwatch.Stop();
        SpaceLog.Info($"TqSceneSpace Test ElapsedMilliseconds: {stopwatch.ElapsedMilliseconds} ms");
        SpaceLog.Info("========== TqSceneSpace Test End ==========");
    }
}
