using Client.Base;
using Engine.Maths;
using MemoryPack;

namespace Client.Stage;

/// <summary>A number over the time of an event, from 0 to 1.</summary>
[MemoryPackable]
public sealed partial class RD_AnimationData_1DCurve {
    [PackedText] public string? m_kDataName;
    [CurveFormat] public Curve? m_k1DCurveData = new();

    public float SampleData(float phase) => m_k1DCurveData?.At(phase) ?? 0;
}
