using Client;
using Vexmoor.Base;

namespace ZkQS;

/// <summary>Figures of the running program; nothing is counted yet.</summary>
public class QS_ProfilerRecord : Singleton<QS_ProfilerRecord> {
    public delegate double DoubleProfilerDelegate();

    /// <summary>Kilobytes that the scripts use; start-up installs it.</summary>
    public DoubleProfilerDelegate? LuaMemory;

    public long DrawCalls() => StandIn.Answer(nameof(QS_ProfilerRecord), 0L);

    public long SetPassCalls() => StandIn.Answer(nameof(QS_ProfilerRecord), 0L);

    public long Vertices() => StandIn.Answer(nameof(QS_ProfilerRecord), 0L);

    public long Batches() => StandIn.Answer(nameof(QS_ProfilerRecord), 0L);

    public long TotalUsedMemory() => StandIn.Answer(nameof(QS_ProfilerRecord), 0L);
}
