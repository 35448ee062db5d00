/*
 * Implements IStore without storing anything: each operation hands over to Refuse, which asks the
 * server at the moment of the call whether to throw or to stay silent. Either way the callback
 * isn't called, so nobody may wait for its answer.
 */
using System.Runtime.CompilerServices;
using MongoDB.Bson;

namespace Kestrix.GameHost.Fake;

/// <summary>Can do nothing: each operation raises an error, or is dropped while its server ignores such things.</summary>
sealed class FakeStore(FakeServer fakeServer) : IStore {
    readonly FakeServer _fakeServer = fakeServer;

    /// <summary>
    /// The compiler fills in the calling member's name, so DbFindDoc is named in the error. A
    /// helper between the two would put its own name there.
    /// </summary>
    void Refuse([CallerMemberName] string what = "") {
        // Passed on explicitly, since Lacks would otherwise name Refuse.
        if (!_fakeServer.IsDummy) throw InProcess.Lacks(what);
    }

    public void DbFindDoc(
        string db, string collection, BsonDocument query, FindOptions? options,
        Action<bool, string?, List<BsonDocument>?>? callback, string? entityId) => Refuse();
    public void DbUpdateDoc(
        string db, string collection, BsonDocument query, BsonDocument update, UpdateOptions? options,
        Action<bool, string?, BsonDocument?>? callback, string? entityId) => Refuse();
    public void DbDeleteDoc(
        string db, string collection, BsonDocument filter, DeleteOptions? options,
        Action<bool, string?, long>? callback, string? entityId) => Refuse();
    public void DbInsertOneDoc(
        string db, string collection, BsonDocument document, InsertOneOptions? options,
        Action<bool, string?, string?>? callback, string? entityId) => Refuse();
    public void DbInsertManyDoc(string? entityId) => Refuse();
    public void DbFindAndModifyDoc(
        string db, string collection, BsonDocument query, BsonDocument update, FindAndModifyOptions? options,
        Action<bool, string?, BsonDocument?>? callback, string? entityId) => Refuse();
    /// <summary>
    /// When dropped, it doesn't report a count of 0 either.
    /// </summary>
    public void DbCountDoc(
        string db, string collection, BsonDocument query, CountOptions? options,
        Action<bool, string?, long>? callback, string? entityId) => Refuse();
}
