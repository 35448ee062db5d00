using System.Numerics;
using Engine.Effects;
using Engine.Scenes;

namespace UIAnimation;

public static class TransformX {
    /// <summary>Overwrites the first parts of the place within the parent.</summary>
    public static void SetLocalPosition(this Transform transform, float[] coords) => transform.LocalPosition = transform.LocalPosition.Set(coords);

    /// <summary>Sets the place within the parent; without z it stays at its depth.</summary>
    public static void SetLocalPosition(this Transform transform, Vector3 position, bool includeZ) =>
        transform.LocalPosition = includeZ ? position : position with { Z = transform.LocalPosition.Z };

    /// <summary>Sets the place in the world; without z it stays at its depth.</summary>
    public static void SetPosition(this Transform transform, Vector3 position, bool includeZ) =>
        transform.Position = includeZ ? position : position with { Z = transform.Position.Z };
}

public static class SceneNodeX {
    /// <summary>The component of this class, which is added when there is none.</summary>
    public static T GetAndAddComponent<T>(this SceneObject o) where T : Component, new() => o.Get<T>() ?? o.Add<T>();
}

public static class ParticleSystemX {
    /// <summary>Seconds until the last particle is gone; 0 when none come, -1 for one that loops unless that is allowed.</summary>
    public static float GetParticleDuration(this ParticleEmitter system, bool allowLoop) =>
        !system.Emits ? 0 : system.Loops && !allowLoop ? -1 : system.StartDelay + system.Duration + system.Lifetime.Y;
}

public static class LongExtensions {
    /// <summary>How many bits are set.</summary>
    public static int BitCount(this long value) => BitOperations.PopCount((ulong)value);
}

public static class Extensions {
    /// <summary>Whether two numbers lie closer together than this.</summary>
    public static bool AlmostEquals(this float target, float second, float floatDiff) => Math.Abs(target - second) < floatDiff;
}
