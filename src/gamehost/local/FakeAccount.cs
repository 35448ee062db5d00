using Kestrix.Common;
using Kestrix.Core;
using Kestrix.Logging;
using MongoDB.Bson;

[assembly: EntityDefinition]

namespace Kestrix.GameHost.Fake;

/// <summary>
/// The way into every town, also for clients from elsewhere: it finds or makes the player's figure. "Fake" is a given name: it asks no services who she is,
/// since whoever brings the client knows that. <see cref="BaseAccount"/> is the way in where there are some.
/// </summary>
public sealed class FakeAccount : BaseAccount {
    internal const string EntityIdKey = "entityId", HomeKey = "home";
    const int UserId = 10000;

    IClientProxy? _clientProxy;

    public FakeAccount(string? id) : base(id) => SetUsername("FakeAccount");

    public void SetAccountName(string name) => SetUsername(name);

    public void DoLogin(IClientProxy proxy) {
        _clientProxy = proxy;
        DbFindDoc(GameServer.DatabaseName, GlobalConst.ACCOUNT_COLLECTION, new BsonDocument("_id", GetUsername()), null, (ok, _, documents) => Try(() => {
            if (IsDestroyed()) return;
            if (ok && documents is not [{ }, ..]) throw new InvalidOperationException($"specified account [{GetUsername()}] not found");
            if (ok && documents![0].GetValue(EntityIdKey, null) is BsonString { Value: var avatarId }) {
                LoadAvatar(avatarId);
            } else {
                Store?.SetAside(GlobalConst.ACCOUNT_COLLECTION, GetUsername()); // one that names no figure keeps nobody out
                SaveAccount(IdManager.GenerateId());
            }
        }));
    }

    LocalStore? Store => GameServer.StoreImpl as LocalStore;

    /// <summary>
    /// A step that fails is a mistake of the game's own. What is noted of the player stays as it is for the time when that is mended; until then her
    /// client hears that it isn't in, and the account doesn't stay behind.
    /// </summary>
    void Try(Action step) {
        try {
            step();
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
        Store?.Mend(GlobalConst.ENTITIES_COLLECTION, avatarId);
        GameServer.CreateEntityFromDb("Avatar", avatarId, (ok, message, entity) => Try(() => {
            if (IsDestroyed()) {
                if (entity is { IsEnding: false }) entity.Destroy(false, EntityDestroyReason.AVATAR_REGISTER_LOGIN_FAIL);
            } else if (ok) {
                ContinueLogin(entity as BaseAvatar, _clientProxy!);
            } else if (Store?.LoadEntity(GlobalConst.ENTITIES_COLLECTION, avatarId).Item1 == true) {
                throw new InvalidOperationException($"the figure {avatarId} of {GetUsername()} is stored, but can't be made: {message}");
            } else {
                CreateNewAvatar(avatarId, _clientProxy!);
            }
        }));
    }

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
        if (avatar.IsEnding) throw new InvalidOperationException($"{avatar} has ended before it could come in");
        Destroy(false);
        if (avatar.GetUsername() != GetUsername()) avatar.SetUsername(GetUsername());
        avatar.SetClient(clientProxy);
        avatar.OnBecomePlayerInternal();
        avatar.OnLoginInternal(false, false);
    }
}
