using System.Text;
using Kestrix.Base;
using Kestrix.Core;
using MongoDB.Bson;

namespace Kestrix.GameHost.Fake;

/// <summary>
/// The documents of a server in the process, in memory and, if wanted, in one file of Extended JSON. The file is written at most once a
/// second, and always whole: a program that dies leaves the last state or the one before. All databases share its collections.
/// </summary>
sealed class LocalStore : IStore {
    static readonly TimeSpan s_flushInterval = TimeSpan.FromSeconds(1);
    static readonly Dictionary<string, Func<BsonValue?, BsonValue, bool>> s_BsonOperatorHandlers = new() {
        ["$lt"] = static (stored, operand) => stored == null || stored.CompareTo(operand) < 0,
        ["$eq"] = AreEqual,
    };

    readonly FakeServer _fakeServer;
    readonly string _storageFile;
    readonly bool _isFileStorage;
    BsonDocument _doc = [];
    bool _dirty;
    ulong _flushTimer;
    Task _writing = Task.CompletedTask;

    /// <summary>Without a file all is gone with the process.</summary>
    public LocalStore(FakeServer fakeServer, string localJosnFile) {
        (_fakeServer, _storageFile, _isFileStorage) = (fakeServer, localJosnFile, localJosnFile != "");
        if (_isFileStorage) InitLocalStore();
    }

    internal void InitLocalStore() {
        if (!File.Exists(_storageFile)) Write("{}");
        try {
            _doc = StoreText.Read(File.ReadAllText(_storageFile, Encoding.UTF8));
        } catch (Exception e) when (e is FormatException or BsonException or InvalidOperationException) {
            throw new FormatException($"JsonDocument.Parse failed : {_storageFile}", e);
        }
        _flushTimer = TimerManager.Instance.AddRepeatTimer(s_flushInterval, _ => FlushBeside());
    }

    /// <summary>What lies in a file stays.</summary>
    public void ClearStore() {
        if (!_isFileStorage) _doc = [];
    }

    public void Flush() {
        EndWriting();
        if (!_isFileStorage || !_dirty) return;
        Write(StoreText.Write(_doc));
        _dirty = false;
    }

    /// <summary>Nobody waits for the disk: the host's thread may draw a picture meanwhile.</summary>
    void FlushBeside() {
        if (!_writing.IsCompleted) return;
        EndWriting();
        if (!_dirty) return;
        string json = StoreText.Write(_doc);
        _dirty = false;
        _writing = Task.Run(() => Write(json));
    }

    /// <summary>What could not be written is tried again.</summary>
    void EndWriting() {
        try {
            _writing.GetAwaiter().GetResult();
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            _dirty = true;
            ExceptionHandler.Default.HandleException(e);
        }
        _writing = Task.CompletedTask;
    }

    /// <summary>Writes a last time. The next server may use the file now.</summary>
    public void Shutdown() {
        if (_flushTimer != 0) TimerManager.Instance.RemoveTimer(_flushTimer);
        _flushTimer = 0;
        Flush();
    }

    void Write(string json) {
        string written = _storageFile + ".tmp";
        using (FileStream file = File.Create(written)) {
            file.Write(Encoding.UTF8.GetBytes(json));
            file.Flush(flushToDisk: true);
        }
        File.Move(written, _storageFile, overwrite: true);
    }

    internal (bool, BsonDocument?) LoadEntity(string collection, string id) =>
        _doc.GetValue(collection, null) is BsonDocument records && records.GetValue(id, null) is BsonDocument record ? (true, record) : (false, null);

    internal void SaveEntity(string collection, string id, BsonDocument? entityDoc) {
        if (entityDoc == null) return;
        if (!_doc.Contains(collection)) _doc[collection] = new BsonDocument();
        _doc[collection].AsBsonDocument[id] = entityDoc;
        _dirty = true;
    }

    /// <summary>Fields must be equal, or pass each operator that the store knows.</summary>
    internal static bool FilterQuery(BsonDocument query, BsonDocument? doc) => doc != null && query.All(condition => {
        BsonValue? stored = doc.GetValue(condition.Name, null);
        return condition.Value is BsonDocument operators
            ? operators.All(test => !s_BsonOperatorHandlers.TryGetValue(test.Name, out Func<BsonValue?, BsonValue, bool>? holds) || holds(stored, test.Value))
            : AreEqual(stored, condition.Value);
    });

    /// <summary>Numbers by value, however wide they are.</summary>
    static bool AreEqual(BsonValue? stored, BsonValue operand) => stored != null && stored.CompareTo(operand) == 0;

    static string KeyOf(BsonDocument query) => query["_id"] is BsonString text ? text.Value : query["_id"].ToString()!;

    static void Answer(Action answer) => IOManager.Instance.ExecuteAsync(answer);

    public void DbFindDoc(string db, string collection, BsonDocument query, FindOptions? options, Action<bool, string?, List<BsonDocument>?>? callback, string? entityId) {
        string key = KeyOf(query);
        (bool found, BsonDocument? record) = LoadEntity(collection, key);
        if (!FilterQuery(query, record)) (found, record) = (false, null);
        Answer(() => callback?.Invoke(found, key, [record!]));
    }

    public void DbInsertOneDoc(string db, string collection, BsonDocument document, InsertOneOptions? options, Action<bool, string?, string?>? callback, string? entityId) {
        string key = document["_id"].AsString;
        SaveEntity(collection, key, document);
        Answer(() => callback?.Invoke(true, key, ""));
    }

    public void DbFindAndModifyDoc(string db, string collection, BsonDocument query, BsonDocument update, FindAndModifyOptions? options, Action<bool, string?, BsonDocument?>? callback, string? entityId) {
        if (options == null) return;
        string key = KeyOf(query);
        (bool found, BsonDocument? record) = LoadEntity(collection, key);
        if (!found && options.Upsert) (found, record) = (true, []);
        else if (!FilterQuery(query, record)) (found, record) = (false, null);
        if (found) {
            record = (BsonDocument)record!.Clone(); // an update that fails in the middle has changed nothing
            Apply(update, record);
            SaveEntity(collection, key, record);
        }
        Answer(() => callback?.Invoke(found, key, record));
    }

    static void Apply(BsonDocument update, BsonDocument record) {
        if (update.GetValue("$set", null) is BsonDocument values) {
            foreach (BsonElement value in values) record[value.Name] = value.Value;
        }
        if (update.GetValue("$inc", null) is not BsonDocument steps) return;
        foreach (BsonElement step in steps) {
            record[step.Name] = record.GetValue(step.Name, null) switch {
                null => step.Value,
                BsonInt32 number => new BsonInt32(unchecked(number.Value + step.Value.AsInt32)),
                BsonInt64 number => new BsonInt64(unchecked(number.Value + step.Value.AsInt32)),
                { } other => other,
            };
        }
    }

    public void DbDeleteDoc(string db, string collection, BsonDocument filter, DeleteOptions? options, Action<bool, string?, long>? callback, string? entityId) {
        if (!_fakeServer.IsDummy) throw InProcess.Lacks();
    }

    public void DbUpdateDoc(string db, string collection, BsonDocument query, BsonDocument update, UpdateOptions? options, Action<bool, string?, BsonDocument?>? callback, string? entityId) => throw InProcess.Lacks();

    public void DbInsertManyDoc(string? entityId) => throw InProcess.Lacks();

    public void DbCountDoc(string db, string collection, BsonDocument query, CountOptions? options, Action<bool, string?, long>? callback, string? entityId) => throw InProcess.Lacks();
}
