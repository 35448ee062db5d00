/*
 * Keeps BSON documents in dictionaries, by collection and then by id, and answers the store calls
 * of a host from them. DbFindAndModifyDoc and DbFindDoc do their work at once and pass only the
 * callback to Answer, which queues it in Held or gives it to IOManager. Callbacks get deep copies,
 * so a receiver can't change the store through them. The name of the database plays no part, and
 * the other calls throw.
 */
using Kestrix.Core;
using Kestrix.GameHost;
using MongoDB.Bson;

namespace GameHost.Tests;

/// <summary>The store of a test: documents in memory, with the few operators that a host uses, and failures on demand.</summary>
sealed class MemoryStore : IStore {
    readonly Dictionary<string, Dictionary<string, BsonDocument>> collections = [];

    /// <summary>So many of the next writes fail.</summary>
    public int FailingWrites { get; set; }

    /// <summary>Answers wait here as long as this isn't null.</summary>
    public Queue<Action>? Held { get; set; }

    /// <summary>
    /// Gives the stored document itself, not a copy, or null if the collection or the id is
    /// unknown.
    /// </summary>
    public BsonDocument? this[string collection, string id] => collections.GetValueOrDefault(collection)?.GetValueOrDefault(id);

    void Answer(Action answer) {
        // Only the answer is held back; the write behind it has already been done.
        if (Held != null) Held.Enqueue(answer);
        else IOManager.Instance.ExecuteAsync(answer);
    }

    public void DbFindAndModifyDoc(
        string db, string collection, BsonDocument query, BsonDocument update, FindAndModifyOptions? options,
        Action<bool, string?, BsonDocument?>? callback, string? entityId) {
        Dictionary<string, BsonDocument> documents = collections.TryGetValue(collection, out var known) ? known : collections[collection] = [];
        // The query has to contain _id as a string, otherwise this throws.
        string id = query["_id"].AsString;
        (bool ok, string? error, BsonDocument? result) = (true, null, null);
        // A failed write changes nothing. With 2 set, the next two calls fail and the third goes
        // through.
        if (FailingWrites > 0) {
            FailingWrites--;
            (ok, error) = (false, "the disk is full");
        } else if (documents.TryGetValue(id, out BsonDocument? document) && Matches(document, query)) {
            result = Apply(document, update);
        } else if (options?.Upsert == true) {
            // The id exists but the rest of the query didn't match, say version 5 against "$lt" 3.
            // An upsert would have to insert the same _id again, which is refused.
            if (document != null) (ok, error) = (false, "duplicate key");
            else result = documents[id] = Apply(new BsonDocument("_id", id), update);
        }
        // Copied now and not in the callback, so later writes don't show in an answer that is
        // still waiting. Without a match or an upsert it stays null, with ok true.
        result = (BsonDocument?)result?.DeepClone();
        Answer(() => callback?.Invoke(ok, error, result));
    }

    /// <summary>
    /// With a plain value, a missing field counts as null. With operators a missing field doesn't
    /// match, and all of them have to hold.
    /// </summary>
    static bool Matches(BsonDocument document, BsonDocument query) => query.All(condition => condition.Value is not BsonDocument test
        ? document.GetValue(condition.Name, BsonNull.Value) == condition.Value
        : document.TryGetValue(condition.Name, out BsonValue value) && test.All(part => part.Name switch {
            "$lt" => value < part.Value,
            "$eq" => value == part.Value,
            _ => throw new NotSupportedException(part.Name),
        }));

    /// <summary>
    /// Changes the document in place, "$set" before "$inc". A missing field counts from 0, so
    /// adding 1 to it stores 1 as a 64-bit number.
    /// </summary>
    static BsonDocument Apply(BsonDocument document, BsonDocument update) {
        foreach (BsonElement field in update.GetValue("$set", new BsonDocument()).AsBsonDocument) document[field.Name] = field.Value.DeepClone();
        foreach (BsonElement field in update.GetValue("$inc", new BsonDocument()).AsBsonDocument)
            document[field.Name] = document.GetValue(field.Name, 0).ToInt64() + field.Value.ToInt64();
        return document;
    }

    public void DbFindDoc(
        string db, string collection, BsonDocument query, FindOptions? options,
        Action<bool, string?, List<BsonDocument>?>? callback, string? entityId) {
        // An unknown collection gives an empty list, not null.
        List<BsonDocument> found = [.. collections.GetValueOrDefault(collection)?.Values
            .Where(document => Matches(document, query)).Select(document => (BsonDocument)document.DeepClone()) ?? []];
        Answer(() => callback?.Invoke(true, null, found));
    }

    public void DbUpdateDoc(
        string db, string collection, BsonDocument query, BsonDocument update, UpdateOptions? options,
        Action<bool, string?, BsonDocument?>? callback, string? entityId) => throw new NotSupportedException();
    public void DbDeleteDoc(
        string db, string collection, BsonDocument filter, DeleteOptions? options,
        Action<bool, string?, long>? callback, string? entityId) => throw new NotSupportedException();
    public void DbInsertOneDoc(
        string db, string collection, BsonDocument document, InsertOneOptions? options,
        Action<bool, string?, string?>? callback, string? entityId) => throw new NotSupportedException();
    public void DbInsertManyDoc(string? entityId) => throw new NotSupportedException();
    public void DbCountDoc(
        string db, string collection, BsonDocument query, CountOptions? options,
        Action<bool, string?, long>? callback, string? entityId) => throw new NotSupportedException();
}
