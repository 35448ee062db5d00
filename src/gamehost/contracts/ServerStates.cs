namespace Kestrix.GameHost;

/// <summary>For a game that keeps track of its cluster.</summary>
public enum ClusterStatus {
    INIT,
    READY,
}

/// <summary>The same for one server.</summary>
public enum GameServerStatus {
    INIT,
    READY,
    SHUTTING_DOWN,
}
