using System.Runtime.InteropServices;
using Engine.Scenes;

namespace Engine.Collisions;

/// <summary>Two colliders that have to do with each other, and the bodies that carry them.</summary>
struct Pair {
    public Proxy A, B;
    public SceneObject? BodyA, BodyB;
    public int Seen;
    public bool IsNew;
    public Vector3 Point, Normal;                       // the normal points from A to B
    public float Depth;
}

/// <summary>Pairs from step to step: which are new, which go on, and which have ended.</summary>
sealed class Pairs {
    readonly Dictionary<(ulong, ulong), Pair> all = [];
    int step;

    public int Count => all.Count;
    public Dictionary<(ulong, ulong), Pair>.ValueCollection All => all.Values;

    public void Begin() => step++;

    /// <summary>The pair is there in this step too.</summary>
    public ref Pair Note(Proxy a, Proxy b) {
        ref var pair = ref CollectionsMarshal.GetValueRefOrAddDefault(all, (a.Id, b.Id), out bool known);
        if (known && pair.Seen == step) return ref pair;
        pair = new() {
            A = a, BodyA = a.Carrier?.Body.SceneObject,
            B = b, BodyB = b.Carrier?.Body.SceneObject,
            IsNew = !known, Seen = step, Depth = float.NegativeInfinity,
        };
        return ref pair;
    }

    public bool HasEnded(in Pair pair) => pair.Seen != step;

    /// <summary>Forgets a pair; also while going through all.</summary>
    public void Drop(in Pair pair) => all.Remove((pair.A.Id, pair.B.Id));

    public void Clear() => all.Clear();
}
