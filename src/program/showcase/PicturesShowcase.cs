/*
 * Builds a small scene from built-in meshes and then moves it each frame. OnCreated calls the four
 * Make methods, which fill the lists of tiles, panes and pools and set the middle lantern and the
 * second camera. OnUpdate relies on all of these: it colours the tiles, turns the panes, tells the
 * pools of light where the lantern is, and moves the camera that draws the easel's picture. Show
 * is the common helper that makes one object with a mesh, a material, a place and a size.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Showcase;

/// <summary>
/// The yard of a lantern maker: lamps that swing and light the wall, panes of coloured glass, a wall of tiles that changes
/// its colours, all in one draw, and a second camera whose picture stands on the easel.
/// </summary>
public sealed class PicturesShowcase : Component {
    const int Across = 34, Up = 13;
    const float Paving = 0.05f;

    static readonly Colour[] paints = [
        Colour.Parse("#5C8FC9"), Colour.Parse("#3FA7A3"), Colour.Parse("#FFD2A1"), Colour.Parse("#C8563C"), Colour.Parse("#F4E3C8")
    ];

    /// <summary>
    /// Kept row by row from the bottom, Across tiles to a row; OnUpdate works out a tile's column
    /// and row from its index, so the order must stay as MakeTiles adds them.
    /// </summary>
    readonly List<MeshRenderer> tiles = [];
    readonly List<Transform> panes = [];
    readonly List<Material> pools = [];
    Transform middle = null!;
    Camera above = null!;

    protected override void OnCreated() {
        MakeTiles();
        MakeGlass();
        MakeLanterns();
        MakeEasel();
    }

    // Waves of colour run over the wall. Every tile is a renderer with a colour of its own.
    protected override void OnUpdate() {
        // The remainder is taken before the cast, so that the float stays small enough for fine
        // steps after a long run.
        float time = (float)(Time.Game % 3600);
        for (int i = 0; i < tiles.Count; i++) {
            var (x, y) = (i % Across, i / Across);
            // The two sines and the 2 give 0 to 4, hence at runs from 0 to 3.999. Its whole part
            // is at most 3, so the paint after it still exists; with 5 - 1 as the factor, a full
            // peak would read past the end. With both sines at 0, at is 1.9995, almost wholly the
            // third paint.
            float at = (MathF.Sin(x * 0.21f + time * 0.5f) + MathF.Sin(y * 0.34f - time * 0.33f + x * 0.07f) + 2) / 4 * (paints.Length - 1.001f);
            // The tint goes to the renderer's own values because all tiles are given one material.
            tiles[i].Values.SetColour("_Tint", Colour.Lerp(paints[(int)at], paints[(int)at + 1], at % 1));
        }
        // Each pane turns up to 28 degrees either way, 1.3 radians of phase apart from its
        // neighbour.
        for (int i = 0; i < panes.Count; i++) panes[i].LocalRotation = Quaternion.Euler(0, 28 * MathF.Sin(time * 0.6f + i * 1.3f), 0);
        // Sent every frame since the lantern hangs from a swaying hook; the fourth number is the
        // height of the paving.
        foreach (var pool in pools) pool.SetVector("_Lamp", new(middle.Position, Paving));
        // An ellipse, 8 wide and 2 deep, taken in about 31 seconds. The position is set before
        // LookAt, which turns the camera from where it then stands.
        above.Transform.Position = new(4 * MathF.Sin(time * 0.2f), 5.5f, -5 + MathF.Cos(time * 0.2f));
        above.Transform.LookAt(new(0, 1, 2));
    }

    void MakeTiles() {
        var look = new Material(Shader.Find("Showcase/Tile"));
        for (int i = 0; i < Across * Up; i++) {
            // The division i / Across is in whole numbers and gives the row: tile 35 is in column
            // 1, row 1. Tiles stand 0.2 apart, centred on x 0.
            var tile = Show("Tile", "Cube", look, new((i % Across - (Across - 1) / 2f) * 0.2f, 0.45f + i / Across * 0.2f, 3.03f), new(0.185f, 0.185f, 0.07f));
            tile.Shadows = ShadowMode.Off;
            tiles.Add(tile);
        }
    }

    void MakeGlass() {
        Colour[] colours = [new(0.25f, 0.65f, 0.64f, 0.55f), new(1, 0.7f, 0.35f, 0.5f), new(0.78f, 0.34f, 0.24f, 0.5f)];
        for (int i = 0; i < colours.Length; i++) {
            var glass = new Material(Shader.Find("Showcase/Glass"));
            glass.SetColour("_Color", colours[i]);
            var pane = Show("Pane", "Cube", glass, new(-0.95f + i * 0.95f, 1.13f, -0.2f - i * 0.25f), new(0.95f, 1.2f, 0.03f));
            pane.Shadows = ShadowMode.Off;
            panes.Add(pane.Transform);

            // Pane and pool share a colour but not a material, and each pane has its own pair, as
            // both colours are set on the material.
            var pool = new Material(Shader.Find("Showcase/Glass light"));
            pool.SetColour("_Color", colours[i]);
            pools.Add(pool);
            var thrown = Show("Light", "Quad", pool, default, Vector3.One);
            thrown.Shadows = ShadowMode.Off;
            // As a child of the pane, the pool follows its turning.
            thrown.Transform.SetParent(pane.Transform, false);
        }
    }

    // They hang behind the glass; the one in the middle shines through it.
    void MakeLanterns() {
        var paper = new Material(Shader.Find("Standard"));
        paper.SetColour("_Color", Colour.Parse("#FFC27A"));
        paper.SetColour("_Glow", Colour.Parse("#FF9A45"));
        var wood = new Material(Shader.Find("Standard"));
        wood.SetColour("_Color", Colour.Parse("#6E3B2C"));
        for (int i = 0; i < 3; i++) {
            var hook = new SceneObject("Hook");
            hook.Transform.Position = new(-2.2f + i * 2.2f, 3.05f, 0.8f);
            hook.Add<Sway>().Seconds = 2.6f + i * 0.3f;
            // The places of cord and lantern count from the hook, so both hang below it and swing
            // with it.
            Show("Cord", "Cylinder", wood, new(0, -0.2f, 0), new(0.015f, 0.2f, 0.015f)).Transform.SetParent(hook.Transform, false);
            var lantern = Show("Lantern", "Sphere", paper, new(0, -0.55f, 0), new(0.42f, 0.46f, 0.42f));
            lantern.Transform.SetParent(hook.Transform, false);
            if (i == 1) middle = lantern.Transform;
            var lamp = lantern.SceneObject.Add<Light>();
            (lamp.Kind, lamp.Colour, lamp.Intensity, lamp.Range) = (LightKind.Point, Colour.Parse("#FFB45A"), 1.5f, 5);
            // The lamp sits in the middle of the paper sphere, which would otherwise stand as a
            // shadow caster all around it.
            lantern.Shadows = ShadowMode.Off;
        }
    }

    void MakeEasel() {
        // 512 by 384 is 4 to 3, as is the canvas of 1.8 by 1.35 below; change both together, or
        // the picture is stretched.
        var picture = new RenderTexture(512, 384, depth: true, mips: true) { Name = "Easel" };
        above = new SceneObject("Painter's eye").Add<Camera>();
        (above.Target, above.FieldOfView, above.Far) = (picture, 50, 200);
        var canvas = new Material(Shader.Find("Unlit/Texture"));
        canvas.SetTexture("_MainTex", picture);
        var easel = Show("Canvas", "Quad", canvas, new(-4, 1.47f, -2.33f), new(1.8f, 1.35f, 1));
        easel.Transform.LocalRotation = Quaternion.Euler(8, 0, 0);
    }

    static MeshRenderer Show(string name, string mesh, Material material, Vector3 place, Vector3 size) {
        var shown = new SceneObject(name).Add<MeshRenderer>();
        (shown.Mesh, shown.Material) = (Asset.BuiltIn<Mesh>(mesh), material);
        (shown.Transform.LocalPosition, shown.Transform.LocalScale) = (place, size);
        return shown;
    }
}
