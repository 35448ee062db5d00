/*
 * Checks that a press changes the rendered picture within a single frame. A lamp fills the 64 by
 * 64 off-screen picture and turns from red to green in Light, reached through its click-down event
 * for the mouse or the Jump action for the key. Seen then reads back the middle pixel.
 */
using Client.UI;
using Engine;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;

namespace Client.Tests;

public sealed class PressToPictureTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 64, Height = 64 }) {
    [Theory]
    [InlineData(Key.Space), InlineData(Key.MouseLeft)]
    public void The_next_picture_shows_what_a_press_does(Key key) {
        var lamp = new SceneObject("lamp", new SceneObject().Add<Canvas>().Transform).Add<Image>();
        lamp.Rect.Fill();
        lamp.Colour = new(1, 0, 0);
        lamp.SceneObject.Add<ClickEvent>().OnClickDown.Add(Light);
        var manager = new SceneObject().Add<InputSystemManager>();
        (manager.defaultSetting, manager.keyDisplayMappingAsset) = (new(), new());
        manager.defaultSetting.Maps.AddRange([new() { Name = "TQ5", Actions = [new("Jump", "<Keyboard>/space")] }, new() { Name = "TQ5_Fixed" }]);
        manager.LoadInputActionAsset();
        manager.AddInputAction("Jump", InputEventType.Start, _ => Light());
        // The pointer must rest on the lamp before the press, or the mouse case would hit nothing.
        SimulatedInput.MoveMouse(32, 32);
        App.RunFrames(2);
        Assert.Equal((1f, 0f), Seen());
        SimulatedInput.Press(key);
        App.RunFrames(1);
        Assert.Equal((0f, 1f), Seen());

        void Light() => lamp.Colour = new(0, 1, 0);
    }

    static (float Red, float Green) Seen() {
        // Rounding the channels to 0 or 1 absorbs small colour differences from rendering.
        var pixel = Texture2D.CopyOf(RenderTexture.Screen).GetPixel(32, 32);
        return (MathF.Round(pixel.R), MathF.Round(pixel.G));
    }
}
