/*
 * Leads an account to a figure that plays, in steps guarded by _loginPhase. SelectAvatar loads a
 * stored figure into _avatar, RegisterAvatarToAvatarService asks the avatar service to accept it,
 * and GiveClientToAvatar hands over the client and destroys the account. A new figure is made
 * first: CreateAvatar checks the phase, AllocatedUid draws a number, DoCreateAvatar stores the
 * figure, and OnAvatarStored tells the caller its id, which can then be selected. Database and
 * service answer in callbacks, and each of these asks again whether the account still exists.
 */
using Kestrix.Base;
using Kestrix.Common;
using Kestrix.Logging;
using MessagePack;
using MongoDB.Bson;

namespace Kestrix.GameHost;

/// <summary>From the account to the figure: one is loaded or made, the avatar service hears of it, and it gets the client.</summary>
public partial class BaseCustomAccount {
    const string AvatarType = "Avatar";

    BaseAvatar? _avatar; // as long as the service hasn't accepted it
    /// <summary>
    /// The phase doesn't change while a figure is being loaded, so this alone keeps a second choice
    /// or a creation from starting meanwhile.
    /// </summary>
    bool isLoadingAvatar;

    /// <summary>Whether the player chooses; else the first figure is taken.</summary>
    public virtual bool EnableCustomAvatarCreating() => false;

    /// <summary>The player may choose among these, or make another one.</summary>
    public virtual void OnNotifySelectAvatar(List<string> avatarIds) { }

    /// <summary>
    /// The &amp;&amp; binds first: ACCOUNT_INFO_LOADED will do for any account, LOGIN only for a
    /// custom one. OnAvatarStored puts a custom account back to LOGIN, so it may choose or create
    /// again.
    /// </summary>
    public bool CheckOpState() => _loginPhase == LoginPhase.ACCOUNT_INFO_LOADED || _loginPhase == LoginPhase.LOGIN && _isCustomAccount;

    // An existing one.

    public virtual void SelectAvatar(string avatarId) {
        if (!CheckOpState()) {
            Log.Error($"select avatar, but in bad phase, {_loginPhase}");
            return;
        }
        if (isLoadingAvatar) {
            Log.Warn($"{this} selects {avatarId}, but a figure is on its way already");
            return;
        }
        isLoadingAvatar = true;
        GameServer.CreateEntityFromDb(AvatarType, avatarId, (ok, _, entity) => {
            // Cleared before the outcome is looked at, so no branch can leave the account blocked.
            isLoadingAvatar = false;
            if (IsDestroyed()) {
                // The account went away during the load, so nobody would take this figure over.
                // The pattern also covers a load that gave no entity.
                if (entity is { IsEnding: false }) entity.Destroy(false, EntityDestroyReason.AVATAR_REGISTER_LOGIN_FAIL);
            } else if (ok && entity is BaseAvatar { IsEnding: false } avatar) {
                Log.Info($"{this} create avatar {avatar} from db succeed");
                _avatar = avatar;
                OrEnd(RegisterAvatarToAvatarService, DisconnectClientReason.SELECT_CHARACTER_FAILED);
            } else {
                Log.Error($"{this} create avatar from db failed");
                End(DisconnectClientReason.SELECT_CHARACTER_FAILED);
            }
        });
    }

    public void RegisterAvatarToAvatarService() {
        // The answer below is about this very figure, so it is held in a local: the field may have
        // changed by then.
        BaseAvatar avatar = _avatar!;
        var request = new RegisterPlayerRequest {
            Username = _username,
            AvatarId = avatar.Id,
            AccountAuth = Auth,
            PlayerInfo = MessagePackSerializer.Serialize(CreateAvatarLoginInfo(avatar)),
            AvatarAuth = avatar.Auth,
            GameServerName = GameServer.ServerName,
        };
        // Set before the request goes out, so that CheckOpState refuses another choice or creation
        // while the service is thinking.
        SetLoginPhase(LoginPhase.AVATAR);
        GameServer.Ask<RegisterPlayerRequest, RegisterPlayerResponse>(ServiceNames.AVATAR_SERVICE, "RegisterPlayer", request, avatar.Id, (response, error) =>
            OrEnd(() => {
            if (error != null) {
                Log.Error($"{ServiceNames.AVATAR_SERVICE} RegisterPlayer failure, msg: {error}");
                SetLoginPhase(LoginPhase.ACCOUNT_INFO_LOADED); // the service still knows the account alone, which must log out
                if (IsDestroyed()) Logout();
                else End(DisconnectClientReason.REGISTER_TO_AVATAR_SERVICE_FAILED);
            } else {
                // Else the player counts as being in, with a figure that is gone: neither that nor the account would say so.
                if (avatar.IsDestroyed()) GameServer.SavingEntityManager.AfterSaves(avatar.Id, avatar.Logout);
                // Not an else to the line above: an account that still exists gets the answer even
                // when its figure is gone, and the handler then finds the figure ending and ends
                // the login.
                if (!IsDestroyed()) HandleRegisterAvatarResponse(response!.Status);
            }
        }, DisconnectClientReason.REGISTER_TO_AVATAR_SERVICE_FAILED));
    }

    /// <summary>Where a figure is, for the services.</summary>
    public static LoginInfo CreateAvatarLoginInfo(BaseAvatar avatar) => new() {
        BinaryMailbox = MessagePackSerializer.Serialize(avatar.GetMailbox()),
        Auth = avatar.Auth,
        OnlineInfo = new OnlineInfo { BornClusterId = avatar.GetBornClusterId(), ClusterId = avatar.GameServer.ClusterId },
    };

    public void HandleRegisterAvatarResponse(bool status) {
        // The pattern fails for null as well as for a figure that is ending, so a yes from the
        // service isn't enough: the figure may have ended while the request was under way.
        if (!status || _avatar is not { IsEnding: false }) {
            Log.Error($"{this} register avatar failed");
            End(DisconnectClientReason.REGISTER_TO_AVATAR_SERVICE_FAILED);
            return;
        }
        Log.Info($"{this} register avatar success");
        _avatar.SetIsLogin();
        GiveClientToAvatar();
    }

    /// <summary>The figure plays on, and the account is done. Without a client the figure waits a while for one.</summary>
    public void GiveClientToAvatar() {
        BaseAvatar avatar = _avatar!;
        _avatar = null;
        // Read before the client is given away, because the choice further down is about whether
        // there was one at the start.
        bool hasClient = HasClient;
        if (hasClient) GiveClientTo(avatar);
        avatar.OnBecomePlayerInternal();
        // IsEnding is asked anew before each step, since the call before it may have ended the
        // figure. The same goes for the account in the last line.
        if (!avatar.IsEnding) avatar.OnPreLogin(false, false);
        if (!hasClient && !avatar.IsEnding) avatar.OnLoseClientInternal();
        if (!IsEnding) Destroy(true);
    }

    // A new one.

    /// <summary>The initializer may give the figure its first values. The completion gets success, message, player and the new figure's id.</summary>
    public virtual void CreateAvatar(Action<bool, string?, string, string?>? complete, Action<BaseAvatar>? initializer = null) {
        // Unlike SelectAvatar, which only logs and returns, a call at the wrong time ends the
        // login here. The completion isn't told of it: it hears only what OnAvatarStored reports,
        // not a refusal or a failed counter.
        if (!CheckOpState() || isLoadingAvatar) {
            Log.Error($"{this} create avatar, but phase is in {_loginPhase}");
            End(DisconnectClientReason.INVALID_ACCOUNT_STATUS);
            return;
        }
        // From here CheckOpState says no, so a second call can't draw another number.
        SetLoginPhase(LoginPhase.ALLOCATING_UID);
        AllocatedUid(complete, initializer);
    }

    /// <summary>Gets the player's number from a counter that all servers share.</summary>
    public void AllocatedUid(Action<bool, string?, string, string?>? complete, Action<BaseAvatar>? initializer) {
        Log.Info($"{this} get next uid to create account info");
        string username = GetUsername();
        // New gives back the document after the update: with 41 stored, this player gets 42.
        // MongoDB changes a single document atomically, so two servers that ask at once get
        // different numbers. A majority write keeps a number from being rolled back and given out
        // twice when the primary changes.
        var options = new FindAndModifyOptions { New = true, WriteMajority = true };
        var query = new BsonDocument("_id", "uid");
        var update = new BsonDocument("$inc", new BsonDocument("value", 1));
        DbFindAndModifyDoc(GameServer.CommonDatabaseName, GlobalConst.GLOBALID_COLLECTION, query, update, options, (ok, message, document) => OrEnd(() => {
            if (IsDestroyed()) return;
            // The account may have moved on while the database worked. The number is then used up,
            // which leaves a gap but no duplicate.
            if (_loginPhase != LoginPhase.ALLOCATING_UID) {
                Log.Error($"{this} alloc next uid, but phase is in {_loginPhase}");
                End(DisconnectClientReason.INVALID_ACCOUNT_STATUS);
            } else if (!ok) {
                Log.Error($"{this} alloc next uid failed: {message}");
                End(DisconnectClientReason.CRITICAL_DB_ERROR);
            } else if (document == null) {
                Log.Error($"{this} alloc next uid failed, empty doc get from mongodb, it is not initialized.");
                End(DisconnectClientReason.LOGIC_ERROR);
            } else if (!document.TryGetValue("value", out BsonValue value)) {
                Log.Error($"{this} alloc next uid failed, doc get from mongodb is invalid");
                End(DisconnectClientReason.LOGIC_ERROR);
            } else {
                Log.Info($"{this} alloc uid: {value}");
                // ToInt32 converts, so the counter may also be stored as a 64-bit integer or a
                // double; AsInt32 would throw for those.
                DoCreateAvatar(username, value.ToInt32(), complete, initializer);
            }
        }, DisconnectClientReason.CREATE_AVATAR_FAILED));
    }

    public virtual void DoCreateAvatar(string username, int uid, Action<bool, string?, string, string?>? complete, Action<BaseAvatar>? initializer) {
        // Asked again because this method is public and may be called without AllocatedUid.
        if (_loginPhase != LoginPhase.ALLOCATING_UID) {
            Log.Error($"{this} do create avatar, but phase is in {_loginPhase}");
            End(DisconnectClientReason.INVALID_ACCOUNT_STATUS);
            return;
        }
        SetLoginPhase(LoginPhase.CREATING_AVATAR);
        string avatarId = Core.IdManager.GenerateId();
        Log.Info($"{this} insert avatar entity for {username}");
        try {
            GameServer.CreatePersistentEntity<BaseAvatar>(AvatarType, avatarId, null, avatar => {
                // Name and number are set first, so the initializer can already read them.
                avatar.SetUsernameAndUid(username, uid);
                if (initializer != null) initializer(avatar);
            }, (ok, message, avatar) => OnAvatarStored(ok, message, username, avatar, complete));
        } catch (Exception e) {
            // Only what is thrown during the call itself lands here; a failure that the database
            // reports later comes to OnAvatarStored with ok false. The exception goes on to the
            // caller, which in AllocatedUid is the action given to OrEnd.
            Log.Exception(e, $"{this} create avatar in database failed");
            End(DisconnectClientReason.CREATE_AVATAR_IN_DB_FAILED);
            throw;
        }
    }

    /// <summary>This entity was only there to write its first document; the choice loads it like any other.</summary>
    void OnAvatarStored(bool ok, string? message, string username, BaseAvatar? avatar, Action<bool, string?, string, string?>? complete) {
        if (IsDestroyed()) {
            // There may be no entity when storing has failed, hence the null check; after a
            // success it is taken to be there.
            avatar?.Destroy(false, EntityDestroyReason.AVATAR_BORN_IN_DB);
            return;
        }
        if (ok) {
            avatar!.Destroy(true, EntityDestroyReason.AVATAR_BORN_IN_DB);
            Log.Info($"{this} create avatar in database succeed");
        } else {
            Log.Error($"{this} create avatar in database failed, msg: {message}");
        }
        // Must come before the completion is told, so that it can call SelectAvatar with the new
        // id at once and pass CheckOpState. It is done after a failure too, so the player can try
        // again.
        if (_isCustomAccount) SetLoginPhase(LoginPhase.LOGIN);
        if (ok) complete.Tell(true, null, username, avatar!.Id);
        else complete.Tell(false, message, username, null);
    }
}
