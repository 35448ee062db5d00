/*
 * Checks that a blur panel, which switches the interface's canvas off while it waits for its
 * picture, switches it on again when closed early.
 */
using Client.Stage;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;

namespace Stage.Tests.Render;

public sealed class CaptureTests : EngineTest {
    [Fact]
    public void A_panel_that_closes_before_its_picture_is_there_gives_the_interface_back() {
        CaptureBlurManager.Instance.Init(new Material(null));
        var canvas = new SceneObject("Interface").Add<Canvas>();
        var panel = new SceneObject("Panel", canvas.Transform) { Active = false };
        // Set while the panel is still inactive, so it holds when activation starts the capture.
        panel.Add<UICaptureBlur>().IsInCludeUI = true;
        panel.Active = true;
        Assert.False(canvas.Enabled);
        panel.Active = false;
        Assert.True(canvas.Enabled);
    }
}
