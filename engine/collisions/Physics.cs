namespace Engine.Collisions;

/// <summary>Where a ray or probe met a collider. All empty on a miss.</summary>
public struct CastHit {
    /// <summary>Where they touch.</summary>
    public Vector3 Point;
    /// <summary>Out of the surface.</summary>
    public Vector3 Normal;
    /// <summary>From the start.</summary>
    public float Distance;
    /// <summary>What was met.</summary>
    public Collider? Collider;
}

/// <summary>Questions to the colliders of all scenes. Each first takes over what has moved since the last one.</summary>
public static class Physics {
    static readonly Comparison<CastHit> nearestFirst = static (a, b) => a.Distance.CompareTo(b.Distance);

    /// <summary>All but layer 2, which rays pass through.</summary>
    public const int DefaultLayers = ~(1 << 2);

    /// <summary>The first collider that a ray meets.</summary>
    public static bool RayCast(Ray ray, out CastHit hit, float length = float.PositiveInfinity, int layers = DefaultLayers, bool triggers = true) {
        hit = default;
        if (!Begin(ref ray)) return false;
        float distance = length;
        for (int i = 0; i < ColliderSet.Count; i++) {
            if (!Crosses(ColliderSet.Boxes[i], ray, distance) || !Counts(ColliderSet.At(i), layers, triggers)) continue;
            var normal = Vector3.Zero;
            if (ColliderSet.At(i).Meets(ray, ref distance, ref normal)) hit = new() { Collider = ColliderSet.At(i), Normal = normal };
        }
        if (hit.Collider == null) return false;
        (hit.Distance, hit.Point) = (distance, ray.Origin + ray.Direction * distance);
        return true;
    }

    /// <summary>Everything that a ray meets, the nearest first; with a list given nothing is allocated.</summary>
    public static List<CastHit> RayCastAll(Ray ray, float length = float.PositiveInfinity, int layers = DefaultLayers, bool triggers = true, int most = int.MaxValue, List<CastHit>? into = null) {
        into = SceneObject.Emptied(into);
        if (!Begin(ref ray)) return into;
        for (int i = 0; i < ColliderSet.Count; i++) {
            float distance = length;
            var normal = Vector3.Zero;
            if (!Crosses(ColliderSet.Boxes[i], ray, distance) || !Counts(ColliderSet.At(i), layers, triggers) || !ColliderSet.At(i).Meets(ray, ref distance, ref normal)) continue;
            into.Add(new() { Collider = ColliderSet.At(i), Normal = normal, Distance = distance, Point = ray.Origin + ray.Direction * distance });
        }
        into.Sort(nearestFirst);
        if (into.Count > most) into.RemoveRange(most, into.Count - most);
        return into;
    }

    static bool Begin(ref Ray ray) {
        MainThread.Check();
        var way = ray.Direction.Normalized();
        if (way == default) return false;
        ray = new(ray.Origin, way);
        ColliderSet.Follow();
        return true;
    }

    static bool Counts(Collider collider, int layers, bool triggers) => (layers >> collider.SceneObject.Layer & 1) != 0 && (triggers || !collider.IsTrigger);

    static bool Crosses(in (Vector3 Low, Vector3 High) box, in Ray ray, float length) {
        float near = 0, far = length;
        for (int i = 0; i < 3; i++) {
            float way = ray.Direction[i], from = ray.Origin[i];
            if (MathF.Abs(way) < 1e-12f) { if (from < box.Low[i] || from > box.High[i]) return false; continue; }
            float a = (box.Low[i] - from) / way, b = (box.High[i] - from) / way;
            near = Math.Max(near, Math.Min(a, b));
            far = Math.Min(far, Math.Max(a, b));
            if (near > far) return false;
        }
        return true;
    }
}
