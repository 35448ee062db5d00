/*
 * Takes the grass tool through a whole session: the complaint when its inputs are absent, the
 * picture of the ground, the planting and two ways of clearing. The steps build on each other,
 * since the later ones count what was planted before. The ground is 16 metres square around X 100
 * and the mask has 16 by 16 pixels, so one pixel covers one metre.
 */
using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;

namespace Client.Tests.Stage.Environment;

public sealed class GrassToolTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 64, Height = 64 }) {
    [Fact]
    public void Grass_grows_on_the_ground_where_the_mask_is_bright_and_goes_again() {
        var ground = new SceneObject("Ground") { Transform = { Position = new(100, 5, 0), LocalScale = new(16, 2, 16) } };
        var renderer = ground.Add<MeshRenderer>();
        (renderer.Mesh, renderer.Material) = (Asset.BuiltIn<Mesh>("Cube"), new(Shader.Find("Unlit/Colour")));
        renderer.Material!.SetColour("_Color", new(0, 1, 0));
        var mask = new Texture2D(16, 16);
        for (int x = 0; x < 16; x++) for (int y = 0; y < 16; y++) mask.SetPixel(x, y, x is > 3 and < 12 && y is > 3 and < 12 ? Colour.White : Colour.Black);
        var tool = new SceneObject("Grass").Add<RD_GrassInstantiator>();
        tool.GenerateGrass();
        Assert.Contains("missing", TakeError());
        (tool.target, tool.grassMask) = (ground, mask);
        (tool.grassPrefab, tool.grassMaterial) = (Asset.BuiltIn<ObjectTemplate>("Cube"), new(Asset.BuiltIn<Shader>("Standard")));
        (tool.randomWeight, tool.grassCount) = (-1, 60);

        tool.GenerateTexture();
        var picture = Assert.IsType<Texture2D>(tool.grassMaterial.GetTexture("_GroundMap"));
        Assert.Equal(128, picture.Width);
        Assert.True(picture.GetPixel(64, 64) is { G: > 0.1f, R: < 0.1f });
        // Both corners carry the height of the underside, 5 - 1 = 4; only X and Z span the ground.
        Assert.Equal(new Vector4(92, 4, -8, 0), tool.grassMaterial.GetVector("_worldBeginPos"));
        Assert.Equal(new Vector4(108, 4, 8, 0), tool.grassMaterial.GetVector("_worldEndPos"));

        tool.GenerateGrass();
        Assert.Equal(60, tool.Transform.ChildCount);
        for (int i = 0; i < 60; i++) {
            var grass = tool.Transform.Child(i);
            // Mask pixels 4 to 11 are bright, which is X 96 to 104 and Z -4 to 4. Z fills first:
            // blade 59 stands at X 96 + 59 / 8 = 103 and Z -4 + 59 % 8 = -1, on the top at 5 + 1 =
            // 6.
            Assert.Equal(new Vector3(96 + i / 8, 6, -4 + i % 8), grass.Position);
            Assert.InRange(grass.LocalScale.Y, 3, 4);
        }
        Assert.Empty(Scene.FindAll<MeshCollider>());

        var bed = new SceneObject("Bed", tool.Transform).Transform;         // makers sort what they planted
        while (tool.Transform.ChildCount > 1) tool.Transform.Child(0).SetParent(bed);
        // One call need not take anything away, so it is repeated, 20 times at most, until a blade
        // or the bed itself is gone.
        for (int i = 0; i < 20 && bed.Alive() && bed.ChildCount == 60; i++) tool.DestroyedHalfGrass();
        Assert.True(!bed.Alive() || bed.ChildCount < 60);
        tool.DestroyedAllGrass();
        Assert.Equal(0, tool.Transform.ChildCount);
    }
}
