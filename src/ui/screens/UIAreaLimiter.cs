using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Keeps an element over its parent but for margins, which all have in common or which are its own.</summary>
public sealed partial class UIAreaLimiter : Component {
    /// <summary>The margins of all at the sides, and above and below. 0: nobody has any there.</summary>
    public static int _iSafeAreaX = 160, _iSafeAreaY = 80;

    [Stored] public bool m_bUseSelfSetting;
    [Stored] public int m_iSafeAreaTop = _iSafeAreaY, m_iSafeAreaBottom = _iSafeAreaY, m_iSafeAreaLeft = _iSafeAreaX, m_iSafeAreaRight = _iSafeAreaX;

    public int iSafeAreaLeft => Margin(_iSafeAreaX, m_iSafeAreaLeft);
    public int iSafeAreaRight => Margin(_iSafeAreaX, m_iSafeAreaRight);
    public int iSafeAreaTop => Margin(_iSafeAreaY, m_iSafeAreaTop);
    public int iSafeAreaBottom => Margin(_iSafeAreaY, m_iSafeAreaBottom);

    protected override void OnCreated() => Limit();
    protected override void OnUpdate() => Limit();

    int Margin(int ofAll, int own) => m_bUseSelfSetting && ofAll > 0 ? own : ofAll;

    // Whole units, so that lines stay sharp.
    void Limit() {
        if (Transform is not UIRect rect) return;
        int left = iSafeAreaLeft, right = iSafeAreaRight, top = iSafeAreaTop, bottom = iSafeAreaBottom;
        rect.SetAnchors(Vector2.Zero, Vector2.One);
        rect.SizeDelta = new(-(left + right), -(top + bottom));
        Vector2 at = new((left - right) / 2, (bottom - top) / 2);
        if (rect.AnchoredPosition != at) rect.AnchoredPosition = at;
    }
}
