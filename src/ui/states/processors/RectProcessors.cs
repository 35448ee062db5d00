/*
 * Switches whether an element is active, and where its rectangle lies: size, position, rotation,
 * anchors, pivot, scale and margins. RectProcessor supplies the rectangle and leaves comparing and
 * writing to PropertySwitcherProcessor; its last argument is what tools get to see when there is
 * no rectangle. Active works on the scene object instead, and Scale does its own writing.
 */
using System.Numerics;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

// Where an element is, and whether it is there.

abstract class RectProcessor<T>(Func<UIRect, T> get, Action<UIRect, T> set, T missing)
    : PropertySwitcherProcessor<UIRect, T>(static s => s.RectTransform, get, set, missing);

[SwitcherProcessor("Active", "激活状态", "Whether the object is there")]
sealed class ActiveSwitcherProcessor() : PropertySwitcherProcessor<SceneObject, bool>
    (static s => s.SceneObject, static o => o.Active, static (o, on) => o.Active = on);

[SwitcherProcessor("Size", "大小", "The size beyond the span of its anchors")]
sealed class SizeSwitcherProcessor() : RectProcessor<Vector2>(static r => r.SizeDelta, static (r, v) => r.SizeDelta = v, Vector2.Zero);

[SwitcherProcessor("Position", "位置", "The place of the pivot, seen from the anchors")]
sealed class PositionSwitcherProcessor() : RectProcessor<Vector2>(static r => r.AnchoredPosition, static (r, v) => r.AnchoredPosition = v, Vector2.Zero);

/// <summary>
/// The angles are compared as plain numbers, so 0 and 360 degrees count as different and are
/// written.
/// </summary>
[SwitcherProcessor("Rotation", "旋转", "Degrees about x, y and z")]
sealed class RotationSwitcherProcessor() : RectProcessor<Vector3>(static r => r.LocalEulerAngles, static (r, v) => r.LocalEulerAngles = v, Vector3.Zero);

[SwitcherProcessor("AnchorMin", "锚点最小值", "Where the lower left corner is held")]
sealed class AnchorMinSwitcherProcessor() : RectProcessor<Vector2>(static r => r.AnchorMin, static (r, v) => r.AnchorMin = v, Vector2.Zero);

[SwitcherProcessor("AnchorMax", "锚点最大值", "Where the upper right corner is held")]
sealed class AnchorMaxSwitcherProcessor() : RectProcessor<Vector2>(static r => r.AnchorMax, static (r, v) => r.AnchorMax = v, Vector2.One);

[SwitcherProcessor("Pivot", "轴心点", "The point that it turns about and is placed by")]
sealed class PivotSwitcherProcessor() : RectProcessor<Vector2>(static r => r.Pivot, static (r, v) => r.Pivot = v, new(0.5f));

[SwitcherProcessor("Scale", "缩放", "Across and up")]
sealed class ScaleSwitcherProcessor : SwitcherProcessor<Vector2> {
    /// <summary>
    /// Only two numbers are stored, so the depth is set to 1. Nothing is compared first: each
    /// change of state writes.
    /// </summary>
    protected override void SwitchInternal(int index, UIGraphicSwitch context) {
        if (context.RectTransform is { } rect) rect.LocalScale = new(GetValue(index), 1);
    }

    public override object GetCurrentValue(UIGraphicSwitch context) =>
        context.RectTransform?.LocalScale is { } scale ? new Vector2(scale.X, scale.Y) : Vector2.One;
}

/// <summary>
/// Margins count inwards, corners along the axes, so right and top change their sign. A state of
/// (10, 20, 30, 40) gives CornerMin (10, 40) and CornerMax (-30, -20), and Get turns these back
/// into the same four numbers.
/// </summary>
[SwitcherProcessor("Offset", "偏移", "Free space on the left, at the top, on the right and at the bottom")]
sealed class OffsetSwitcherProcessor() : RectProcessor<Vector4>(Get, Set, Vector4.Zero) {
    static Vector4 Get(UIRect rect) => new(rect.CornerMin.X, -rect.CornerMax.Y, -rect.CornerMax.X, rect.CornerMin.Y);
    static void Set(UIRect rect, Vector4 free) => (rect.CornerMin, rect.CornerMax) = (new(free.X, free.W), new(-free.Z, -free.Y));
}
