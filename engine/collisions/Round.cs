/*
 * Meets rays with balls and capsules, a capsule being two balls and the pipe between them. Each
 * test takes a hit only if it is nearer than distance, then shortens distance and sets the normal,
 * so the last one to succeed is the nearest. Ray directions must have length 1.
 */
namespace Engine.Collisions;

/// <summary>Rays against round things.</summary>
static class Round {
    /// <summary>A capsule about its centre, half its line in one direction; without a line it is a ball.</summary>
    public static bool Capsule(in Ray ray, Vector3 centre, Vector3 line, float radius, ref float distance, ref Vector3 normal) {
        // Pipe and Nearest divide by the squared length of the line, so it can't be zero there.
        if (line == default) return Ball(ray, centre, radius, ref distance, ref normal);
        Vector3 a = centre - line, b = centre + line;
        if (Vector3.DistanceSquared(Nearest(a, b, ray.Origin), ray.Origin) < radius * radius) return false;         // it starts inside
        // The single | runs every test; || would stop at the first hit, though a later one may be
        // nearer.
        bool met = Ball(ray, a, radius, ref distance, ref normal) | Ball(ray, b, radius, ref distance, ref normal);
        return met | Pipe(ray, a, b, radius, ref distance, ref normal);
    }

    static bool Ball(in Ray ray, Vector3 centre, float radius, ref float distance, ref Vector3 normal) {
        var to = ray.Origin - centre;
        float along = Vector3.Dot(to, ray.Direction), away = to.LengthSquared() - radius * radius;
        // The way past the centre itself: squares of far distances would leave few digits.
        float root = radius * radius - (to - ray.Direction * along).LengthSquared();
        if (away < 0 || root < 0) return false;
        // Radius 1, seen from 5 away straight at the centre: along is -5, root 1, at 4.
        float at = -along - MathF.Sqrt(root);
        if (at < 0 || !(at < distance)) return false;
        (distance, normal) = (at, (to + ray.Direction * at).Normalized());
        return true;
    }

    static bool Pipe(in Ray ray, Vector3 a, Vector3 b, float radius, ref float distance, ref Vector3 normal) {
        Vector3 axis = b - a, to = ray.Origin - a;
        float length = axis.LengthSquared();
        Vector3 across = ray.Direction - axis * (Vector3.Dot(ray.Direction, axis) / length), side = to - axis * (Vector3.Dot(to, axis) / length);
        float k = across.LengthSquared(), half = Vector3.Dot(across, side), root = half * half - k * (side.LengthSquared() - radius * radius);
        // Along the axis k nears 0 and can't divide; there the balls at the ends give the hit.
        if (k < 1e-12f || root < 0) return false;
        float at = (-half - MathF.Sqrt(root)) / k;
        if (at < 0 || !(at < distance)) return false;
        float along = Vector3.Dot(to + ray.Direction * at, axis) / length;
        // The pipe was reckoned as endless; beyond its ends only the balls count.
        if (along is < 0 or > 1) return false;
        (distance, normal) = (at, (side + across * at).Normalized());
        return true;
    }

    static Vector3 Nearest(Vector3 a, Vector3 b, Vector3 point) {
        var way = b - a;
        return a + way * Math.Clamp(Vector3.Dot(point - a, way) / way.LengthSquared(), 0, 1);
    }
}
