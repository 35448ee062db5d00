using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>
/// Gives the cells of a <see cref="CellScrollView"/> to scripts: copies of a template that they fill. The list measures each cell when it comes;
/// <see cref="LoopList"/> places cells in lines and knows where each of them is.
/// </summary>
public partial class LoopScrollRectLua : Component, ICellSource, IRenewed {
    readonly List<SceneObject> m_kChildrens = [];
    readonly Dictionary<SceneObject, int> m_objectIndexMap = [];
    SceneObject? m_kClonePrefab;

    /// <summary>A child shows an item from now on.</summary>
    public UpdateLoopChildDelegate? UpdateLoopChildCallBack;

    void IRenewed.Renew() {
        Clear();
        ClearScrollToBorderDelegate();
        m_kClonePrefab = null;
    }

    /// <summary>The list on the same object.</summary>
    public CellScrollView? LoopScrollRect => field.Alive() ? field : field = SceneObject.Get<CellScrollView>();

    /// <summary>One more cell. The first is the template of all that are missing.</summary>
    public void SetChild(SceneObject? obj) {
        if (!obj.Alive()) return;
        obj.Active = false;
        m_kChildrens.Add(obj);
        m_objectIndexMap.TryAdd(obj, m_kChildrens.Count - 1);
        if (!m_kClonePrefab.Stays()) m_kClonePrefab = obj;
    }

    /// <summary>Shows so many items from the first one on.</summary>
    public void RefillFromStart(int count) => Configure(count)?.FillFromStart();
    /// <summary>Shows so many items up to the last one.</summary>
    public void RefillFromEnd(int count) => Configure(count)?.FillFromEnd();
    /// <summary>Fills what is seen again.</summary>
    public void Refresh(int count) => Configure(count)?.Refresh();
    /// <summary>Gives all cells back.</summary>
    public void ClearCells() => LoopScrollRect?.ClearCells();

    /// <summary>Gives all cells back and forgets them; the template stays.</summary>
    public void Clear() {
        ClearCells();
        m_kChildrens.Clear();
        m_objectIndexMap.Clear();
    }

    /// <summary>Moves to an item, so many units a second.</summary>
    public void ScrollToSpeed(int index, float speed) => LoopScrollRect?.ScrollTo(index, speed);
    /// <summary>Moves to an item in so many seconds.</summary>
    public void ScrollToTime(int index, float time) => LoopScrollRect?.ScrollWithin(index, time);
    /// <summary>Called on arriving at the start or the end, and on leaving both.</summary>
    public void SetScrollToBorderDelegate(
        ScrollToBorderDelegate? OnScrollToTop, ScrollToBorderDelegate? OnScrollToBottom, ScrollToBorderDelegate? OnScrollToCenter) =>
        LoopScrollRect?.OnBorder(Call(OnScrollToTop), Call(OnScrollToBottom), Call(OnScrollToCenter));
    /// <summary>Nobody is called any more.</summary>
    public void ClearScrollToBorderDelegate() => SetScrollToBorderDelegate(null, null, null);

    static Action? Call(ScrollToBorderDelegate? call) => call == null ? null : call.Invoke;

    CellScrollView? Configure(int count) {
        if (LoopScrollRect is not { } list) return null;
        (list.Source, list.Count) = (this, count);
        return list;
    }

    SceneObject? ICellSource.Take(int index) {
        foreach (var child in m_kChildrens)
            if (child.Stays() && !child.Active) { child.Active = true; return child; }
        if (!m_kClonePrefab.Stays()) return null;
        var copy = m_kClonePrefab.Copy(Transform);
        SetChild(copy);
        return copy;
    }

    void ICellSource.Return(Transform cell) {
        if (!m_objectIndexMap.ContainsKey(cell.SceneObject)) return;
        cell.SceneObject.Active = false;
        cell.SetParent(Transform, keepWorldPose: false);
    }

    void ICellSource.Fill(Transform cell, int index) {
        if (!m_objectIndexMap.TryGetValue(cell.SceneObject, out int child)) return;
        Log.Info($"ProvideData childIndex: {child} | dataIndex: {index}");
        UpdateLoopChildCallBack.Each(one => one(child, index));
    }
}
