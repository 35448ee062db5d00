using Engine.Scenes;

namespace Engine.Collisions;

/// <summary>Questions to the colliders of all scenes, each answered from where they are at that moment; and the simulation of bodies.</summary>
public static class Physics {
    static readonly Comparison<CastHit> nearestFirst = static (a, b) => a.Distance.CompareTo(b.Distance);

    /// <summary>All but layer 2, which rays pass through.</summary>
    public const int DefaultLayers = ~(1 << 2);

    // ---- queries ----

    /// <summary>The first collider that a ray meets.</summary>
    public static bool RayCast(Ray ray, out CastHit hit, float length = float.PositiveInfinity, int layers = DefaultLayers, bool triggers = true) {
        hit = default;
        if (!Begin(ref ray)) return false;
        float distance = length;
        var walk = new TreeWalk(new(ray.Origin, ray.Direction));
        while (walk.Next(distance) is { } proxy)
            if (proxy.Counts(layers, triggers) && proxy.Shape.Meets(ray, ref distance, ref hit.Normal)) hit.Collider = proxy.Collider;
        if (hit.Collider == null) return false;
        (hit.Distance, hit.Point) = (distance, ray.At(distance));
        return true;
    }

    /// <summary>Everything that a ray meets, the nearest first; with a list given nothing is allocated.</summary>
    public static List<CastHit> RayCastAll(
        Ray ray, float length = float.PositiveInfinity, int layers = DefaultLayers, bool triggers = true,
        int most = int.MaxValue, List<CastHit>? into = null) {
        into = SceneObject.Emptied(into);
        if (!Begin(ref ray)) return into;
        var walk = new TreeWalk(new(ray.Origin, ray.Direction));
        while (walk.Next(length) is { } proxy) {
            var hit = new CastHit { Distance = length, Collider = proxy.Collider };
            if (!proxy.Counts(layers, triggers) || !proxy.Shape.Meets(ray, ref hit.Distance, ref hit.Normal)) continue;
            hit.Point = ray.At(hit.Distance);
            into.Add(hit);
        }
        return KeepNearest(into, most);
    }

    /// <summary>Everything that a probe touches on its way, the nearest first; with a list given nothing is allocated.</summary>
    public static List<CastHit> SweepAll(
        Probe probe, Ray path, float length = float.PositiveInfinity, int layers = DefaultLayers, bool triggers = true,
        int most = int.MaxValue, List<CastHit>? into = null) {
        into = SceneObject.Emptied(into);
        if (!Begin(ref path)) return into;
        var shape = probe.At(path.Origin);
        var walk = new TreeWalk(new(path.Origin, path.Direction, shape.Bounds.Extents));
        while (walk.Next(length) is { } proxy) {
            var hit = new CastHit { Distance = length, Collider = proxy.Collider };
            if (proxy.Counts(layers, triggers) && proxy.Shape.Stops(shape, path.Direction, ref hit.Distance, out hit.Point, out hit.Normal)) into.Add(hit);
        }
        return KeepNearest(into, most);
    }

    /// <summary>The colliders that a probe shares a place with, in no order; with a list given nothing is allocated.</summary>
    public static List<Collider> Overlap(
        Probe probe, Vector3 centre, int layers = DefaultLayers, bool triggers = true,
        int most = int.MaxValue, List<Collider>? into = null) {
        into = SceneObject.Emptied(into);
        MainThread.Check();
        Colliders.Follow();
        var shape = probe.At(centre);
        var walk = new TreeWalk(new(centre, default, shape.Bounds.Extents));
        while (into.Count < most && walk.Next(0) is { } proxy)
            if (proxy.Counts(layers, triggers) && proxy.Shape.Overlaps(shape)) into.Add(proxy.Collider);
        return into;
    }

    // ---- simulation ----

    /// <summary>Bodies move in every fixed step; otherwise only with <see cref="Step"/>.</summary>
    public static bool AutoStep { get; set; }

    /// <summary>Moves all bodies by that much time, and reports what touches. A long time is done in several steps, and is a minute at most.</summary>
    public static void Step(float seconds) {
        MainThread.Check();
        Simulation.Run(seconds);
    }

    /// <summary>Bodies on one layer pass through colliders on the other, or no longer do.</summary>
    public static void Ignore(int layerA, int layerB, bool ignore = true) {
        MainThread.Check();
        Simulation.Ignore(layerA, layerB, ignore);
    }

    /// <summary>All that <see cref="Ignore"/> has set: for each layer those that it passes through.</summary>
    public static int[] State { get => [.. Simulation.Ignored]; set => value.CopyTo(Simulation.Ignored, 0); }

    static bool Begin(ref Ray ray) {
        MainThread.Check();
        var way = ray.Direction.Normalized();
        if (way == default) return false;
        ray = new(ray.Origin, way);
        Colliders.Follow();
        return true;
    }

    static List<CastHit> KeepNearest(List<CastHit> hits, int most) {
        hits.Sort(nearestFirst);
        if (hits.Count > most) hits.RemoveRange(Math.Max(0, most), hits.Count - Math.Max(0, most));
        return hits;
    }
}
