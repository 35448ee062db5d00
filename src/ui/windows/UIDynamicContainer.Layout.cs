/*
 * Divides the length of the row among its items and places them. UpdateComponentLayout runs Share
 * for a normal layout, or MakeRoom while an item is dragged in the row; m_bIsDraggingSwitch
 * records which. Share resizes nothing itself: it tells each item a size through
 * onSizeLimitCallback and marks the layout, after which Measure and Arrange place the items in
 * list order. MakeRoom sets the places directly, so those two stand still meanwhile.
 */
using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

// The sizes that items share, and where they stand while one of them is dragged.
public partial class UIDynamicContainer {
    readonly List<UIRect> ordered = [];

    int Along => m_eDragAxis == DragAxis.X ? 0 : 1;
    string Word => m_eDragAxis == DragAxis.X ? "宽度" : "高度";

    /// <summary>The anchor of an alignment, counted row by row from the upper left.</summary>
    public void GetPresetAnchor(int anchorType, out Vector2 anchorMin, out Vector2 anchorMax, out Vector2 pivot) =>
        anchorMin = anchorMax = pivot = anchorType is >= 0 and <= 8 ? new(anchorType % 3 / 2f, 1 - anchorType / 3 / 2f) : new(0.5f);

    /// <inheritdoc/>
    public override void Measure(int axis) {
        // The base layout would undo the places that MakeRoom has set. The flag stays until
        // UpdateComponentLayout next works it out.
        if (m_bIsDraggingSwitch) return;
        base.Measure(axis);
        if (axis == 0) OrderChildren();
    }

    // The row goes by the list: one of them may lie over the others.
    void OrderChildren() {
        ordered.Clear();
        foreach (var item in m_kListComponents) if (item is UIRect rect && Children.Contains(rect)) ordered.Add(rect);
        // Only the slots of listed items are filled anew: children B, X, A with the list A, B
        // become A, X, B, and X keeps its slot.
        for (int i = 0, next = 0; i < Children.Count; i++) if (ordered.Contains(Children[i])) Children[i] = ordered[next++];
    }

    /// <inheritdoc/>
    public override void Arrange(int axis) {
        if (m_bIsDraggingSwitch) return;
        // What the player holds stays under the pointer.
        var held = m_kListComponents.Find(child => child.Alive() && child.Parent == Transform && ItemOf(child) is { m_bIsDragging: true });
        // A forced layout can run in the middle of a drag, as when a tab returns to the row. The
        // base class then moves the held item too, so its place is put back.
        var place = held?.LocalPosition ?? default;
        base.Arrange(axis);
        if (held != null) held.LocalPosition = place;
    }

    // ---- shares ----

    Vector2 sharedLengths;                              // of the row and of what it lies in, when they were shared

    /// <summary>
    /// The parent counts as well, because FindRoom measures it when it has a LineLayout, even if
    /// the row itself stays as long as it was.
    /// </summary>
    Vector2 Lengths => new(((UIRect)Transform).Size[Along], Transform.Parent is UIRect parent ? parent.Size[Along] : 0);

    /// <summary>Shares anew when the row has become longer or shorter, as with its window.</summary>
    protected override void OnLateUpdate() {
        // Differences up to half a unit are ignored, so rounding doesn't start a new share.
        if (m_kListComponents.Count > 0 && !m_bIsDraggingSwitch && Vector2.Distance(Lengths, sharedLengths) > 0.5f) UpdateComponentLayout(false);
    }

    void Share() {
        sharedLengths = Lengths;
        float room = FindRoom(), activeLength = 0, wanted = 0;
        int count = 0, active = 0;
        for (int i = 0; i < m_kListComponents.Count; i++) {
            if (m_kListComponents[i] is not UIRect child || !child.Alive() || ItemOf(child) is not { } item) continue;
            if (child.Parent == Transform) {
                count++;
                float own = Along == 0 ? item.m_fTabMaxWidth : item.m_fTabMaxHeight;
                wanted += own;
                if (item.m_bIsActive) {
                    active++;
                    // An active item without a largest size takes up the length that it has now.
                    activeLength += own > 0 ? own : child.Size[Along];
                }
            } else {
                var size = OwnSize(item, child);
                item.onSizeLimitCallback.Tell(size.X, size.Y, this);
                if (m_bEnableDebug) Log.Info($"[UIDynamicContainer] 组件#{i}已拖出容器，设置最大尺寸: {size.X}x{size.Y}", this);
            }
            item.onOrderChange.Tell(i, this);
        }
        // With every item pulled out there is nothing to share, and the divisions below would be
        // by zero.
        if (count == 0) return;

        float length = room - m_fPublicSpacing * (count - 1);
        // When the largest sizes add up to no more than the length, SharedSize can give each item
        // its own: 100, 150 and 200 fit into 500.
        bool allActive = count == active, allFit = !allActive && wanted <= length;
        // Active items take their length first. Four items in 640 with spacing 10 have 610; one
        // active of 250 leaves 360, so 120 for each of the others. If all are active, that divisor
        // would be zero.
        float share = allActive ? length / count : (length - activeLength) / (count - active);
        // The limits go before the room: five items in 400 with a minimum of 100 take 500.
        share = Along == 0 ? Limited(share, m_fMinComponentWidth, m_fMaxComponentWidth) : Limited(share, m_fMinComponentHeight, m_fMaxComponentHeight);
        if (m_bEnableDebug) Log.Info($"[UIDynamicContainer] 开始布局 {count} 个组件，Active:{active}，容器{Word}:{room}，计算{Word}:{share}", this);

        for (int i = 0; i < m_kListComponents.Count; i++) {
            if (m_kListComponents[i] is not UIRect child || !child.Alive() || child.Parent != Transform) continue;
            GetPresetAnchor((int)ChildAlign, out var min, out var max, out var pivot);
            child.SetAnchors(min, max);
            child.Pivot = pivot;
            if (ItemOf(child) is not { } item) continue;
            var size = item.m_bIsActive ? OwnSize(item, child) : SharedSize(item, child, share, allFit);
            item.onSizeLimitCallback.Tell(size.X, size.Y, this);
        }
        ((UIRect)Transform).MarkLayout();
    }

    /// <summary>
    /// Each side is chosen by itself: largest sizes of 200 and 0 on an item of 150 x 40 give 200 x
    /// 40.
    /// </summary>
    static Vector2 OwnSize(UIDynamicInteractBase item, UIRect child) =>
        new(item.m_fTabMaxWidth > 0 ? item.m_fTabMaxWidth : child.Size.X, item.m_fTabMaxHeight > 0 ? item.m_fTabMaxHeight : child.Size.Y);

    Vector2 SharedSize(UIDynamicInteractBase item, UIRect child, float share, bool allFit) {
        var now = child.Size;
        float width = Along == 1 ? now.X : allFit && item.m_fTabMaxWidth > 0 ? item.m_fTabMaxWidth : share;
        // With the ratio kept, an item of 150 x 60 that gets a width of 120 comes to 48, which a
        // minimum of 50 then raises.
        float height = m_bMaintainAspectRatio && now.X > 0 ? width * now.Y / now.X : now.Y;
        return new(width, Limited(height, m_fMinComponentHeight, m_fMaxComponentHeight));
    }

    /// <summary>
    /// Unlike Math.Clamp it doesn't throw when least is above most, which the public limits allow.
    /// </summary>
    static float Limited(float value, float least, float most) => value < least ? least : Math.Min(value, most);

    // ---- the room for them ----

    // In a layout it is what the neighbours leave, since the container itself may still be as long as its items.
    float FindRoom() {
        var own = (UIRect)Transform;
        string side = Along == 0 ? "width" : "height";
        if (own.Parent is not UIRect parent) {
            if (m_bEnableDebug) Log.Info($"[UIDynamicContainer] 无父节点，使用rect.{side}: {own.Size[Along]}", this);
            return own.Size[Along];
        }
        if (parent.SceneObject.Get<LineLayout>() is not { } layout) {
            if (m_bEnableDebug) Log.Info($"[UIDynamicContainer] 父节点无布局组件，使用rect.{side}: {own.Size[Along]}", this);
            return own.Size[Along];
        }
        float whole = parent.Size[Along], others = 0;
        float edges = Along == 0 ? layout.Padding.Left + layout.Padding.Right : layout.Padding.Top + layout.Padding.Bottom;
        if (m_bEnableDebug) Log.Info($"[UIDynamicContainer] {(Along == 0 ? "X轴-父节点宽度" : "Y轴-父节点高度")}: {whole}, Padding: {edges}", this);
        int neighbours = 0;
        for (int i = 0; i < parent.ChildCount; i++) {
            if (parent.Child(i) is not UIRect other || other == own || !other.SceneObject.ActiveInTree) continue;
            neighbours++;
            others += LengthOf(other);
        }
        // Each neighbour brings one gap with it. A parent of 1000 with padding 20, neighbours of
        // 100 and 80 and spacing 10 leaves 1000 - 20 - 180 - 20 = 780.
        float room = Math.Max(0, whole - edges - others - layout.Spacing * neighbours);
        if (m_bEnableDebug) Log.Info($"[UIDynamicContainer] 计算最大{Word}: 父{Word}({whole}) - Padding({edges}) "
            + $"- 兄弟{Word}({others}) - Spacing({layout.Spacing * neighbours}) = {room}", this);
        return room;
    }

    float LengthOf(UIRect other) {
        var element = other.SceneObject.Get<LayoutElement>();
        string size = Along == 0 ? "Width" : "Height";
        // A negative preferred or minimum size counts as not set and the next source is tried; 0
        // is taken as it is.
        var (length, source) = element == null ? (other.Size[Along], $"无LayoutElement，使用rect.{size.ToLowerInvariant()}")
            : element.PreferredSize[Along] >= 0 ? (element.PreferredSize[Along], $"使用preferred{size}")
            : element.MinSize[Along] >= 0 ? (element.MinSize[Along], $"使用min{size}")
            : (other.Size[Along], $"使用rect.{size.ToLowerInvariant()}");
        if (m_bEnableDebug) Log.Info($"[UIDynamicContainer] {m_eDragAxis}轴-兄弟节点 {other.Name} {source}: {length}", this);
        return length;
    }

    // ---- while one is dragged ----

    // All stand where they will stand afterwards, and leave a gap for the one that is held.
    void MakeRoom() {
        // Starts one gap short, as the loop adds one per item: three of 100 with spacing 10 give
        // 320.
        float length = -m_fPublicSpacing;
        foreach (var child in m_kListComponents) if (child is UIRect rect && child.Parent == Transform) length += rect.Size[Along] + m_fPublicSpacing;
        float at = StartOf(Along, length);
        for (int i = 0; i < m_kListComponents.Count; i++) {
            if (m_kListComponents[i] is not UIRect child || !child.Alive() || child.Parent != Transform) continue;
            var item = ItemOf(child);
            item?.onOrderChange.Tell(i, this);
            // The held item isn't placed, but its length still moves the next one on. Three of 100
            // with spacing 10, starting at 0 and the middle one held, put the last at 220.
            if (item is not { m_bIsDragging: true }) {
                Place(child, Along, at);
                Place(child, 1 - Along, StartOf(1 - Along, child.Size[1 - Along]));
            }
            at += child.Size[Along] + m_fPublicSpacing;
        }
    }
}
