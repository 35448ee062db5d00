using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>A text that is too long for its place slides to its end and begins again. On the text, whose rectangle is as large as its words.</summary>
public partial class UIScrollText : Component, ISizeReceiver {
    /// <summary>The way the text moves.</summary>
    public enum EMoveDirection {
        /// <summary>To the left.</summary>
        ToLeft,
        /// <summary>To the right.</summary>
        ToRight,
        /// <summary>Down.</summary>
        ToBottom,
        /// <summary>Up.</summary>
        ToTop
    }

    /// <summary>The way the text moves.</summary>
    [Stored] public EMoveDirection m_MoveDirection;
    /// <summary>Units a second.</summary>
    [Stored] public float m_ScrollSpeed = 0.2f;
    /// <summary>Seconds at the start and at the end.</summary>
    [Stored] public float m_BeforeScrollWaitTime = 2, m_AfterScrollWaitTime = 2;
    /// <summary>The place that it slides through.</summary>
    [Stored] public UIRect? m_ScrollArea;

    float wait, beyond;                                 // half of what is too long
    bool isAtEnd;

    int Axis => m_MoveDirection is EMoveDirection.ToLeft or EMoveDirection.ToRight ? 0 : 1;
    int Sign => m_MoveDirection is EMoveDirection.ToLeft or EMoveDirection.ToBottom ? -1 : 1;

    float At {
        get => ((UIRect)Transform).AnchoredPosition[Axis] * Sign;
        set {
            var rect = (UIRect)Transform;
            var at = rect.AnchoredPosition;
            at[Axis] = value * Sign;
            rect.AnchoredPosition = at;
        }
    }

    /// <inheritdoc/>
    public void OnSizeChanged() { if (EnabledInTree) Begin(); }

    /// <inheritdoc/>
    protected override void OnEnabled() => Begin();

    float Beyond => m_ScrollArea.Alive() ? (((UIRect)Transform).Size[Axis] - m_ScrollArea.Size[Axis]) / 2 : beyond;

    void Begin() {
        if (!m_ScrollArea.Alive()) return;
        beyond = Beyond;
        (At, wait, isAtEnd) = (-beyond, m_BeforeScrollWaitTime, false);
    }

    /// <inheritdoc/>
    protected override void OnUpdate() {
        if (beyond != Beyond) Begin();                  // the place has another size, as in another window
        if (beyond <= 0) return;
        if (wait > 0) { wait -= Time.Delta; return; }
        if (isAtEnd) { Begin(); return; }
        At += m_ScrollSpeed * Time.Delta;
        if (At >= beyond) (isAtEnd, wait) = (true, m_AfterScrollWaitTime);
    }
}
