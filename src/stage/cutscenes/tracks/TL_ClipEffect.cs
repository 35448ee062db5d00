/*
 * Adds to a timeline clip just the choice of its effect.
 */
using Engine;
using Engine.Motion;

namespace Client.Stage;

/// <summary>The picture is covered.</summary>
[Stored]
public sealed partial class TL_ClipEffect : TimelineClip {
    public enum EffectType { PureColor }

    /// <summary>
    /// Unless set, this is PureColor, whose value is 0.
    /// </summary>
    public EffectType m_uEffectType;
}
