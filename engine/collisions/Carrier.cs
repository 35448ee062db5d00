using Engine.Scenes;
using Jitter2.Dynamics;
using Jitter2.LinearMath;
using SolverBody = Jitter2.Dynamics.RigidBody;

namespace Engine.Collisions;

/// <summary>A rigid body as the solver knows it: with its colliders, and a pose about its centre of mass.</summary>
sealed class Carrier {
    const float Farthest = 1e6f, FastestPush = 100, Friction = 0.5f;
    const float Still = 0.05f, RestsAfter = 0.3f;       // metres and radians a second; seconds

    static readonly Vector3 Gravity = new(0, -9.81f, 0);

    static readonly List<Carrier> all = [];

    public readonly RigidBody Body;
    public readonly SolverBody Solver;
    public readonly List<Proxy> Parts = [];

    readonly Transform transform;
    Vector3 middle;                                     // the centre of mass, from the place of the object, turned with it
    Vector3 before;                                     // where that was at the beginning of the step
    Vector3 writtenPlace;
    Quaternion writtenTurn;
    uint poseSeen;
    Quaternion turnBefore;
    float stepSeconds, stillFor;
    int goesAlong, goesAlongNext;                       // with something that is moved, however slowly: how near that is, and how near in the next step
    bool isWeighed, wasCarried, isAtEnd, isHeld;

    public static List<Carrier> All => all;

    /// <summary>The body that a transform belongs to: the first one from here up.</summary>
    public static Carrier? Above(Transform transform) {
        if (all.Count == 0) return null;
        for (var t = transform; t != null; t = t.Parent)
            foreach (var component in t.SceneObject.Components) if (component is RigidBody { Carrier: { } found }) return found;
        return null;
    }

    public Carrier(RigidBody body) {
        (Body, transform) = (body, body.Transform);
        Solver = Colliders.World.CreateRigidBody();
        Solver.Friction = Friction;
        TakeSettings();
        TakePose();
        transform.Watch();
        all.Add(this);
    }

    public void End() {
        all.Remove(this);
        transform.Unwatch();
        Colliders.World.Remove(Solver);
    }

    public bool IsKinematic => Solver.MotionType == MotionType.Kinematic;

    public Vector3 Velocity { get => Solver.Velocity.ToVector(); set => Solver.Velocity = value.ToSolver(); }
    /// <summary>In radians a second.</summary>
    public Vector3 Turning { get => Solver.AngularVelocity.ToVector(); set => Solver.AngularVelocity = value.ToSolver(); }

    /// <summary>
    /// 1 for each axis that it may move along, and 0 for the others. The solver knows nothing of these: it can't bear contacts in whose plane
    /// nothing gives way.
    /// </summary>
    public Vector3 Free { get; private set; }

    /// <summary>How easily it is moved.</summary>
    public float Ease => IsKinematic ? 0 : 1 / Body.Mass;

    public void TakeSettings() {
        Free = Body.IsKinematic ? Vector3.One : new(
            (Body.Frozen & BodyAxes.MoveX) == 0 ? 1 : 0,
            (Body.Frozen & BodyAxes.MoveY) == 0 ? 1 : 0,
            (Body.Frozen & BodyAxes.MoveZ) == 0 ? 1 : 0);
        Solver.MotionType = Body.IsKinematic ? MotionType.Kinematic : MotionType.Dynamic;
        Solver.AffectedByGravity = false;               // the solver would give it a step late
        Solver.AllowedMotion = Body.IsKinematic ? MotionAxes.All : MotionAxes.All & ~(MotionAxes)(Body.Frozen & BodyAxes.Turns);
    }

    /// <summary>In this step it touches another one.</summary>
    public void Touch(Proxy other) {
        isHeld = true;
        if (other.Carrier is { } body) goesAlongNext = Math.Max(goesAlongNext, body.wasCarried ? 20 : body.goesAlong - 1);
    }

    /// <summary>Somebody gives it a velocity.</summary>
    public void Wake() => stillFor = 0;

    /// <summary>Its mass or colliders have changed.</summary>
    public void Reweigh() => isWeighed = false;

    /// <summary>Its transform was written. By somebody else: then the body is there now, and keeps its velocity.</summary>
    public void FollowTransform() { if (!IsKinematic && transform.PoseVersion != poseSeen) TakePose(); }

    // ---- a step ----

    public void Prepare(float seconds) {
        if (!isWeighed || HasShifted()) Weigh();
        Solver.Damping = (Math.Min(1, Body.LinearDrag * seconds), Math.Min(1, Body.AngularDrag * seconds));
        (before, turnBefore, stepSeconds, isHeld) = (Solver.Position.ToVector(), Solver.Orientation.ToQuaternion(), seconds, false);
        if (IsKinematic) { Approach(seconds); return; }
        if (Body.UseGravity) Velocity += Gravity * seconds;
        Velocity *= Free;
    }

    public void Finish() {
        if (IsKinematic) {
            if (wasCarried) foreach (var part in Parts) Colliders.Refresh(part);
            wasCarried = false;
            return;
        }
        if (Free != Vector3.One) {
            MoveTo(before + (Solver.Position.ToVector() - before) * Free);
            Velocity *= Free;
        }
        HoldBack();
        Rest();
        if (!IsInWorld(Solver.Position.ToVector()) || !float.IsFinite(Solver.Orientation.ToQuaternion().LengthSquared())) {
            if (!isAtEnd) Log.Warning($"\"{transform.Path}\" was pushed out of the world: it stays where it was", Body);
            isAtEnd = true;
            (Solver.Position, Solver.Orientation, Velocity, Turning) = (before.ToSolver(), transform.Rotation.ToSolver(), default, default);
        }
        if (!IsWritten) Write();
    }

    // What lies on something and barely moves stays where it is. The small errors of the solver would add up until a column falls.
    void Rest() {
        var turned = Solver.Orientation.ToQuaternion() - turnBefore;
        float most = Still * stepSeconds;
        bool isStill = isHeld && Vector3.DistanceSquared(Solver.Position.ToVector(), before) < most * most && turned.LengthSquared() * 4 < most * most;
        (goesAlong, goesAlongNext) = (goesAlongNext, 0);
        stillFor = isStill && goesAlong <= 0 ? stillFor + stepSeconds : 0;
        if (stillFor < RestsAfter) return;
        (Solver.Data.Position, Solver.Data.Orientation) = (before.ToSolver(), turnBefore.ToSolver());
        (Velocity, Turning) = (default, default);
    }

    /// <summary>Writes the pose into the transform again if a body above has carried it along.</summary>
    public bool Correct() {
        if (IsKinematic || transform.PoseVersion == poseSeen) return false;
        Write();
        return true;
    }

    // What lies still costs nothing.
    bool IsWritten => transform.PoseVersion == poseSeen && Vector3.DistanceSquared(Solver.Position.ToVector(), writtenPlace) < 1e-10f
        && (Solver.Orientation.ToQuaternion() - writtenTurn).LengthSquared() < 1e-11f;

    void Write() {
        var turn = Solver.Orientation.ToQuaternion();
        (writtenPlace, writtenTurn) = (Solver.Position.ToVector(), turn);
        transform.SetPose(writtenPlace - turn.Turn(middle), turn);
        poseSeen = transform.PoseVersion;
    }

    void TakePose() {
        var turn = transform.Rotation;
        var place = transform.Position + turn.Turn(middle);
        if (!IsInWorld(place)) {
            Log.Warning($"\"{transform.Path}\" can't be put at {transform.Position}: it stays where it was", Body);
            Write();
            return;
        }
        isAtEnd = false;
        Solver.Position = place.ToSolver();
        Solver.Orientation = turn.ToSolver();
        (writtenPlace, writtenTurn, poseSeen) = (place, turn, transform.PoseVersion);
    }

    static bool IsInWorld(Vector3 place) => Math.Abs(place.X) < Farthest && Math.Abs(place.Y) < Farthest && Math.Abs(place.Z) < Farthest;

    // Kinematic: it moves to its transform within the step, and pushes what is in the way. Until then its colliders lie where it was.
    void Approach(float seconds) {
        Vector3 from = Solver.Position.ToVector(), to = transform.Position + transform.Rotation.Turn(middle);
        Quaternion old = Solver.Orientation.ToQuaternion(), now = transform.Rotation;
        var speed = (to - from) / seconds;
        var turn = now * Quaternion.Conjugate(old);
        if (turn.W < 0) turn = -turn;
        var axis = new Vector3(turn.X, turn.Y, turn.Z);
        float sine = axis.Length();
        if (!(speed.Length() <= FastestPush)) {         // it was put there
            TakePose();
            (Velocity, Turning) = (default, default);
            return;
        }
        if (speed.LengthSquared() < 1e-8f && sine < 1e-6f) { (Velocity, Turning) = (default, default); return; }
        Velocity = speed;
        Turning = sine < 1e-6f ? default : axis * (2 * MathF.Atan2(sine, turn.W) / sine / seconds);
        wasCarried = true;
        foreach (var part in Parts) {
            var shape = part.Shape.Carried(to, now, from, old);
            var room = shape.Bounds;
            room.Include(part.Shape.Bounds);
            Colliders.Place(part, shape, room);
        }
    }

    // What moves far in one step would pass through thin things: it goes no further than to the first one.
    void HoldBack() {
        var way = Solver.Position.ToVector() - before;
        float length = way.Length(), allowed = length;
        if (length < 0.02f || !float.IsFinite(length)) return;
        foreach (var part in Parts) {
            if (part.Shape.IsSurface || part.Collider.IsTrigger) continue;
            var reach = part.Shape.Solid.Reach;
            float thin = Math.Min(reach.X, Math.Min(reach.Y, reach.Z));
            if (length > thin / 2 && Simulation.FindObstacle(part, way / length, length + thin, out float free))
                allowed = Math.Min(allowed, Math.Max(0, free - thin * 0.9f));
        }
        if (allowed < length) MoveTo(before + way * (allowed / length));
    }

    // Within a step: its contacts still hold.
    void MoveTo(Vector3 position) => Solver.Data.Position = position.ToSolver();

    // ---- mass ----

    bool HasShifted() {
        foreach (var part in Parts) {
            if (Vector3.DistanceSquared(PlaceOf(part), part.WeighedPlace) > 1e-6f) return true;
            if (Vector3.DistanceSquared(part.Shape.Solid.Reach, part.WeighedReach) > 1e-6f) return true;
        }
        return false;
    }

    Vector3 PlaceOf(Proxy part) => Quaternion.Conjugate(transform.Rotation).Turn(part.Shape.Centre - transform.Position);

    // The mass is spread evenly over the solids.
    void Weigh() {
        isWeighed = true;
        float volume = 0;
        var centre = Vector3.Zero;
        foreach (var part in Parts) {
            (part.WeighedPlace, part.WeighedReach) = (PlaceOf(part), part.Shape.Solid.Reach);
            float share = VolumeOf(part);
            volume += share;
            centre += part.WeighedPlace * share;
        }
        middle = volume > 0 ? centre / volume : default;

        var inertia = new JSymmetricMatrix(0, 0, 0, 0, 0, 0);
        var back = Quaternion.Conjugate(transform.Rotation);
        foreach (var part in Parts) {
            float mass = volume > 0 ? Body.Mass * VolumeOf(part) / volume : 0;
            if (mass == 0) continue;
            Vector3 e = part.WeighedReach * part.WeighedReach, away = part.WeighedPlace - middle;
            var own = new Vector3(e.Y + e.Z, e.Z + e.X, e.X + e.Y) * (mass * (part.Shape.Solid.Radius > 0 ? 0.2f : 1 / 3f));
            var turn = back * part.Shape.Turn;
            Add(ref inertia, own.X, turn.Turn(Vector3.UnitX));
            Add(ref inertia, own.Y, turn.Turn(Vector3.UnitY));
            Add(ref inertia, own.Z, turn.Turn(Vector3.UnitZ));
            float square = away.LengthSquared() * mass;
            Add(ref inertia, square, Vector3.UnitX);
            Add(ref inertia, square, Vector3.UnitY);
            Add(ref inertia, square, Vector3.UnitZ);
            Add(ref inertia, -mass, away);
        }
        float least = Body.Mass * 1e-4f;                // also without any solid it has some
        (inertia.M11, inertia.M22, inertia.M33) = (inertia.M11 + least, inertia.M22 + least, inertia.M33 + least);
        Solver.SetMassInertia(inertia, Body.Mass, setAsInverse: false);
        TakePose();
    }

    static float VolumeOf(Proxy part) {
        if (part.Shape.IsSurface || part.Collider.IsTrigger) return 0;
        var reach = part.Shape.Solid.Reach;
        return Math.Max(reach.X * reach.Y * reach.Z, 1e-9f);
    }

    static void Add(ref JSymmetricMatrix to, float amount, Vector3 axis) {
        to.M11 += amount * axis.X * axis.X; to.M12 += amount * axis.X * axis.Y; to.M13 += amount * axis.X * axis.Z;
        to.M22 += amount * axis.Y * axis.Y; to.M23 += amount * axis.Y * axis.Z; to.M33 += amount * axis.Z * axis.Z;
    }
}
