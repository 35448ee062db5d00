using Engine;
using Engine.Maths;
using Engine.Motion;

namespace Client.Stage;

/// <summary>A bright rim that goes from one colour and strength to another.</summary>
[Stored]
public sealed partial class TL_ClipFresnel : TimelineClip {
    public Colour m_kStartColor = Colour.White, m_kEndColor = Colour.White;
    public float m_fStartOffset, m_fEndOffset, m_fStartScale = 1, m_fEndScale = 1;
    /// <summary>How each gets there, 0 to 1 on both sides; none: evenly.</summary>
    public Curve? m_kColorCurve = Curve.EaseInOut(0, 0, 1, 1), m_kOffsetCurve = Curve.EaseInOut(0, 0, 1, 1), m_kScaleCurve = Curve.EaseInOut(0, 0, 1, 1);
}
