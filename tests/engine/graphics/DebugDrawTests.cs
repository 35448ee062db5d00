/*
 * Checks how long debug lines stay and whether things in front hide them. The constructor sets up
 * a camera that sees 4 x 4 metres and a grey wall over the right half of the picture, and the
 * lines run behind that wall. Seen draws one picture and looks at one column beside the wall and
 * one on it, so each call also uses up some of the time of a line.
 */
using System.Numerics;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Engine.Tests;

/// <summary>
/// Its line lies behind the wall too, and is drawn only while ShowShapes is on.
/// </summary>
public sealed class DebugDrawTests : EngineTest {
    sealed class Marked : Component, IDebugShapes { public void DrawShapes() => DebugDraw.Line(new(-5, 1.5f, 5), new(5, 1.5f, 5), new(0, 0, 1)); }

    public DebugDrawTests() : base(new AppOptions { Mode = AppMode.OffScreen, Width = 64, Height = 64 }) {
        var eye = new SceneObject("eye").Add<Camera>();
        (eye.Orthographic, eye.HalfHeight, eye.Clear, eye.Background) = (true, 2, CameraClear.Colour, Colour.Black);
        var wall = new SceneObject("wall").Add<MeshRenderer>();
        (wall.Mesh, wall.Material) = (Asset.BuiltIn<Mesh>("Cube"), new Material(Shader.Find("Unlit/Colour")));
        wall.Material.SetColour("_Color", new Colour(0.2f, 0.2f, 0.2f));
        wall.Transform.Position = new(1, 0, 3);
        wall.Transform.LocalScale = new(2, 4, 1);
    }

    // The brightest colour on the way from bottom to top, left and right, where the wall is.
    static (Colour Left, Colour Right) Seen() {
        // 64 pixels for 4 metres make 16 per metre: column 10 is at about x = -1.3, and column 50
        // at about 1.2, on the wall.
        App.RunFrames(1);
        var picture = Texture2D.CopyOf(RenderTexture.Screen);
        Colour Column(int x) => Enumerable.Range(0, 64).Select(y => picture.GetPixel(x, y)).MaxBy(c => c.R + c.G + c.B);
        return (Column(10), Column(50));
    }

    [Fact]
    public void Lines_are_seen_for_their_time_and_hidden_on_request() {
        var (wall, nothing) = (new Colour(0.2f, 0.2f, 0.2f), Colour.Black);
        DebugDraw.Line(new(-5, 0.5f, 5), new(5, 0.5f, 5), new(1, 0, 0));
        // Without a time a line lasts for one picture, and without hidden it shines through the
        // wall.
        Assert.Equal((new(1, 0, 0), new(1, 0, 0)), Seen());
        Assert.Equal((nothing, wall), Seen());
        // 0.025 seconds are enough for two pictures and not for a third. As it is hidden, the
        // right column shows the wall throughout.
        DebugDraw.Line(new(-5, 0.5f, 5), new(5, 0.5f, 5), new(0, 1, 0), seconds: 0.025f, hidden: true);
        Assert.Equal((new(0, 1, 0), wall), Seen());
        Assert.Equal((new(0, 1, 0), wall), Seen());
        Assert.Equal((nothing, wall), Seen());
        new SceneObject().Add<Marked>();
        DebugDraw.ShowShapes = true;
        Assert.Equal((new(0, 0, 1), new(0, 0, 1)), Seen());
    }
}
