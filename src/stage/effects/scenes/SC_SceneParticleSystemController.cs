using System.Numerics;
using Engine;
using Engine.Effects;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Plays the particles of its children only while the player is near.</summary>
public sealed class SC_SceneParticleSystemController : Component {
    internal const float UPDATE_INTERVAL = 0.1f;

    static Transform? m_kPlayerTrans;

    List<ParticleEmitter>? m_kList;
    Vector2 m_kVisibleEdgeRange = new(40 * 40, 50 * 50);
    float m_fUpdateTime;

    /// <summary>The one that came last; another one once that has gone.</summary>
    public static SC_SceneParticleSystemController? Instance { get => field.Alive() ? field : field = Scene.Find<SC_SceneParticleSystemController>(); set; }

    public void SetPlayer(Transform? player) {
        m_kPlayerTrans = player;
        if (player.Alive() && EnabledInTree) _init();   // below a group that is off no particles are found
    }

    /// <summary>They begin nearer than the first distance, and end beyond the second.</summary>
    public void SetVisibleEdgeRange(float min, float max) => m_kVisibleEdgeRange = new(min * min, max * max);

    protected override void OnCreated() => Instance = this;

    protected override void OnEnabled() { if (m_kPlayerTrans.Alive()) _init(); }

    protected override void OnUpdate() {
        if (!m_kPlayerTrans.Alive() || (m_fUpdateTime += Time.Delta) < UPDATE_INTERVAL) return;
        m_fUpdateTime = 0;
        if (m_kList == null) _init();
        foreach (var system in m_kList!) Follow(system, m_kPlayerTrans.Position, m_kVisibleEdgeRange);
    }

    void _init() {
        if (m_kList is { Count: > 0 }) return;
        m_kList ??= new(Transform.ChildCount);
        for (int i = 0; i < Transform.ChildCount; i++) {
            if (Transform.Child(i).SceneObject.GetBelow<ParticleEmitter>() is not { } system) continue;
            system.SceneObject.Active = false;
            m_kList.Add(system);
        }
        if (m_kList.Count == 0) this.Destroy();
    }

    /// <summary>Begins or ends a system, by how far somebody is away; between the two distances it stays as it is.</summary>
    internal static void Follow(ParticleEmitter system, Vector3 player, Vector2 squaredRange) {
        if (!system.Alive()) return;
        float away = Vector3.DistanceSquared(player, system.Transform.Position);
        if (system.SceneObject.Active && away > squaredRange.Y) {
            system.Stop(clear: true);
            system.SceneObject.Active = false;
        } else if (!system.SceneObject.Active && away < squaredRange.X) {
            system.SceneObject.Active = true;
            system.Play();
        }
    }
}
