/*
 * Checks how far rectangles stand in from their parent, or reach past it, when the screen reports
 * a safe area. The constructor sets that area and stretches a panel over a new canvas, and since
 * xUnit makes a new instance for each case, each case begins there. The tests add safe-area
 * components to the panel or to rectangles inside it and read the outcome through EdgesOf.
 */
using System.Numerics;
using Client.UI;
using Engine;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;

namespace Client.Tests;

/// <summary>Panels on a phone with a notch of 90 pixels and a bar of 10 below.</summary>
public sealed class SafeAreaTests : EngineTest {
    readonly UIRect panel;

    public SafeAreaTests() {
        // The insets come to 90 left, 90 right (the width less 180, starting at 90), 10 below and
        // 0 above.
        Screen.SafeArea = new(90, 10, Screen.Width - 180, Screen.Height - 10);
        panel = Stretched(Mouse.NewCanvas().Transform);
    }

    static UIRect Stretched(Transform parent) {
        var rect = new SceneObject("panel", parent).Add<UIRect>();
        rect.Fill();
        return rect;
    }

    /// <summary>
    /// Runs a frame first so that pending layout counts, then gives left, bottom, right and top.
    /// Inwards is positive for left and bottom but negative for right and top.
    /// </summary>
    static Vector4 EdgesOf(UIRect rect) {
        App.RunFrames(1);
        return new(rect.CornerMin, rect.CornerMax.X, rect.CornerMax.Y);
    }

    [Fact]
    public void A_panel_keeps_clear_of_the_notch_and_its_background_does_not() {
        var area = panel.SceneObject.Add<UISafeArea>();
        area.safeBottom = 20;
        var (background, edge) = (Stretched(panel), Stretched(panel));
        background.SceneObject.Add<UIFullScreen>();
        edge.SceneObject.Add<UIInverseSafeArea>();
        area.InitSetSafeArea();
        Assert.Equal(new(90, 20, -90, 0), EdgesOf(panel));
        // The background cancels the panel's 90 and 20 and also reaches 20 past the top, where the
        // panel has no inset. The edge cancels the sides alone.
        Assert.Equal(new(-90, -20, 90, 20), EdgesOf(background));
        Assert.Equal(new(-90, 0, 90, 0), EdgesOf(edge));
        // InitSetSafeArea is not called again, so the new area has to be picked up within the
        // frame that EdgesOf runs. The bottom stays 20 because of safeBottom, though the area now
        // starts at 0.
        Screen.SafeArea = new(50, 0, Screen.Width - 100, Screen.Height);        // turned round
        Assert.Equal((new Vector4(50, 20, -50, 0), new Vector4(-50, -20, 50, 20)), (EdgesOf(panel), EdgesOf(background)));
    }

    [Fact]
    public void A_background_out_of_a_pool_covers_the_whole_screen_each_time() {
        var area = panel.SceneObject.Add<UISafeArea>();
        area.InitSetSafeArea();
        var template = Stretched(Mouse.NewCanvas().Transform);
        template.SceneObject.Active = false;
        template.SceneObject.Add<UIFullScreen>();
        var background = template.SceneObject.CopyForReuse(startInactive: true);
        // Offsets must not pile up over reuse: a second opening that added to the first would read
        // -180 at the left.
        for (int opening = 0; opening < 3; opening++) {
            background.Transform.SetParent(panel, false);
            background.Renew();
            background.Active = true;
            Assert.Equal(new(-90, 0, 90, 0), EdgesOf((UIRect)background.Transform));
            background.Active = false;
            background.Transform.SetParent(null);
        }
    }

    /// <summary>
    /// Outside a safe panel the offsets are insets, and the orientation picks the side:
    /// OnlyHorizontal gives 90 left in LandscapeLeft and -90 right in LandscapeRight. Inside one
    /// they are relative to a panel already inset, so None in LandscapeRight gives -20 and 90,
    /// which cancel its bottom and right insets.
    /// </summary>
    [Theory]
    [InlineData(SafeAreaType.All, false, ScreenOrientation.Portrait, 90, 10, -90, -10)]
    [InlineData(SafeAreaType.OnlyHorizontal, false, ScreenOrientation.LandscapeLeft, 90, 0, 0, 0)]
    [InlineData(SafeAreaType.OnlyHorizontal, false, ScreenOrientation.LandscapeRight, 0, 0, -90, 0)]
    [InlineData(SafeAreaType.OnlyHorizontal, false, ScreenOrientation.Portrait, 0, 0, 0, 0)]
    [InlineData(SafeAreaType.OnlyVerticalBilateral, false, ScreenOrientation.LandscapeLeft, 0, 10, 0, -10)]
    [InlineData(SafeAreaType.All, true, ScreenOrientation.LandscapeRight, 90, 0, 0, -20)]
    [InlineData(SafeAreaType.OnlyHorizontal, true, ScreenOrientation.Portrait, 0, -20, 0, 0)]
    [InlineData(SafeAreaType.OnlyVertical, true, ScreenOrientation.LandscapeLeft, -90, 0, 0, 0)]
    [InlineData(SafeAreaType.None, true, ScreenOrientation.LandscapeRight, 0, -20, 90, 0)]
    public void Some_edges_only(SafeAreaType type, bool isInside, ScreenOrientation held, float left, float bottom, float right, float top) {
        if (isInside) {
            var area = panel.SceneObject.Add<UISafeArea>();
            area.safeBottom = 20;
        }
        var inner = Stretched(panel);
        Screen.Orientation = held;
        var special = inner.SceneObject.Add<UISpecialSafeArea>();
        special.SafeAreaType = type;
        // Clears whatever offsets adding the component may have left, so that ApplySafeArea starts
        // from zero with the type just set.
        inner.Fill();
        special.ApplySafeArea();
        Assert.Equal(new(left, bottom, right, top), EdgesOf(inner));
    }
}
