/*
 * Passes an entity's database calls on to GameServer.StoreImpl, with the entity's Id added as the
 * last argument. The other arguments and the callback go through unchanged, and nothing here looks
 * at whether the entity is destroyed; a callback that cares checks that itself, as the one in
 * LegacySaveEntity does.
 */
using MongoDB.Bson;

namespace Kestrix.GameHost;

/// <summary>The host's store, used in the entity's name.</summary>
public partial class ServerEntity {
    /// <summary>
    /// Id is read at the moment of the call, so once TakeId has changed it, later calls go out
    /// under the new one.
    /// </summary>
    public void DbFindDoc(string db, string collection, BsonDocument query, FindOptions? options, Action<bool, string?, List<BsonDocument>?>? callback) =>
        GameServer.StoreImpl.DbFindDoc(db, collection, query, options, callback, Id);

    public void DbUpdateDoc(
        string db, string collection, BsonDocument query, BsonDocument update, UpdateOptions? options,
        Action<bool, string?, BsonDocument?>? callback) =>
        GameServer.StoreImpl.DbUpdateDoc(db, collection, query, update, options, callback, Id);

    public void DbDeleteDoc(string db, string collection, BsonDocument filter, DeleteOptions? options, Action<bool, string?, long>? callback) =>
        GameServer.StoreImpl.DbDeleteDoc(db, collection, filter, options, callback, Id);

    public void DbInsertOneDoc(string db, string collection, BsonDocument document, InsertOneOptions? options, Action<bool, string?, string?>? callback) =>
        GameServer.StoreImpl.DbInsertOneDoc(db, collection, document, options, callback, Id);

    public void DbInsertManyDoc() => GameServer.StoreImpl.DbInsertManyDoc(Id);

    /// <summary>
    /// LegacySaveEntity and CreateInDatabase write the entity's document through here. Their query
    /// takes only a lower version of the same term: from version 5 in memory,
    /// GenSaveFilterAndUpdate makes 6 and asks for a stored one below 6.
    /// </summary>
    public void DbFindAndModifyDoc(
        string db, string collection, BsonDocument query, BsonDocument update, FindAndModifyOptions? options,
        Action<bool, string?, BsonDocument?>? callback) =>
        GameServer.StoreImpl.DbFindAndModifyDoc(db, collection, query, update, options, callback, Id);

    public void DbCountDoc(string db, string collection, BsonDocument query, CountOptions? options, Action<bool, string?, long>? callback) =>
        GameServer.StoreImpl.DbCountDoc(db, collection, query, options, callback, Id);
}
