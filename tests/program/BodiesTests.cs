using System.Numerics;
using Client.Base;
using Client.Navigation;
using Client.Scripts;
using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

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
        Do("require('bay.menu').onStart()");
        Do("require('bay.hero').stand(26.5, 4.35, 36.2, 0)");
        Assert.True(App.RunUntil(static () => Scene.FindObject("anchor(Clone)") != null), "what lies before the lighthouse never came");
        App.RunFrames(60);
        Check("town");
        foreach (string place in (ReadOnlySpan<string>)["cove", "mill", "tower", "shrine", "feast"]) {
            Do($"require('bay.coast').travel '{place}'");
            Assert.True(App.RunUntil(static () => Is("not require('bay.coast').isAway()")));
            App.RunFrames(30);
            Check(place);
        }
        run.End();
        Assert.Empty(run.Errors);
    }

    static void Check(string place) {
        var found = WithoutBodies();
        Assert.True(found.Count == 0, $"{place}: {string.Join(", ", found)}");
    }

    static SortedSet<string> WithoutBodies() {
        var found = new SortedSet<string>();
        var hero = Scene.FindObject("Hero")!.Transform.Position;
        foreach (var one in Scene.FindAll<MeshRenderer>()) {
            if (!one.Enabled || !one.SceneObject.ActiveInTree || !one.Mesh.Alive() || Array.IndexOf(soft, one.Mesh.Name) >= 0) continue;
            var box = one.Bounds;
            float wide = MathF.Max(box.Size.X, box.Size.Z);
            if (box.Size.Y < Low || wide is < Thin or > Huge || Vector3.Distance(box.Centre, hero) > Sees) continue;
            if (!GivesWay(one.Transform) && StandsOnAWay(box, wide) && !HasBody(one.SceneObject)) found.Add($"{one.Mesh.Name} ({one.SceneObject.Name})");
        }
        return found;
    }

    /// <summary>People keep apart by themselves, and what somebody misses she picks up.</summary>
    static bool GivesWay(Transform one) {
        while (one.Parent is { } above) one = above;
        return one.SceneObject.Name is "Hero" or "Figure" || one.SceneObject.Name.StartsWith("Wanted by ", StringComparison.Ordinal);
    }

    static bool StandsOnAWay(Bounds box, float wide) {
        var foot = box.Centre with { Y = box.Min.Y };
        if (!Physics.RayCast(new(foot + new Vector3(0, 0.6f, 0), -Vector3.UnitY), out var floor, 1, UT_Layer.MASK_GROUND)) return false;
        for (int i = 0; i < 8; i++) {
            var aside = new Vector3(MathF.Sin(i * MathF.PI / 4), 0, MathF.Cos(i * MathF.PI / 4)) * (wide / 2 + 0.5f);
            if (TqSpace.IsWalkable(foot with { Y = floor.Point.Y } + aside)) return true;
        }
        return false;
    }

    /// <summary>The ground that it belongs to is none.</summary>
    static bool HasBody(SceneObject one) =>
        one.GetAllBelow<Collider>().Count > 0 || one.GetAbove<Collider>() is { } above && above.SceneObject.Layer != UT_Layer.ID_GROUND;

    static bool Is(string condition) => LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString("return " + condition) is [true, ..];
    static void Do(string line) => LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString(line);
}
