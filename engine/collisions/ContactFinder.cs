using Jitter2.Collision;
using SolverBody = Jitter2.Dynamics.RigidBody;

namespace Engine.Collisions;

/// <summary>Tests two colliders whose boxes meet, and gives the solver the points where they touch.</summary>
sealed class ContactFinder : IBroadPhaseFilter {
    struct Meeting { public Triangle Triangle; public Vector3 OnSolid, OnSurface, Normal; public float Depth; public bool IsFlat; }

    // The solver lets things sink in that far. They meet so much earlier, and come to rest side by side.
    public const float Skin = 0.01f;
    // What is farther apart than 2 mm falls together again first.
    const float Least = 0.8f * Skin;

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
        for (var a = (Proxy?)first; a != null; a = a.Behind) for (var b = (Proxy?)second; b != null; b = b.Behind) Meet(a, b);
        return false;
    }

    void Meet(Proxy a, Proxy b) {
        if (!Simulation.Stops(a, b) || a.Carrier is not { IsKinematic: false } && b.Carrier is not { IsKinematic: false }) return;
        // The same order in every step; a surface stands last.
        if (a.Shape.IsSurface || !b.Shape.IsSurface && a.Id > b.Id) (a, b) = (b, a);
        if (b.Shape.IsSurface) OnSurface(a, b); else BetweenSolids(a, b);
    }

    SolverBody BodyOf(Proxy proxy) => proxy.Carrier?.Solver ?? ground;

    void BetweenSolids(Proxy a, Proxy b) {
        Solid one = a.Shape.Solid.Grown(Skin), other = b.Shape.Solid;
        var (turnA, turnB, atA, atB) = (a.Shape.Turn.ToSolver(), b.Shape.Turn.ToSolver(), a.Shape.Centre.ToSolver(), b.Shape.Centre.ToSolver());
        if (!NarrowPhase.MprEpa(one, other, turnA, turnB, atA, atB, out var onA, out var onB, out var normal, out float depth) || depth < Least) return;
        Contacts.Note(a, b, (onA.ToVector() + onB.ToVector()) / 2, normal.ToVector(), depth);
        var points = new CollisionManifold();
        points.BuildManifold(one, other, turnA, turnB, atA, atB, onA, onB, normal);
        for (int i = 0; i < points.Count; i++) Register(a, b, normal.ToVector(), points.ManifoldA[i].ToVector(), points.ManifoldB[i].ToVector());
    }

    void OnSurface(Proxy solid, Proxy surface) {
        ref var shape = ref solid.Shape;
        var grown = shape.Solid.Grown(Skin);
        var (turn, identity) = (shape.Turn.ToSolver(), Quaternion.Identity.ToSolver());
        Span<Vector3> corners = stackalloc Vector3[8];
        int cornerCount = shape.Solid.Corners(shape.Turn, corners);
        var box = shape.Bounds;
        box.Grow(2 * Skin);
        meetings.Clear();
        foreach (int index in surface.Shape.TrianglesIn(box)) {
            var triangle = surface.Shape.TriangleFrom(shape.Centre, index);
            var front = triangle.Front.Normalized();
            float height = Vector3.Dot(triangle.A, front);
            if (height >= 0) continue;                  // the middle of the solid lies behind it
            bool isDeep = false, isCarried = false;
            foreach (var corner in corners[..cornerCount]) {
                var lowest = corner - front * grown.Radius;
                float below = height - Vector3.Dot(lowest, front);
                if (below < Least) continue;
                isDeep = true;
                if (!triangle.IsBelow(lowest)) continue;
                isCarried = true;
                meetings.Add(new() {
                    Triangle = triangle, OnSolid = lowest, OnSurface = lowest + front * below,
                    Normal = -front, Depth = below, IsFlat = true,
                });
            }
            if (!isDeep || isCarried) continue;
            bool isMet = NarrowPhase.MprEpa(grown, triangle, turn, identity, default, default,
                out var onSolid, out var onSurface, out var normal, out float depth);
            if (!isMet) continue;
            float faces = -Vector3.Dot(normal.ToVector(), front);
            if (faces <= 0 || depth < Least) continue;
            bool isFlat = shape.Solid.Radius == 0 && faces > 0.9995f;            // the side of a box on a triangle that is smaller
            meetings.Add(new() {
                Triangle = triangle, OnSolid = onSolid.ToVector(), OnSurface = onSurface.ToVector(),
                Normal = isFlat ? -front : normal.ToVector(), Depth = depth, IsFlat = isFlat,
            });
        }
        foreach (var m in meetings) {
            if (!m.IsFlat && IsInner(m.OnSurface)) continue;
            Contacts.Note(solid, surface, shape.Centre + (m.OnSolid + m.OnSurface) / 2, m.Normal, m.Depth);
            Register(solid, surface, m.Normal, shape.Centre + m.OnSolid, shape.Centre + m.OnSurface);
        }
    }

    // A body with frozen axes gives way along the free ones: less directly, so it has farther to go. What would only push it along a frozen one does nothing.
    void Register(Proxy a, Proxy b, Vector3 normal, Vector3 onA, Vector3 onB) {
        var free = (a.Carrier?.Free ?? Vector3.One) * (b.Carrier?.Free ?? Vector3.One);
        if (free != Vector3.One) {
            var way = normal * free;
            float share = way.Length();
            if (share < 0.2f) return;
            onB = onA - way / share * (Vector3.Dot(onA - onB, normal) / share);
            normal = way / share;
        }
        Colliders.World.RegisterContact(a.Id, b.Id, BodyOf(a), BodyOf(b), onA.ToSolver(), onB.ToSolver(), normal.ToSolver());
    }

    // The edge of a triangle is no obstacle for what lies on the next one: there it would stumble in the middle of a plain.
    bool IsInner(Vector3 point) {
        foreach (var m in meetings) if (m.IsFlat && MathF.Abs(Vector3.Dot(point - m.Triangle.A, m.Normal)) < 0.002f) return true;
        return false;
    }
}
