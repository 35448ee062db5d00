using Jitter2.Collision;
using SolverBody = Jitter2.Dynamics.RigidBody;

namespace Engine.Collisions;

/// <summary>Tests two colliders whose boxes meet, and gives the solver the points where they touch.</summary>
sealed class ContactFinder : IBroadPhaseFilter {
    struct Meeting { public Triangle Triangle; public Vector3 OnSolid, OnSurface, Normal; public float Depth; public bool IsFlat; }

    // The solver lets things sink in that far. They meet so much earlier, and come to rest side by side.
    const float Skin = 0.01f;

    /// <summary>What everything without a body is to the solver.</summary>
    readonly SolverBody ground;
    readonly List<Meeting> meetings = [];

    public ContactFinder(Jitter2.World world) {
        ground = world.CreateRigidBody();
        ground.MotionType = Jitter2.Dynamics.MotionType.Static;
        ground.Friction = 0;                            // that of the body counts
    }

    /// <summary>Answers false: the pair is done with.</summary>
    public bool Filter(IDynamicTreeProxy first, IDynamicTreeProxy second) {
        var (a, b) = ((Proxy)first, (Proxy)second);
        if (!Simulation.Stops(a, b) || a.Carrier is not { IsKinematic: false } && b.Carrier is not { IsKinematic: false }) return false;
        // The same order in every step; a surface stands last.
        if (a.Shape.IsSurface || !b.Shape.IsSurface && a.Id > b.Id) (a, b) = (b, a);
        if (b.Shape.IsSurface) OnSurface(a, b); else BetweenSolids(a, b);
        return false;
    }

    SolverBody BodyOf(Proxy proxy) => proxy.Carrier?.Solver ?? ground;

    void BetweenSolids(Proxy a, Proxy b) {
        Solid one = a.Shape.Solid.Grown(Skin), other = b.Shape.Solid;
        var (turnA, turnB, atA, atB) = (a.Shape.Turn.ToSolver(), b.Shape.Turn.ToSolver(), a.Shape.Centre.ToSolver(), b.Shape.Centre.ToSolver());
        if (!NarrowPhase.MprEpa(one, other, turnA, turnB, atA, atB, out var onA, out var onB, out var normal, out float depth)) return;
        Contacts.Note(a, b, (onA.ToVector() + onB.ToVector()) / 2, normal.ToVector(), depth);
        var points = new CollisionManifold();
        points.BuildManifold(one, other, turnA, turnB, atA, atB, onA, onB, normal);
        Register(a, b, normal.ToVector(), ref points);
    }

    void OnSurface(Proxy solid, Proxy surface) {
        ref var shape = ref solid.Shape;
        var grown = shape.Solid.Grown(Skin);
        var (turn, identity, centre) = (shape.Turn.ToSolver(), Quaternion.Identity.ToSolver(), shape.Centre.ToSolver());
        var box = shape.Bounds;
        box.Grow(2 * Skin);
        meetings.Clear();
        foreach (int index in surface.Shape.TrianglesIn(box)) {
            var triangle = surface.Shape.TriangleFrom(shape.Centre, index);
            var front = triangle.Front.Normalized();
            if (Vector3.Dot(triangle.A, front) >= 0) continue;          // the middle of the solid lies behind it
            var lowest = shape.Turn.Turn(grown.FarthestIn(Quaternion.Conjugate(shape.Turn).Turn(-front)));
            float depth = Vector3.Dot(triangle.A - lowest, front);
            if (depth <= 0) continue;
            if (triangle.IsBelow(lowest)) {
                meetings.Add(new() { Triangle = triangle, OnSolid = lowest, OnSurface = lowest + front * depth, Normal = -front, Depth = depth, IsFlat = true });
                continue;
            }
            if (!NarrowPhase.MprEpa(grown, triangle, turn, identity, default, default, out var onSolid, out var onSurface, out var normal, out depth)) continue;
            float faces = -Vector3.Dot(normal.ToVector(), front);
            if (faces <= 0) continue;
            bool isFlat = faces > 0.9995f;
            meetings.Add(new() { Triangle = triangle, OnSolid = onSolid.ToVector(), OnSurface = onSurface.ToVector(), Normal = isFlat ? -front : normal.ToVector(), Depth = depth, IsFlat = isFlat });
        }
        foreach (var m in meetings) {
            if (!m.IsFlat && IsInner(m.OnSurface)) continue;
            Contacts.Note(solid, surface, shape.Centre + (m.OnSolid + m.OnSurface) / 2, m.Normal, m.Depth);
            var points = new CollisionManifold();
            points.BuildManifold(grown, m.Triangle, turn, identity, centre, centre, (shape.Centre + m.OnSolid).ToSolver(), (shape.Centre + m.OnSurface).ToSolver(), m.Normal.ToSolver());
            Register(solid, surface, m.Normal, ref points);
        }
    }

    // A body with frozen axes gives way along the free ones: less directly, so it has farther to go. What would only push it along a frozen one does nothing.
    void Register(Proxy a, Proxy b, Vector3 normal, ref CollisionManifold points) {
        var free = (a.Carrier?.Free ?? Vector3.One) * (b.Carrier?.Free ?? Vector3.One);
        if (free != Vector3.One) {
            var way = normal * free;
            float share = way.Length();
            if (share < 0.2f) return;
            way /= share;
            for (int i = 0; i < points.Count; i++) {
                var onA = points.ManifoldA[i].ToVector();
                points.ManifoldB[i] = (onA - way * (Vector3.Dot(onA - points.ManifoldB[i].ToVector(), normal) / share)).ToSolver();
            }
            normal = way;
        }
        Colliders.World.RegisterContact(a.Id, b.Id, BodyOf(a), BodyOf(b), normal.ToSolver(), ref points);
    }

    // The edge of a triangle is no obstacle for what lies on the next one: there it would stumble in the middle of a plain.
    bool IsInner(Vector3 point) {
        foreach (var m in meetings) if (m.IsFlat && MathF.Abs(Vector3.Dot(point - m.Triangle.A, m.Normal)) < 0.002f) return true;
        return false;
    }
}
