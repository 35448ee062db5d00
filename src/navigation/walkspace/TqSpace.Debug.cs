/*
 * Draws the walk space and tries out its search by waypoints. TestFindPath makes one route,
 * searches its first part, then continues from part to part until IsThere, an error, an empty part
 * or the step limit ends it. TellPart logs and draws the state after each search, and Timed
 * measures the searches alone. The drawings share ms_kDebug, which is made on first use and
 * belongs to the scene of that moment.
 */
using System.Diagnostics;
using System.Numerics;
using Engine.Maths;
using TqSceneSpace;

namespace Client.Navigation;

// For whoever makes maps: what the walk space knows, shown in the world and told in the log.
public static partial class TqSpace {
    /// <summary>
    /// The step limit ends a route that never arrives: at most the first search and 100 more are
    /// made.
    /// </summary>
    const int TestWayPoints = 3, MostTestSteps = 100, ShownPoints = 5;
    const float ShownSeconds = 15;

    /// <summary>
    /// Holds on to the scene it was made with, so _clearDebug has to run before another scene is
    /// drawn.
    /// </summary>
    static TqSpaceDebug? ms_kDebug;

    /// <summary>Shows all cells and waypoints.</summary>
    public static void DebugShow() { if (_sceneSpace != null) (ms_kDebug ??= new(_sceneSpace)).ShowGridsAndWayPoints(); }

    /// <summary>
    /// Does nothing when nothing has been drawn yet.
    /// </summary>
    public static void DebugHide() => ms_kDebug?.HideGridsAndWayPoints();

    internal static void _debugDrawPath(List<SpacePosition>? path, Colour color, float duration, float offsetX, float offsetY, float offsetZ) {
        if (_sceneSpace != null) (ms_kDebug ??= new(_sceneSpace)).DrawAutoDestoryPath(path, color, duration, new(offsetX, offsetY, offsetZ));
    }

    static void _clearDebug() {
        ms_kDebug?.Destory();
        ms_kDebug = null;
    }

    /// <summary>Lets the walk space check itself, and tells in the log how that went.</summary>
    public static void DoCommonTest() => TqSceneSpaceTest.Run();

    /// <summary>Walks along the waypoints from one place to another, part by part, and tells what it finds.</summary>
    public static void TestFindPath(Vector3 from, Vector3 to) {
        if (_sceneSpace == null) {
            SpaceLog.Error("[TestFindPath] _sceneSpace is null! Please call InitMap first.");
            return;
        }
        // Done before the clock starts, as is making the route, so neither counts in the first
        // time.
        _sceneSpace.EstimateRecommendedSearchRadius();
        Tell("===== 开始寻路测试 =====");
        Tell($"起点: ({from.X:F2}, {from.Y:F2}, {from.Z:F2})");
        Tell($"终点: ({to.X:F2}, {to.Y:F2}, {to.Z:F2})");
        Tell("--------------------");
        var route = _sceneSpace.CreatePathByWayPoints(from.ToSpacePos(), to.ToSpacePos());
        // The sum starts with the first search, so the average at the end includes it.
        double first = Timed(() => route.StartFindPath(TestWayPoints, null, true)), all = first;
        // The cast comes before the division, so milliseconds are whole and cut off: 2345.67 μs
        // gives 2 ms.
        Tell($"首次寻路耗时: {first:F2} μs ({(long)first / 1000} ms)");
        TellPart(route);
        int searches = 1;
        // A failure here ends the test without a summary; later ones only leave the loop, and the
        // summary follows.
        if (route.ErrorCode != PathFindErrorCode.None) {
            SpaceLog.Error($"[TestFindPath] 寻路失败，错误码: {(int)route.ErrorCode}");
            return;
        }
        for (int step = 1; !IsThere(route); step++) {
            if (step > MostTestSteps) {
                SpaceLog.Error($"[TestFindPath] 超过最大步数限制({MostTestSteps})，强制退出");
                break;
            }
            Tell($"===== 继续寻路 第 {step} 步 =====");
            // Without points there is no last place to report below.
            if (route.PartDetailPath.Count == 0) {
                SpaceLog.Error($"[TestFindPath] 第 {step} 步：当前段路径为空，无法继续");
                break;
            }
            // Only told in the log: the route itself knows where it goes on.
            var here = route.PartDetailPath[^1].ToClientPos();
            Tell($"当前位置: ({here.X:F2}, {here.Y:F2}, {here.Z:F2})");
            double took = Timed(() => route.ContinueFindPath(TestWayPoints, null, true));
            (all, searches) = (all + took, searches + 1);
            Tell($"本次寻路耗时: {took:F2} μs ({(long)took / 1000} ms)");
            TellPart(route);
            if (route.ErrorCode == PathFindErrorCode.None) continue;
            SpaceLog.Error($"[TestFindPath] 第 {step} 步：ContinueFindPath 失败，错误码: {(int)route.ErrorCode}");
            break;
        }
        Tell("===== 寻路测试完成 =====");
        Tell($"总共执行步数: {searches}");
        // Asked again, since the loop may also have ended by a break.
        Tell("最终状态: " + (IsThere(route) ? "已到达终点" : "未到达终点"));
        Tell($"最终错误码: {(int)route.ErrorCode}");
        Tell($"首次寻路耗时: {first:F2} μs ({(long)first / 1000} ms)");
        // With 900 μs for the first search and 300 for each of two more, this tells 500.
        if (searches > 1) Tell($"平均每步耗时: 约 {all / searches:F2} μs");
    }

    /// <summary>
    /// Progress goes out at debug level, failures as errors.
    /// </summary>
    static void Tell(string text) => SpaceLog.Debug("[TestFindPath] " + text);

    static double Timed(Action search) {
        long start = Stopwatch.GetTimestamp();
        search();
        return Stopwatch.GetElapsedTime(start).TotalMicroseconds;
    }

    /// <summary>
    /// Of 4 waypoints the last has index 3, so a part that ends there is the final one. An empty
    /// list makes the last index -1, and then an end index of 0 counts as arrived.
    /// </summary>
    static bool IsThere(SceneSpaceDynamicPathByWayPoints route) => route.PartDetailEndPointIdx >= route.WayPoints.Count - 1;

    static void TellPart(SceneSpaceDynamicPathByWayPoints route) {
        Tell($"错误码: {(int)route.ErrorCode}");
        Tell("路点列表: " + (route.WayPoints.Count == 0 ? "无" : _pathToString(route.WayPoints)));
        // Red and moved by 0.2 along x, so that it doesn't cover the green line of the part, drawn
        // in its true place.
        _debugDrawPath(route.WayPoints, new(1, 0, 0), ShownSeconds, 0.2f, 0, 0);
        var part = route.PartDetailPath;
        if (part.Count == 0) Tell("当前段路径列表: 无");
        else {
            Tell($"前{ShownPoints}个路径点:");
            foreach (var point in part.Take(ShownPoints)) Tell($"  {point.ToClientPos()}");
            if (part.Count > ShownPoints) Tell($"  ... (共{part.Count}个点)");
        }
        _debugDrawPath(part, new(0, 1, 0), ShownSeconds, 0, 0, 0);
        Tell($"起点索引: {route.PartDetailStartPointIdx}, 终点索引: {route.PartDetailEndPointIdx}, 路点数: {route.WayPoints.Count}");
        Tell($"当前进度: {route.PartDetailEndPointIdx}/{route.WayPoints.Count - 1}");
    }
}
