using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Core;
using Kestrix.GameHost.Metrics;
using Kestrix.Logging;
using Kestrix.Property.Common;

namespace Kestrix.GameHost;

/// <summary>
/// A player's figure. A game derives its own from it, marked as <see cref="EntityTypeEnum.ServerAvatar"/>, with a save interval and whatever
/// else it keeps of a player as properties.
/// </summary>
public partial class BaseAvatar : AvatarEntity {
    // Stored under these names, and taken along to other servers.
    [Property(PropertyFlag.PERSISTENT | PropertyFlag.MIGRATABLE)] private protected string _username = "";
    [Property(PropertyFlag.PERSISTENT | PropertyFlag.MIGRATABLE)] private protected int _uid;

    public BaseAvatar(string? id) : base(id) => EngineMetrics.Instance.IncAvatarAlive();

    /// <summary>The player's number; no other one has it.</summary>
    public int Uid => _uid;

    /// <summary>Another one each time the figure comes to life somewhere.</summary>
    public string TermVersion { get; } = IdManager.GenerateId();

    public override string GetUsername() => _username;

    public void SetUsername(string username) => _username = username;

    public void SetUsernameAndUid(string username, int uid) => (_username, _uid) = (username, uid);

    /// <summary>The cluster that the player comes from.</summary>
    public virtual int GetBornClusterId() => GameServer.ClusterId;

    /// <summary>The class that other players' clients make of it.</summary>
    public override string GetClientName() => "Peer";

    /// <summary>The class that its own client makes of it.</summary>
    public virtual string GetOwnClientName() => "ClientAvatar";

    // Its life.

    public override void OnConstruction(bool fromDb, object? userdata) {
        base.OnConstruction(fromDb, userdata);
        if (userdata is not IReadOnlyDictionary<string, object?> given) return;
        if (given.TryGetValue("_username", out object? name) && name is string username) _username = username;
        if (given.TryGetValue("_uid", out object? number) && number is int uid) _uid = uid;
    }

    private protected override string ClassOnOwnClient => GetOwnClientName();

    private protected override void EnterHost() => GameServer.AvatarJoin(this);

    private protected override void LeaveHost(EntityDestroyReason reason) {
        EngineMetrics.Instance.DecAvatarAlive();
        GameServer.AvatarQuit(this);
        if (reason != EntityDestroyReason.MIGRATE) ResetMigrated(); // it ends here after all, and must log out
        base.LeaveHost(reason);
    }

    private protected override void LogoutAfterEnd() {
        if (IsLogin() && !IsMigrated()) Logout();
    }

    /// <summary>Tells the services that the player has left.</summary>
    public virtual void Logout() => Logout(GameServer, ToString(), Id, _username);

    internal static void Logout(GameServer server, string who, string avatarId, string username) {
        var request = new UnregisterPlayerRequest { AvatarId = avatarId };
        server.Ask<UnregisterPlayerRequest, UnregisterPlayerResponse>(ServiceNames.AVATAR_SERVICE, "UnregisterPlayer", request, avatarId, (_, error) => {
            if (error != null) Log.Error($"{who} UnregisterPlayer failure, msg: {error}");
            else Log.Info($"{who} UnregisterPlayer success");
        });
        server.LogoutQueue(who, username, true);
    }

    /// <summary>The player goes back to the choice of figures.</summary>
    [RpcMethod(RpcKind.CLIENT_ONLY)]
    public void SwitchToAccount() {
        this.CallClient("SwitchToAccountCB");
        Destroy(true, EntityDestroyReason.SWITCH_ACCOUNT);
    }

    public override string ToString() => $"[{GetType().Name}({Id},{_username})]";
}
