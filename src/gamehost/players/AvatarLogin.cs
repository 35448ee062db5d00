using Kestrix.Common;
using Kestrix.Common.Micro;
using Kestrix.Logging;
using MessagePack;

namespace Kestrix.GameHost;

/// <summary>
/// How a player gets in. The services vouch for the entity, its client shows them the proof, and only then the login hooks run. Answers
/// that come after the entity's end are dropped.
/// </summary>
public partial class AvatarEntity {
    static readonly TimeSpan pauseAfterKick = TimeSpan.FromSeconds(0.5);

    AvatarTeleportStatusFlag _avatarTeleportStatusFlag;
    ulong _updateGateTimer;
    (bool Relogin, bool Reconnect)? awaitedLogin; // from the moment when the client has the proof until it answers
    bool? awaitedCross;
    bool hasLoggedIn; // in this life

    /// <summary>What a teleport takes along.</summary>
    [Flags]
    public enum AvatarTeleportStatusFlag : byte {
        NONE = 0,
        /// <summary>The avatar service knows the entity as its player's.</summary>
        IS_LOGIN = 2,
    }

    public byte TeleportStatusFlag {
        get => (byte)_avatarTeleportStatusFlag;
        set => _avatarTeleportStatusFlag = (AvatarTeleportStatusFlag)value;
    }

    public void SetIsLogin() => _avatarTeleportStatusFlag |= AvatarTeleportStatusFlag.IS_LOGIN;
    public bool IsLogin() => (_avatarTeleportStatusFlag & AvatarTeleportStatusFlag.IS_LOGIN) != 0;

    public virtual bool VerifyAuth(string auth) => auth == Auth;

    /// <summary>An account is in before anybody vouches for it.</summary>
    private protected virtual bool NeedsProof => true;

    public void OnPreLogin(bool relogin, bool reconnect) {
        Log.Info($"{this} OnPreLogin");
        if (!NeedsProof) {
            OnLoginInternal(relogin, reconnect);
            return;
        }
        RequireAuthForClient(Id, relogin, reconnect, status => {
            if (status) {
                Log.Info($"{this} RequireAuthForClient, status: {status}, relogin: {relogin}");
                return;
            }
            Log.Warn($"{this} RequireAuthForClient, status: {status}, relogin: {relogin}, can not get auth");
            EndWithoutProof();
        });
    }

    /// <summary>Its client would wait for ever.</summary>
    void EndWithoutProof() => KickOffAndDestroy(DisconnectClientReason.REQUEST_MS_GATE_AUTH_FAILED, true, EntityDestroyReason.NORMAL);

    /// <summary>Gets the proof for that caller, and hands it to the client.</summary>
    public void RequireAuthForClient(string callerId, bool relogin, bool reconnect, Action<bool> callback) =>
        AskForProof(callerId, "RequireAuthAsync", proof => {
            if (proof != null && HasClient) {
                awaitedLogin = (relogin, reconnect);
                this.CallClient("OnGetAuth", callerId, relogin, reconnect, proof.Auth);
                Log.Info($"RequireAuthAsync OK {this}");
            } else if (proof != null) {
                Log.Warn($"{this} RequireAuthForClient, but client is not found");
            }
            callback(proof != null);
        });

    /// <summary>
    /// Has the services vouch for that caller; without a proof they don't. When another client has come meanwhile nobody is told: that one has an answer of its
    /// own, and wouldn't know why it had to go.
    /// </summary>
    void AskForProof(string callerId, string call, Action<ServerMicroInvoker.GetAuthResponse?> told) {
        IClientProxy? asking = _client;
        GameServer.RequireAuthAsync(callerId, (status, response) => {
            if (IsDestroyed() || HasClient && _client != asking) return;
            bool isOk = ServiceUtil.IsResponseOk(status, response, out string message);
            if (!isOk) Log.Error($"{this} {call} failed, status: {status} msg: {message}");
            told(isOk ? response : null);
        });
    }

    /// <summary>The client has shown the proof to the services. What kind of login it is, the server knows better.</summary>
    [RpcMethod(RpcKind.CLIENT_ONLY)]
    public void OnClientReadyInternal(bool status, bool relogin, bool reconnect) {
        if (awaitedLogin is not { } awaited) {
            if (!hasLoggedIn) Log.Warn($"{this} OnClientReady, but nobody has asked");     // else nobody had to vouch for it
            return;
        }
        awaitedLogin = null;
        (relogin, reconnect) = awaited;
        if (!status) {
            Log.Error($"{this} OnClientReady failed");
            KickOffAndDestroy(DisconnectClientReason.LOGIC_ERROR, true, EntityDestroyReason.NORMAL);
            return;
        }
        Log.Info($"{this} OnClientReady, relogin: {relogin}");
        OnLoginInternal(relogin, reconnect);
    }

    /// <summary>The client of a player from another cluster gets the proof.</summary>
    internal void ProveAcrossClusters(bool isActive) => AskForProof(Id, "RequireCrossAuthAsync", proof => {
        if (proof == null) {
            EndWithoutProof();
            return;
        }
        awaitedCross = isActive;
        this.CallClient("OnGetCrossAuth", Id, isActive, proof.Auth);
    });

    [RpcMethod(RpcKind.CLIENT_ONLY)]
    public void OnClientCrossReadyInternal(bool status, bool active) {
        if (awaitedCross is not { } awaited) {
            Log.Warn($"{this} OnClientCrossReady, but nobody has asked");
            return;
        }
        awaitedCross = null;
        active = awaited;
        if (!status) {
            Log.Error($"{this} OnClientCrossReady failed");
            KickOffAndDestroy(DisconnectClientReason.LOGIC_ERROR, true, EntityDestroyReason.NORMAL);
            return;
        }
        Log.Info($"{this} OnClientCrossReady, IsActive: {active}");
        if (!hasLoggedIn) Login();
        Guard(() => OnCrossLogin(active));
        if (HasClient && EnableAOIWatcher) OnClientAttachedInternal();
    }

    /// <summary>Whoever has lost the connection on the way in, and comes back, is in for the first time all the same.</summary>
    public void OnLoginInternal(bool relogin, bool reconnect) {
        if (!relogin || !hasLoggedIn && NeedsProof) Login();
        if (relogin) Guard(() => OnRelogin(reconnect));
        if (HasClient && EnableAOIWatcher) OnClientAttachedInternal();
    }

    void Login() {
        hasLoggedIn = true;
        Guard(OnLogin);
    }

    /// <summary>The entity has come from another server, where its player was in.</summary>
    internal void SetLoggedIn() => hasLoggedIn = true;

    // A player who is logged in elsewhere.

    public virtual void SetLoginPhase(int phase) { }

    public virtual void HandleToken(byte[] token) { }

    public virtual void LoginVerify(bool afterKick) { }

    /// <summary>Has the other session thrown out, and tries the login again.</summary>
    public void DoKickOffEntity(LoginInfo loginInfo, bool isAvatar) {
        Log.Info($"{this} DoKickOffEntity isAvatar:{isAvatar}");
        SetLoginPhase(LoginPhase.KICKING);
        Mailbox other = MessagePackSerializer.Deserialize<Mailbox>(loginInfo.BinaryMailbox);
        var request = new KickOffEntityRequset { EntityId = other.Id, Auth = loginInfo.Auth, IsAvatar = isAvatar, UserName = GetUsername() };
        GameServer.Ask<KickOffEntityRequset, KickOffEntityResponse>(ServiceNames.AVATAR_SERVICE, "KickOffEntity", request, other.Id, (response, error) => {
            if (IsDestroyed()) return;
            if (error != null) {
                Log.Error($"{ServiceNames.AVATAR_SERVICE} KickOffEntity failure, msg: {error}");
            } else if (response!.Result is KickOffResult.KSuccess or KickOffResult.KEntityNotFound) {
                AddTimer(pauseAfterKick, _ => OrEnd(() => LoginVerify(true)));
                return;
            } else {
                Log.Error($"{ServiceNames.AVATAR_SERVICE} KickOffEntity failure, msg: {response.Result}");
            }
            KickOffAndDestroy(DisconnectClientReason.AVATAR_SERVICE_AUTO_RECOVER, true, EntityDestroyReason.NORMAL);
        });
    }

    /// <summary>Asks the gate to bind the client to the player's entity on another server.</summary>
    public void GiveClientToRemoteAvatar(string username, LoginInfo loginInfo) {
        if (_client != null) _client.NotifyClientBindAvatar(username, loginInfo);
        else Log.Error($"{this} has no client to give to remote avatar");
    }

    public void GiveClientToRemoteAccount(string username, LoginInfo loginInfo) {
        if (_client != null) _client.NotifyClientBindAccount(username, loginInfo);
        else Log.Error($"{this} has no client to give to remote account");
    }

    public void NotifyClientBindSoul(SoulInfo soulInfo) {
        if (_client != null) _client.NotifyClientBindSoul(soulInfo);
        else Log.Error($"{this} has no client, notify client bind soul failed");
    }

    // Where the avatar service finds the client.

    private protected virtual UpdateGateRequest GateUpdate => new() { EntityId = Id, Auth = Auth, IsAvatar = true };

    /// <summary>A figure tries so many times, and ends when none succeeds.</summary>
    public void StartUpdateGateToAvatarService(int tries, int intervalSeconds) {
        if (_updateGateTimer != 0) {
            Log.Info($"UpdateGate is in progress, username: {Id}");
            return;
        }
        UpdateGateRequest request = GateUpdate;
        GameServer.Ask<UpdateGateRequest, UpdateGateResponse>(ServiceNames.AVATAR_SERVICE, "UpdateGate", request, request.EntityId, (_, error) => {
            if (error == null) {
                Log.Info($"UpdateGate completed, username: {request.EntityId}");
                return;
            }
            int remaining = tries - 1;
            Log.Error($"UpdateGate failed, username: {request.EntityId}, remain try times: {remaining}, msg: {error}");
            if (IsDestroyed() || !request.IsAvatar || this is not BaseAvatar) {
                Log.Info($"stop UpdateGate, username: {request.EntityId}");
            } else if (remaining <= 0) {
                Log.Error($"UpdateGate failed, destroy username: {request.EntityId}");
                KickOffAndDestroy(DisconnectClientReason.AVATAR_SERVICE_FAILED, true, EntityDestroyReason.AVATAR_SERVICE_FAILURE);
            } else {
                _updateGateTimer = AddTimer(TimeSpan.FromSeconds(intervalSeconds), _ => {
                    _updateGateTimer = 0;
                    StartUpdateGateToAvatarService(remaining, intervalSeconds);
                });
            }
        });
    }
}
