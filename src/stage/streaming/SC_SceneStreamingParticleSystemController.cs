using System.Numerics;
using Engine;
using Engine.Effects;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>Plays the particles that come with the pieces of a streamed world only while the player is near.</summary>
public sealed class SC_SceneStreamingParticleSystemController : Singleton<SC_SceneStreamingParticleSystemController> {
    static Transform? m_kPlayerTrans;
    static Vector2 m_kVisibleEdgeRange = new(40 * 40, 50 * 50);

    readonly HashSet<ParticleEmitter> m_kSet = [];
    readonly List<(ParticleEmitter[] Systems, bool AreHere)> pending = [];      // in the order in which they came and went: a pool gives the same ones again
    float m_fUpdateTime;

    public static void SetPlayer(Transform? player) => m_kPlayerTrans = player;

    /// <summary>They begin nearer than the first distance, and end beyond the second.</summary>
    public static void SetVisibleEdgeRange(float min, float max) => m_kVisibleEdgeRange = new(min * min, max * max);

    public override bool Init() {
        if (!IsInited) {
            LevelStreamingSector.OnSectorParticleSystemLoad += AddStreamingParticleSystems;
            LevelStreamingSector.OnSectorParticleSystemUnload += RemoveStreamingParticleSystems;
        }
        return base.Init();
    }

    public override void Uninit() {
        base.Uninit();
        LevelStreamingSector.OnSectorParticleSystemLoad -= AddStreamingParticleSystems;
        LevelStreamingSector.OnSectorParticleSystemUnload -= RemoveStreamingParticleSystems;
        m_kSet.Clear();
    }

    /// <summary>They count from the next step on.</summary>
    public void AddStreamingParticleSystems(ParticleEmitter[] systems) => pending.Add((systems, true));

    public void RemoveStreamingParticleSystems(ParticleEmitter[] systems) => pending.Add((systems, false));

    /// <summary>Every second frame.</summary>
    public void Update() {
        Flush();
        if (!m_kPlayerTrans.Alive() || (m_fUpdateTime += Time.Delta) < SC_SceneParticleSystemController.UPDATE_INTERVAL) return;
        m_fUpdateTime = 0;
        foreach (var system in m_kSet) SC_SceneParticleSystemController.Follow(system, m_kPlayerTrans.Position, m_kVisibleEdgeRange);
    }

    public HashSet<ParticleEmitter> DebugGetParticleSystems() => m_kSet;

    void Flush() {
        foreach (var (systems, areHere) in pending) if (areHere) m_kSet.UnionWith(systems); else m_kSet.ExceptWith(systems);
        pending.Clear();
    }
}
