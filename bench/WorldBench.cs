/*
 * Builders set up a world of a given count and return the action to be timed, so the setting up
 * stays out of the figure. Run and Changes hand them to Grow, which starts an app for each of the
 * three sizes, builds, lets BenchReport time the action, stops the app and prints how the cost
 * grew. Growth is the short form that AimsBench uses: two sizes in one app, and a bare ratio. An
 * action is called many times over, so each has to leave its world fit for the next call. A
 * builder makes scene objects, so it must run between App.Start and App.Stop.
 */
using System.Diagnostics;
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Maths;
using Engine.Motion;
using Engine.Scenes;
using Engine.UI;
using Kestrix.GameHost.AOI.Internal;

namespace Bench;

/// <summary>
/// What the same work costs in a world that is 4 and 16 times as large. Whoever adds a subsystem adds a line. What is neither seen
/// nor changed should cost nothing, and the rest at most in proportion. What still grows faster has the plainest walk through the same
/// data beside it: that grows too, since a large world doesn't fit into the processor's cache.
/// </summary>
public static class WorldBench {
    [Bench("world", "everything at 1, 4 and 16 times the number: what a frame costs more than an empty one, and for one thing")]
    public static void Run(BenchReport report) {
        // The largest set has 64,000 cubes in 43 layers, so it reaches from z -500 to -458 and
        // stays far on that side of the origin.
        Grow(report, "renderers out of sight", 4000, static (count, _) => { Cubes(count, new(0, 0, -500)); return Frame; });
        Grow(report, "renderers out of sight, one of them moves", 4000, static (count, _) => {
            var all = Cubes(count, new(0, 0, -500));
            return () => { Step(all[count / 2]); Frame(); };
        });
        Grow(report, "renderers in sight", 1000, static (count, _) => { Cubes(count, new(0, 0, 60)); return Frame; });
        Grow(report, "renderers in sight, each with its own material", 1000,
            static (count, _) => { Cubes(count, new(0, 0, 60), ownMaterials: true); return Frame; });
        Grow(report, "walking figures", 25, static (count, _) => { Figures(count); return Frame; });
        Grow(report, "labels that stay", 250, static (count, _) => { Labels(count); return Frame; });
        Grow(report, "labels, one of them changes", 250, static (count, _) => {
            var all = Labels(count);
            int frame = 0;
            // The text differs from the one before in every call, so no call sets a label to what
            // it says already. Both texts have two characters.
            return () => { all[count / 2].Text = (++frame & 1) == 0 ? "10" : "11"; Frame(); };
        });
        Grow(report, "colliders that move, each with a ray", 250, static (count, random) => {
            var all = new List<CapsuleCollider>();
            for (int i = 0; i < count; i++) {
                all.Add(new SceneObject().Add<CapsuleCollider>());
                // The side of the square grows with the root of the count, so each collider has 64
                // square units at every size: 250 lie on about 126 by 126, 4000 on about 506 by
                // 506. Otherwise a larger world would be a denser one too, and the two costs
                // couldn't be told apart.
                all[i].Transform.Position = new(random.Range(0f, 8) * MathF.Sqrt(count), 0, random.Range(0f, 8) * MathF.Sqrt(count));
            }
            return () => {
                // All of them move before the first ray is cast, so moves and rays don't take
                // turns within a frame.
                foreach (var c in all) Step(c.Transform);
                foreach (var c in all) Physics.RayCast(new(c.Transform.Position + Vector3.UnitY * 5, -Vector3.UnitY), out _, 20);
                Frame();
            };
        });
        Grow(report, "components that idle", 4000, static (count, _) => { for (int i = 0; i < count; i++) new SceneObject().Add<Idle>(); return Frame; });
        Grow(report, "objects made and destroyed", 1000, static (count, _) => () => {
            var all = new SceneObject[count];
            for (int i = 0; i < count; i++) all[i] = new SceneObject();
            // Destroyed within the same call, or the objects of earlier calls would pile up while
            // the time is taken.
            foreach (var o in all) o.DestroyNow();
        }, hasFrames: false);
        Grow(report, "entities that walk and see 50 m far", 250, static (count, random) => {
            var world = new AOIWorld(AOIAlogrithm.CrossLinkedList, 0);
            var places = new Vector3[count];
            var ids = new string[count];
            for (int i = 0; i < count; i++) {           // as densely in a large world as in a small one
                (ids[i], places[i]) = ($"{i:x24}", new(random.Range(0f, 20) * MathF.Sqrt(count), 0, random.Range(0f, 20) * MathF.Sqrt(count)));
                world.AddActor(ids[i], places[i], false, null);
                // With 400 square metres for each entity, a circle of 50 m holds about 20 of them
                // at every size, fewer at the edges. What one entity sees therefore doesn't grow
                // with the world.
                world.AddAOI(ids[i], AOIWorld.PRIMARY_AOI_NAME, new AOISettings { Radius = 50 });
            }
            int turns = 0;
            return (() => {
                // Twenty calls go one way and the next twenty back, so nobody gets farther than 5
                // m from where it began, however many calls are timed. Even entities walk along X,
                // odd ones along Z, so neighbours change.
                float step = turns++ / 20 % 2 == 0 ? 0.25f : -0.25f;
                for (int i = 0; i < count; i++) world.MoveActor(ids[i], places[i] += new Vector3(i % 2 == 0 ? step : 0, 0, i % 2 == 0 ? 0 : step));
            }, () => { foreach (string id in ids) seen = world.GetActor(id)!.Position; });
        }, "looking each one up by its id", hasFrames: false);
    }

    [Bench("world/changes", "what comes and goes at 1, 4 and 16 times the number")]
    public static void Changes(BenchReport report) {
        Grow(report, "listeners to the pointer that come and go in the same order", 250, Listeners, hasFrames: false);
        Grow(report, "handlers of one event that come and go", 250, Handlers, hasFrames: false);
        Grow(report, "children of one parent that move in any order", 1000, (count, random) => (Children(count, random), PlainChildren(count)),
            "a plain loop that writes to as many objects in that order", hasFrames: false);
    }

    internal static Action Listeners(int count, RandomSource random) {
        // Each delegate has a Box of its own as its target. Delegates with the same target and
        // method are equal, and Remove couldn't tell such listeners apart.
        var (trigger, all) = (new UIEvent(), Enumerable.Range(0, count).Select(static _ => (Action)new Box().Open).ToList());
        return () => {
            foreach (var listener in all) trigger.Add(listener);
            foreach (var listener in all) trigger.Remove(listener);
        };
    }

    internal static Action Handlers(int count, RandomSource random) {
        var events = new GlobalEvent.GlobalEventDispatcher<object>();
        var all = Enumerable.Range(0, count).Select(static _ => new GlobalEvent.QorvEventHandler<object>(static _ => { })).ToList();
        return () => {
            // All handlers share event 1, so the cost of a long list under one key shows, not that
            // of many keys.
            foreach (var handler in all) events.RegisterEvent(1, handler, false);
            foreach (var handler in all) events.UnregisterEvent(1, handler);
        };
    }

    internal static Action Children(int count, RandomSource random) {
        var (parent, other) = (new SceneObject().Transform, new SceneObject().Transform);
        Transform[] all = [.. Enumerable.Range(0, count).Select(_ => new SceneObject("", parent).Transform)];
        // PlainChildren shuffles as many items with the same seed, which gives the same order.
        // Change one and the other must follow, or the two ratios no longer compare.
        new Random(1).Shuffle(all);
        return () => {
            // After the loop the parents swap roles, so the next call moves every child back and
            // has as much to do as this one.
            foreach (var child in all) child.SetParent(other, keepWorldPose: false);
            (parent, other) = (other, parent);
        };
    }

    /// <summary>What is left when nothing is checked and nobody is told: each child has a place in a list, an object, and what it belongs to.</summary>
    internal static Action PlainChildren(int count) {
        // Place is the index of a child in the list that holds it now. Each child also has an
        // owner of its own, which stands for the object of a transform and costs a further jump in
        // memory.
        Plain?[] from = [.. Enumerable.Range(0, count).Select(static i => new Plain(new Plain(null)) { Place = i })], to = new Plain?[count];
        // A copy, since shuffling the list itself would break the match between Place and index.
        Plain[] all = [.. from!];
        new Random(1).Shuffle(all);
        return () => {
            int next = 0;
            foreach (var child in all) {
                // A child at place 7 whose turn comes first clears from[7], gets place 0 and goes
                // to to[0]; the next call clears from[0]. So after a call the old list is all null
                // and can be filled again once the two are swapped.
                from[child.Place] = null;
                child.Place = next;
                child.Owner!.Place = next;
                to[next++] = child;
            }
            (from, to) = (to, from);
        };
    }

    /// <summary>As large as a transform.</summary>
    sealed class Plain(Plain? owner) {
        public readonly Plain? Owner = owner;
        public int Place;
        /// <summary>
        /// The loop never touches it: it gives the object its size, so that fewer of them fit into
        /// the cache.
        /// </summary>
        public Matrix4 World = Matrix4.Identity;
    }

    /// <summary>
    /// Open must stay an instance method, although it uses nothing of the Box: a static one would
    /// make all listeners equal.
    /// </summary>
    sealed class Box { public void Open() => steps++; }

    sealed class Idle : Component;

    static void Frame() => App.RunFrames(1);

    /// <summary>
    /// Step counts the calls for all transforms together and turns round after 4096. One that moves
    /// alone gets about 41 units away, while each of 250 moves about 0.16 before the way back. It
    /// isn't set back between sizes.
    /// </summary>
    static int steps;
    static Vector3 seen;

    // There and back, so that nothing leaves its place for good.
    static void Step(Transform t) => t.Position += new Vector3((steps++ / 4096 & 1) == 0 ? 0.01f : -0.01f, 0, 0);

    /// <summary>How many times as much 16 times as many cost.</summary>
    internal static double Growth(BenchReport report, int number, Func<int, RandomSource, Action> build) {
        string folder = Directory.CreateTempSubdirectory("bench").FullName;
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder });
        // The larger world is built and timed first, and the smaller one in the same app after it.
        // Dividing two figures divides by the best of the second, and the result turns into its
        // own best, so this is best against best.
        try { return report.Time(build(number * 16, new(1))) / report.Time(build(number, new(1))); }
        finally {
            App.Stop();
            Directory.Delete(folder, true);
        }
    }

    /// <summary>
    /// Adds a plain action that does nothing, so that both kinds of builder go through the same
    /// code.
    /// </summary>
    static void Grow(BenchReport report, string what, int number, Func<int, RandomSource, Action> build, bool hasFrames = true) =>
        Grow(report, what, number, (count, random) => (build(count, random), static () => { }), "", hasFrames);

    static void Grow(BenchReport report, string what, int number, Func<int, RandomSource, (Action Work, Action Plain)> build, string plain, bool hasFrames) {
        var costs = new List<(int Count, Figure Cost)>();
        var plainCosts = new List<double>();
        foreach (int times in (ReadOnlySpan<int>)[1, 4, 16]) {
            string folder = Directory.CreateTempSubdirectory("bench").FullName;
            // A new app for each size, so that nothing left over from a smaller world is counted
            // in a larger one.
            App.Start(new AppOptions { Mode = AppMode.OffScreen, Width = 1280, Height = 720, PersistentFolder = folder });
            try {
                var eye = new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>();
                eye.Clear = CameraClear.Colour;
                // Taken with the camera there but before anything is built. It is deducted below,
                // so that a cost is what the things themselves add.
                double empty = hasFrames ? report.Time(Frame) : 0;
                var works = build(number * times, new(1));
                var figure = report.Time(works.Work);
                // Times vary, and a frame with things in it may come out faster than the empty
                // one; a negative cost would spoil the ratio.
                costs.Add((number * times, new(Math.Max(0, figure.Best - empty), Math.Max(0, figure.Usual - empty))));
                if (plain != "") plainCosts.Add(report.Time(works.Plain));
            } finally {
                App.Stop();
                Directory.Delete(folder, true);
            }
        }
        double least = hasFrames ? 5e-6 : 5e-7;         // frames differ by themselves
        // The costs stand in the order 1, 4, 16, so index 2 is the largest world. A last cost
        // below the limit ends the matter; a first one below it would make the ratio noise or a
        // division by zero. From 20 us to 400 us is told as 20.0 times, where 16.0 would be in
        // proportion.
        double first = costs[0].Cost, last = costs[2].Cost;
        string growth = last < least ? "nothing that one can measure"
            : first < least ? "too little at first to compare"
            : $"16 times as many cost {last / first:0.0} times as much";
        if (plain != "") growth += $", {plain} {plainCosts[2] / plainCosts[0]:0.0} times";
        string each = string.Join("; ", costs.Select(static c => $"{c.Count:N0} {c.Cost}, each {BenchReport.Text(c.Cost.Best / c.Count)}"));
        report.Line($"{what}: {each}: {growth}");
    }

    static List<Transform> Cubes(int count, Vector3 middle, bool ownMaterials = false) {
        var (all, mesh, material) = (new List<Transform>(), Asset.BuiltIn<Mesh>("Cube"), new Material(Engine.Graphics.Shader.Find("Unlit/Colour")));
        for (int i = 0; i < count; i++) {
            var cube = new SceneObject().Add<MeshRenderer>();
            (cube.Mesh, cube.Material) = (mesh, ownMaterials ? material.Copy() : material);
            // The three remainders repeat together after 7 * 11 * 13 = 1001 cubes, so the 1000 of
            // the smallest set all differ in colour.
            if (ownMaterials) cube.Material.SetColour("_Color", new(i % 7 / 7f, i % 11 / 11f, i % 13 / 13f));
            // Layers of 50 by 30, one behind the other. Cube 1503 is the fourth of the first row
            // in the second layer: -22, -15, 1 from the middle.
            cube.Transform.Position = middle + new Vector3(i % 50 - 25, i / 50 % 30 - 15, i / 1500);
            all.Add(cube.Transform);
        }
        return all;
    }

    static void Figures(int count) {
        var (mesh, clip, material) = (MotionBench.Body(), MotionBench.Clip(), new Material(Engine.Graphics.Shader.Find("Standard")));
        // Rows of 20, each one unit behind the last: the largest set, 400 figures, ends at z 34.
        for (int i = 0; i < count; i++) MotionBench.Figure(mesh, clip, material, i).Transform.Position = new(i % 20 - 10, -1, 15 + i / 20);
    }

    static List<Label> Labels(int count) {
        var canvas = new SceneObject("canvas").Add<Canvas>();
        var all = new List<Label>();
        for (int i = 0; i < count; i++) {
            var label = new SceneObject("", canvas.Transform).Add<Label>();
            (label.Text, label.FontSize, label.Rect.Size, label.Rect.AnchoredPosition) = ($"{i}", 10, new(20, 10), new(i % 60 * 20 - 600, i / 60 * 10 - 350));
            all.Add(label);
        }
        return all;
    }
}
