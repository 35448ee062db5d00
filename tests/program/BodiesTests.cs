/*
 * Looks for meshes that seem solid, stand beside walkable ground and have no collider. The test
 * takes the hero to each place by script, and Check waits there until no more meshes arrive before
 * it asks WithoutBodies. That sorts out what is hidden, soft, low, narrow, huge or far from her,
 * and passes the rest through GivesWay, StandsOnAWay and HasBody. Distances count from the hero,
 * so she has to be there before a Check.
 */
using System.Numerics;
using Client.Base;
using Client.Navigation;
using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using static Client.Tests.TownScripts;

namespace Client.Tests;

/// <summary>Things that stand where she walks.</summary>
public sealed class BodiesTests : IDisposable {
    const float Low = 0.5f, Thin = 0.2f, Huge = 12, Sees = 60;          // metres: what is less is stepped over, and land is more

    /// <summary>Leaves and cloth, which she brushes aside.</summary>
    static readonly string[] soft = ["bush", "flowers", "verge", "grass", "shrub", "blossoms", "garland"];

    readonly Run run = new();

    public void Dispose() => run.Dispose();

    [Fact]
    public void Nobody_walks_through_what_looks_solid() {
        run.Start();
        Do("menu.onStart()");
        Do("hero.stand(26.5, 4.35, 36.2, 0)");
        Assert.True(App.RunUntil(static () => Scene.FindObject("anchor(Clone)") != null), "what lies before the lighthouse never came");
        Check("town");
        foreach (string place in (ReadOnlySpan<string>)["cove", "mill", "tower", "shrine", "feast"]) {
            Do($"coast.travel '{place}'");
            Until("not coast.isAway()");
            Check(place);
        }
        run.End();
        Assert.Empty(run.Errors);
    }

    static void Check(string place) {
        // The two start unequal, so at least two rounds are counted; waiting ends when counts
        // thirty frames apart agree.
        int seen = 0, now = -1;
        Waiting.Until(() => seen == now, () => {
            seen = now;
            App.RunFrames(30);
            now = Scene.FindAll<MeshRenderer>().Count;
        }, "nothing comes any more");
        SortedSet<string> found = [];                   // a body may come a moment after what has it
        App.RunUntil(() => (found = WithoutBodies()).Count == 0, 10);
        Assert.True(found.Count == 0, $"{place}: {string.Join(", ", found)}");
    }

    static SortedSet<string> WithoutBodies() {
        var found = new SortedSet<string>();
        var hero = Scene.FindObject("Hero")!.Transform.Position;
        foreach (var one in Scene.FindAll<MeshRenderer>()) {
            if (!one.Enabled || !one.SceneObject.ActiveInTree || !one.Mesh.Alive() || Array.IndexOf(soft, one.Mesh.Name) >= 0) continue;
            var box = one.Bounds;
            // The longer side decides: a fence of 3 by 0.1 metres is tested, a post of 0.1 by 0.1
            // is not.
            float wide = MathF.Max(box.Size.X, box.Size.Z);
            if (box.Size.Y < Low || wide is < Thin or > Huge || Vector3.Distance(box.Centre, hero) > Sees) continue;
            // Forward has a height above 0.7 when it points more than about 44 degrees up or down,
            // so the quad lies rather flat.
            if (one.Mesh.Name == "Quad" && MathF.Abs(one.Transform.Forward.Y) > 0.7f) continue;          // lies on a slope, as a shade does
            if (!GivesWay(one.Transform) && StandsOnAWay(box, wide) && !HasBody(one.SceneObject)) found.Add($"{one.Mesh.Name} ({one.SceneObject.Name})");
        }
        return found;
    }

    /// <summary>People keep apart by themselves, and what somebody misses she picks up.</summary>
    static bool GivesWay(Transform one) {
        while (one.Parent is { } above) one = above;
        // The loop has climbed to the root, so a mesh at any depth below the hero counts as hers.
        return one.SceneObject.Name is "Hero" or "Figure" || one.SceneObject.Name.StartsWith("Wanted by ", StringComparison.Ordinal);
    }

    static bool StandsOnAWay(Bounds box, float wide) {
        var foot = box.Centre with { Y = box.Min.Y };
        // The ray starts 0.6 above the foot and is 1 long, so it finds ground up to 0.4 below it.
        // What hangs higher stands on nothing and is passed over.
        if (!Physics.RayCast(new(foot + new Vector3(0, 0.6f, 0), -Vector3.UnitY), out var floor, 1, UT_Layer.MASK_GROUND)) return false;
        for (int i = 0; i < 8; i++) {
            // Eight points around it, 45 degrees apart and half a metre outside its longer side:
            // 1.5 metres from the centre for a box 2 metres wide. One walkable point is enough.
            var aside = new Vector3(MathF.Sin(i * MathF.PI / 4), 0, MathF.Cos(i * MathF.PI / 4)) * (wide / 2 + 0.5f);
            if (TqSpace.IsWalkable(foot with { Y = floor.Point.Y } + aside)) return true;
        }
        return false;
    }

    /// <summary>The ground that it belongs to is none.</summary>
    static bool HasBody(SceneObject one) =>
        one.GetAllBelow<Collider>().Count > 0 || one.GetAbove<Collider>() is { } above && above.SceneObject.Layer != UT_Layer.ID_GROUND;
}
