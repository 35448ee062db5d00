using Client.Base;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Builds the scenery round the player that comes as messages. It is not built yet.</summary>
public sealed class UM_SceneStreamManager : Component {
    /// <summary>Tells it where the player is.</summary>
    public void SetPlayerPos(Transform player) => StandIn.Answer("Scenery out of messages", 0);

    protected override void OnCreated() => LC_WorldManager.Instance.SetStreamScene(this);

    // The next scene may be there already, with one of its own.
    protected override void OnDestroyed() { if (!LC_WorldManager.IsDestroy() && LC_WorldManager.Instance.m_streamscene == this) LC_WorldManager.Instance.SetStreamScene(null); }
}
