using Jitter2.Collision;

namespace Engine.Collisions;

/// <summary>What a collider or probe fills in the world: a solid, or the surface of a mesh.</summary>
struct Shape {
    const float Deeper = -0.001f;                       // the cosine from which on a way leads into what pushes out

    public Vector3 Centre;
    public Quaternion Turn;
    public readonly Solid Solid;
    public readonly Surface? Surface;
    public readonly bool IsSurface;
    public Matrix4 ToWorld, ToLocal;                    // of a surface

    public Shape(Vector3 centre, Quaternion turn, Solid solid) => (Centre, Turn, Solid) = (centre, turn, solid);

    public Shape(Surface? surface, in Matrix4 toWorld, Quaternion turn) =>
        (Surface, IsSurface, ToWorld, ToLocal, Centre, Turn) = (surface, true, toWorld, toWorld.Inverse, toWorld.C3.AsVector3(), turn);

    public readonly Bounds Bounds {
        get {
            if (IsSurface) return Surface == null ? new(Centre, default) : Surface.Bounds.Transformed(ToWorld);
            var half = Solid.Half;
            var around = Vector3.Abs(Turn.Turn(new(half.X, 0, 0))) + Vector3.Abs(Turn.Turn(new(0, half.Y, 0))) + Vector3.Abs(Turn.Turn(new(0, 0, half.Z)));
            return new(Centre, around + new Vector3(Solid.Radius));
        }
    }

    /// <summary>The same, carried along by something that went from one pose to another.</summary>
    public readonly Shape Carried(Vector3 from, Quaternion turnBefore, Vector3 to, Quaternion turnAfter) {
        var turn = turnAfter * Quaternion.Conjugate(turnBefore);
        if (!IsSurface) return new(to + turn.Turn(Centre - from), turn * Turn, Solid);
        var by = Matrix4.Pose(to, turn, Vector3.One) * Matrix4.Pose(-from, Quaternion.Identity, Vector3.One);
        return new(Surface, by * ToWorld, turn * Turn);
    }

    /// <summary>Where a ray of unit length meets it first, if that is nearer than the distance given. A solid that it starts in is not met.</summary>
    public readonly bool Meets(in Ray ray, ref float distance, ref Vector3 normal) {
        if (IsSurface) {
            if (Surface == null || !Surface.Meets(ToLocal.Point(ray.Origin), ToLocal.Direction(ray.Direction), ref distance, out var front)) return false;
            normal = OutOf(front);
            return true;
        }
        if (Solid.Radius > 0) {
            var half = Solid.Half.Y == 0 ? default : Turn.Turn(new(0, Solid.Half.Y, 0));
            return Round.Capsule(ray, Centre, half, Solid.Radius, ref distance, ref normal);
        }
        var back = Quaternion.Conjugate(Turn);
        if (!MeetsBox(back.Turn(ray.Origin - Centre), back.Turn(ray.Direction), Solid.Half, ref distance, out var side)) return false;
        normal = Turn.Turn(side);
        return true;
    }

    /// <summary>Whether both share a place. Two surfaces never do.</summary>
    public readonly bool Overlaps(in Shape other) {
        if (IsSurface) return !other.IsSurface && other.Overlaps(this);
        if (!other.IsSurface)
            return NarrowPhase.Overlap(Solid, other.Solid, Turn.ToSolver(), other.Turn.ToSolver(), Centre.ToSolver(), other.Centre.ToSolver());
        foreach (int index in other.TrianglesIn(Bounds)) {
            var triangle = other.TriangleFrom(Centre, index);
            if (NarrowPhase.Overlap(Solid, triangle, Turn.ToSolver(), Quaternion.Identity.ToSolver(), default, default)) return true;
        }
        return false;
    }

    /// <summary>
    /// Where a solid that moves along a way of unit length touches this first, if that is nearer than the distance given. What it is in
    /// stops it at once, or lets it out: then it is only stopped from going deeper.
    /// </summary>
    public readonly bool Stops(in Shape probe, Vector3 way, ref float distance, out Vector3 point, out Vector3 normal, bool letsOut = false) {
        (point, normal) = (default, default);
        if (!IsSurface) {
            float before = distance;
            if (!Stops(Solid, Turn, Centre - probe.Centre, probe, way, ref distance, ref point, ref normal)) return false;
            if (!letsOut || distance > 0) return true;
            normal = PushOut(probe).Normalized();
            if (Vector3.Dot(normal, way) < Deeper) return true;
            distance = before;
            return false;
        }
        if (Surface == null) return false;
        // In the space of the mesh the probe is a box along the axes that moves along a line.
        var reach = new Bounds(default, probe.Bounds.Extents).Transformed(ToLocal).Extents;
        var lane = new Lane(ToLocal.Point(probe.Centre), ToLocal.Direction(way), reach);
        bool met = false;
        // Where it comes down within a triangle is quickly reckoned. Then few others can be nearer, and only those are looked at closely.
        var walk = Surface.Along(lane);
        while (walk.Next(distance, out int first, out int count))
            for (int i = first; i < first + count; i++) met |= probe.LandsIn(TriangleFrom(probe.Centre, i), way, ref distance, ref point, ref normal);
        walk = Surface.Along(lane);
        while (walk.Next(distance, out int first, out int count))
            for (int i = first; i < first + count; i++) {
                var triangle = TriangleFrom(probe.Centre, i);
                if (!probe.Reaches(triangle, way, distance, out float to, out _)) continue;
                if (probe.MeetsAsBall(triangle, way, to > 0, out var end)) {
                    met |= probe.MeetsEdges(triangle, new(end, way), ref distance, ref point, ref normal);
                    continue;
                }
                float before = distance;
                var (pointBefore, normalBefore) = (point, normal);
                if (!Stops(triangle, Quaternion.Identity, default, probe, way, ref distance, ref point, ref normal)) continue;
                if (letsOut && distance <= 0) {
                    var front = triangle.Front.Normalized();
                    if (Vector3.Dot(triangle.A, front) >= 0 || Vector3.Dot(front, way) >= Deeper) {
                        (distance, point, normal) = (before, pointBefore, normalBefore);
                        continue;
                    }
                    normal = front;
                }
                met = true;
            }
        return met;
    }

    // Whether a solid comes to the plane of a triangle from its front, after which way, and with which point first.
    readonly bool Reaches(in Triangle triangle, Vector3 way, float distance, out float to, out Vector3 foot) {
        var front = triangle.Front;
        float speed = -Vector3.Dot(way, front);
        (to, foot) = (0, default);
        if (speed <= 0) return false;
        foot = Turn.Turn(Solid.FarthestIn(Quaternion.Conjugate(Turn).Turn(-front)));
        to = Vector3.Dot(foot - triangle.A, front) / speed;
        return to < distance * 0.9999f && Vector3.Dot(foot + triangle.A, front) <= 0;      // else all of it is behind the plane
    }

    readonly bool LandsIn(in Triangle triangle, Vector3 way, ref float distance, ref Vector3 point, ref Vector3 normal) {
        if (!Reaches(triangle, way, distance, out float to, out var foot) || to <= 0 || !triangle.IsBelow(foot + way * to)) return false;
        (distance, point, normal) = (to, Centre + foot + way * to, triangle.Front.Normalized());
        return true;
    }

    // A capsule that moves along itself or across touches most triangles only with one of its ends.
    readonly bool MeetsAsBall(in Triangle triangle, Vector3 way, bool isInFront, out Vector3 end) {
        end = way * Solid.Half.Y;
        if (!Solid.IsRound) return false;
        float along = Solid.Half.Y == 0 ? 1 : MathF.Abs(Vector3.Dot(Turn.Turn(Vector3.UnitY), way));
        return isInFront && along > 0.99999f || along is < 1e-5f or > 0.99999f && IsClearOf(triangle, out end);
    }

    // The triangle lies wholly beyond one end of a capsule, and doesn't touch it.
    readonly bool IsClearOf(in Triangle triangle, out Vector3 end) {
        end = Turn.Turn(new(0, Solid.Half.Y, 0));
        if (Vector3.Dot(triangle.A, end) < 0) end = -end;
        float least = end.LengthSquared();
        return Solid.IsRound && Vector3.Dot(triangle.A, end) >= least && Vector3.Dot(triangle.B, end) >= least && Vector3.Dot(triangle.C, end) >= least
            && Vector3.DistanceSquared(triangle.Nearest(end), end) > Solid.Radius * Solid.Radius;
    }

    readonly bool MeetsEdges(in Triangle triangle, in Ray ray, ref float distance, ref Vector3 point, ref Vector3 normal) {
        bool met = MeetsEdge(ray, triangle.A, triangle.B, ref distance, ref normal)
            | MeetsEdge(ray, triangle.B, triangle.C, ref distance, ref normal)
            | MeetsEdge(ray, triangle.C, triangle.A, ref distance, ref normal);
        if (met) point = Centre + ray.At(distance) - normal * Solid.Radius;
        return met;
    }

    readonly bool MeetsEdge(in Ray ray, Vector3 a, Vector3 b, ref float distance, ref Vector3 normal) =>
        Round.Capsule(ray, (a + b) / 2, (b - a) / 2, Solid.Radius, ref distance, ref normal);

    /// <summary>
    /// The way that takes a solid out of this; none when it is outside. A surface pushes to its front whatever has its middle there,
    /// as far as its deepest triangle wants.
    /// </summary>
    public readonly Vector3 PushOut(in Shape probe) {
        var (turn, identity) = (probe.Turn.ToSolver(), Quaternion.Identity.ToSolver());
        if (!IsSurface) {
            bool isMet = NarrowPhase.MprEpa(probe.Solid, Solid, turn, Turn.ToSolver(), default, (Centre - probe.Centre).ToSolver(),
                out _, out _, out var away, out float deep);
            return isMet && deep > 0 ? away.ToVector() * -deep : default;
        }
        Span<Vector3> corners = stackalloc Vector3[8];
        int cornerCount = probe.Solid.Corners(probe.Turn, corners);
        var (push, most) = (default(Vector3), 0f);
        foreach (int index in TrianglesIn(probe.Bounds)) {
            var triangle = TriangleFrom(probe.Centre, index);
            var front = triangle.Front.Normalized();
            float height = Vector3.Dot(triangle.A, front), below = float.NegativeInfinity;
            if (height >= 0) continue;
            bool isFlat = false;
            foreach (var corner in corners[..cornerCount]) {
                var lowest = corner - front * probe.Solid.Radius;
                float here = height - Vector3.Dot(lowest, front);
                below = Math.Max(below, here);
                if (here > most && triangle.IsBelow(lowest)) (push, most, isFlat) = (front * here, here, true);
            }
            if (isFlat || below <= most || probe.IsClearOf(triangle, out _)) continue;
            bool isMet = NarrowPhase.MprEpa(probe.Solid, triangle, turn, identity, default, default, out _, out _, out var normal, out float depth);
            if (!isMet) continue;
            if (depth > most && Vector3.Dot(normal.ToVector(), front) < 0) (push, most) = (normal.ToVector() * -depth, depth);        // at its edge
        }
        return push;
    }

    static bool Stops<T>(
        in T target, Quaternion turn, Vector3 place, in Shape probe, Vector3 way,
        ref float distance, ref Vector3 point, ref Vector3 normal) where T : ISupportMappable {
        if (!NarrowPhase.Sweep(probe.Solid, target, probe.Turn.ToSolver(), turn.ToSolver(), default, place.ToSolver(), way.ToSolver(), default,
                out _, out var at, out var towards, out float time) || !(time < distance)) return false;
        distance = time;
        bool apart = time > 0 && towards.LengthSquared() > 0.5f;
        normal = apart ? -towards.ToVector() : -way;
        point = probe.Centre + (apart ? at.ToVector() : default);
        return true;
    }

    /// <summary>The triangles of a surface in a box of the world; the list is good until the next call.</summary>
    public readonly List<int> TrianglesIn(in Bounds box) => Surface.In(Surface, box.Transformed(ToLocal));

    /// <summary>A triangle of the surface as it lies in the world, seen from a point.</summary>
    public readonly Triangle TriangleFrom(Vector3 point, int index) {
        var (a, b, c) = Surface!.CornersOf(index);
        (a, b, c) = (ToWorld.Point(a) - point, ToWorld.Point(b) - point, ToWorld.Point(c) - point);
        return ToWorld.Determinant3 < 0 ? new(a, c, b) : new(a, b, c);          // a mirror turns the order round
    }

    readonly Vector3 OutOf(Vector3 front) => ToLocal.Transposed.Direction(front).Normalized();

    static bool MeetsBox(Vector3 from, Vector3 way, Vector3 half, ref float distance, out Vector3 side) {
        side = default;
        float near = float.NegativeInfinity, far = float.PositiveInfinity;
        int axis = 0;
        for (int i = 0; i < 3; i++) {
            if (MathF.Abs(way[i]) < 1e-12f) { if (MathF.Abs(from[i]) > half[i]) return false; continue; }
            float a = (-half[i] - from[i]) / way[i], b = (half[i] - from[i]) / way[i];
            if (a > b) (a, b) = (b, a);
            if (a > near) (near, axis) = (a, i);
            far = Math.Min(far, b);
        }
        if (near > far || near < 0 || !(near < distance)) return false;
        distance = near;
        side[axis] = way[axis] > 0 ? -1 : 1;
        return true;
    }
}
