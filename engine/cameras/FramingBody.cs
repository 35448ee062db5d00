namespace Engine.Cameras;

/// <summary>Keeps the follow target at one place of the picture. It trails the target, so turning the camera takes effect at once.</summary>
[Stored]
public sealed partial class FramingBody : CameraBody {
    /// <summary>Metres to the target.</summary>
    public float Distance = 10;
    /// <summary>In the target's space.</summary>
    public Vector3 TargetOffset;
    /// <summary>0 to 1 from the lower left.</summary>
    public Vector2 ScreenPosition = new(0.5f, 0.5f);
    /// <summary>Seconds until 99 % of a lag to the right, up or forward is made up.</summary>
    public Vector3 Damping;
    /// <summary>The share of the picture in which the target may lag.</summary>
    public Vector2 SoftZone = new(0.8f, 0.8f);
    /// <summary>It may lag however far.</summary>
    public bool UnlimitedSoftZone;

    Vector3? trail;                                     // the point that is kept in its place

    internal override void Move(VirtualCamera camera, float delta, bool isNew) {
        if (!camera.Follow.Alive()) return;
        var target = camera.Follow.ToWorld(TargetOffset);
        var rotation = camera.Transform.Rotation;
        float distance = Math.Max(0.01f, Distance);
        var half = HalfSize(camera);
        var place = ScreenPosition * 2 - Vector2.One;
        var ahead = new Vector3(place * half, 1) * distance;
        var lag = isNew ? default : Quaternion.Conjugate(rotation).Turn(target - (trail ?? camera.Transform.Position + rotation.Turn(ahead)));
        lag *= new Vector3(Remaining(Damping.X, delta), Remaining(Damping.Y, delta), Remaining(Damping.Z, delta));
        if (!Calc.IsFinite(lag)) lag = default;
        if (!UnlimitedSoftZone) lag = Held(lag, ahead, place, half, distance);
        var kept = target - rotation.Turn(lag);
        if (!Calc.IsFinite(kept - rotation.Turn(ahead))) return;         // its target is nowhere: it waits
        trail = kept;
        camera.Transform.Position = kept - rotation.Turn(ahead);
    }

    // To the edge of the soft zone, which is as deep as it is high.
    Vector3 Held(Vector3 lag, Vector3 ahead, Vector2 place, Vector2 half, float distance) {
        float deep = Math.Min(SoftZone.Y * half.Y, 0.9f) * distance;
        float z = Calc.Clamp(lag.Z, -deep, deep), seen = distance + z;
        Vector2 low = (place - SoftZone) * half * seen, high = (place + SoftZone) * half * seen;
        return new(Calc.Clamp(ahead.X + lag.X, low.X, high.X) - ahead.X, Calc.Clamp(ahead.Y + lag.Y, low.Y, high.Y) - ahead.Y, z);
    }
}
