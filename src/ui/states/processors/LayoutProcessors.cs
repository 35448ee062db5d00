/*
 * Switches an element's layout settings between its states: how its group arranges the children,
 * and how large the element itself wants to be. Apart from LayoutElementSwitcherProcessor, the
 * classes hand a reader and a writer to PropertySwitcherProcessor, which finds the component,
 * skips a plain value that is already there and writes otherwise. LayoutProcessor finds the group
 * by a cast, so a group of another kind than TGroup counts as missing and stays as it is.
 * LayoutValues holds the conversions between axis flags and stored records, and the writing of
 * padding, which several of them share.
 */
using System.Numerics;
using Engine.UI;

namespace Client.UI;

// How an element arranges its children, and how large it is itself.

abstract class LayoutProcessor<TGroup, T>(Func<TGroup, T> get, Action<TGroup, T> set, T? missing = default)
    : PropertySwitcherProcessor<TGroup, T>(static s => s.Own(ref s.LayoutGroup) as TGroup, get, set, missing) where TGroup : LayoutGroup;

[SwitcherProcessor("LayoutDirection", "布局方向", "Row or column")]
sealed class LayoutDirectionSwitcherProcessor() : LayoutProcessor<FlexibleLayoutGroup, FlexibleLayoutGroup.Direction>
    (static g => g.m_Direction, static (g, v) => g.m_Direction = v);

/// <summary>
/// A single number, compared exactly. A grid has a pair instead, which GridLayoutSpacing keeps.
/// </summary>
[SwitcherProcessor("LayoutSpacing", "布局间距", "Between neighbours")]
sealed class LayoutSpacingSwitcherProcessor() : LayoutProcessor<LineLayout, float>(static g => g.Spacing, static (g, v) => g.Spacing = v);

[SwitcherProcessor("ReverseArrangement", "反向排列", "The last child comes first")]
sealed class ReverseArrangementSwitcherProcessor() : LayoutProcessor<LineLayout, bool>(static g => g.Reversed, static (g, v) => g.Reversed = v);

/// <summary>
/// Asks for no more than a LayoutGroup, the base that LayoutProcessor demands, so it fits lines and
/// grids alike.
/// </summary>
[SwitcherProcessor("LayoutChildAlignment", "子元素对齐", "Where the children stand when there is more room than they need")]
sealed class LayoutChildAlignmentSwitcherProcessor() : LayoutProcessor<LayoutGroup, Align>(static g => g.ChildAlign, static (g, v) => g.ChildAlign = v);

/// <summary>
/// Vectors are compared by their distance: a spacing that is off by less than about 0.00001 counts
/// as the same and isn't written.
/// </summary>
[SwitcherProcessor("GridLayoutSpacing", "网格间距", "Between neighbours in a grid")]
sealed class GridLayoutSpacingSwitcherProcessor() : LayoutProcessor<GridLayout, Vector2>(static g => g.Spacing, static (g, v) => g.Spacing = v);

/// <summary>
/// Stored as left, top, right, bottom, whereas SetPadding takes left, right, top, bottom; hence Z
/// comes before Y. A state of (1, 2, 3, 4) becomes left 1, right 3, top 2, bottom 4. The casts cut
/// off fractions, 2.9 to 2, so such a state never equals what is read back, and it is SetPadding
/// that notices when nothing changes.
/// </summary>
[SwitcherProcessor("LayoutPadding", "布局边距", "Free space on the left, at the top, on the right and at the bottom")]
sealed class LayoutPaddingSwitcherProcessor() : LayoutProcessor<LayoutGroup, Vector4>
    (static g => new(g.Padding.Left, g.Padding.Top, g.Padding.Right, g.Padding.Bottom),
    static (g, v) => g.SetPadding((int)v.X, (int)v.Z, (int)v.Y, (int)v.W));

/// <summary>
/// The record is a class, so it is never taken for already shown and is written at each change of
/// state. Width true and height false leaves Axes.Width alone.
/// </summary>
[SwitcherProcessor("LayoutChildControl", "子元素控制", "Whether the layout sets the sizes of its children")]
sealed class LayoutChildControlSwitcherProcessor() : LayoutProcessor<LineLayout, ChildControlData>
    (static g => g.ControlSize.ToData(), static (g, v) => g.ControlSize = v.ToAxes(g.ControlSize));

/// <summary>
/// Both axes are written at once: height alone gives Axes.Height, and false twice gives 0, which
/// ends the expansion on both.
/// </summary>
[SwitcherProcessor("LayoutChildForceExpand", "子元素强制扩展", "Whether the children share what room is left")]
sealed class LayoutChildForceExpandSwitcherProcessor() : LayoutProcessor<LineLayout, ChildForceExpandData>(
    static g => new() { ChildForceExpandWidth = (g.Expand & Axes.Width) != 0, ChildForceExpandHeight = (g.Expand & Axes.Height) != 0 },
    static (g, v) => g.Expand = (v.ChildForceExpandWidth ? Axes.Width : 0) | (v.ChildForceExpandHeight ? Axes.Height : 0));

/// <summary>
/// Padding and spacing are not in this record; LayoutPadding and GridLayoutSpacing keep them. The
/// alignment is, so if an element keeps LayoutChildAlignment too, the one switched last wins.
/// </summary>
[SwitcherProcessor("GridLayoutGroup", "网格布局", "Rows and columns of a grid")]
sealed class GridLayoutGroupSwitcherProcessor() : LayoutProcessor<GridLayout, UIGridLayoutGroup>(
    static g => new() { Constraint = g.Limit, ConstraintCount = g.LimitCount, ChildAlignment = g.ChildAlign, CenterAlign = g.CentreLastRow },
    static (g, v) => (g.Limit, g.LimitCount, g.CentreLastRow, g.ChildAlign) = (v.Constraint, v.ConstraintCount, v.CenterAlign, v.ChildAlignment));

[SwitcherProcessor("FlexibleLayoutGroup", "弹性布局", "All settings of a row or column")]
sealed class FlexibleLayoutGroupSwitcherProcessor() : LayoutProcessor<FlexibleLayoutGroup, FlexibleLayoutGroupData>(Get, Set) {
    /// <summary>
    /// The expansion is stored in the same kind of record as the child control, so within
    /// ChildForceExpand a true ChildControlWidth means that the width expands.
    /// </summary>
    static FlexibleLayoutGroupData Get(FlexibleLayoutGroup group) => new() {
        Direction = group.m_Direction, UseChildScale = group.UseScale.ToData(),
        ControlChildSize = group.ControlSize.ToData(), ChildForceExpand = group.Expand.ToData(),
        PaddingLeft = group.Padding.Left, PaddingRight = group.Padding.Right, PaddingTop = group.Padding.Top, PaddingBottom = group.Padding.Bottom,
        Spacing = group.Spacing, ReverseArrangement = group.Reversed, ChildAlignment = group.ChildAlign,
    };

    static void Set(FlexibleLayoutGroup group, FlexibleLayoutGroupData state) {
        group.m_Direction = state.Direction;
        group.SetPadding(state.PaddingLeft, state.PaddingRight, state.PaddingTop, state.PaddingBottom);
        (group.Spacing, group.ChildAlign, group.Reversed) = (state.Spacing, state.ChildAlignment, state.ReverseArrangement);
        // Each of these three records may be missing from a state. The present flags are handed in
        // so that they survive in that case.
        group.ControlSize = state.ControlChildSize.ToAxes(group.ControlSize);
        group.UseScale = state.UseChildScale.ToAxes(group.UseScale);
        group.Expand = state.ChildForceExpand.ToAxes(group.Expand);
    }
}

[SwitcherProcessor("LayoutElement", "布局元素", "How large the element wants to be")]
sealed class LayoutElementSwitcherProcessor : SwitcherProcessor<UILayoutElement> {
    protected override void SwitchInternal(int index, UIGraphicSwitch context) {
        if (GetValue(index) is { } state) context.LayoutElementCopyFromUILayout(state);
    }

    public override object GetCurrentValue(UIGraphicSwitch context) {
        var state = new UILayoutElement();
        // Without a component the answer is a fresh record, not null.
        if (context.Own(ref context.LayoutElement) is not { } element) return state;
        // A negative size means that none is set: it gives 0 without a flag, while a real 0 gets
        // its flag, so the two can be told apart. A PreferredSize of (120, -1) becomes width 120
        // with the PreferredWidth flag, and height 0 without PreferredHeight.
        float Known(float size, LayoutOptions option) {
            if (size < 0) return 0;
            state.UILayoutOptions |= option;
            return size;
        }
        state.IgnoreLayout = element.IgnoreLayout;
        state.PreferredWidth = Known(element.PreferredSize.X, LayoutOptions.PreferredWidth);
        state.PreferredHeight = Known(element.PreferredSize.Y, LayoutOptions.PreferredHeight);
        (state.MinWidth, state.MinHeight) = (Known(element.MinSize.X, LayoutOptions.MinWidth), Known(element.MinSize.Y, LayoutOptions.MinHeight));
        state.FlexibleWidth = Known(element.FlexibleSize.X, LayoutOptions.FlexibleWidth);
        state.FlexibleHeight = Known(element.FlexibleSize.Y, LayoutOptions.FlexibleHeight);
        return state;
    }
}

/// <summary>
/// Looks the fitter up on the scene object at each use, as it is no layout group and
/// LayoutProcessor can't find it.
/// </summary>
[SwitcherProcessor("ContentSizeFitter", "内容大小适配", "How the element takes the size of its content")]
sealed class ContentSizeFitterSwitcherProcessor() : PropertySwitcherProcessor<SizeFitter, UIContentSizeFitter>(static s => s.SceneObject.Get<SizeFitter>(),
    static f => new() {
        HorizontalFit = f.Width, VerticalFit = f.Height, PreferredMinWidth = f.MinSize.X, PreferredMinHeight = f.MinSize.Y,
        PreferredMaxWidth = f.MaxSize.X, PreferredMaxHeight = f.MaxSize.Y
    },
    static (f, v) => {
        (f.Width, f.Height) = (v.HorizontalFit, v.VerticalFit);
        f.MinSize = new(v.PreferredMinWidth, v.PreferredMinHeight);
        f.MaxSize = new(v.PreferredMaxWidth, v.PreferredMaxHeight);
    });

static class LayoutValues {
    /// <summary>The padding is written in place, so that no record is made anew.</summary>
    public static void SetPadding(this LayoutGroup group, int left, int right, int top, int bottom) {
        // Changing the members bypasses the group's own properties, so the layout has to be marked
        // here. The group must sit on a UIRect, or the cast throws.
        var p = group.Padding;
        // Equal padding returns before the mark, which spares a needless new layout.
        if ((p.Left, p.Right, p.Top, p.Bottom) == (left, right, top, bottom)) return;
        (p.Left, p.Right, p.Top, p.Bottom) = (left, right, top, bottom);
        ((UIRect)group.Transform).MarkLayout();
    }

    /// <summary>
    /// Tests each flag by itself: Axes.Height gives false for the width and true for the height.
    /// ToAxes is the way back.
    /// </summary>
    public static ChildControlData ToData(this Axes axes) =>
        new() { ChildControlWidth = (axes & Axes.Width) != 0, ChildControlHeight = (axes & Axes.Height) != 0 };

    /// <summary>A record that is missing leaves what there is.</summary>
    public static Axes ToAxes(this ChildControlData? data, Axes present) =>
        data == null ? present : (data.ChildControlWidth ? Axes.Width : 0) | (data.ChildControlHeight ? Axes.Height : 0);
}
