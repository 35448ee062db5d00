namespace Engine.Cameras;

/// <summary>Turns a virtual camera.</summary>
[Stored]
public abstract partial class CameraAim {
    /// <summary>Before the body, so that it frames its target as the camera will look.</summary>
    internal virtual void TurnAhead(VirtualCamera camera) { }

    internal virtual void Turn(VirtualCamera camera, float delta, bool isNew) { }
}

/// <summary>The look-at target is always in the centre.</summary>
[Stored]
public sealed partial class HardLook : CameraAim {
    internal override void Turn(VirtualCamera camera, float delta, bool isNew) {
        if (!camera.LookAt.Alive()) return;
        var way = camera.LookAt.Position - camera.Transform.Position;
        if (way.LengthSquared() > 1e-8f) camera.Transform.Rotation = Quaternion.Look(way, Vector3.UnitY);
    }
}

/// <summary>Looks where others tell it, in degrees in the world.</summary>
[Stored]
public sealed partial class FreeView : CameraAim {
    /// <summary>To the right.</summary>
    public float Yaw;
    /// <summary>Downwards; kept within its limits.</summary>
    public float Pitch;
    /// <summary>The highest and the lowest view.</summary>
    public float MinPitch = -80, MaxPitch = 80;

    internal override void TurnAhead(VirtualCamera camera) {
        Pitch = Calc.Clamp(Pitch, MinPitch, MaxPitch);
        camera.Transform.Rotation = Quaternion.Euler(Pitch, Yaw, 0);
    }
}
