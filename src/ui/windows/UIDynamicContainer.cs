using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>
/// A row or column of items, such as tabs, that share its length, change places and can be pulled out onto the screen. Scripts make the items
/// and give them the sizes that they are told; without all that take <see cref="FlexibleLayoutGroup"/>.
/// </summary>
public partial class UIDynamicContainer : FlexibleLayoutGroup, IRenewed {
    /// <summary>Tells in the log what it does.</summary>
    [Stored] public bool m_bEnableDebug;
    /// <summary>It works out the sizes by itself.</summary>
    [Stored] public bool m_bAutoLayout = true;
    /// <summary>The limits of a share.</summary>
    [Stored] public float m_fMaxComponentWidth = 200, m_fMinComponentWidth = 100, m_fMaxComponentHeight = 200, m_fMinComponentHeight = 50;
    /// <summary>Items get a height that fits their width.</summary>
    [Stored] public bool m_bMaintainAspectRatio;
    /// <summary>Items that are pulled out float on it.</summary>
    [Stored] public Canvas? m_kTargetCanvas;
    /// <summary>Row or column.</summary>
    [Stored] public DragAxis m_eDragAxis;
    /// <summary>Between the items; that of the layout, until somebody sets another one.</summary>
    public float m_fPublicSpacing { get => publicSpacing ?? Spacing; set => publicSpacing = value; }

    /// <summary>An item was handed in, or taken out; gets its number.</summary>
    public Action<int>? onComponentAdded, onComponentRemoved;
    /// <summary>An item went from one place to another.</summary>
    public Action<int, int>? onComponentReordered;
    /// <summary>Takes one item back.</summary>
    public Action<int>? returnFunc;
    /// <summary>Takes all items back; makes one.</summary>
    public Action? returnAllFunc, generateFunc;
    /// <summary>All that were asked for are there, and have their sizes.</summary>
    public Action? onUpdateLayoutFinish;

    readonly List<Transform> m_kListComponents = [];
    int m_iWaitingCreateNum;
    bool m_bIsUpdatingLayout, m_bIsDraggingSwitch;
    float? publicSpacing;

    /// <summary>As for its first user.</summary>
    public partial void Renew();

    // ---- the items ----

    /// <summary>Asks the scripts for so many new items. Those that are there go back.</summary>
    public void SetChildCount(int iCount) {
        m_iWaitingCreateNum = iCount;
        returnAllFunc.Tell(this);
        m_kListComponents.Clear();
        for (int i = 0; i < iCount; i++) generateFunc.Tell(this);
    }

    /// <summary>Hands in an item that was made.</summary>
    public void SetChild(int iBindIndex, SceneObject? dynamicSizeItem) {
        if (!dynamicSizeItem.Alive() || m_kListComponents.Contains(dynamicSizeItem.Transform)) return;
        m_iWaitingCreateNum--;
        m_kListComponents.Add(dynamicSizeItem.Transform);
        dynamicSizeItem.Transform.SetParent(Transform);
        PutInOrder(dynamicSizeItem.Transform);
        if (ItemOf(dynamicSizeItem.Transform) is { } item) {
            item.InitializeInteractData(this);
            if (item is UIDragTab tab) tab.m_eChooseAxisDrag = m_eDragAxis;
        }
        onComponentAdded.Tell(iBindIndex, this);
        if (m_iWaitingCreateNum > 0) return;
        m_iWaitingCreateNum = 0;
        UpdateComponentLayout(false);
        onUpdateLayoutFinish.Tell(this);
    }

    /// <summary>Gives an item back to the scripts.</summary>
    public void RemoveComponentAt(int iBindIndex) {
        if ((uint)iBindIndex >= (uint)m_kListComponents.Count)
            throw new ArgumentOutOfRangeException(nameof(iBindIndex), iBindIndex, $"There are {m_kListComponents.Count} items");
        m_kListComponents.RemoveAt(iBindIndex);
        onComponentRemoved.Tell(iBindIndex, this);
        returnFunc.Tell(iBindIndex, this);
        UpdateComponentLayout(false);
    }

    /// <summary>The place of an item; -1 when it isn't here.</summary>
    public int GetComponentIndex(Transform? dynamicSizeItem) => dynamicSizeItem == null ? -1 : m_kListComponents.IndexOf(dynamicSizeItem);
    /// <summary>How many there are, also those that were pulled out.</summary>
    public int GetComponentCount() => m_kListComponents.Count;
    /// <summary>The item at a place; none where there is none.</summary>
    public Transform? GetComponent(int iIndex) => (uint)iIndex < (uint)m_kListComponents.Count ? m_kListComponents[iIndex] : null;
    /// <summary>All items in their order.</summary>
    public List<Transform> GetAllComponents() => m_kListComponents;

    /// <summary>Moves an item to another place.</summary>
    public void ReorderComponent(Transform? childTransform, int iNewIndex, bool bForceRefreshLayout) {
        int old = GetComponentIndex(childTransform);
        if (old < 0) return;
        m_kListComponents.RemoveAt(old);
        iNewIndex = Math.Clamp(iNewIndex, 0, m_kListComponents.Count);
        m_kListComponents.Insert(iNewIndex, childTransform!);
        PutInOrder(childTransform!);
        onComponentReordered.Tell(old, iNewIndex, this);
        UpdateComponentLayout(bForceRefreshLayout);
    }

    /// <summary>An item is drawn over the others; its place stays.</summary>
    public void SetChildToTop(int iIndex) => m_kListComponents[iIndex].SiblingIndex = int.MaxValue;

    /// <summary>All that were pulled out come back.</summary>
    public void RecoverAll() {
        foreach (var child in m_kListComponents.ToArray()) {
            if (!child.Alive()) continue;
            child.SetParent(Transform);
            PutInOrder(child);
            ItemOf(child)?.onDraggingIn.Tell(this);
        }
        UpdateComponentLayout(false);
    }

    /// <summary>Forgets all items; they stay where they are, and belong to the scripts.</summary>
    public void Clear() => m_kListComponents.Clear();

    // ---- settings ----

    /// <summary>Whether it works out the sizes by itself.</summary>
    public void SetAutoLayout(bool bEnable) {
        m_bAutoLayout = bEnable;
        if (bEnable) UpdateComponentLayout(false);
    }

    /// <summary>The space between the items.</summary>
    public void SetComponentSpacing(float fSpacing, bool bUpdateLayout) {
        m_fPublicSpacing = fSpacing;
        if (bUpdateLayout) UpdateComponentLayout(false);
    }

    /// <summary>The limits of a share in a row.</summary>
    public void SetComponentSizeConstraints(float fMinWidth, float fMaxWidth, bool bUpdateLayout) =>
        SetComponentSizeConstraints(fMinWidth, fMaxWidth, m_fMinComponentHeight, m_fMaxComponentHeight, bUpdateLayout);

    /// <summary>The limits of a share.</summary>
    public void SetComponentSizeConstraints(float fMinWidth, float fMaxWidth, float fMinHeight, float fMaxHeight, bool bUpdateLayout) {
        (m_fMinComponentWidth, m_fMaxComponentWidth, m_fMinComponentHeight, m_fMaxComponentHeight) = (fMinWidth, fMaxWidth, fMinHeight, fMaxHeight);
        if (bUpdateLayout) UpdateComponentLayout(false);
    }

    /// <summary>Row or column, perhaps also for the items that are there.</summary>
    public void SetDragAxis(DragAxis eDragAxis, bool bApplyToExistingChildren) {
        m_eDragAxis = eDragAxis;
        if (!bApplyToExistingChildren) return;
        for (int i = 0; i < m_kListComponents.Count; i++) {
            if (ItemOf(m_kListComponents[i]) is not UIDragTab tab) continue;
            tab.m_eChooseAxisDrag = eDragAxis;
            if (m_bEnableDebug) Log.Info($"[UIDynamicContainer] 应用拖拽轴向 {eDragAxis} 到子组件 #{i}", this);
        }
    }

    /// <summary>Works out the sizes, unless an item is dragged in the row and nothing forces it: then the others only make room for that.</summary>
    public void UpdateComponentLayout(bool bForceUpdateLayout) {
        if (!m_bAutoLayout) return;
        if (m_bIsUpdatingLayout) {
            if (m_bEnableDebug) Log.Info("[UIDynamicContainer] 阻止布局循环调用", this);
            return;
        }
        m_bIsUpdatingLayout = true;
        try {
            m_kListComponents.RemoveAll(static child => !child.Alive());
            m_bIsDraggingSwitch = !bForceUpdateLayout
                && m_kListComponents.Exists(child => child.Parent == Transform && ItemOf(child) is { m_bIsDragging: true });
            if (m_bEnableDebug) Log.Info(m_bIsDraggingSwitch ? "Dragging layout calculation" : "Normal layout calculation", this);
            if (m_bIsDraggingSwitch) MakeRoom(); else Share();
        } finally { m_bIsUpdatingLayout = false; }
    }

    /// <summary>Works out the sizes now.</summary>
    public void RefreshLayoutImmediate() => UpdateComponentLayout(true);

    // Right behind the one before it in the list, or before the one after it. Others may have been pulled out.
    void PutInOrder(Transform child) {
        if (child.Parent != Transform) return;
        int at = m_kListComponents.IndexOf(child), own = child.SiblingIndex;
        if (m_kListComponents.FindLastIndex(at, at + 1, other => other != child && IsHere(other)) is >= 0 and var before)
            child.SiblingIndex = m_kListComponents[before].SiblingIndex is var last && own < last ? last : last + 1;
        else if (m_kListComponents.FindIndex(at + 1, IsHere) is >= 0 and var after)
            child.SiblingIndex = m_kListComponents[after].SiblingIndex is var first && own < first ? first - 1 : first;
    }

    bool IsHere(Transform child) => child.Alive() && child.Parent == Transform;

    static UIDynamicInteractBase? ItemOf(Transform child) => child.SceneObject.Get<UIDynamicItem>()?.interactBase is { } item && item.Alive() ? item : null;
}
