namespace Engine.Collisions;

/// <summary>The way of a ray, or of a box along the axes, against other such boxes.</summary>
readonly struct Lane {
    readonly Vector3 from, inverse, reach;

    public Lane(Vector3 from, Vector3 way, Vector3 reach = default) {
        this.from = from;
        this.reach = reach;
        // A huge number in place of infinity, which would make nothing out of zero.
        inverse = new(way.X == 0 ? 1e30f : 1 / way.X, way.Y == 0 ? 1e30f : 1 / way.Y, way.Z == 0 ? 1e30f : 1 / way.Z);
    }

    /// <summary>How far it is to a box, in lengths of the way; infinite when it is missed or farther than the limit.</summary>
    public float To(Vector3 low, Vector3 high, float limit) {
        Vector3 a = (low - reach - from) * inverse, b = (high + reach - from) * inverse;
        Vector3 enter = Vector3.MinNative(a, b), leave = Vector3.MaxNative(a, b);
        float near = float.MaxNative(0, float.MaxNative(enter.X, float.MaxNative(enter.Y, enter.Z)));
        float far = float.MinNative(leave.X, float.MinNative(leave.Y, leave.Z)) * 1.000001f;          // no gap between neighbours
        return near <= far && near <= limit ? near : float.PositiveInfinity;
    }
}
