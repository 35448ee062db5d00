using System.Numerics;
using Engine;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Keeps a small element centred. Once it is larger than that, one of its edges stays and it grows to the other side.</summary>
public sealed partial class UIPivotController : Component {
    /// <summary>The edge that stays. Of the vertical ones the first is the lower one.</summary>
    public enum PivotSide { LeftOrTop, RightOrBottom }

    [Stored] public float maxSize = 100;
    [Stored] public bool isControllX = true, isControllY;
    [Stored] public PivotSide pivotSideX, pivotSideY;

    protected override void OnUpdate() {
        if (Transform is not UIRect rect) return;
        if (isControllX) Hold(rect, 0, pivotSideX);
        if (isControllY) Hold(rect, 1, pivotSideY);
    }

    void Hold(UIRect rect, int axis, PivotSide side) {
        float edge = (int)side, length = rect.Size[axis], half = side == PivotSide.LeftOrTop ? maxSize / 2 : -maxSize / 2;
        if (rect.Pivot[axis] != edge && length > maxSize) Move(rect, axis, edge, -half);
        else if (!Calc.Near(rect.Pivot[axis], 0.5f) && length <= maxSize) Move(rect, axis, 0.5f, half);
    }

    static void Move(UIRect rect, int axis, float pivot, float by) {
        Vector2 pivots = rect.Pivot, at = rect.AnchoredPosition;
        (pivots[axis], at[axis]) = (pivot, at[axis] + by);
        rect.Pivot = pivots;
        rect.AnchoredPosition = at;
    }
}
