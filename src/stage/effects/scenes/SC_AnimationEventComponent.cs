using Client.Audio;
using Client.Base;
using Engine;
using Engine.Effects;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>What the events of motions can call on their object.</summary>
public sealed partial class SC_AnimationEventComponent : Component {
    [Stored] public ParticleEmitter?[]? m_kParticles;

    /// <summary>Plays one of its particle systems from the beginning.</summary>
    public void PlayParticle(int index) {
        if (m_kParticles == null) Log.Error("m_kParticles == null", this);
        else if (index >= m_kParticles.Length) Log.Error($"m_kParticles.length={m_kParticles.Length} index={index} out of range", this);
        else if (index < 0) Log.Error("index must >= 0", this);
        else if (m_kParticles[index] is not { } system || !system.Alive()) Log.Error($"m_kParticles[{index}] == null", this);
        else {
            if (system.IsPlaying) system.Stop();
            system.Play();
        }
    }

    /// <summary>Does what a sound event says, at this object.</summary>
    public void PlaySound(int soundId) => AudioManager.PostEvent((uint)soundId, Transform);
}
