using MongoDB.Bson;

namespace Kestrix.GameHost;

/// <summary>
/// Keeps documents. Each operation answers once, later, on the host's thread: whether it went well, what went wrong if not, and what it
/// found or changed. Operations with the same strand key run in their order. The entity id says for whom; none: for the host itself.
/// </summary>
public interface IStore {
    void DbFindDoc(
        string db, string collection, BsonDocument query, FindOptions? options,
        Action<bool, string?, List<BsonDocument>?>? callback, string? entityId);
    void DbUpdateDoc(
        string db, string collection, BsonDocument query, BsonDocument update, UpdateOptions? options,
        Action<bool, string?, BsonDocument?>? callback, string? entityId);
    void DbDeleteDoc(string db, string collection, BsonDocument filter, DeleteOptions? options, Action<bool, string?, long>? callback, string? entityId);
    void DbInsertOneDoc(
        string db, string collection, BsonDocument document, InsertOneOptions? options,
        Action<bool, string?, string?>? callback, string? entityId);
    void DbInsertManyDoc(string? entityId);

    /// <summary>With upsert, a document that exists but doesn't match the rest of the query makes it fail; nothing is written then.</summary>
    void DbFindAndModifyDoc(
        string db, string collection, BsonDocument query, BsonDocument update, FindAndModifyOptions? options,
        Action<bool, string?, BsonDocument?>? callback, string? entityId);

    /// <summary>Calls when all that it has stored until now outlives the program. A database has that when it answers.</summary>
    void AfterWriting(Action call) => call();

    void DbCountDoc(string db, string collection, BsonDocument query, CountOptions? options, Action<bool, string?, long>? callback, string? entityId);
}
