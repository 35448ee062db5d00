namespace Engine.Cameras;

/// <summary>Turns until the look-at target is at one place of the picture.</summary>
[Stored]
public sealed partial class Composer : CameraAim {
    /// <summary>In the target's space.</summary>
    public Vector3 TargetOffset;
    /// <summary>0 to 1 from the lower left.</summary>
    public Vector2 ScreenPosition = new(0.5f, 0.5f);
    /// <summary>Seconds until 99 % of the way is turned.</summary>
    public float HorizontalDamping, VerticalDamping;

    internal override void Turn(VirtualCamera camera, float delta, bool isNew) {
        if (!camera.LookAt.Alive()) return;
        var way = camera.LookAt.ToWorld(TargetOffset) - camera.Transform.Position;
        if (way.LengthSquared() < 1e-8f) return;
        var (yaw, pitch) = Towards(way, (ScreenPosition * 2 - Vector2.One) * CameraBody.HalfSize(camera));
        if (!isNew) {
            var now = camera.Transform.EulerAngles;
            yaw -= Difference(yaw, now.Y) * CameraBody.Remaining(HorizontalDamping, delta);
            pitch -= Difference(pitch, now.X) * CameraBody.Remaining(VerticalDamping, delta);
        }
        camera.Transform.Rotation = Quaternion.Euler(pitch, yaw, 0);
    }

    // The level view in which this point of the picture, one metre ahead, lies on the way.
    static (float Yaw, float Pitch) Towards(Vector3 way, Vector2 point) {
        float length = MathF.Sqrt(1 + point.LengthSquared()), tall = MathF.Sqrt(1 + point.Y * point.Y);
        float pitch = MathF.Atan(point.Y) - MathF.Asin(Calc.Clamp(way.Y / way.Length() * length / tall, -1, 1));
        float ahead = point.Y * MathF.Sin(pitch) + MathF.Cos(pitch);
        float yaw = MathF.Atan2(way.X, way.Z) - MathF.Atan2(point.X, ahead);
        return (yaw * 180 / MathF.PI, pitch * 180 / MathF.PI);
    }

    static float Difference(float to, float from) => MathF.IEEERemainder(to - from, 360);
}
