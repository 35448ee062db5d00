namespace Kestrix.GameHost;

/// <summary>How a game wants its host.</summary>
public sealed class GameServerOptions {
    public AOINotifyPolicy AOINotifyPolicy = AOINotifyPolicy.PUSH;

    /// <summary>Where a host in the client's process keeps its store; empty for nowhere.</summary>
    public string FakeServerStorageFile = "";
    public bool EnableJournal;
    public bool EnableMigrateFull;
    public bool TeleportDisconnect = true;
    public bool PropertyMonitor;
    public bool RpcMonitor;
    public bool EnableLoginQueue = true;

    /// <summary>Without services around it, a host in the client's process raises an error at each call of one; true makes it keep quiet.</summary>
    public bool DisableFakeServerNoise;
    public bool BanClient = true;
    public GameServerType ServerType = GameServerType.SERVICE;
}
