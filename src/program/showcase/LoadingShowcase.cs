using System.Numerics;
using Client.Content;
using Engine;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Showcase;

/// <summary>
/// Rides along a coast without an end. Everything on it is asked for by its path when it comes near, and given back when
/// it lies behind. The panel shows what the resource manager does meanwhile.
/// </summary>
public sealed partial class LoadingShowcase : Component {
    const float Speed = 9, Fast = 45, Piece = 12;       // metres a second, metres of coast that come together
    const float Rise = 2.4f, Depth = 8;                 // out of the ground: seconds, metres
    const int Ahead = 3, Planned = 9, Behind = 1;       // pieces that are there, and those where frames stand for houses to come

    [Stored] public Transform? Eye, Sea, Coast;
    /// <summary>Stands where a house will be.</summary>
    [Stored] public Mesh? Frame;
    [Stored] public Material? FrameLook;

    readonly Queue<(int Number, List<ResHandle> Things)> pieces = new();
    readonly List<(Transform Transform, Vector3 Place, double Since)> rising = [];
    readonly ShowcaseFiles files = new();
    readonly LoadingPanel panel = new();
    readonly Queue<SceneObject> frames = new();
    int next = -Behind, framed = -Behind, gone;
    float way, speed = Speed;

    protected override void OnStart() => StartRoutine(files.Open());

    protected override void OnUpdate() {
        if (!files.IsReady) return;
        float wanted = Input.IsDown(Key.Up) || Input.IsDown(Key.W) ? Fast : Input.IsDown(Key.Down) || Input.IsDown(Key.S) ? 0 : Speed;
        speed += (wanted - speed) * Math.Min(1, Time.Delta * 2);
        way += speed * Time.Delta;
        Eye!.Position = Eye.Position with { Z = way };
        Sea!.Position = Sea.Position with { Z = way };
        Coast!.Position = Coast.Position with { Z = way };
        int here = (int)MathF.Floor(way / Piece);
        for (; framed <= here + Planned; framed++) frames.Enqueue(Plan(framed));
        while (frames.Count > Planned - Ahead + 2) frames.Dequeue().Destroy();       // more than are to come: houses rise into their frames
        for (; next <= here + Ahead; next++) pieces.Enqueue((next, Furnish(next)));
        while (pieces.Peek().Number < here - Behind) foreach (var thing in pieces.Dequeue().Things) Drop(thing);
        files.Update();
        RiseAll();
    }

    protected override void OnDestroyed() {
        foreach (var (_, things) in pieces) foreach (var thing in things) thing.Dispose();
        files.Close();
    }

    protected override void OnGui() { if (files.IsReady) panel.Draw(rising.Count, gone, speed); }

    // ---- coming and going ----

    void Ask(List<ResHandle> into, string name, Vector3 place, float turn, float size = 1) {
        var handle = NewResourceManager.Instance.AsyncLoadAsset(name + ".prefab", found => {
            if (found.SceneNodeInstance is not { } instance) return;
            instance.Transform.SetPose(place - new Vector3(0, Depth, 0), Quaternion.Euler(0, turn, 0));
            instance.Transform.LocalScale = new(size);
            rising.Add((instance.Transform, place, Time.Game));
        });
        into.Add(handle);
    }

    void Drop(ResHandle thing) {
        if (thing.SceneNodeInstance is { } instance) rising.RemoveAll(g => g.Transform == instance.Transform);
        thing.Dispose();
        gone++;
    }

    void RiseAll() {
        for (int i = rising.Count - 1; i >= 0; i--) {
            var (transform, place, since) = rising[i];
            float t = Calc.Clamp((float)(Time.Game - since) / Rise, 0, 1);
            transform.Position = place - new Vector3(0, Depth * (1 - t) * (1 - t), 0);
            if (t == 1) rising.RemoveAt(i);
        }
    }

    // ---- the coast ----

    SceneObject Plan(int number) {
        var frame = new SceneObject("Frame", Transform);
        var (place, turn) = HomeAt(number, new(Seed(number)));
        frame.Transform.SetPose(place, Quaternion.Euler(0, turn, 0));
        var renderer = frame.Add<MeshRenderer>();
        (renderer.Mesh, renderer.Material, renderer.Shadows) = (Frame, FrameLook, ShadowMode.Off);
        return frame;
    }

    static int Seed(int number) => number * 7919 + 13;

    // Of the row next to the sea. The first that chance decides of a piece.
    static (Vector3 Place, float Turn) HomeAt(int number, Random random) =>
        (new(-14, 4.7f, number * Piece + 1 + random.NextSingle() * 3), 81 + random.NextSingle() * 18);

    // Three districts take turns, so that what one of them alone has goes when it is behind.
    List<ResHandle> Furnish(int number) {
        var things = new List<ResHandle>(40);
        var random = new Random(Seed(number));
        float z = number * Piece;
        float Somewhere(float from, float to) => from + random.NextSingle() * (to - from);
        int district = (number + 1000) / 14 % 3;
        for (int row = 0; row < 3; row++) {
            var (home, turn) = HomeAt(number, random);
            home += new Vector3(-row * 16, row * 4 + (row == 2 ? 0.5f : 0), 0);
            Ask(things, row != 1 ? "house" : district == 1 ? "teahouse" : "cottage", home, turn);
            for (int i = 0; i < 2 + row; i++) {
                var spot = home + new Vector3(Somewhere(-5, 5), 0, Somewhere(5, 8));
                Ask(things, district == 1 ? "cypress" : "tree", spot, Somewhere(0, 360), Somewhere(0.7f, 1.1f));
            }
            for (int i = 0; i < 3; i++) {
                var spot = home + new Vector3(Somewhere(3.6f, 5), -0.1f, Somewhere(-4, 8));         // on the terrace, before the house
                Ask(things, district == 2 ? "rock" : "bush", spot, Somewhere(0, 360), Somewhere(0.4f, 0.8f));
            }
        }
        Ask(things, "paving", new(0, 1, z), 0);
        Ask(things, "post", new(6.4f, 1, z), 180);
        Ask(things, "lantern", new(5.5f, 4.05f, z), 0);
        for (int i = 0; i < 5; i++) {
            var spot = new Vector3(Somewhere(4.2f, 6.6f), 1, z + Somewhere(2, 5));
            Ask(things, i % 2 == 0 ? "barrel" : "crate", spot, Somewhere(0, 90), Somewhere(0.8f, 1.1f));
        }
        for (int i = 0; i < 2; i++) Ask(things, "boat", new(Somewhere(10, 17), 0.05f, z + i * 6 + Somewhere(0, 3)), Somewhere(-25, 25));
        if (number % 2 == 0) Ask(things, "sailboat", new(Somewhere(24, 60), 0, z + Somewhere(0, 10)), Somewhere(0, 360));
        return things;
    }
}
