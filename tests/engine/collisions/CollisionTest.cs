using System.Numerics;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Scenes;

namespace Engine.Tests;

/// <summary>What the tests of collisions build their scenes of.</summary>
public abstract class CollisionTest : EngineTest {
    protected readonly List<string> Warnings = [];

    protected CollisionTest() => Log.Written += (text, _, kind) => { if (kind == LogKind.Warning) Warnings.Add(text); };

    /// <summary>An object with a collider at a place, which takes part once it is set up.</summary>
    protected static T Thing<T>(Vector3 place, Action<T>? set = null) where T : Collider, new() {
        var collider = new SceneObject(typeof(T).Name) { Active = false }.Add<T>();
        collider.Transform.Position = place;
        set?.Invoke(collider);
        collider.SceneObject.Active = true;
        return collider;
    }

    protected static RigidBody Body<T>(Vector3 place, Action<T>? set = null) where T : Collider, new() => Thing(place, set).SceneObject.Add<RigidBody>();

    /// <summary>A field of squares of 1 m, seen from above, with its heights.</summary>
    protected static Mesh Field(int size, Func<float, float, float> height) {
        var positions = new List<Vector3>();
        var indices = new List<int>();
        for (int z = 0; z <= size; z++) for (int x = 0; x <= size; x++) positions.Add(new(x - size / 2, height(x - size / 2, z - size / 2), z - size / 2));
        for (int z = 0; z < size; z++)
            for (int x = 0; x < size; x++) {
                int a = z * (size + 1) + x, b = a + size + 1;
                indices.AddRange([a, b, a + 1, a + 1, b, b + 1]);
            }
        return new() { Positions = [.. positions], Indices = [.. indices] };
    }

    protected static void Step(int count) { for (int i = 0; i < count; i++) Physics.Step(0.02f); }
}
