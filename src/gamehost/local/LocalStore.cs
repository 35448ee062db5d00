using System.Text;
using Kestrix.Base;
using Kestrix.Core;
using Kestrix.Logging;
using MongoDB.Bson;
using MongoDB.Bson.IO;

namespace Kestrix.GameHost.Fake;

/// <summary>
/// The documents of a server in the process, in memory and, if wanted, in one save file of Extended JSON. It is written at most once a
/// second: a program that dies leaves the last state or the one before. While the file is large only what has changed is added at its end; it is
/// written whole now and then, and when the store ends. One store at a time has the file. All databases share its collections.
/// </summary>
sealed class LocalStore : IStore {
    /// <summary>Where records lie that nobody could read. They are never asked for again.</summary>
    public const string Unreadable = "unreadable";

    const long Large = 1 << 20; // bytes
    const int TellsAgain = 300_000; // milliseconds, while the disk takes nothing
    const int Calm = 10; // times as long as the last one took nobody makes it write the whole file again

    static readonly TimeSpan flushInterval = TimeSpan.FromSeconds(1);
    static readonly Dictionary<string, Func<BsonValue?, BsonValue, bool>> s_BsonOperatorHandlers = new() {
        ["$lt"] = static (stored, operand) => stored == null || stored.CompareTo(operand) < 0,
        ["$eq"] = AreEqual,
    };

    readonly FakeServer _fakeServer;
    readonly string _storageFile;
    readonly bool _isFileStorage;
    Dictionary<string, Dictionary<string, byte[]>> texts = []; // of each record, as the file has it
    readonly HashSet<(string Collection, string Id)> changed = [];
    BsonDocument _doc = [];
    FileStream? held;
    string? rescued; // where it lies as long as the file has no room for it
    readonly List<TaskCompletionSource> awaited = []; // whoever waits until all that is known now is on the disk
    List<Action> afterNext = [], afterThis = []; // what is to be called then, also when only what has changed is written
    bool _dirty, isFailing;
    long whole, added; // bytes of the file: of the state with which it begins, and of the changes behind it
    long calmUntil, tellsAgain; // milliseconds
    ulong flushTimer;
    Task writing = Task.CompletedTask;

    /// <summary>Without a file all is gone with the process.</summary>
    public LocalStore(FakeServer fakeServer, string localJosnFile) {
        _fakeServer = fakeServer;
        _isFileStorage = localJosnFile != "";
        _storageFile = _isFileStorage ? WholeFile.PlaceOf(localJosnFile) : "";
        if (_isFileStorage) InitLocalStore();
    }

    /// <summary>False without a file, and while the disk takes nothing.</summary>
    public bool IsKept => _isFileStorage && !isFailing;

    internal void InitLocalStore() {
        Lock();
        try {
            rescued = Rescue.Find(_storageFile);
            if (rescued == null && !File.Exists(_storageFile)) Write([]);
            isFailing = _dirty; // then the last end could write nothing, and here is more than there
            if (!isFailing) ReadFile();
        } catch {
            Unlock();
            throw;
        }
        TakeChanges();
        flushTimer = TimerManager.Instance.AddRepeatTimer(flushInterval, _ => FlushBeside());
    }

    void ReadFile() {
        (_doc, texts) = ([], []);
        var others = new HashSet<(string Collection, string Id)>(); // what is no record
        try {
            using var file = new StreamReader(rescued ?? _storageFile, Encoding.UTF8);
            StoreText.Read(file, (collection, id, record) => {
                others.Remove((collection, id));
                if (record.IsBsonNull) {
                    RecordsOf(collection).Remove(id);
                    texts.GetValueOrDefault(collection)?.Remove(id);
                    return;
                }
                RecordsOf(collection)[id] = record;
                if (record is BsonDocument document) Pack(collection, id, document);
                else others.Add((collection, id));
            }, out _dirty);
        } catch (FormatException e) {
            throw new FormatException($"JsonDocument.Parse failed : {_storageFile}", e);
        }
        _dirty |= rescued != null;
        foreach ((string collection, string id) in others) SetAside(collection, id);
    }

    /// <summary>Two servers on one file would each write over what the other one has noted.</summary>
    void Lock() {
        try {
            held = new FileStream(LockFile, FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None, 1, FileOptions.DeleteOnClose);
        } catch (IOException e) when (File.Exists(LockFile)) {
            throw new IOException($"{_storageFile} is in use by another server", e);
        }
    }

    string LockFile => _storageFile + ".lock";

    void Unlock() {
        held?.Dispose();
        held = null;
    }

    /// <summary>What lies in a file stays. One that has ended takes it again, as it is by then.</summary>
    public void ClearStore() {
        if (!_isFileStorage) _doc = [];
        else if (held == null) InitLocalStore();
    }

    public void Flush() {
        EndWriting();
        if (!_isFileStorage || !_dirty && added == 0) return;
        TakeChanges();
        Write(Everything(), TakeAwaited());
        _dirty = false;
    }

    /// <summary>Turns into text what has changed, and gives that; all the rest is as it was. However much there is, the host's thread hardly notices.</summary>
    KeyValuePair<string, byte[][]>[] TakeChanges() {
        List<(string Collection, byte[] Text)> news = [];
        foreach ((string collection, string id) in changed) {
            if (LoadEntity(collection, id) is not (true, { } record)) texts.GetValueOrDefault(collection)?.Remove(id);
            else if (!Pack(collection, id, record)) continue;
            news.Add((collection, texts.GetValueOrDefault(collection)?.GetValueOrDefault(id) ?? StoreText.WriteEnd(id)));
        }
        changed.Clear();
        return [.. news.GroupBy(static one => one.Collection, static one => one.Text).Select(static all => KeyValuePair.Create(all.Key, all.ToArray()))];
    }

    /// <summary>Keeps a record as the file has it, and beside that packed: as a document, all that a player has done would take three times as much.</summary>
    bool Pack(string collection, string id, BsonDocument record) {
        try {
            byte[] text = StoreText.WriteRecord(id, record);
            RecordsOf(collection)[id] = With(record, static value => value is BsonDocument inner ? new RawBsonDocument(inner.ToBson()) : value);
            if (!texts.TryGetValue(collection, out Dictionary<string, byte[]>? records)) texts[collection] = records = [];
            records[id] = text;
            return true;
        } catch (Exception e) when (e is not OutOfMemoryException) { // too deep, for one: only this one stays in the file as it was
            Log.Error($"{id} of \"{collection}\" can't be written, and what is new of it is lost when the server ends: {e.Message}");
            return false;
        }
    }

    static BsonDocument With(BsonDocument record, Func<BsonValue, BsonValue> change) =>
        new(record.Select(one => new BsonElement(one.Name, change(one.Value))));

    KeyValuePair<string, byte[][]>[] Everything() =>
        [.. texts.Select(collection => KeyValuePair.Create(collection.Key, collection.Value.Values.ToArray()))];

    /// <summary>What the next timer would do, and done when this returns.</summary>
    internal void FlushNow() {
        FlushBeside();
        writing.Wait();
    }

    /// <summary>Nobody waits for the disk: the host's thread may draw a picture meanwhile.</summary>
    void FlushBeside() {
        if (!writing.IsCompleted) return;
        EndWriting();
        (afterThis, afterNext) = (afterNext, []);
        if (!_dirty && awaited.Count == 0) return;
        KeyValuePair<string, byte[][]>[] news = TakeChanges();
        _dirty = false;
        if (isFailing || whole < Large || added > whole / 2 || awaited.Count > 0 && Environment.TickCount64 > calmUntil) {
            KeyValuePair<string, byte[][]>[] all = Everything();
            TaskCompletionSource[] those = TakeAwaited();
            writing = Task.Run(() => Write(all, those));
        } else if (news.Length > 0) {
            writing = Task.Run(() => Append(news));
        }
    }

    TaskCompletionSource[] TakeAwaited() {
        TaskCompletionSource[] those = [.. awaited];
        awaited.Clear();
        return those;
    }

    void Write(KeyValuePair<string, byte[][]>[] all, TaskCompletionSource[] waiting) {
        try {
            Write(all);
        } catch (Exception e) {
            foreach (TaskCompletionSource one in waiting) one.SetException(e);
            throw;
        }
        foreach (TaskCompletionSource one in waiting) one.SetResult();
    }

    /// <summary>What could not be written is tried again, and said now and then.</summary>
    internal void EndWriting() {
        bool wasFailing = isFailing;
        try {
            writing.GetAwaiter().GetResult();
            isFailing = false;
            foreach (Action call in afterThis) call.Tell();
            afterThis = [];
        } catch (Exception e) {                         // of any kind: one that got out of here would come again each time, and nothing be saved any more
            _dirty = isFailing = true;
            afterNext.InsertRange(0, afterThis);
            if (!wasFailing || Environment.TickCount64 > tellsAgain) {
                Log.Error($"What players do can't be saved now. Make room for it before the server ends: {e.Message}");
                tellsAgain = Environment.TickCount64 + TellsAgain;
            }
        }
        if (wasFailing && !isFailing) Log.Warn("What players do is saved again");
        writing = Task.CompletedTask;
    }

    /// <summary>Done when all that the store knows now is on the disk; at once without a file.</summary>
    public Task Written() {
        if (!_isFileStorage) return Task.CompletedTask;
        _dirty = true;
        var written = new TaskCompletionSource(TaskCreationOptions.RunContinuationsAsynchronously);
        awaited.Add(written);
        return written.Task;
    }

    public void AfterWriting(Action call) {
        if (_isFileStorage) afterNext.Add(call);
        else call();
    }

    /// <summary>Writes a last time; elsewhere, when the disk takes nothing. The next server may use the file now.</summary>
    public void Shutdown() {
        if (flushTimer != 0) TimerManager.Instance.RemoveTimer(flushTimer);
        flushTimer = 0;
        try {
            Flush();
        } catch (Exception) {
            rescued = Rescue.Write(_storageFile, file => StoreText.Write(file, Everything()));
            if (rescued == null) throw;
        } finally {
            Unlock();
        }
    }

    void Write(KeyValuePair<string, byte[][]>[] all) {
        long start = Environment.TickCount64;
        WholeFile.Make(_storageFile + ".tmp", _storageFile, file => {
            StoreText.Write(file, all);
            (whole, added) = (file.Length, 0);
        });
        if (rescued != null) Rescue.Drop(rescued);
        rescued = null;
        calmUntil = Environment.TickCount64 + Calm * (Environment.TickCount64 - start);
    }

    /// <summary>When the disk takes only a part of them, none of it stays: whatever came later couldn't be read.</summary>
    void Append(KeyValuePair<string, byte[][]>[] news) {
        using var text = new MemoryStream();
        StoreText.WriteChanges(text, news);
        using var file = new FileStream(_storageFile, FileMode.Open, FileAccess.Write, FileShare.Read, bufferSize: 0);
        long before = file.Seek(0, SeekOrigin.End);
        try {
            file.Write(text.GetBuffer(), 0, (int)text.Length);
            file.Flush(flushToDisk: true);
            added += text.Length;
        } catch {
            file.SetLength(before);
            throw;
        }
    }

    /// <summary>How much room a record takes in the file; nothing without one.</summary>
    internal int SizeOf(string collection, string id) => texts.GetValueOrDefault(collection)?.GetValueOrDefault(id)?.Length ?? 0;

    BsonDocument RecordsOf(string collection) {
        if (!_doc.Contains(collection)) _doc[collection] = new BsonDocument();
        return _doc[collection].AsBsonDocument;
    }

    /// <summary>Only for its plain values: the others may be packed.</summary>
    internal BsonDocument? Look(string collection, string id) =>
        _doc.GetValue(collection, null) is BsonDocument records ? records.GetValue(id, null) as BsonDocument : null;

    internal (bool, BsonDocument?) LoadEntity(string collection, string id) => Look(collection, id) is { } record
        ? (true, With(record, static value => value is RawBsonDocument inner ? inner.Materialize(BsonBinaryReaderSettings.Defaults) : value)) : (false, null);

    internal void SaveEntity(string collection, string id, BsonDocument? entityDoc) {
        if (entityDoc == null) return;
        RecordsOf(collection)[id] = entityDoc;
        if (_isFileStorage) changed.Add((collection, id));
        _dirty = true;
    }

    /// <summary>Deletes a record for good.</summary>
    public void Remove(string collection, string id) {
        if (_doc.GetValue(collection, null) is not BsonDocument records || !records.Contains(id)) return;
        records.Remove(id);
        if (_isFileStorage) changed.Add((collection, id));
        _dirty = true;
    }

    /// <summary>
    /// Makes good what the host itself notes in an entity's record, where somebody has spoilt it by hand: else the entity couldn't be found, or not be saved.
    /// </summary>
    public void Mend(string collection, string id) {
        if (LoadEntity(collection, id).Item2 is not { } record) return;
        record["_id"] = id;
        foreach (string name in (string[])[ServerEntity.FX_RESERVED_KEY_DB_VERSION, ServerEntity.FX_RESERVED_KEY_DB_TERM])
            if (record.GetValue(name, null) is { IsNumeric: false }) record.Remove(name);
        RecordsOf(collection)[id] = record;
    }

    /// <summary>Nothing that is wrong with a record keeps its player out: it stays in the file for whoever can mend it, and she begins anew.</summary>
    public void SetAside(string collection, string id) {
        if (_doc.GetValue(collection, null) is not BsonDocument records || records.GetValue(id, null) is not { } record) return;
        string name = $"{id} {DateTime.UtcNow:yyyy-MM-dd HH:mm:ss}";
        Log.Error($"What was noted as {id} of \"{collection}\" can't be used. It lies aside in the same file, as \"{name}\" of \"{Unreadable}\"");
        SaveEntity(Unreadable, name, new BsonDocument { { "_id", id }, { collection, record } });
        Remove(collection, id);
    }

    /// <summary>Deletes what was set aside of a record.</summary>
    public bool RemoveAside(string id) {
        if (_doc.GetValue(Unreadable, null) is not BsonDocument aside) return false;
        BsonElement[] its = [.. aside.Elements.Where(one => one.Value["_id"] == id)];
        foreach (BsonElement one in its) Remove(Unreadable, one.Name);
        return its.Length > 0;
    }

    internal IEnumerable<BsonDocument> Records(string collection) =>
        _doc.GetValue(collection, null) is BsonDocument records ? records.Values.OfType<BsonDocument>() : [];

    /// <summary>Fields must be equal, or pass each operator that the store knows.</summary>
    internal static bool FilterQuery(BsonDocument query, BsonDocument? doc) {
        if (doc == null) return false;
        foreach (BsonElement condition in query) {
            BsonValue? stored = doc.GetValue(condition.Name, null);
            if (condition.Value is BsonDocument operators ? !Passes(stored, operators) : !AreEqual(stored, condition.Value)) return false;
        }
        return true;
    }

    static bool Passes(BsonValue? stored, BsonDocument operators) {
        foreach (BsonElement test in operators) {
            if (s_BsonOperatorHandlers.TryGetValue(test.Name, out Func<BsonValue?, BsonValue, bool>? holds) && !holds(stored, test.Value)) return false;
        }
        return true;
    }

    /// <summary>Numbers by value, however wide they are.</summary>
    static bool AreEqual(BsonValue? stored, BsonValue operand) => stored != null && stored.CompareTo(operand) == 0;

    static string KeyOf(BsonDocument query) => query["_id"] is BsonString text ? text.Value : query["_id"].ToString()!;

    static void Answer(Action answer) => IOManager.Instance.ExecuteAsync(answer);

    public void DbFindDoc(
        string db, string collection, BsonDocument query, FindOptions? options,
        Action<bool, string?, List<BsonDocument>?>? callback, string? entityId) {
        string key = KeyOf(query);
        (bool found, BsonDocument? record) = LoadEntity(collection, key);
        if (!FilterQuery(query, record)) (found, record) = (false, null);
        Answer(() => callback.Tell(found, key, [record!]));
    }

    public void DbInsertOneDoc(
        string db, string collection, BsonDocument document, InsertOneOptions? options,
        Action<bool, string?, string?>? callback, string? entityId) {
        string key = document["_id"].AsString;
        SaveEntity(collection, key, document);
        Answer(() => callback.Tell(true, key, ""));
    }

    public void DbFindAndModifyDoc(
        string db, string collection, BsonDocument query, BsonDocument update, FindAndModifyOptions? options,
        Action<bool, string?, BsonDocument?>? callback, string? entityId) {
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
        Answer(() => callback.Tell(found, key, record));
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

    public void DbDeleteDoc(
        string db, string collection, BsonDocument filter, DeleteOptions? options,
        Action<bool, string?, long>? callback, string? entityId) {
        if (!_fakeServer.IsDummy) throw InProcess.Lacks();
    }

    public void DbUpdateDoc(
        string db, string collection, BsonDocument query, BsonDocument update, UpdateOptions? options,
        Action<bool, string?, BsonDocument?>? callback, string? entityId) => throw InProcess.Lacks();

    public void DbInsertManyDoc(string? entityId) => throw InProcess.Lacks();

    public void DbCountDoc(
        string db, string collection, BsonDocument query, CountOptions? options,
        Action<bool, string?, long>? callback, string? entityId) => throw InProcess.Lacks();
}
