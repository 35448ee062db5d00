using Kestrix.Common;
using Kestrix.Core;
using Kestrix.Logging;
using MessagePack;
using MongoDB.Bson;

namespace Kestrix.GameHost;

/// <summary>How entities come to be: new, new and stored, or from the store.</summary>
public sealed partial class GameServer {
    readonly Dictionary<string, Action<string?>?> loads = []; // those under way, and what waits for them; told why, if it can't be any more

    public BaseEntity? GetEntity(string entityId) => EntityManager.GetEntity(entityId);

    public T? GetEntity<T>(string entityId) where T : BaseEntity => EntityManager.GetEntity<T>(entityId);

    /// <summary>A copy, so entities may come and go meanwhile.</summary>
    public BaseEntity[] GetEntitys() => EntityManager.Entities();

    /// <summary>
    /// Makes an entity that lives in memory only. Without an id it gets a new one; an entity that has the id already ends. The dump is what
    /// another entity's DumpEntity gave.
    /// </summary>
    public T CreateEntity<T>(string entityType, string? entityId = null, object? userdata = null, byte[]? dumpData = null) where T : ServerEntity {
        byte[]? properties = dumpData == null ? null : MessagePackSerializer.Deserialize<EntityDumpStruct?>(dumpData)?.Properties;
        return CreateEntityInternal<T>(entityType, entityId, userdata, properties, null, CreateEntityFlag.NONE);
    }

    /// <summary>
    /// Makes an entity that is stored from now on. The initializer may give it its first values; the completion gets it when the store has
    /// it, or else the reason why there is none.
    /// </summary>
    public void CreatePersistentEntity<T>(
        string entityType, string? entityId, object? userdata, Action<T>? initializer, Action<bool, string, T?>? completion) where T : ServerEntity {
        T entity = CreateEntityInternal<T>(entityType, entityId, userdata, null, null, CreateEntityFlag.CREATING_IN_DB);
        try {
            if (initializer != null) initializer(entity);                 // an error in it is the maker's answer: there is no entity then
            if (entity.IsDestroyed()) throw new InvalidOperationException($"{entity} has ended before it was stored");
            entity.IsBeingStored = true;
            entity.CreateInDatabase(userdata, (ok, message) => {
                if (ok && entity.IsDestroyed()) (ok, message) = (false, $"{entity} has ended while it was being stored");
                if (ok) {
                    completion.Tell(true, "", entity);
                    return;
                }
                Log.Error($"create persistent entity failed, entityType: {entityType}, entityId: {entity.Id}, msg: {message}");
                DestroyHalfMade(entity);
                completion.Tell(false, message ?? "", null);
            });
        } catch {
            DestroyHalfMade(entity);
            throw;
        }
    }

    static void DestroyHalfMade(ServerEntity entity) {
        if (!entity.IsEnding) entity.Destroy(false, EntityDestroyReason.INITIALIZE_FAIL);
    }

    /// <summary>
    /// Loads an entity from the store and makes this host its owner: whoever had it before can't save it any more. An unknown id gives no
    /// entity, and no error. An entity that lives here with that id is saved and ends first. The one that comes may have ended again: its hooks may do so.
    /// </summary>
    public void CreateEntityFromDb(string entityType, string entityId, Action<bool, string?, ServerEntity?>? callback) {
        if (GetEntity(entityId) is ServerEntity { IsEnding: true }) { // it asks from inside of its end, and its last save comes first
            IOManager.Instance.ExecuteAsync(() => CreateEntityFromDb(entityType, entityId, callback));
            return;
        }
        EndDuplicate(entityId);
        if (!loads.TryAdd(entityId, null)) { // who comes of the first must be saved before the next one
            loads[entityId] += refusal => {
                if (refusal == null) CreateEntityFromDb(entityType, entityId, callback);
                else callback.Tell(false, refusal, null);
            };
            return;
        }
        // The load raises the document's term. A save that is still on its way would be refused after that, and what it brings lost.
        SavingEntityManager.AfterSaves(entityId, () => {
            if (GetEntity(entityId) is not { } back) {
                Load(entityType, entityId, callback);
                return;
            }
            string refusal = $"{back} has come from elsewhere since then, and has more than the store";
            loads.Remove(entityId, out Action<string?>? others);
            callback.Tell(false, refusal, null);
            others.Tell(refusal);
        });
    }

    void Load(string entityType, string entityId, Action<bool, string?, ServerEntity?>? callback) {
        GenLoadFilterAndUpdate(CreateMailbox(entityId, false), out BsonDocument query, out BsonDocument update);
        var options = new FindAndModifyOptions { StrandKey = entityId, New = true };
        StoreImpl.DbFindAndModifyDoc(DatabaseName, GlobalConst.ENTITIES_COLLECTION, query, update, options, (ok, error, document) => {
            ServerEntity? entity = null;
            if (ok && document != null) {
                try {
                    entity = CreateEntityInternal<ServerEntity>(entityType, document["_id"].AsString, null, null, document, CreateEntityFlag.NONE);
                    error = null;
                } catch (Exception e) {
                    Log.Exception(e, $"the stored entity {entityId} can't be created as {entityType}: ");
                    (ok, error) = (false, e.Message);
                }
            }
            loads.Remove(entityId, out Action<string?>? next);
            callback.Tell(ok, error, entity);
            next.Tell(null);
        }, null);
    }

    /// <summary>What a load notes in the document: when and where, and that from now on there is a new owner.</summary>
    public static void GenLoadFilterAndUpdate(Mailbox mailbox, out BsonDocument query, out BsonDocument update) {
        query = new BsonDocument("_id", mailbox.Id);
        update = new BsonDocument {
            { "$set", new BsonDocument {
                { ServerEntity.FX_RESERVED_KEY_LAST_BORN_TIMESTAMP, DateTimeOffset.UtcNow.ToUnixTimeSeconds() },
                { ServerEntity.FX_RESERVED_KEY_LAST_BORN_MAILBOX, new BsonBinaryData(MessagePackSerializer.Serialize(mailbox)) },
            } },
            { "$inc", new BsonDocument(ServerEntity.FX_RESERVED_KEY_DB_TERM, 1) },
        };
    }

    /// <summary>Who has the id makes room for an entity that is to have it.</summary>
    internal void EndDuplicate(string entityId) {
        if (GetEntity(entityId) is not ServerEntity there) return;
        Log.Info($"create entity, found duplicated entity: {entityId}");
        if (there.IsEnding) EntityManager.RemoveEntity(entityId); // it begins anew from inside of its end
        else there.Destroy(true, EntityDestroyReason.DUPLICATED);
    }

    /// <summary>The way of all of them. What fails leaves no entity behind.</summary>
    internal T CreateEntityInternal<T>(
        string entityType, string? entityId, object? userdata, byte[]? properties, BsonDocument? document,
        CreateEntityFlag flag) where T : ServerEntity {
        if (entityId != null) EndDuplicate(entityId);
        T entity = EntityFactory.CreateEntity<T>(entityType, entityId);
        entity.SetGameServer(this);
        try {
            if (document != null) {
                entity.PutPropertiesFromDatabase(PropertyDocuments.ToDictionary(document), userdata, document);
                return entity;
            }
            if ((flag & CreateEntityFlag.CREATING_IN_DB) != 0) entity.SetCreatingDb();
            else if ((flag & CreateEntityFlag.TELEPORT) == 0 && entity.GetSaveIntervalSecondsInternal() != 0)
                throw new InvalidOperationException("persistent entity can not be created using CreateEntity, please use CreatePersistentEntity");
            entity.PutPropertiesFromMemory(properties, userdata);
            return entity;
        } catch {
            DestroyHalfMade(entity);
            throw;
        }
    }

    /// <summary>What others may know of a figure without loading it.</summary>
    public void SaveAvatarSummaryInfo(string avatarId, BsonDocument summary, Action<bool, string?>? callback) {
        var update = new BsonDocument("$set", new BsonDocument(summary) { ["_id"] = avatarId }); // not every store takes it from the query
        StoreImpl.DbFindAndModifyDoc(DatabaseName, GlobalConst.AVATAR_SUMMARY_COLLECTION, new BsonDocument("_id", avatarId), update,
            new FindAndModifyOptions { StrandKey = avatarId, Upsert = true, WriteMajority = true }, (ok, error, _) => callback.Tell(ok, error), null);
    }

    public void LoadAvatarSummaryInfo(string avatarId, Action<bool, BsonDocument?> callback) =>
        StoreImpl.DbFindDoc(DatabaseName, GlobalConst.AVATAR_SUMMARY_COLLECTION, new BsonDocument("_id", avatarId), null,
            (ok, _, documents) => callback(ok, ok ? documents?.FirstOrDefault() : null), null);
}
