using Vexmoor.Base;

namespace Client.Net;

/// <summary>The connection to the game server. It is not built yet.</summary>
public class NW_VUVNetworkManager : Singleton<NW_VUVNetworkManager> {
    /// <summary>Milliseconds of the last heartbeat.</summary>
    public float m_iHeartTime;

    /// <summary>Milliseconds of the last round trip.</summary>
    public static int m_iDownRtt;
}
