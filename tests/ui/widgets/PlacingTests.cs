/*
 * Plays mouse input against a floor and one box, and compares what the input handler reports. The
 * constructor sets up the camera, the colliders and callbacks that append to told; See turns world
 * points into the screen points to click. The single test goes through clicks, a drag, a drag
 * begun by code, and input over a button, clearing told between the stages.
 */
using System.Numerics;
using Client.UI;
using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;

namespace Client.Tests;

/// <summary>Things on a grid in the world, under a mouse that looks down on them.</summary>
public sealed class PlacingTests : EngineTest {
    readonly List<string> told = [];
    readonly Camera eye;
    readonly NoviceChallenge_PlaceGame_InputHandler hand;

    public PlacingTests() {
        eye = new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>();
        eye.Transform.SetPose(new(4, 20, 4), Quaternion.Euler(90, 0, 0));
        // The floor's top lies at y 0 and the box's at y 1, so See needs y 1 to aim at the box.
        Box("Floor", new(4, -0.5f, 4), new(20, 1, 20));
        Box("GoodsRoot_ID42_Box", new(5.5f, 0.5f, 5.5f), Vector3.One);
        hand = new SceneObject("hand").Add<NoviceChallenge_PlaceGame_InputHandler>();
        hand.groundLayerMask = -1;
        hand.OnGridClick = (a, b) => told.Add($"click {a} {b}");
        hand.OnModelDragBegin = (a, b) => told.Add($"begin {a} {b}");
        hand.OnDragRelease = () => told.Add("release");
        App.RunFrames(1);
    }

    static void Box(string name, Vector3 at, Vector3 size) {
        var box = new SceneObject(name).Add<BoxCollider>();
        (box.Transform.Position, box.Size) = (at, size);
    }

    Vector2 See(float x, float z, float y = 0) { var at = eye.WorldToScreen(new(x, y, z)); return new(at.X, at.Y); }

    [Fact]
    public void Clicks_and_pulls_tell_of_things_and_cells() {
        Vector3 ground = default;
        Vector3? top = null;
        hand.OnWorldHit = (x, y, z) => ground = new(x, y, z);
        // Keeps the first hit only, while ground above is overwritten by later ones.
        hand.OnGridHit = (_, x, y, z) => top ??= new(x, y, z);
        foreach (var at in (Vector2[])[See(2.5f, 0.2f), See(5.5f, 5.5f, 1)]) Mouse.Click(at.X, at.Y);
        Vector2 from = See(5.5f, 5.5f, 1), to = See(1.5f, 2.5f);
        Mouse.Press(from.X, from.Y);
        Mouse.Pull(to.X, to.Y, steps: 16);
        Mouse.Release();
        // Cells count from 1, so x 2.5 and z 0.2 make 3 and 1. The box reports the 42 in its name
        // and 0. A drag ends without a click.
        Assert.Equal(["click 3 1", "click 42 0", "begin 42 0", "release"], told);
        Assert.True(Vector3.Distance(ground, new(1.5f, 0, 2.5f)) < 0.05f);
        Assert.Equal(1.01f, top!.Value.Y, 0.011f);      // it was over the thing at first

        told.Clear();
        // With the drag already begun by code, a press and release count only as its end.
        hand.BeginDrag();                               // out of a list, which has just been pressed
        Mouse.Click(from.X, from.Y);
        Assert.Equal(["release"], told);

        told.Clear();
        var button = Mouse.Plate(Mouse.NewCanvas().Transform, to.X, to.Y, 40, 40).SceneObject.Add<Button>();
        Mouse.Click(to.X, to.Y);
        button.PassesClickOn = true;
        Mouse.Press(to.X, to.Y);
        // Switching the handler off between press and release has to forget the press.
        hand.Enabled = false;
        hand.Enabled = true;
        Mouse.Release();
        Assert.Empty(told);
    }
}
