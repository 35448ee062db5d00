using Kestrix.Base;
using Kestrix.Core;
using Kestrix.Logging;
using Kestrix.Property.Common;
using Kestrix.Property.Server;
using MongoDB.Bson;

namespace Kestrix.GameHost;

/// <summary>
/// What is stored of an entity: one document. Each save raises its version, each load its term, and only the owner of the latest term can
/// write, so an older copy never overwrites a newer one. Between two saves the journal has the changes.
/// </summary>
public partial class ServerEntity {
    public const string FX_RESERVED_KEY_DB_VERSION = "__db_version__";
    public const string FX_RESERVED_KEY_DB_TERM = "__db_term__";
    public const string FX_RESERVED_KEY_LAST_BORN_TIMESTAMP = "__last_born_timestamp__";
    public const string FX_RESERVED_KEY_LAST_BORN_MAILBOX = "__last_born_mailbox__";
    public const string FX_RESERVED_KEY_CLASS_NAME = "__class_name__";

    const uint UsualSaveInterval = 60; // seconds

    // Stored with the others, under these names.
    [Property(PropertyFlag.PERSISTENT | PropertyImage.All)] private protected long __db_version__;
    [Property(PropertyFlag.PERSISTENT | PropertyImage.All)] private protected long __db_term__;

    /// <summary>Whoever hasn't said by then that it is saved forgets to.</summary>
    internal static TimeSpan LongestSave { get; set; } = TimeSpan.FromSeconds(30);

    ulong _persistTimerId;
    bool isSaving;
    Action<bool, string?>? promised; // the answer to a save that its class has begun

    /// <summary>Its first document is on the way to the store.</summary>
    internal bool IsBeingStored { get; set; }

    /// <summary>Without one, or one on its way, there is nothing yet that could be saved.</summary>
    bool HasDocument => IsJournalBaseStart() || IsBeingStored;

    /// <summary>Saves the entity; the host calls it at each save interval and before the end. Who overrides it must answer, too.</summary>
    public virtual void SaveEntity(Action<bool, string?>? saveCallback) => LegacySaveEntity(saveCallback);

    /// <summary>
    /// Saves it as its class does or, when that fails or doesn't answer, as usual: no mistake there costs what the entity has, or keeps its player out.
    /// Answers once.
    /// </summary>
    private protected void Save(Action<bool, string?> answer) {
        bool isOver = false;
        ulong patience = 0;
        void Answer(bool status, string? errmsg) {
            if (isOver) return;
            isOver = true;
            GameServer.RemoveTimer(patience);
            answer(status, errmsg);
        }
        void SaveAsUsual() {
            try {
                LegacySaveEntity(Answer);
            } catch (Exception e) {
                ExceptionHandler.Default.HandleException(e);
                Answer(false, e.Message);
            }
        }
        Action<bool, string?> mine = promised = Answer;
        try {
            SaveEntity(mine);
        } catch (Exception e) {
            ExceptionHandler.Default.HandleException(e);
            if (!isOver) SaveAsUsual();
            return;
        }
        if (!isOver && promised == mine) patience = GameServer.AddTimer(LongestSave, _ => {
            Log.Error($"{this} doesn't say whether it is saved, and is saved once more");
            SaveAsUsual();
        });
    }

    /// <summary>The usual way to save: all persistent properties, in one write.</summary>
    public void LegacySaveEntity(Action<bool, string?>? saveCallback) {
        if (saveCallback == promised) promised = null; // the store will answer
        if (!IsJournalBaseStart()) {
            saveCallback.Tell(false, "entity journal is not started, this api failed");
            return;
        }
        GenSaveFilterAndUpdate(out BsonDocument query, out BsonDocument update);
        (long version, long term) = (__db_version__, __db_term__);
        GameServer.JournalImpl.WriteSaveAsync(Id, version, term);
        DbFindAndModifyDoc(GameServer.DatabaseName, GlobalConst.ENTITIES_COLLECTION, query, update, SaveOptions, (ok, errmsg, _) => {
            if (ok) {
                Log.Info($"{this} save ok");
                GameServer.JournalImpl.WriteSaveAckAsync(Id, version, term);
                bool isLast = version == __db_version__; // else the journal is still needed until the one behind it is there
                if (isLast && (IsMigrated() || IsDestroyed())) GameServer.JournalImpl.WriteBaseEndAsync(Id, version, term);
            } else {
                Log.Error($"{this} save fail, msg: {errmsg}, db_term: {term}, db_version: {version}");
            }
            saveCallback.Tell(ok, errmsg);
        });
        Log.Info($"Save Entity To Db, {this}");
    }

    /// <summary>Writes the first document of a new entity.</summary>
    public virtual void CreateInDatabase(object? userdata, Action<bool, string?>? cb) {
        if (GetSaveIntervalSecondsInternal() == 0)
            throw new InvalidOperationException("non persistent entity can not be created in database, make sure save interval > 0");
        GenSaveFilterAndUpdate(out BsonDocument query, out BsonDocument update);
        (long version, long term) = (__db_version__, __db_term__);
        DbFindAndModifyDoc(GameServer.DatabaseName, GlobalConst.ENTITIES_COLLECTION, query, update, SaveOptions, (ok, errmsg, _) => {
            if (ok) Log.Info($"{this} persistent entity created in database ok");
            else Log.Error($"{this} persistent entity created in database fail, msg: {errmsg}, db_term: {term}, db_version: {version}");
            if (__db_term__ != term || __db_version__ != version) {
                Log.Error($"{this} persistent entity created in database, but term or version changed, term: {term}, version: {version}");
                throw new InvalidOperationException($"{this} was saved while it was created");
            }
            _entityStatusFlag &= ~ServerEntityStatusFlag.CREATING_IN_DB;
            WriteJournalStart();
            cb.Tell(ok, errmsg);
        });
    }

    FindAndModifyOptions SaveOptions => new() { Upsert = true, StrandKey = Id, WriteMajority = true };

    /// <summary>One write that only takes effect on an older version of the same term.</summary>
    public void GenSaveFilterAndUpdate(out BsonDocument query, out BsonDocument update) {
        if (!Has(ServerEntityStatusFlag.JOURNAL_BASE_START | ServerEntityStatusFlag.CREATING_IN_DB))
            throw new InvalidOperationException($"{this} has no document in the store, and isn't getting one");
        __db_version__++;
        Dictionary<string, object?> document = new PropertyDocument(this);
        GetPersistentDoc(ref document);
        document[FX_RESERVED_KEY_CLASS_NAME] = GetType().Name;
        query = new BsonDocument {
            { "_id", Id },
            { FX_RESERVED_KEY_DB_VERSION, new BsonDocument("$lt", __db_version__) },
            { FX_RESERVED_KEY_DB_TERM, new BsonDocument("$eq", __db_term__) },
        };
        update = new BsonDocument("$set", PropertyDocuments.ToBson(document));
    }

    public void GetPersistentDoc(ref Dictionary<string, object?> props) => GetPropertyDocImpl(ref props, PropertyFlag.PERSISTENT, false);

    /// <summary>The entity's own properties by name, its id, and under "@" those of its components.</summary>
    public void GetPropertyDocImpl(ref Dictionary<string, object?> props, uint propertyFlag, bool withMeta) {
        this.RetrieveProperties(propertyFlag, withMeta, ref props);
        props["_id"] = Id;
        if (GetComponents() is not { Count: > 0 } components) return;
        if (withMeta) props["#"] = components.ToDictionary(component => component.TagName!, component => (object?)component.GetComponentId());
        props["@"] = PartsOf(propertyFlag, withMeta);
    }

    PropertyDocument PartsOf(uint propertyFlag, bool withMeta) {
        var parts = new PropertyDocument(GetComponents()!);
        foreach (Common.BaseComponent component in GetComponents()!) parts.Add(component.TagName!, DocumentOf(component, propertyFlag, withMeta));
        return parts;
    }

    static PropertyDocument DocumentOf(ICustomObjectServer holder, uint propertyFlag, bool withMeta) {
        Dictionary<string, object?> document = new PropertyDocument(holder);
        holder.RetrieveProperties(propertyFlag, withMeta, ref document);
        return (PropertyDocument)document;
    }

    public bool IsJournalBaseStart() => Has(ServerEntityStatusFlag.JOURNAL_BASE_START);

    /// <summary>The store has the entity's document. From now on its changes go to the journal, and it is saved at its interval.</summary>
    public void WriteJournalStart() {
        _entityStatusFlag |= ServerEntityStatusFlag.JOURNAL_BASE_START;
        uint interval = SaveInterval(UsualSaveInterval);
        if (interval > 0 && _persistTimerId == 0 && !IsDestroyed()) _persistTimerId = AddRepeatTimer(TimeSpan.FromSeconds(interval), _ => SaveAtInterval());
    }

    void SaveAtInterval() {
        if (isSaving) return;
        isSaving = true;
        Save((_, _) => isSaving = false);
    }

    public void ShutdownAutoPersistent() {
        if (_persistTimerId != 0) RemoveTimer(_persistTimerId);
        _persistTimerId = 0;
    }

    /// <summary>Writes a change of a persistent property into the journal.</summary>
    public void HandlePersistPropertyChange(in PropertyChange change) {
        if (!Has(ServerEntityStatusFlag.IS_PERSISTENT_ENTITY) || Has(ServerEntityStatusFlag.CREATING_IN_DB)) return;
        if ((change.Flag & PropertyFlag.PERSISTENT) == 0) return;
        if (!IsJournalBaseStart()) throw new InvalidOperationException($"{this} has no journal yet");
        GameServer.JournalImpl.WriteOperationAsync(Id, __db_version__, __db_term__, new PropertyChangeSend {
            ObjectType = change.ObjectType,
            OpType = change.OpType,
            PropertyId = change.PropertyId,
            Flag = change.Flag,
            WritePayload = change.WritePayload.ToArray(),
        });
    }

    public uint GetSaveIntervalSecondsInternal() => SaveInterval(0);

    public uint GetPullMessageIntervalSecondsInternal() => Ask(static entity => entity.GetPullMessageIntervalSeconds(), 0);

    /// <summary>An error isn't the answer that nothing is to be stored: who knows that there is a document says what holds then.</summary>
    uint SaveInterval(uint otherwise) => Ask(static entity => entity.GetSaveIntervalSeconds(), otherwise);

    uint Ask(Func<ServerEntity, uint> interval, uint otherwise) {
        try {
            return interval(this);
        } catch (Exception e) {
            ExceptionHandler.Default.HandleException(e);
            return otherwise;
        }
    }

    /// <summary>The next save of an entity that has come from another server is newer than the one with which it left.</summary>
    public void UpdateDbVersionAfterMigration() => __db_version__++;
}
