using System.Numerics;
using Client.Content;
using Client.Navigation;
using Client.Stage;
using Engine.Graphics;
using Engine.Maths;
using Vexmoor.Base;
using Vexmoor.Runtime.Resource.JobManagerSystem;
using ZkQS;

namespace Client.Game;

// Forwards to other areas.
public static partial class UT_Utils {
    public static bool m_bProfilerOpen;

    // ---- Figures

    public static void SetProfilerOpen(bool open) => m_bProfilerOpen = open;

    public static void BeginSample(string name) { }

    public static void EndSample() { }

    public static float GetProfilerDrawCalls() => QS_ProfilerRecord.Instance.DrawCalls();

    public static float GetProfilerTotalMemory() => QS_ProfilerRecord.Instance.TotalUsedMemory();

    public static int GetProfilerSetPassCalls() => (int)QS_ProfilerRecord.Instance.SetPassCalls();

    public static int GetProfilerVertices() => (int)QS_ProfilerRecord.Instance.Vertices();

    public static int GetProfilerBatches() => (int)QS_ProfilerRecord.Instance.Batches();

    /// <summary>Megabytes that the scripts use.</summary>
    public static float GetLuaMemory() => Rounded(QS_ProfilerRecord.Instance.GetLuaMemory() / 1024);

    /// <summary>Used and allocated memory of the buffer factory.</summary>
    public static float[] GetMemoryUsedAndAllocated() {
        MemoryBufferFactory.Instance.UserMemoryProfiler(out float used, out float allocated);
        return [Rounded(used), Rounded(allocated)];
    }

    /// <summary>The present download speed in megabits a second.</summary>
    public static float GetBandWidth() => Rounded(JobDefine.Bandwidth);

    // ---- Look

    /// <summary>Prepares the blur that goes out from a place, with a curve of battle for its strength.</summary>
    public static void SetRadialBlurParams(Vector3 worldPos, int curveIdx, float intensityMax, float duration) =>
        RD_RenderEffectController.Instance?.SetRadialBlurParams(worldPos, GetBattleAnimCurveByIdx(curveIdx), intensityMax, duration);

    public static void SetPostAreaTrigger(int triggerIndex, bool active) =>
        RD_RenderEffectController.Instance?.SetPostAreaTrigger(triggerIndex, active);

    /// <summary>Draws a line for developers, also through what stands before it.</summary>
    public static void DebugDrawLine(Vector3 start, Vector3 end, Colour colour, float duration) => DebugDraw.Line(start, end, colour, duration);

    /// <summary>Changes to another variant set of the assets; false when it is not installed.</summary>
    public static bool SwitchMultiverse(string? multiverse) =>
        !string.IsNullOrEmpty(multiverse) && AssetMetaMapper.Instance.SwitchMultiverse(multiverse.ToLowerInvariant());

    // ---- Ground

    /// <summary>The position on the ground below or above it; without ground at the default height, if that is one.</summary>
    public static Vector3 ConvertPosMeshY(Vector3 pos, bool ignoreWalkable, float defaultY) =>
        pos with { Y = FindGround(pos, ignoreWalkable) ?? (IsValidHeight(defaultY) ? defaultY : pos.Y) };

    /// <summary>The height of the ground below or above a position; none where no ways are known.</summary>
    internal static float? FindGround(Vector3 pos, bool ignoreWalkable) {
        float height = TqSpace.GetNearlyWalkHeight(pos, !ignoreWalkable);
        if (ignoreWalkable && !IsValidHeight(height)) height = TqSpace.GetBaseHeight(pos.X, pos.Z);
        return IsValidHeight(height) ? height : null;
    }

    public static bool IsValidHeight(float height) => height > -500;

    /// <summary>Whether something at knee height gets from one place to the other.</summary>
    public static bool CheckIndirectPass(Vector3 vStart, Vector3 vEnd, int passLevel) =>
        TqSpace.CheckIndirectPass(vStart + Vector3.UnitY / 2, vEnd + Vector3.UnitY / 2, passLevel);

    static float Rounded(double value) => (float)Math.Round(value, 2);
}
