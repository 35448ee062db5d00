/*
 * Draws a ring across the edge of a terrace twice, once shown and once switched off, and compares
 * the two pictures at points around the ring. Where a point looks the same in both, the ring is
 * missing there. Drawing needs the off-screen mode, and the setup must be complete before the
 * first picture.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.Tests;

/// <summary>The ring that shows where she goes.</summary>
public sealed class RingPictureTests : IDisposable {
    readonly Run run = new();

    public void Dispose() {
        // Static, so the value set by the test would otherwise outlast its run.
        RenderPipeline.DepthReaders = 0;
        run.Dispose();
    }

    /// <summary>Half of it lies on a terrace, and the other half would be far down: seen from the side it is whole all the same.</summary>
    [Fact]
    public void At_the_edge_of_a_terrace_the_ring_is_whole() {
        run.Open(AppMode.OffScreen);
        RenderPipeline.DepthReaders = 1;
        var eye = new SceneObject("eye").Add<Camera>();
        eye.Transform.Position = new(-1.5f, 4, 0);
        eye.Transform.EulerAngles = new(60, 90, 0);
        // With a cube of size 1 about its centre, this top lies at y = 2 and ends at x = 0; the
        // lower one lies at 1.4. The half of the ring with x > 0 thus hangs 0.6 above the ground.
        Put("Cube", "materials/painted", new(-5, 1.5f, 0), new(10, 1, 10));
        Put("Cube", "materials/painted", new(0, 0.9f, 0), new(40, 1, 40));
        var ring = Put("town/aim", "materials/aim", new(0, 2, 0), new(0.5f, 1, 0.5f));
        Texture2D with = Picture();
        ring.Active = false;
        Texture2D without = Picture();
        // Steps of 15 degrees give 24 points, from 0 to 345.
        for (int angle = 0; angle < 360; angle += 15) {
            var (sin, cos) = MathF.SinCos(angle * MathF.PI / 180);
            // Beyond the edge, where cos > 0, the point is taken 0.03 lower than on the terrace.
            var at = eye.WorldToScreen(new(0.465f * cos, cos > 0 ? 1.97f : 2, 0.465f * sin));
            var (x, y) = ((int)at.X, (int)at.Y);
            Assert.True(Vector4.Distance(with.GetPixel(x, y), without.GetPixel(x, y)) > 0.1f, $"it is torn at {angle}");
        }

        static SceneObject Put(string mesh, string material, Vector3 place, Vector3 size) {
            var renderer = new SceneObject(mesh).Add<MeshRenderer>();
            (renderer.Mesh, renderer.Material) = (Load<Mesh>(mesh), Load<Material>(material));
            (renderer.Transform.Position, renderer.Transform.LocalScale) = (place, size);
            return renderer.SceneObject;
        }

        // The first bundle that yields a T wins; the built-in asset is asked for only when none
        // does.
        static T Load<T>(string name) where T : Asset =>
            Bundle.All.Select(bundle => bundle.Load(name, typeof(T))).OfType<T>().FirstOrDefault() ?? Asset.BuiltIn<T>(name)!;

        // The frames come first, so that a change of ring.Active is in the picture.
        static Texture2D Picture() {
            App.RunFrames(2);
            return Texture2D.CopyOf(RenderTexture.Screen);
        }
    }
}
