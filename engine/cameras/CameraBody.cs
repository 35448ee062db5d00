namespace Engine.Cameras;

/// <summary>Moves a virtual camera.</summary>
[Stored]
public abstract partial class CameraBody {
    internal abstract void Move(VirtualCamera camera, float delta, bool isNew);

    /// <summary>What is left of a lag: 1 % after the damping time.</summary>
    internal static float Remaining(float damping, float delta) => damping > 0 ? MathF.Exp(-4.6051702f * delta / damping) : 0;

    /// <summary>The edges of the picture one metre ahead.</summary>
    internal static Vector2 HalfSize(VirtualCamera camera) {
        float up = MathF.Tan(Calc.Clamp(camera.FieldOfView, 0.1f, 179) * MathF.PI / 360);
        return new(up * camera.Aspect, up);
    }
}
