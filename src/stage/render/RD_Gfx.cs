using Engine.Scenes;

namespace Client.Stage;

/// <summary>An effect in the world. Effects are not built yet.</summary>
public class RD_Gfx : Component {
    /// <summary>The bone that it hangs on, if it hangs on one.</summary>
    public Transform? m_cachedTrans;
}
