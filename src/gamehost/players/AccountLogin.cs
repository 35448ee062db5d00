using Kestrix.Common;
using Kestrix.GameHost.Metrics;
using Kestrix.Logging;
using MessagePack;

namespace Kestrix.GameHost;

/// <summary>The way in: the avatar service checks the token and says whether the player is in already, then the login queue lets so many in at once.</summary>
public partial class BaseCustomAccount {
    static readonly string s_typeLogin = "Login";
    static readonly string s_typeBindAccount = "BindAccount";
    static readonly string s_typeBindAvatar = "BindAvatar";
    static readonly TimeSpan queuePollInterval = TimeSpan.FromSeconds(5);

    byte[]? _loginToken;
    ulong _queryLoginQueueTiemrId;
    bool _isQueueFinished;

    // Hooks.

    /// <summary>The account is let in: time to find or make the player's figure.</summary>
    public virtual void DoLogin() { }

    /// <summary>The player's place in the queue, its length, and the seconds that are left.</summary>
    public virtual void OnQueryLoginQueue(long position, long total, long waitingSeconds) { }

    public virtual void NotifyQueueFinished() { }

    public virtual bool IsClusterCanLogin(int clusterId) => true;

    /// <summary>What happens when the player is in already, with another client: one of <see cref="KickCheckResult"/>.</summary>
    public virtual int CheckKick(LoginInfo loginInfo) => KickCheckResult.BIND;

    // The token.

    /// <summary>The client's login token. The avatar service checks it; here it only says who comes.</summary>
    public override void HandleToken(byte[] token) {
        string? username = null;
        try {
            username = MessagePackSerializer.Deserialize<MixedLoginToken?>(token)?.Username;
        } catch (MessagePackSerializationException e) {
            Log.Error($"{this} got a token that can't be read: {e.Message}");
        }
        if (username != null) OrEnd(() => HandleLogin(username, token));
        else Log.Error("username is null");
    }

    public virtual void HandleLogin(string username, byte[] token) {
        if (_loginPhase != LoginPhase.INIT) {
            Log.Warn($"account [{username}] {this} login but phase is already in {_loginPhase}");
            return;
        }
        Log.Info($"start login: {username}");
        (_username, _loginToken) = (username, token);
        LoginVerify(false);
    }

    public override void LoginVerify(bool afterKick) {
        Log.Info($"LoginVerify response, afterKick: {afterKick}");
        var info = new LoginInfo {
            BinaryMailbox = MessagePackSerializer.Serialize(GetMailbox()), Auth = Auth,
            OnlineInfo = new OnlineInfo { ClusterId = GameServer.ClusterId },
        };
        var request = new LoginRequest { Token = _loginToken, Info = MessagePackSerializer.Serialize(info), IsSwitchAccount = IsSwitchAccount };
        SetLoginPhase(LoginPhase.VERIFIED);
        if (IsEnding) return; // nobody would take back what the services note from now on
        GameServer.Ask<LoginRequest, LoginResponse>(ServiceNames.AVATAR_SERVICE, "Login", request, Id, (response, error) => {
            if (IsDestroyed()) return;
            if (error != null) {
                Log.Error($"AvatarService-login micro rpc failure, err msg: {error}");
                End(DisconnectClientReason.AVATAR_SERVICE_FAILED);
                return;
            }
            OrEnd(() => HandleLoginResponse(response!));
        });
    }

    public virtual void HandleLoginResponse(LoginResponse resp) {
        if (_loginPhase != LoginPhase.VERIFIED) {
            Log.Warn($"[{_username}] login response but not in phase {_loginPhase}");
        } else if (!resp.Status) {
            Log.Error($"[{_username}] login to AvatarService failed, msg: {resp.Message}");
            End(DisconnectClientReason.AVATAR_SERVICE_FAILED);
        } else if (resp.Username != _username) {
            Log.Error($"{this} login with unmatch username {_username} vs {resp.Username}");
            End(DisconnectClientReason.LOGIC_ERROR);
        } else if (resp.Type == s_typeLogin) {
            Enter();
        } else if (resp.Type == s_typeBindAccount || resp.Type == s_typeBindAvatar) {
            MeetOtherSession(resp, resp.Type == s_typeBindAvatar);
        } else {
            throw new ArgumentOutOfRangeException(nameof(resp), resp.Type, "no such type of login");
        }
    }

    void Enter() {
        if (!IsClusterCanLogin(GameServer.ClusterId)) {
            End(DisconnectClientReason.LOGIC_ERROR, false);
            return;
        }
        if (IsEnding) return;
        Log.Info($"{this} Do Login");
        if (!IsSwitchAccount && GameServer.EnableLoginQueue) {
            LoginToQueue(GetUsername());
        } else {
            SetLoginPhase(LoginPhase.LOGIN);
            OnQueueFinished();
        }
    }

    /// <summary>The player is in already. Either the client goes to that entity, or that entity goes.</summary>
    void MeetOtherSession(LoginResponse resp, bool isAvatar) {
        Log.Info($"{this} {resp.Type} HasClient:{HasClient}");
        if (IsSwitchAccount) {
            End(DisconnectClientReason.SWITCH_ACCOUNT_FAILED);
            return;
        }
        SetLoginPhase(LoginPhase.BIND);
        if (!HasClient) {
            Destroy(true);
            return;
        }
        LoginInfo other = MessagePackSerializer.Deserialize<LoginInfo>(resp.Info);
        switch (CheckKick(other)) {
            case KickCheckResult.ERROR:
                End(DisconnectClientReason.LOGIC_ERROR, false);
                break;
            case KickCheckResult.BIND:
                if (isAvatar) GiveClientToRemoteAvatar(GetUsername(), other);
                else GiveClientToRemoteAccount(GetUsername(), other);
                Destroy(true);
                break;
            case KickCheckResult.KICK:
                DoKickOffEntity(other, isAvatar);
                break;
        }
    }

    private protected override UpdateGateRequest GateUpdate => new() { EntityId = GetUsername(), Auth = Auth };

    // The queue. It is asked again and again until it lets the player in.

    public virtual void LoginToQueue(string username) {
        SetLoginPhase(LoginPhase.QUEUING);
        if (IsEnding) return;
        EngineMetrics.Instance.IncAccountEnqueue();
        string hint = $"{GameServer.ClusterId}";
        GameServer.Ask<LoginQueueRequest, LoginQueueResponse>(ServiceNames.QUEUE_SERVICE, "loginQueue", QueueRequest(username), hint, (_, error) =>
            OrEnd(() => {
            EngineMetrics.Instance.DecAccountEnqueue();
            if (IsDestroyed()) return;
            if (error != null) {
                Log.Error($"{this} loginQueue failure, msg: {error}");
                End(DisconnectClientReason.QUEUE_SERVICE_FAILED);
            } else if (_queryLoginQueueTiemrId != 0) {
                Log.Error($"{this} loginQueue success, should no in poll login queue state");
                End(DisconnectClientReason.LOGIC_ERROR);
            } else {
                QueryLoginQueue(username);
                _queryLoginQueueTiemrId = AddRepeatTimer(queuePollInterval, _ => QueryLoginQueue(username));
            }
        }, DisconnectClientReason.QUEUE_SERVICE_FAILED));
    }

    LoginQueueRequest QueueRequest(string username) => new() { Username = username, ClusterId = GameServer.ClusterId };

    public virtual void QueryLoginQueue(string username) {
        (LoginQueueRequest request, string hint) = (QueueRequest(username), $"{GameServer.ClusterId}");
        GameServer.Ask<LoginQueueRequest, QueryQueueResponse>(ServiceNames.QUEUE_SERVICE, "queryQueue", request, hint, (response, error) => {
            if (IsDestroyed() || _loginPhase != LoginPhase.QUEUING) return; // an answer that another one has overtaken
            if (error != null) {
                Log.Error($"{this} queryQueue failure, msg: {error}");
                End(DisconnectClientReason.QUEUE_SERVICE_FAILED);
            } else if (response!.Sequence < 0) {
                ResetQueryLoginQueueTimer();
                SetLoginPhase(LoginPhase.LOGIN);
                Log.Info($"{this} queryQueue ok, now enter game");
                OrEnd(OnQueueFinished);
            } else {
                Log.Info($"{this} queryQueue queue sequence {response.Sequence}, total num: {response.Total}, remaining waiting seconds: {response.Waiting}");
                OnQueryLoginQueue(response.Sequence, response.Total, response.Waiting);
            }
        });
    }

    public void ResetQueryLoginQueueTimer() {
        if (_queryLoginQueueTiemrId != 0) RemoveTimer(_queryLoginQueueTiemrId);
        _queryLoginQueueTiemrId = 0;
    }

    public void OnQueueFinished() {
        if (GameServer.EnableLoginQueue) {
            if (!_isQueueFinished) GameServer.Players.QueuedAccounts++;
            _isQueueFinished = true;
            Guard(NotifyQueueFinished);
            if (IsEnding) return;
        }
        TellQueueFinished();
        DoLogin();
    }

    void TellQueueFinished() {
        this.CallClient("OnQueueFinishedNotify");
        Log.Info($"{this} OnQueueFinished");
    }

    /// <summary>The new client hears how far its player has come.</summary>
    public override void OnRelogin(bool reconnect) {
        if (!reconnect) {
            if (_loginPhase == LoginPhase.QUEUING) QueryLoginQueue(GetUsername());
            else if (_loginPhase == LoginPhase.LOGIN) TellQueueFinished();
        }
        Log.Info($"{this} OnRelogin");
    }
}
