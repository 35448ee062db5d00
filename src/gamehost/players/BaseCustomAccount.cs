using Kestrix.Common;
using Kestrix.GameHost.Metrics;
using Kestrix.Logging;

namespace Kestrix.GameHost;

/// <summary>
/// A player between the login and the world. A game derives its own, marked as <see cref="Common.EntityTypeEnum.ServerAccount"/>, with the
/// remote procedure "Login" that hands the client's token to <see cref="HandleToken"/>. It ends when the figure has the client, or with
/// the first step that fails; its client is told why.
/// </summary>
public partial class BaseCustomAccount : AvatarEntity {
    int _loginPhase = LoginPhase.INIT;
    string? _username;
    private protected bool _isCustomAccount = true;
    bool isCounted;

    public BaseCustomAccount(string? id) : base(id) => EngineMetrics.Instance.IncAccountAlive();

    private protected override bool NeedsProof => false;

    /// <summary>One of <see cref="LoginPhase"/>.</summary>
    public int CurrentLoginPhase => _loginPhase;

    public override void SetLoginPhase(int phase) {
        _loginPhase = phase;
        Log.Info($"{this} SetLoginPhase loginPhase:{phase}");
    }

    public override string GetUsername() => _username ?? throw new InvalidOperationException("Username has not been initalized");

    public void SetUsername(string username) => _username = username;

    /// <summary>Nothing of an account is stored this way.</summary>
    public override void SaveEntity(Action<bool, string?>? saveCallback) => saveCallback.Tell(true, null);

    private protected override string ClassOnOwnClient => "ClientAccount";

    private protected override void EnterHost() {
        isCounted = true;
        GameServer.Players.Accounts++;
    }

    /// <summary>Something went wrong: the client goes, and the account with it.</summary>
    private protected void End(DisconnectClientReason reason, bool writeDb = true) => KickOffAndDestroy(reason, writeDb, EntityDestroyReason.NORMAL);

    private protected override void LeaveHost(EntityDestroyReason reason) {
        EngineMetrics.Instance.DecAccountAlive();
        if (isCounted) GameServer.Players.Accounts--;
        if (_isQueueFinished) GameServer.Players.QueuedAccounts--;
        base.LeaveHost(reason);
        if (_avatar is { IsEnding: false } avatar) avatar.Destroy(false, EntityDestroyReason.AVATAR_REGISTER_LOGIN_FAIL);
        _avatar = null;
        ResetQueryLoginQueueTimer();
        if (NeedLogout()) Logout();
    }

    /// <summary>Whether the services know of this login.</summary>
    public bool NeedLogout() => _loginPhase is not (LoginPhase.INIT or LoginPhase.BIND or LoginPhase.AVATAR);

    public void Logout() {
        Log.Info($"{this} start logout");
        string who = ToString();
        var request = new LogoutRequest { Username = _username, OperatorAuth = Auth };
        GameServer.Ask<LogoutRequest, LogoutResponse>(ServiceNames.AVATAR_SERVICE, "Logout", request, Id, (response, error) => {
            if (response != null) HandleLogoutResponse(response);
            else Log.Error($"{who} AvatarService-logout micro rpc failure, msg: {error}");
        });
        GameServer.LogoutQueue(who, _username ?? "", false);
    }

    public void HandleLogoutResponse(LogoutResponse response) {
        if (response.Status) Log.Info($"{this} logout success");
        else Log.Error($"{this} logout failure, msg: {response.Message}");
    }

    public override string ToString() => $"[{GetType().Name}({Id},{_username},{_loginPhase},{IsSwitchAccount})]";
}
