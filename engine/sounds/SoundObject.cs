using Engine.Scenes;

namespace Engine.Sounds;

/// <summary>Where an object is heard from. Added by itself when a sound is posted there.</summary>
public class SoundObject : Component {
    internal readonly Emitter Emitter;

    /// <summary>Made by <see cref="SceneObject.Add{T}"/>.</summary>
    public SoundObject() => Emitter = new(this);

    /// <summary>Asked every frame.</summary>
    public virtual Vector3 Position => Transform.Position;
    /// <summary>Asked every frame.</summary>
    public virtual Vector3 Forward => Transform.Forward;
    /// <summary>Asked every frame.</summary>
    public virtual Vector3 Up => Transform.Up;

    /// <summary>One was enabled.</summary>
    public static event Action<SoundObject>? Registered;
    /// <summary>One was disabled or destroyed.</summary>
    public static event Action<SoundObject>? Unregistered;

    /// <inheritdoc/>
    protected override void OnEnabled() {
        Emitter.HasLeft = false;
        Emitter.Follow();
        if (Emitter.IsAwaited) Sound.Playback?.Arrive(Emitter);
        Emitter.IsAwaited = false;
        Registered.Tell(this);
    }

    /// <inheritdoc/>
    protected override void OnDisabled() {
        Emitter.Follow();
        Emitter.HasLeft = true;
        Sound.Playback?.Leave(Emitter);
        Unregistered.Tell(this);
    }

    internal static void Forget() => (Registered, Unregistered) = (null, null);
}
