/*
 * Turns the size of the notch into offsets of the corners, chosen by SafeAreaType and by how the
 * phone is held. Without an outer UISafeArea, ApplyAlone moves the corners inwards; within one,
 * ApplyInside corrects what that area has moved already. The outer area is looked up on enabling
 * only, and its numbers then replace those read here.
 */
using Engine;

namespace Client.UI;

/// <summary>
/// Keeps an element clear of some edges only, also by the side that the notch is on. In a <see cref="UISafeArea"/> it goes by what that leaves free.
/// </summary>
public sealed partial class UISpecialSafeArea : ScreenEdges {
    /// <summary>From which edges it keeps away.</summary>
    [Stored] public SafeAreaType SafeAreaType;

    UISafeArea? m_kFartherSafeArea;

    protected override void OnEnabled() {
        m_kFartherSafeArea = SceneObject.GetAbove<UISafeArea>();
        // Both listen to the screen, so this one may run first and see old numbers; Applied lays
        // it out again once the outer area is done.
        m_kFartherSafeArea?.Applied += ApplySafeArea;
        base.OnEnabled();
    }

    protected override void OnDisabled() {
        m_kFartherSafeArea?.Applied -= ApplySafeArea;
        base.OnDisabled();
    }

    /// <inheritdoc/>
    public override void ApplySafeArea() {
        ReadNotch(bottomToo: true);
        var held = Screen.Orientation;
        if (m_kFartherSafeArea.Alive()) ApplyInside(m_kFartherSafeArea.safeX, m_kFartherSafeArea.safeBottom, held);
        else ApplyAlone(safeX, safeBottom, held);
    }

    /// <summary>
    /// Inwards is positive at the left and bottom, negative at the right and top. OnlyHorizontal
    /// matches no case unless held in landscape, and the corners then stay as they were.
    /// </summary>
    void ApplyAlone(float x, float b, ScreenOrientation held) {
        switch (SafeAreaType) {
            case SafeAreaType.All: SetCorners(x, b, -x, -b); break;
            case SafeAreaType.OnlyHorizontal when held == ScreenOrientation.LandscapeLeft: SetCorners(x, 0, 0, 0); break;
            case SafeAreaType.OnlyHorizontal when held == ScreenOrientation.LandscapeRight: SetCorners(0, 0, -x, 0); break;
            case SafeAreaType.OnlyVertical: SetCorners(0, b, 0, 0); break;
            case SafeAreaType.OnlyHorizontalBilateral: SetCorners(x, 0, -x, 0); break;
            case SafeAreaType.OnlyVerticalBilateral: SetCorners(0, b, 0, -b); break;
            case SafeAreaType.None: SetCorners(0, 0, 0, 0); break;
        }
    }

    /// <summary>
    /// Here -x at the left or -b at the bottom takes back the outer margin. With x = 40,
    /// OnlyVertical in LandscapeLeft sets the left corner to -40, which cancels the outer 40.
    /// </summary>
    void ApplyInside(float x, float b, ScreenOrientation held) {
        bool isLeft = held == ScreenOrientation.LandscapeLeft;
        if (SafeAreaType == SafeAreaType.OnlyHorizontal) SetCorners(0, -b, 0, 0);
        else if (isLeft || held == ScreenOrientation.LandscapeRight)
            switch (SafeAreaType) {
                case SafeAreaType.All: SetCorners(isLeft ? 0 : x, 0, isLeft ? -x : 0, -b); break;
                case SafeAreaType.OnlyVertical: SetCorners(isLeft ? -x : 0, 0, isLeft ? 0 : x, 0); break;
                case SafeAreaType.OnlyHorizontalBilateral: SetCorners(isLeft ? 0 : x, -b, isLeft ? -x : 0, 0); break;
                case SafeAreaType.OnlyVerticalBilateral: SetCorners(isLeft ? -x : 0, 0, isLeft ? 0 : x, -b); break;
                case SafeAreaType.None: SetCorners(isLeft ? -x : 0, -b, isLeft ? 0 : x, 0); break;
            }
    }
}
