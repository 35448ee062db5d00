/*
 * Turns a pointer angle, or an index given directly, into the lit part of a wheel, and hands the
 * result to a material as numbers. The setters only change fields when a part is chosen by angle;
 * OnUpdate then moves the two brightnesses on and sends them. Forcing a part, resetting, and
 * setting the parts that stay lit write to the material at once, because OnUpdate sends no
 * brightness while no fade is running. The parts that stay lit are kept apart from the current and
 * previous one and don't fade.
 */
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>
/// Lights the parts of a wheel menu: the one at an angle, the one before while it goes out, and some more that stay lit. Its material is drawn by
/// "UI/Wheel".
/// </summary>
public sealed partial class UIWheelHighlight : Component, IRenewed {
    const int k_iMaxHighlightSegments = 10;

    static readonly ValueName s_iSegmentCountId = "_SegmentCount", currentSegmentIndexId = "_CurrentSegmentIndex",
        prevSegmentIndexId = "_PrevSegmentIndex",
        currentHighlightIntensityId = "_CurrentHighlightIntensity", prevHighlightIntensityId = "_PrevHighlightIntensity", flowPhaseId = "_FlowPhase",
        flowSpeedId = "_FlowSpeed", flowIntensityId = "_FlowIntensity",
        multiHighlightCountId = "_MultiHighlightCount", s_iMultiHighlightSegmentsId = "_MultiHighlightSegments";

    [Stored] int m_iSegmentCount = 8;
    [Stored] float m_fRotationAngle, m_fHighlightInDuration = 0.1f, m_fHighlightOutDuration = 0.6f;

    /// <summary>
    /// Holds distinct indices in the order given; the array below is its copy for the material,
    /// always at full length.
    /// </summary>
    readonly List<int> m_kHighlightSegments = new(k_iMaxHighlightSegments);
    readonly float[] m_kHighlightSegmentsArray = new float[k_iMaxHighlightSegments];
    /// <summary>
    /// Indices count from 0, and -1 means none. Only one part can fade out at a time.
    /// </summary>
    int m_iCurrentSegment = -1, m_iPrevSegment = -1;
    float m_fCurrentHighlight, m_fPrevHighlight, m_fFlowPhase;

    // Also while the menu was never open.
    Material? m_kMaterial => field.Alive() ? field : field = SceneObject.Get<Graphic>()?.Material;

    /// <summary>2 to 10 parts.</summary>
    public int SegmentCount { get => m_iSegmentCount; set => SetSegmentCount(value); }
    /// <summary>Where the pointer is, in degrees.</summary>
    public float RotationAngle { get => m_fRotationAngle; set => SetRotationAngle(value); }
    /// <summary>The part that is lit; -1: none.</summary>
    public int CurrentSegment => m_iCurrentSegment;
    /// <summary>Seconds until a part is fully lit.</summary>
    public float HighlightInDuration { get => m_fHighlightInDuration; set => m_fHighlightInDuration = Calc.Clamp(value, 0.01f, 1); }
    /// <summary>Seconds until it is dark again.</summary>
    public float HighlightOutDuration { get => m_fHighlightOutDuration; set => m_fHighlightOutDuration = Calc.Clamp(value, 0.1f, 3); }

    /// <summary>2 to 10 parts.</summary>
    public void SetSegmentCount(int count) {
        m_iSegmentCount = Calc.Clamp(count, 2, 10);
        // Without a living material the count just stays in its field, and OnCreated sends it.
        if (m_kMaterial.Alive()) m_kMaterial.SetFloat(s_iSegmentCountId, m_iSegmentCount);
        // The same angle can mean another part now: 100 degrees is part 2 of 8, but part 1 of 4.
        FindSegment();
    }

    /// <summary>Where the pointer is, in degrees.</summary>
    public void SetRotationAngle(float angle) {
        // Wraps any angle into one turn: -30 becomes 330, 725 becomes 5. A tiny negative angle can
        // round to exactly 360, which FindSegment still puts into the last part.
        m_fRotationAngle = Calc.Clamp(angle - MathF.Floor(angle / 360) * 360, 0, 360);
        FindSegment();
    }

    /// <summary>Lights a part at once.</summary>
    public void ForceHighlightSegment(int index) {
        // As uint a negative index becomes huge, so one comparison refuses both ends.
        if ((uint)index >= (uint)m_iSegmentCount) return;
        (m_iPrevSegment, m_fPrevHighlight, m_iCurrentSegment, m_fCurrentHighlight) = (m_iCurrentSegment, 0, index, 1);
        // Needed here: with no previous part and the brightness already at 1, OnUpdate sees no
        // change and sends nothing.
        ShowHighlights();
    }

    /// <summary>Parts that stay lit, at most ten.</summary>
    public void SetHighlightSegments(List<int>? indices) {
        // Empties the list before reading, which is harmless for a list from GetHighlightSegments,
        // since that is a copy.
        m_kHighlightSegments.Clear();
        foreach (int index in indices ?? []) {
            if ((uint)index >= (uint)m_iSegmentCount) { Log.Warning($"[UIWheelHighlight] 索引越界: {index}, 区域数: {m_iSegmentCount}", this); continue; }
            if (!m_kHighlightSegments.Contains(index)) m_kHighlightSegments.Add(index);
            if (m_kHighlightSegments.Count == k_iMaxHighlightSegments) break;
        }
        ShowSegments();
    }

    /// <summary>The parts that stay lit.</summary>
    public List<int> GetHighlightSegments() => [.. m_kHighlightSegments];

    /// <summary>Nothing is lit.</summary>
    public void ResetHighlight() {
        (m_iCurrentSegment, m_iPrevSegment, m_fCurrentHighlight, m_fPrevHighlight, m_fFlowPhase) = (-1, -1, 0, 0, 0);
        m_kHighlightSegments.Clear();
        ShowHighlights();
        ShowSegments();
    }

    void IRenewed.Renew() => ResetHighlight();

    protected override void OnCreated() { if (m_kMaterial.Alive()) m_kMaterial.SetFloat(s_iSegmentCountId, m_iSegmentCount); }

    protected override void OnUpdate() {
        // Asked before the steps below, so the frame in which a fade ends still sends its final
        // values.
        bool isChanged = m_iCurrentSegment >= 0 && m_fCurrentHighlight < 1 || m_iPrevSegment >= 0;
        // A frame of 0.02 s at 0.1 s moves it by 0.2, so full light takes five such frames.
        if (m_iCurrentSegment >= 0) m_fCurrentHighlight = Calc.Approach(m_fCurrentHighlight, 1, Time.Delta / m_fHighlightInDuration);
        if (m_iPrevSegment >= 0) m_fPrevHighlight = Calc.Approach(m_fPrevHighlight, 0, Time.Delta / m_fHighlightOutDuration);
        // Forgetting the part ends the fade; otherwise isChanged would stay true and the values
        // would go out every frame.
        if (m_iPrevSegment >= 0 && m_fPrevHighlight <= 0.001f) (m_iPrevSegment, m_fPrevHighlight) = (-1, 0);
        if (isChanged) ShowHighlights();
        if (!m_kMaterial.Alive() || m_iCurrentSegment < 0 && m_iPrevSegment < 0 && m_kHighlightSegments.Count == 0) return;
        // Intensity and speed are read from the material, so a change there takes effect in the
        // next frame.
        if (m_kMaterial.GetFloat(flowIntensityId) <= 0.001f) return;
        m_fFlowPhase += m_kMaterial.GetFloat(flowSpeedId) * Time.Delta;
        // Keeps the phase from 0 up to 1, also for a negative speed: -0.05 becomes 0.95.
        m_fFlowPhase -= MathF.Floor(m_fFlowPhase);
        m_kMaterial.SetFloat(flowPhaseId, m_fFlowPhase);
    }

    void FindSegment() {
        int segment = Calc.Clamp((int)MathF.Floor(m_fRotationAngle / (360f / m_iSegmentCount)), 0, m_iSegmentCount - 1);
        // Only a change starts a fade, so the same part may be found every frame. The old part
        // fades from the brightness it had reached; one that was still fading out is dropped.
        if (segment != m_iCurrentSegment) {
            (m_iPrevSegment, m_fPrevHighlight) = (m_iCurrentSegment, m_fCurrentHighlight);
            (m_iCurrentSegment, m_fCurrentHighlight) = (segment, 0);
        }
    }

    void ShowHighlights() {
        if (!m_kMaterial.Alive()) return;
        m_kMaterial.SetFloat(currentSegmentIndexId, m_iCurrentSegment);
        m_kMaterial.SetFloat(prevSegmentIndexId, m_iPrevSegment);
        m_kMaterial.SetFloat(currentHighlightIntensityId, m_fCurrentHighlight);
        m_kMaterial.SetFloat(prevHighlightIntensityId, m_fPrevHighlight);
    }

    void ShowSegments() {
        if (!m_kMaterial.Alive()) return;
        // Fills all ten places, so nothing of an earlier, longer list remains: parts 3 and 5 give
        // 3, 5 and eight times -1.
        for (int i = 0; i < k_iMaxHighlightSegments; i++) m_kHighlightSegmentsArray[i] = i < m_kHighlightSegments.Count ? m_kHighlightSegments[i] : -1;
        m_kMaterial.SetFloat(multiHighlightCountId, m_kHighlightSegments.Count);
        m_kMaterial.SetFloats(s_iMultiHighlightSegmentsId, m_kHighlightSegmentsArray);
    }
}
