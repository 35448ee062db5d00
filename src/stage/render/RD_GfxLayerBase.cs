/*
 * Restarts the particle emitter on the same scene object from empty, and does nothing where there
 * is none.
 */
using Engine.Effects;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>One part of an effect.</summary>
public class RD_GfxLayerBase : Component {
    /// <summary>Begins anew.</summary>
    public virtual void Play(float fDeltaTime, bool bAnimationEnd) {
        if (SceneObject.Get<ParticleEmitter>() is not { } system) return;
        system.Stop(clear: true);
        system.Play();
    }
}
