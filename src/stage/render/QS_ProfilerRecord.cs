using Client;
using Client.Base;
using Engine;
using Vexmoor.Base;

namespace ZkQS;

/// <summary>Figures of the running program; only frames are counted yet.</summary>
public class QS_ProfilerRecord : Singleton<QS_ProfilerRecord> {
    public delegate double DoubleProfilerDelegate();

    public delegate int UnitProfilerDelegate(int type);

    /// <summary>Kilobytes that the scripts use; start-up installs it.</summary>
    public DoubleProfilerDelegate? LuaMemory;

    /// <summary>Units of a type that are in use, and that are kept; start-up installs them.</summary>
    public UnitProfilerDelegate? UnitNowUseCount, UnitPoolCount;

    /// <summary>Frames of the last whole second.</summary>
    public int fps;

    float deltaTime;
    int _fpsCount;

    public void Update() {
        _fpsCount++;
        deltaTime += Time.RealDelta;
        if (deltaTime < 1) return;
        (fps, _fpsCount, deltaTime) = (_fpsCount, 0, 0);
    }

    public long DrawCalls() => StandIn.Answer(nameof(QS_ProfilerRecord), 0L);

    public long SetPassCalls() => StandIn.Answer(nameof(QS_ProfilerRecord), 0L);

    public long Vertices() => StandIn.Answer(nameof(QS_ProfilerRecord), 0L);

    public long Batches() => StandIn.Answer(nameof(QS_ProfilerRecord), 0L);

    public long TotalUsedMemory() => StandIn.Answer(nameof(QS_ProfilerRecord), 0L);
}
