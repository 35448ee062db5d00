using System.Numerics;
using Engine;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>
/// A drop-down list that scripts fill and lead. It opens over its panel, and to the side where there is room. One that needs no script is <see
/// cref="DropDown"/>.
/// </summary>
public sealed partial class DropDownNew : Component, IRenewed {
    /// <summary>How an option looks.</summary>
    public enum DropDownState {
        /// <summary>As most do.</summary>
        Normal,
        /// <summary>It is the chosen one.</summary>
        Select,
        /// <summary>A pointer is over it.</summary>
        Hover,
        /// <summary>It can't be chosen.</summary>
        Lock
    }

    /// <summary>Whether the list is seen.</summary>
    public enum DropDownListState { Close, Open }

    /// <summary>Asked before the list opens (1) and closes (0). False: it stays as it is.</summary>
    public delegate bool OnDropDownListStateChange(int state);

    const int TopOrder = 30000;

    static readonly Vector3[] corners = new Vector3[4];

    public OnDropDownListStateChange? m_kOnDropDownListStateChangeCallback;
    [Stored] public Button? m_kListOpenBtn, m_kListCloseBtn;
    /// <summary>State 0 is closed, 1 open.</summary>
    [Stored] public UIGraphicSwitchGroup? m_kUIGraphicSwitch;
    [Stored] public Label? m_kSelectNameText;
    [Stored] public LoopList? m_kLoopList;

    readonly Dictionary<int, DropDownNewSwtich> m_kDropDownNewSwtichList = [];
    readonly List<Canvas> m_kCanvasList = [];
    Action? opens, closes;
    bool m_bInitCanvas;
    int m_iFlipAxis = -1;
    Canvas? m_kParentCanvas, m_kRuntimeCanvas;

    protected override void OnStart() {
        m_bInitCanvas = false;
        string? missing = !m_kListOpenBtn.Alive() ? "下拉列表打开按钮" : !m_kListCloseBtn.Alive() ? "下拉列表关闭按钮" : !m_kUIGraphicSwitch.Alive() ? "下拉列表状态切换组件"
            : !m_kSelectNameText.Alive() ? "选中名称文本" : !m_kLoopList.Alive() ? "下拉列表" : null;
        if (missing != null) Log.Error("DropDownNew组件缺少必要组件:" + missing, this);
    }

    /// <summary>From now on its buttons open and close it.</summary>
    public void Init() {
        Unlisten();
        m_kListOpenBtn!.Clicked.Add(opens = OnListOpenClick);
        m_kListCloseBtn!.Clicked.Add(closes = OnListCloseClick);
        m_kUIGraphicSwitch!.GraphicSwitch((int)DropDownListState.Close);
        m_bInitCanvas = false;
    }

    /// <summary>Forgets its options and the script.</summary>
    public void UnInit() {
        Unlisten();
        m_kDropDownNewSwtichList.Clear();
        (m_kOnDropDownListStateChangeCallback, m_bInitCanvas) = (null, false);
    }

    void IRenewed.Renew() {
        UnInit();
        m_iFlipAxis = -1;                               // the list stands as in the template again
    }

    /// <summary>Opens the list.</summary>
    public void OnListOpenClick() {
        if (!Allows(DropDownListState.Open)) return;
        m_kUIGraphicSwitch!.GraphicSwitch((int)DropDownListState.Open);
        if (!m_bInitCanvas) LiftList();
        ResetDropDownDirection(true);
    }

    /// <summary>Closes the list.</summary>
    public void OnListCloseClick() { if (Allows(DropDownListState.Close)) m_kUIGraphicSwitch!.GraphicSwitch((int)DropDownListState.Close); }

    // ---- options ----

    /// <summary>A cell shows the option with this number from now on, and no longer the one before.</summary>
    public void AddItemDropDownSwitchComponent(Transform kTransform, int iIndex) {
        foreach (var option in kTransform.SceneObject.GetAllBelow<DropDownNewSwtich>()) {
            option.Init();
            foreach (var (index, shown) in m_kDropDownNewSwtichList) if (shown == option) m_kDropDownNewSwtichList.Remove(index);
            m_kDropDownNewSwtichList[iIndex] = option;
        }
    }

    /// <summary>Changes the look of an option. One that has scrolled away gets its look when it is shown again.</summary>
    public void SetDropDownState(int iIndex, DropDownState eDropDownState) => Shown(iIndex)?.SetDropDownState(eDropDownState);
    /// <summary>Whether an option can be changed by the player.</summary>
    public void SetCanEdit(int iIndex, bool bCanEdit) => Shown(iIndex)?.SetCanEdit(bCanEdit);
    DropDownNewSwtich? Shown(int index) => m_kDropDownNewSwtichList.TryGetValue(index, out var option) && option.Alive() ? option : null;
    /// <summary>What stands in the head.</summary>
    public void SetSelectName(string? kName) { if (m_kSelectNameText.Alive()) m_kSelectNameText.Text = kName ?? ""; }

    // ---- the side to which the list opens ----

    /// <summary>Turns back a list that was turned. If wanted, it then looks where there is room.</summary>
    public void ResetDropDownDirection(bool bRefresh) {
        if (m_iFlipAxis >= 0) {
            Flip(m_iFlipAxis);
            m_iFlipAxis = -1;
        }
        if (bRefresh) RefreshDropDownDirection();
    }

    /// <summary>Turns the list to the other side if it leaves the screen.</summary>
    public void RefreshDropDownDirection() {
        if (SceneObject.GetAllAbove(into: m_kCanvasList).Count == 0 || m_kLoopList!.Transform is not UIRect list) return;
        var room = (UIRect)m_kCanvasList[0].Root.Transform;
        list.GetCorners(corners);
        Vector2 min = new(float.MaxValue), max = new(float.MinValue);
        foreach (var corner in corners) {
            var at = room.ToLocal(corner);
            (min, max) = (Vector2.Min(min, new(at.X, at.Y)), Vector2.Max(max, new(at.X, at.Y)));
        }
        var area = room.Area;
        for (int axis = 0; axis < 2; axis++) {
            float low = axis == 0 ? area.X : area.Y, high = axis == 0 ? area.XMax : area.YMax;
            if ((min[axis] >= low || Calc.Near(min[axis], low)) && (max[axis] <= high || Calc.Near(max[axis], high))) continue;
            Flip(axis);
            m_iFlipAxis = axis;
        }
    }

    void Flip(int axis) {
        var list = (UIRect)m_kLoopList!.Transform;
        Vector2 pivot = list.Pivot, min = list.AnchorMin, max = list.AnchorMax, at = list.AnchoredPosition;
        (pivot[axis], min[axis], max[axis], at[axis]) = (1 - pivot[axis], 1 - max[axis], 1 - min[axis], -at[axis]);
        list.Pivot = pivot;
        list.SetAnchors(min, max);
        list.AnchoredPosition = at;
    }

    // ---- the canvas of the list ----

    void LiftList() {
        var list = m_kLoopList!.SceneObject;
        m_kRuntimeCanvas = list.Get<Canvas>() ?? list.Add<Canvas>();
        m_kRuntimeCanvas.OwnOrder = true;
        m_kParentCanvas = Transform.Parent?.SceneObject.GetAbove<Canvas>(true).Leader();
        m_kRuntimeCanvas.SortingOrder = m_kParentCanvas == null ? TopOrder : m_kParentCanvas.SortingOrder + 1;
        m_bInitCanvas = true;
    }

    protected override void OnUpdate() {
        if (m_kRuntimeCanvas.Alive() && m_kParentCanvas.Alive() && m_kRuntimeCanvas.SortingOrder != m_kParentCanvas.SortingOrder + 1)
            m_kRuntimeCanvas.SortingOrder = m_kParentCanvas.SortingOrder + 1;
    }

    // Its window may close while the list is open. Nobody can refuse that.
    protected override void OnDisabled() {
        if (opens != null && m_kUIGraphicSwitch.Alive()) m_kUIGraphicSwitch.GraphicSwitch((int)DropDownListState.Close);
    }

    protected override void OnDestroyed() => Unlisten();

    bool Allows(DropDownListState state) => m_kOnDropDownListStateChangeCallback.Ask(one => one((int)state), true);

    void Unlisten() {
        if (opens != null && m_kListOpenBtn.Alive()) m_kListOpenBtn.Clicked.Remove(opens);
        if (closes != null && m_kListCloseBtn.Alive()) m_kListCloseBtn.Clicked.Remove(closes);
        opens = closes = null;
    }
}
