using Engine.Scenes;

namespace Engine.Collisions;

/// <summary>A character controller: moves its object like somebody who walks, as an upright capsule that stands on the object's position.</summary>
public sealed partial class CharacterMover : Component {
    const float Climb = 0.3f, Steepest = 0.64f, Gravity = 9.81f;       // steepest: the height of a normal at 50 degrees
    const float Gap = 0.02f, Slack = 0.001f;            // what is left free between it and all others, and how exactly

    float falling;

    /// <summary>How wide it is, from the middle.</summary>
    [Stored] public float Radius { get; set; } = 0.4f;
    /// <summary>How high it is.</summary>
    [Stored] public float Height { get; set; } = 1.8f;

    /// <summary>
    /// Walks for this frame, in metres a second. It slides along walls, climbs what is no higher than 0.3, stays on the ground, and falls
    /// where there is none; so the height of the velocity doesn't count.
    /// </summary>
    public void Move(Vector3 velocity) {
        MainThread.Check();
        if (!EnabledInTree || !float.IsFinite(velocity.X + velocity.Z)) return;
        Colliders.Follow();
        var middle = new Vector3(0, Height / 2, 0);
        var start = ComeOut(Transform.Position + middle);
        var way = new Vector3(velocity.X, 0, velocity.Z) * Time.Delta;

        // Where something is in the way, it lifts its feet, goes on, and puts them down again.
        bool isFree = IsFree(start, way);
        float lift = isFree ? 0 : Free(start, Vector3.UnitY, Climb, out _);
        var end = isFree ? start + way : Slide(start + new Vector3(0, lift, 0), way);
        end = PutDown(end, lift, out bool stands);
        if (!isFree && stands && end.Y > start.Y + 1e-3f && !CanClimb(start, end, way)) end = PutDown(Slide(start, way), 0, out stands);
        falling = stands ? 0 : falling + Gravity * Time.Delta;
        Transform.Position = end - middle;
    }

    // Somebody has put it into something, or that came to it. Ground lifts it as long as its head looks out, all else pushes it the shortest way.
    Vector3 ComeOut(Vector3 at) {
        float down = Height - Gap;
        if (Cast(new(at + new Vector3(0, Height / 2, 0), -Vector3.UnitY), ref down, out _)) at.Y += Free(at, Vector3.UnitY, Height - down, out _);
        for (int i = 0; i < 4; i++) {
            var body = Body(at, Slack);
            var push = Vector3.Zero;
            var walk = new TreeWalk(new(at, default, body.Bounds.Extents));
            while (walk.Next(0) is { } proxy)
                if (IsObstacle(proxy) && proxy.Shape.PushOut(body) is var one && one.LengthSquared() > push.LengthSquared()) push = one;
            float length = push.Length();
            if (!(length > 1e-5f)) break;
            at += push / length * Free(at, push / length, length, out _);
        }
        return at;
    }

    Shape Body(Vector3 middle, float smaller) => new(middle, Quaternion.Identity, Solid.Capsule(Radius - smaller, Height - 2 * smaller));

    // Down to the ground: as deep as a step while it walked, else as far as it falls.
    Vector3 PutDown(Vector3 at, float lift, out bool stands) {
        float deep = lift + (falling == 0 ? Climb : 0), fall = (falling + Gravity * Time.Delta) * Time.Delta;
        float free = Free(at, -Vector3.UnitY, Math.Max(deep, lift + fall), out stands);
        return at - new Vector3(0, stands ? free : lift + fall, 0);
    }

    Vector3 Slide(Vector3 at, Vector3 way) {
        var wish = way;
        for (int i = 0; i < 4; i++) {
            float length = way.Length();
            if (length < 1e-5f) break;
            var direction = way / length;
            float free = Free(at, direction, length, out bool stopped, out var normal);
            at += direction * free;
            if (!stopped) break;
            way -= direction * free;
            var wall = new Vector3(normal.X, 0, normal.Z).Normalized();
            way -= wall * Math.Min(0, Vector3.Dot(way, wall));
            if (Vector3.Dot(way, wish) <= 0) break;     // out of a corner there is no way
        }
        return at;
    }

    bool IsFree(Vector3 at, Vector3 way) {
        float length = way.Length();
        if (length < 1e-5f) return true;
        Free(at, way / length, length, out bool stopped);
        return !stopped;
    }

    // What it came up on counts, not where the foot touches it: that may be the edge of a stair.
    bool CanClimb(Vector3 from, Vector3 at, Vector3 way) {
        float down = Height / 2 + Climb;
        if (!Cast(new(at + way.Normalized() * Radius, -Vector3.UnitY), ref down, out var normal)) return true;
        float slope = MathF.Sqrt(Math.Max(0, 1 - normal.Y * normal.Y)) / Math.Max(normal.Y, 0.01f), height = at.Y - down - (from.Y - Height / 2);
        return normal.Y >= Steepest && height <= Climb + slope * Radius + Gap;
    }

    float Free(Vector3 from, Vector3 way, float length, out bool stopped) => Free(from, way, length, out stopped, out _);

    // How far it can go. The gap is kept at right angles to what stops it: along a flat way it would shrink to nothing.
    float Free(Vector3 from, Vector3 way, float length, out bool stopped, out Vector3 normal) {
        var shape = Body(from, Gap);
        float distance = length + Gap;
        normal = default;
        stopped = false;
        var walk = new TreeWalk(new(from, way, shape.Bounds.Extents));
        while (walk.Next(distance) is { } proxy) {
            float to = distance;
            if (!IsObstacle(proxy) || !proxy.Shape.Stops(shape, way, ref to, out _, out var found, letsOut: true)) continue;
            (distance, normal, stopped) = (to, found, true);
        }
        return stopped ? Math.Max(0, distance - Gap / Math.Max(-Vector3.Dot(way, normal), 0.1f)) : length;
    }

    bool Cast(Ray ray, ref float length, out Vector3 normal) {
        normal = default;
        bool met = false;
        var walk = new TreeWalk(new(ray.Origin, ray.Direction));
        while (walk.Next(length) is { } proxy) met |= IsObstacle(proxy) && proxy.Shape.Meets(ray, ref length, ref normal);
        return met;
    }

    bool IsObstacle(Proxy proxy) {
        if (proxy.Collider.IsTrigger || Simulation.AreIgnored(SceneObject.Layer, proxy.Collider.SceneObject.Layer)) return false;
        for (var t = proxy.Collider.Transform; t != null; t = t.Parent) if (t == Transform) return false;
        return true;
    }
}
