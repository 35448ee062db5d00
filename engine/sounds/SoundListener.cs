using Engine.Scenes;

namespace Engine.Sounds;

/// <summary>The ears: at its object's <see cref="SoundObject"/>, else at its transform. The one that was enabled last counts.</summary>
public sealed class SoundListener : Component {
    static readonly List<SoundListener> all = [];

    /// <summary>The one that counts.</summary>
    public static SoundListener? Current => all.Count > 0 ? all[^1] : null;

    /// <inheritdoc/>
    protected override void OnEnabled() => all.Add(this);
    /// <inheritdoc/>
    protected override void OnDisabled() => all.Remove(this);

    /// <summary>Where it hears, and what is to its right.</summary>
    internal (Vector3 Position, Vector3 Right) Ears() {
        if (SceneObject.Get<SoundObject>() is not { EnabledInTree: true } place) return (Transform.Position, Transform.Right);
        place.Emitter.Follow();
        return (place.Emitter.Position, Vector3.Cross(place.Emitter.Up, place.Emitter.Forward).Normalized());
    }

    internal static void Forget() => all.Clear();
}
