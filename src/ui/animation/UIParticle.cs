using Engine;
using Engine.Effects;

namespace UIAnimation;

/// <summary>Particles inside a panel that triggers start and stop.</summary>
public sealed partial class UIParticle : ParticleGraphic {
    readonly List<ParticleEmitter> below = [];

    /// <summary>Those that it was given, or else all below its object.</summary>
    public List<ParticleEmitter> m_Particles => Emitters.Count > 0 ? Emitters : SceneObject.GetAllBelow(includeInactive: true, below);

    /// <summary>One of them begins again and again.</summary>
    internal bool IsEndless => m_Particles.Exists(static emitter => emitter.Alive() && emitter.Loops);

    /// <summary>Shows them as they are so many seconds after their start.</summary>
    public void Simulate(float time) { foreach (var emitter in m_Particles) if (emitter.Alive()) emitter.Simulate(time); }

    /// <summary>They begin anew, unless the machine is too weak for effects.</summary>
    public void Play() {
        if (UIAnimationExternalDependency.GetEffectQualityLevel() == UIAnimationExternalDependency.EffectQualityLevel.Low) return;
        foreach (var emitter in m_Particles) {
            if (!emitter.Alive()) continue;
            if (emitter.IsPlaying) emitter.Stop();
            emitter.Play();
        }
    }

    /// <summary>No new ones come.</summary>
    public void Stop() { foreach (var emitter in m_Particles) if (emitter.Alive()) emitter.Stop(); }

    /// <summary>Seconds of the longest.</summary>
    public float GetMaxParticleDuration() {
        float longest = 0;
        foreach (var emitter in m_Particles) if (emitter.Alive()) longest = Math.Max(longest, emitter.GetParticleDuration(allowLoop: true));
        return longest;
    }
}
