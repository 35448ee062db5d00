/*
 * OnStart makes a material, a ball, a cube and a label for each entry of the table, all in one
 * row. OnLateUpdate then turns the cubes and keeps each label below its ball on the screen.
 * Materials and textures made here are gathered in own, and OnDestroyed destroys them.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Showcase;

/// <summary>The same two shapes with each built-in shader, and its name below.</summary>
public sealed class ShadersShowcase : Component {
    static readonly (string Name, string Colour)[] shaders = [
        ("Standard", "#FFFFFF"), ("Unlit/Texture", "#FFFFFF"), ("Unlit/Colour", "#3FA7A3"),
        ("Skybox/Panoramic", "#FFFFFF"), ("Loading", "#FFFFFF"), ("Error", "#FFFFFF")
    ];

    readonly List<(Label Label, Transform Thing)> names = [];
    readonly List<Transform> turning = [];
    readonly List<Asset> own = [];

    protected override void OnStart() {
        var (tiles, around) = (Tiles(256, 32), Tiles(1024, 4));
        // Replaces the trilinear filter that Tiles sets, for this texture only.
        around.Filter = TextureFilter.Point;
        var canvas = new SceneObject("Canvas").Add<Canvas>();
        canvas.ReferenceSize = new(1920, 1080);
        for (int i = 0; i < shaders.Length; i++) {
            var (name, colour) = shaders[i];
            var material = new Material(Shader.Find(name));
            own.Add(material);
            if (name != "Error") material.SetColour("_Color", Colour.Parse(colour));
            if (name is not "Unlit/Colour" and not "Error") material.SetTexture("_MainTex", tiles);
            if (name == "Skybox/Panoramic") {           // hides nothing, so it comes after the sky; a thing shows a small part of its picture
                material.Queue = 3000;
                material.SetTexture("_MainTex", around);
            }
            // Centres the row on 0: six shaders stand from -5.75 to 5.75, 2.3 apart.
            float x = (i - (shaders.Length - 1) / 2f) * 2.3f;
            var ball = Thing("Sphere", new(x, 1.15f, 0), 1.5f, material);
            turning.Add(Thing("Cube", new(x, 3.06f, 2), 1.2f, material));
            var label = Pieces.Text(canvas.Transform, name, 32, Pieces.Ink, TextAlign.Centre | TextAlign.Middle);
            label.Rect.SetAnchors(default, default);
            label.Rect.Size = new(280, 40);
            names.Add((label, ball));
        }
    }

    protected override void OnLateUpdate() {
        // 30 degrees a second, so a full turn takes 12 seconds.
        foreach (var thing in turning) thing.EulerAngles = new(0, (float)Time.Game * 30 % 360, 0);
        foreach (var (label, thing) in names) {
            // Projected anew in each frame, so the names follow when the camera moves. The depth
            // is dropped.
            var at = Camera.Main!.WorldToScreen(thing.Position - new Vector3(0, 1.45f, 0));
            label.Transform.Position = new(at.X, at.Y, 0);
        }
    }

    protected override void OnDestroyed() { foreach (var asset in own) asset.DestroyNow(); }

    /// <summary>
    /// The mesh is a built-in one and is not put into own; only the material given here is.
    /// </summary>
    static Transform Thing(string mesh, Vector3 place, float size, Material material) {
        var renderer = new SceneObject(mesh).Add<MeshRenderer>();
        (renderer.Mesh, renderer.Material) = (Asset.BuiltIn<Mesh>(mesh), material);
        (renderer.Transform.Position, renderer.Transform.LocalScale) = (place, new(size));
        return renderer.Transform;
    }

    // Four warm colours in a pattern that shows how a texture lies.
    Texture2D Tiles(int side, int tile) {
        var gap = Colour.Parse("#8D8A86");
        Colour[] colours = [Colour.Parse("#F4E3C8"), Colour.Parse("#C8563C"), Colour.Parse("#5C8FC9"), Colour.Parse("#FFB45A")];
        var texture = new Texture2D(side, side, mips: true) { Name = "Tiles", Filter = TextureFilter.Trilinear };
        var pixels = new Colour[side * side];
        for (int y = 0; y < side; y++)
            for (int x = 0; x < side; x++) {
                // The gap lies along two sides of each tile: 2 pixels for a tile of 32, and 1
                // pixel for a tile of 4, where only the remainder 0 is below 0.25.
                bool isGap = x % tile < tile / 16f || y % tile < tile / 16f;
                // The product of column and row makes the rows differ in more than a shift: row 0
                // takes colours 0, 1, 2, 3 and row 1 takes 3, 1, 3, 1.
                pixels[y * side + x] = isGap ? gap : colours[(x / tile + y / tile * 3 + x / tile * (y / tile)) % 4];
            }
        texture.SetPixels(pixels);
        texture.Upload();
        // Taken into own here, so callers need not destroy it.
        own.Add(texture);
        return texture;
    }
}
