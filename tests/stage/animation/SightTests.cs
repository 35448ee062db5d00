/*
 * Checks that a part out of sight may skip its pose, but is right in the first picture that shows
 * it. A camera looks away while a clip runs, then turns round for one frame. The pose is compared
 * in memory and in the texture, once with a node on the hand and once without.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Tests;
using Vexmoor.DOTSAnimation;

namespace Stage.Tests.Animation;

public sealed class SightTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 64, Height = 64 }) {
    /// <summary>From the first picture on. Whoever has nodes is never behind: what hangs there may be seen when he isn't.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public unsafe void Who_comes_into_sight_is_drawn_as_he_stands_now(bool hasTool) {
        using var files = new Files();
        var tool = new SceneObject("Grip").Transform;
        var part = files.Part(nodes: hasTool ? new() { ["Grip"] = tool } : null);
        var renderer = part.Proxy!.Renderer.MeshRenderer;
        (renderer.Mesh, renderer.Material) = (Asset.BuiltIn<Mesh>("Cube"), new(Shader.Find("Unlit/Colour")));
        // Half a turn about Y makes the camera look away from the part at the origin.
        var eye = new SceneObject("Eye") {
            Transform = { Position = new(0, 0, -5), Rotation = Quaternion.CreateFromYawPitchRoll(MathF.PI, 0, 0) },
        }.Add<Camera>();
        part.Play("raise.vacf");
        App.RunFrames(10, 0.1f);
        // The clip turns 45 degrees a second, so the clip's time gives the angle that is due.
        float unseen = 45 * part.Proxy.AnimationTime;
        // With a node the pose must be current even unseen: the grip, 2 metres out, is at -2 sin
        // of the angle. Without one, the matrices may stay near the start.
        if (hasTool) Assert.Equal(-2 * MathF.Sin(unseen * MathF.PI / 180), tool.LocalPosition.X, 0.01f);
        else Assert.InRange(Files.Drawn(part, 1).Degrees, 0, 10);
        eye.Transform.Rotation = Quaternion.Identity;
        App.RunFrames(1, 0.1f);
        float turned = 45 * part.Proxy.AnimationTime, sine = MathF.Sin(turned * MathF.PI / 180);
        // Guards the test itself: the clip must have moved on well past the stale pose.
        Assert.InRange(turned, 30, 60);
        Assert.Equal(turned, Files.Drawn(part, 1).Degrees, 0.1f);
        if (hasTool) Assert.Equal(-2 * sine, tool.LocalPosition.X, 0.01f);
        var matrices = DOTSAnimationManager.Instance!.SkinMatrices;
        // One pixel further is the second row of the arm's matrix, whose first value is the sine.
        int pixel = SkinMatricesTextureLayout.ComputePixelIndex(part.Proxy.Data->SkinMatricesOffset + 1, matrices.Texture.Width, matrices.GroupHeight) + 1;
        Assert.Equal(sine, Texture2D.CopyOf(matrices.Texture).GetPixel(pixel % matrices.Texture.Width, pixel / matrices.Texture.Width).R, 0.01f);
        part.Dispose();
        DOTSAnimationManager.Instance.Release();
    }
}
