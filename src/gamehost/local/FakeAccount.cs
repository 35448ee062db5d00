using Kestrix.Common;
using Kestrix.Core;
using Kestrix.Logging;
using MongoDB.Bson;

[assembly: EntityDefinition]

namespace Kestrix.GameHost.Fake;

/// <summary>Lets a client of the same process in: it finds or makes the player's figure, and asks nobody.</summary>
public sealed class FakeAccount : BaseAccount {
    internal const string EntityIdKey = "entityId", HomeKey = "home";
    const int UserId = 10000;

    IClientProxy? _clientProxy;
    string? avatarId;          // once the store has said it
    bool beginsAnew;

    public FakeAccount(string? id) : base(id) => SetUsername("FakeAccount");

    public void SetAccountName(string name) => SetUsername(name);

    public void DoLogin(IClientProxy proxy) {
        _clientProxy = proxy;
        DbFindDoc(GameServer.DatabaseName, GlobalConst.ACCOUNT_COLLECTION, new BsonDocument("_id", GetUsername()), null, (ok, _, documents) => Try(() => {
            if (IsDestroyed()) return;
            if (!ok) SaveAccount(IdManager.GenerateId());
            else if (documents is [{ } account, ..]) LoadAvatar(avatarId = account[EntityIdKey].AsString);
            else throw new InvalidOperationException($"specified account [{GetUsername()}] not found");
        }));
    }

    /// <summary>
    /// Nothing that is noted of a player keeps her out: when a step fails it is set aside, and she begins anew. When that fails, too, the client hears
    /// that it isn't in, and the account doesn't stay behind.
    /// </summary>
    void Try(Action step) {
        try {
            step();
        } catch (Exception e) when (!beginsAnew && !IsEnding && GameServer.StoreImpl is LocalStore store) {
            beginsAnew = true;
            Log.Error($"{GetUsername()} can't come in as she was, and begins anew: {e.Message}");
            if (avatarId == null) store.SetAside(GlobalConst.ACCOUNT_COLLECTION, GetUsername());
            else store.SetAside(GlobalConst.ENTITIES_COLLECTION, avatarId);
            DoLogin(_clientProxy!);
        } catch {
            Refuse(DisconnectClientReason.CREATE_AVATAR_FAILED);
            throw;
        }
    }

    internal void Refuse(DisconnectClientReason reason) {
        if (!IsEnding) Destroy(false);
        _clientProxy?.NotifyGateDisconnect(reason, null);
    }

    public void SaveAccount(string avatarId) {
        var account = new BsonDocument { { "_id", GetUsername() }, { EntityIdKey, avatarId } };
        if (_clientProxy is { Ip.Length: > 0 } client) account[HomeKey] = client.Ip;
        DbInsertOneDoc(GameServer.DatabaseName, GlobalConst.ACCOUNT_COLLECTION, account, null, (ok, _, _) => Try(() => {
            Log.Info($"Save account : {ok}");
            if (!IsDestroyed()) CreateNewAvatar(avatarId, _clientProxy!);
        }));
    }

    /// <summary>Whoever comes back soon finds her figure still there, and takes its place.</summary>
    public void LoadAvatar(string avatarId) {
        (GameServer.GetEntity(avatarId) as ServerEntity)?.Destroy(true, EntityDestroyReason.DUPLICATED);
        GameServer.CreateEntityFromDb("Avatar", avatarId, (ok, _, entity) => Try(() => {
            if (IsDestroyed()) entity?.Destroy(false, EntityDestroyReason.AVATAR_REGISTER_LOGIN_FAIL);
            else if (ok) ContinueLogin(entity as BaseAvatar, _clientProxy!);
            else CreateNewAvatar(avatarId, _clientProxy!);
        }));
    }

    /// <summary>Fails for a figure that is stored already but can't be read: nothing could be saved over it.</summary>
    public void CreateNewAvatar(string id, IClientProxy clientProxy) =>
        GameServer.CreatePersistentEntity<BaseAvatar>(
            "Avatar", id, null, avatar => avatar.SetUsernameAndUid(GetUsername(), UserId), (ok, message, avatar) => Try(() => {
                if (IsDestroyed()) {
                    avatar?.Destroy(false, EntityDestroyReason.AVATAR_REGISTER_LOGIN_FAIL);
                } else if (ok) {
                    ContinueLogin(avatar, clientProxy);
                } else {
                    throw new InvalidOperationException($"the figure {id} of {GetUsername()} can't be made: {message}");
                }
            }));

    /// <summary>The figure gets the client, and the account is done.</summary>
    public void ContinueLogin(BaseAvatar? avatar, IClientProxy clientProxy) {
        if (avatar == null) throw new InvalidOperationException("Avatar entity is null");
        Destroy(false);
        if (avatar.GetUsername() != GetUsername()) avatar.SetUsername(GetUsername());
        avatar.SetClient(clientProxy);
        avatar.OnBecomePlayerInternal();
        avatar.OnLoginInternal(false, false);
    }
}
