using Client.Base;
using MemoryPack;

namespace Client.Stage;

/// <summary>One state of a model, and the clip that it plays.</summary>
[MemoryPackable]
public sealed partial class RD_AnimationStateData {
    /// <summary>The number that animators know the state by.</summary>
    public int m_iStateNameHash;
    /// <summary>Seconds.</summary>
    public float m_kClipLength;
    [PackedText] public string? m_kClipPath;
    /// <summary>The parameter of the figure whose value is the speed of this state; 0 for none.</summary>
    public int m_iSpeedMultiplier;
    /// <summary>The figure isn't shown before the clip is there.</summary>
    public bool m_bPreloadClip;
}
