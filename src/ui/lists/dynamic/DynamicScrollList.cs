using System.Numerics;
using Client.Base;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Shows rows of any size in a scroll view, with cells for those that are seen. For rows that scripts make take <see cref="LoopList"/>.</summary>
public partial class DynamicScrollList : DynamicListBase {
    /// <summary>None: the one on its object.</summary>
    [Stored] public ScrollView? m_ScrollView;
    /// <summary>Round all rows.</summary>
    [Stored] public Padding m_Padding = new();
    /// <summary>Between two rows.</summary>
    [Stored] public float m_Spacing;
    [Stored] ListAxis m_LayoutType = ListAxis.Vertical;

    readonly Pool<DynamicListItem> m_ItemPoolQueue;
    private protected readonly List<DynamicListItem> m_ItemUsingList = [];
    readonly List<float> starts = [];                   // of the rows, and the end of the last one
    Action<Vector2>? moved;
    Vector2 seenSize;
    bool isPlacing;

    public DynamicScrollList() =>
        m_ItemPoolQueue = new(() => Template.SceneObject.Copy(Template.Transform.Parent, startInactive: true).Get<DynamicListItem>()!);

    /// <summary>The way in which the rows follow each other.</summary>
    public ListAxis LayoutType {
        get => m_LayoutType;
        set {
            if (m_LayoutType == value) return;
            m_LayoutType = value;
            SetLayoutDirty();
        }
    }

    /// <summary>So much beyond the view is there already.</summary>
    private protected virtual float Margin => 0;
    /// <summary>A cell that was just made.</summary>
    private protected virtual void Made(DynamicListItem cell) { }
    /// <summary>A cell is about to show a row.</summary>
    private protected virtual void Shows(int place, int row, DynamicListItem cell) { }
    /// <summary>A cell shows nothing any more.</summary>
    private protected virtual void Left(int place) { }

    protected override void OnCreated() => FindView();      // so early that its next users have it, too

    void FindView() { if (!m_ScrollView.Alive()) m_ScrollView = SceneObject.Get<ScrollView>(); }

    protected override void OnStart() {
        FindView();
        m_ScrollView?.Moved.Add(moved = _ => HandleItems());
    }

    protected override void OnDestroyed() { if (moved != null && m_ScrollView.Alive()) m_ScrollView.Moved.Remove(moved); }

    // A window that has become higher has room for more rows; in a wider one rows may have other sizes.
    protected override void OnUpdate() {
        if (m_ScrollView is { Viewport: { } view } && view.Size != seenSize) {
            if (view.Size[1 - Way] != seenSize[1 - Way]) SetDataDirty(); else SetLayoutDirty();
            seenSize = view.Size;
        }
        base.OnUpdate();
    }

    int Way => (int)m_LayoutType;

    // Rows may be as wide as the content, and that is as wide as the view.
    protected override void ComputeItemSize() {
        if (m_ScrollView is { Content: { } content, Viewport: { } view }) {
            var size = view.Size;
            size[Way] = content.Size[Way];
            content.Size = size;
        }
        base.ComputeItemSize();
    }

    protected override void HandleLayout() {
        if (m_ScrollView is not { Content: { } content, Viewport: { } view }) return;
        // The rows have places of their own.
        if (content.SceneObject.Get<LayoutGroup>() is { Enabled: true } layout) layout.Enabled = false;
        if (content.SceneObject.Get<SizeFitter>() is { Enabled: true } fitter) fitter.Enabled = false;
        float at = Way == 0 ? m_Padding.Left : m_Padding.Top;
        starts.Clear();
        foreach (var size in m_ItemsSize) {
            starts.Add(at);
            at += size[Way] + m_Spacing;
        }
        if (m_ItemsSize.Count > 0) at -= m_Spacing;
        starts.Add(at);
        var whole = view.Size;
        whole[Way] = at + (Way == 0 ? m_Padding.Right : m_Padding.Bottom);
        content.Size = whole;
        HandleItems();
    }

    void HandleItems() {
        if (isPlacing) { SetLayoutDirty(); return; }    // a cell that is being filled has scrolled: after this pass
        if (IsLayoutDirty || starts.Count == 0 || m_ScrollView is not { Content: { } content, Viewport: { } view }) return;
        float hidden = Math.Max(0, content.Size[Way] - view.Size[Way]), offset = hidden * (Way == 0 ? m_ScrollView.Position.X : 1 - m_ScrollView.Position.Y);
        isPlacing = true;
        try { HandleShow(offset - Margin, offset + view.Size[Way] + Margin); } finally { isPlacing = false; }
    }

    void HandleShow(float from, float to) {
        int first = starts.BinarySearch(from), end;
        first = Math.Max(0, first < 0 ? ~first - 1 : first);
        while (first > 0 && starts[first - 1] + m_ItemsSize[first - 1][Way] >= from) first--;
        while (first < m_ItemsSize.Count && starts[first] + m_ItemsSize[first][Way] < from) first++;
        for (end = first; end < m_ItemsSize.Count && starts[end] <= to;) end++;
        while (m_ItemUsingList.Count < end - first) m_ItemUsingList.Add(Take());
        while (m_ItemUsingList.Count > end - first) PutBack(m_ItemUsingList.Count - 1);
        var corner = Template.RectTransform.AnchoredPosition;
        for (int row = first; row < end; row++) {
            var cell = m_ItemUsingList[row - first];
            Shows(row - first, row, cell);
            if (IsDataDirty) return;                    // who fills it has asked for other rows
            cell.RefreshItem(m_Datas[row], m_ItemsSize[row]);
            cell.RectTransform.AnchoredPosition = Way == 0 ? corner with { X = starts[row] } : corner with { Y = -starts[row] };
        }
    }

    DynamicListItem Take() {
        int made = m_ItemPoolQueue.Made;
        var cell = m_ItemPoolQueue.Take();
        cell.SceneObject.Active = true;
        // It would lie there, and nobody would know it.
        if (m_ItemPoolQueue.Made > made) try { Made(cell); } catch (Exception e) { Log.Exception(e, this); }
        return cell;
    }

    private protected override void ForgetCells() {
        m_ItemUsingList.Clear();
        m_ItemPoolQueue.Clear();
    }

    void PutBack(int place) {
        var cell = m_ItemUsingList[place];
        m_ItemUsingList.RemoveAt(place);
        m_ItemPoolQueue.GiveBack(cell);
        cell.SceneObject.Active = false;
        Left(place);
    }
}
