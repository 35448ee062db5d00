/*
 * Stands in for a document store without holding any state: operations at most log a warning and
 * answer from their own arguments. Finds fail, inserts and upserts succeed, and update, delete and
 * count never call back. Most answers are queued on IOManager, but an upsert calls back before it
 * returns.
 */
using Kestrix.Core;
using Kestrix.Logging;
using MongoDB.Bson;

namespace Kestrix.GameHost.Fake;

/// <summary>Keeps nothing. To the host it looks like a store without documents that takes every new one.</summary>
sealed class BypassStore : IStore {
    /// <summary>Takes a server like the other stores, and needs nothing of it.</summary>
    public BypassStore(FakeServer _) { }

    static void Warn(string operation) => Log.Warn($"FakeServer - {operation} function bypassed ");

    /// <summary>
    /// ToString also accepts ids that aren't strings, such as an ObjectId. A query without _id
    /// throws.
    /// </summary>
    static string KeyOf(BsonDocument query) => query["_id"].ToString()!;

    static void Answer(Action answer) => IOManager.Instance.ExecuteAsync(answer);

    public void DbFindDoc(
        string db, string collection, BsonDocument query, FindOptions? options,
        Action<bool, string?, List<BsonDocument>?>? callback, string? entityId) {
        // Read before the answer is queued, so later changes to the query can't alter it.
        string key = KeyOf(query);
        Warn(nameof(DbFindDoc));
        Answer(() => callback.Tell(false, key, null));
    }

    public void DbInsertOneDoc(
        string db, string collection, BsonDocument document, InsertOneOptions? options,
        Action<bool, string?, string?>? callback, string? entityId) {
        Warn(nameof(DbInsertOneDoc));
        // Stricter than KeyOf: AsString throws if the id is not a string.
        string key = document["_id"].AsString;
        Answer(() => callback.Tell(true, key, null));
    }

    /// <summary>An upsert answers at once, with the update in place of the document.</summary>
    public void DbFindAndModifyDoc(
        string db, string collection, BsonDocument query, BsonDocument update, FindAndModifyOptions? options,
        Action<bool, string?, BsonDocument?>? callback, string? entityId) {
        string key = KeyOf(query);
        // Without upsert a document would have to exist already, and none does, so the answer is a
        // failure. Null options count as no upsert.
        if (options?.Upsert != true) {
            Answer(() => callback.Tell(false, key, null));
            return;
        }
        Warn(nameof(DbFindAndModifyDoc));
        callback.Tell(true, key, update);
    }

    /// <summary>
    /// The callback is dropped, here and in the delete and count below.
    /// </summary>
    public void DbUpdateDoc(
        string db, string collection, BsonDocument query, BsonDocument update, UpdateOptions? options,
        Action<bool, string?, BsonDocument?>? callback, string? entityId) => Warn(nameof(DbUpdateDoc));
    public void DbDeleteDoc(
        string db, string collection, BsonDocument filter, DeleteOptions? options,
        Action<bool, string?, long>? callback, string? entityId) => Warn(nameof(DbDeleteDoc));
    public void DbInsertManyDoc(string? entityId) => Warn(nameof(DbInsertManyDoc));
    public void DbCountDoc(
        string db, string collection, BsonDocument query, CountOptions? options,
        Action<bool, string?, long>? callback, string? entityId) => Warn(nameof(DbCountDoc));
}
