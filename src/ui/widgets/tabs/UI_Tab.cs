using Engine;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>One tab of a strip: it recolours its parts, shows a mark while it is chosen, and can come before its neighbours.</summary>
public partial class UI_Tab : Component, IRenewed {
    /// <summary>How a tab stands.</summary>
    public enum TabState {
        /// <summary>Another one is chosen.</summary>
        TS_NORMAL,
        /// <summary>It is chosen.</summary>
        TS_SELECT,
        /// <summary>It can't be chosen.</summary>
        TS_INVALID
    }

    /// <summary>The colours that a part has in each state.</summary>
    [Stored]
    public partial class StateColours {
        public Colour m_kNormalColor = new(0.5f, 0.5f, 0.5f), m_kHighLightColor = Colour.White, m_kInvalidColor = Colour.Black;

        internal Colour In(TabState state) => state switch {
            TabState.TS_SELECT => m_kHighLightColor,
            TabState.TS_INVALID => m_kInvalidColor,
            _ => m_kNormalColor
        };
    }

    /// <summary>An image that changes with the state.</summary>
    [Stored]
    public sealed partial class ImageStateEntry : StateColours { public Image? m_kTargetImage; }

    /// <summary>A text that changes with the state.</summary>
    [Stored]
    public sealed partial class TextStateEntry : StateColours { public Label? m_kTargetText; }

    /// <summary>Its number in the group.</summary>
    [Stored] public ulong m_ullIdentifyID;
    /// <summary>Shown while it is chosen, and while it isn't.</summary>
    [Stored] public Transform? m_kTransform_SelectedFlag, m_kTransform_UnSelectedFlag;
    [Stored] public List<ImageStateEntry> m_kImageStateList = [];
    [Stored] public List<TextStateEntry> m_kTextStateList = [];
    /// <summary>While it is chosen, its canvas has an order of its own.</summary>
    [Stored] public bool m_bSwitchUISortLayer;
    [Stored] public Canvas? m_kCanvas;
    [Stored] public int m_iSortLayer_Selected;
    /// <summary>Tabs that move when they are chosen may do so.</summary>
    [Stored] public bool m_bPlayAnimation = true;

    TabState m_eCurrentState;

    /// <summary>How it stands.</summary>
    public TabState m_TabState => m_eCurrentState;

    /// <summary>It is chosen.</summary>
    public bool GetTabSelect() => m_eCurrentState == TabState.TS_SELECT;

    /// <summary>Puts it into a state.</summary>
    public virtual void SetTabSelect(TabState eState) {
        if (eState != TabState.TS_INVALID) { SetTabSelect(eState == TabState.TS_SELECT); return; }
        Recolour(eState);
        SetActive(m_kTransform_SelectedFlag, false);
    }

    /// <summary>Chooses it, or makes it normal.</summary>
    public virtual void SetTabSelect(bool bSelect) {
        SetTabSelect_Fast(bSelect);
        if (bSelect) _doSelectAnimation();
    }

    /// <summary>Chooses the tab or not, without a movement.</summary>
    public virtual void SetTabSelect_Fast(bool bSelect) {
        Recolour(bSelect ? TabState.TS_SELECT : TabState.TS_NORMAL);
        SetActive(m_kTransform_SelectedFlag, bSelect);
        SetActive(m_kTransform_UnSelectedFlag, !bSelect);
        if (!m_bSwitchUISortLayer || !m_kCanvas.Alive()) return;
        m_kCanvas.OwnOrder = bSelect;
        if (bSelect) m_kCanvas.SortingOrder = m_iSortLayer_Selected;
    }

    /// <summary>For tabs that move when they are chosen.</summary>
    protected virtual void _doSelectAnimation() { }

    /// <summary>The colours of one of its images; none: it has none.</summary>
    public ImageStateEntry? GetImageStateEntry(Image kImage) => m_kImageStateList.Find(entry => entry.m_kTargetImage == kImage);
    /// <summary>The colours of one of its texts; none: it has none.</summary>
    public TextStateEntry? GetTextStateEntry(Label kText) => m_kTextStateList.Find(entry => entry.m_kTargetText == kText);

    /// <summary>Switches an object, if there is one.</summary>
    public void SetActive(SceneObject? go, bool state) { if (go.Alive()) go.Active = state; }

    // Scripts may have chosen or locked it before it is seen.
    protected override void OnCreated() { if (m_eCurrentState == TabState.TS_INVALID) SetTabSelect(m_eCurrentState); else SetTabSelect_Fast(GetTabSelect()); }

    void IRenewed.Renew() => SetTabSelect_Fast(false);

    void SetActive(Transform? node, bool state) => SetActive(node.Alive() ? node.SceneObject : null, state);

    void Recolour(TabState state) {
        m_eCurrentState = state;
        foreach (var entry in m_kImageStateList) if (entry.m_kTargetImage.Alive()) entry.m_kTargetImage.Colour = entry.In(state);
        foreach (var entry in m_kTextStateList) if (entry.m_kTargetText.Alive()) entry.m_kTargetText.Colour = entry.In(state);
    }
}
