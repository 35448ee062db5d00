using System.Buffers;
using Kestrix.Base;
using Kestrix.Common;
using Kestrix.Logging;
using Kestrix.Property.Client;
using Kestrix.Property.Common;
using Kestrix.Property.Server;
using MessagePack;
using MongoDB.Bson;
using MongoDB.Bson.Serialization;

namespace Kestrix.GameHost;

/// <summary>How an entity gets its first values: from nothing, from an image of itself, or from its document in the store.</summary>
public partial class ServerEntity {
    object? _userdata;
    ulong _pullMessageTimerId;
    bool isPropertyTreeReady;

    /// <summary>Without an image it is a new entity.</summary>
    public void PutPropertiesFromMemory(byte[]? properties, object? userdata) {
        properties ??= [];
        FrameworkProfiler.Tell((Entity: this, properties.Length), static (profiler, put) => profiler.BeforeServerPutProperties(put.Entity, put.Length));
        _userdata = userdata;
        OnPreInitProperties();
        var reader = new MessagePackReader(properties);
        ILPopulateProperties(ref reader, PropertyOwner, null, properties.Length > 0, false, 0, false);
        FrameworkProfiler.Tell((Entity: this, properties.Length), static (profiler, put) => profiler.AfterServerPutProperties(put.Entity, put.Length));
    }

    /// <summary>Reads an image as <see cref="GetPropertyBytesForMigrating"/> writes it.</summary>
    public override void ILPopulateProperties(
        ref MessagePackReader reader, IPropertyOwner? propertyOwner, IPropertyRepo? propertyRepo, bool withMeta, bool fromDb, uint propertyFlag, bool isInit) {
        BsonDocument? stored = null;
        bool isNew = reader.End, hasParts = !isNew && ReadOwnFields(ref reader, propertyOwner, propertyRepo, withMeta, fromDb, isInit, ref stored);
        NoteStored(stored);
        FinishProperties();
        if (IsDestroyed()) return;
        bool isWhole = false;
        AddComponentFinished = false;
        Guard(() => {
            OnConstruction(fromDb, _userdata);
            isWhole = true;
        });
        AddComponentFinished = true;
        if (IsDestroyed()) return;
        IReadOnlyList<BaseComponent> components = NumberComponents(isWhole);
        if (hasParts && !ReadComponents(ref reader, components, propertyOwner, propertyRepo, withMeta, fromDb, isInit) && !isWhole)
            throw new InvalidOperationException($"{this} can't be put together, and would lose what its components have");
        NoteStoredParts(stored);
        foreach (BaseComponent component in components) {
            component.SetupMetaInfoInternal();
            component.SetupPropertyTreeInternal();
        }
        FinishComponents(components, isWhole);
        // An entity that comes from elsewhere has lived before.
        if (isNew) {
            InitializeComponents(components);
            if (!IsDestroyed()) Guard(() => OnCreated(fromDb));
        }
        FinishCreation();
    }

    public void PutPropertiesFromDatabase(Dictionary<string, object?> document, object? userdata) => PutPropertiesFromDatabase(document, userdata, null);

    /// <summary>With the document as the store has it, nothing of that is lost which the class can't read.</summary>
    internal void PutPropertiesFromDatabase(Dictionary<string, object?> document, object? userdata, BsonDocument? stored) {
        _userdata = userdata;
        OnPreInitProperties();
        IPropertyOwner? owner = PropertyOwner;
        IPropertyRepo? none = null;
        this.PopulateProperties(ref document, ref owner, ref none, false, true, true);
        NoteStored(stored);
        FinishProperties();
        if (IsDestroyed()) return;
        AddComponentFinished = false;
        OnConstruction(true, userdata);
        AddComponentFinished = true;
        if (IsDestroyed()) return;
        IReadOnlyList<BaseComponent> components = NumberComponents(true);
        Dictionary<string, object?> parts = Part(document, "@");
        foreach (BaseComponent component in components) {
            Dictionary<string, object?> part = Part(parts, component.TagName!);
            component.PopulateProperties(ref part, ref owner, ref none, false, true, true);
        }
        NoteStoredParts(stored);
        FinishComponents(components, true);
        InitializeComponents(components);
        if (!IsDestroyed()) OnCreated(true);
        FinishCreation();
    }

    /// <summary>Keeps what the class can't read, before any hook changes the rest. What it doesn't know at all stays in the store by itself.</summary>
    void NoteStored(BsonDocument? stored) {
        if (stored == null) return;
        PropertyDocument own = DocumentOf(this, PropertyFlag.PERSISTENT, false);
        KeptValues.Note(new BsonDocument(stored.Where(one => own.ContainsKey(one.Name))), own);
    }

    void NoteStoredParts(BsonDocument? stored) {
        if (GetComponents()?.Count > 0 && stored?.GetValue("@", null) is BsonDocument all) KeptValues.Note(all, PartsOf(PropertyFlag.PERSISTENT, false));
    }

    /// <summary>Whatever else stands there is left out: the component begins as its class does.</summary>
    Dictionary<string, object?> Part(Dictionary<string, object?> stored, string name) {
        object? part = stored.GetValueOrDefault(name);
        if (part is not (null or Dictionary<string, object?>)) Log.Error($"{GetType().Name}.{name} is left out: the store has no document there");
        return part as Dictionary<string, object?> ?? [];
    }

    // The steps, in their order.

    /// <summary>True when components follow.</summary>
    bool ReadOwnFields(
        ref MessagePackReader reader, IPropertyOwner? owner, IPropertyRepo? repo, bool withMeta, bool fromDb, bool isInit, ref BsonDocument? stored) {
        if ((reader.ReadByte() & PacketHeader.HAS_TRANSFORM) != 0) {
            float x = reader.ReadSingle(), y = reader.ReadSingle(), z = reader.ReadSingle();
            float pitch = reader.ReadSingle(), yaw = reader.ReadSingle(), roll = reader.ReadSingle();
            OnDeserializeTransform(x, y, z, pitch, yaw, roll);
        }
        for (int count = reader.ReadMapHeader(); count > 0; count--) {
            string key = reader.ReadString() ?? "";
            if (key == "@") return true;
            if (key == "#") {
                reader.Skip(); // here the components get their own numbers
                if (reader.ReadString() != "@") throw new InvalidOperationException("the components' ids must be followed by \"@\"");
                return true;
            }
            if (key == "_id") TakeId(reader.ReadString());
            else if (key == StoredKey) stored = BsonSerializer.Deserialize<BsonDocument>(reader.ReadBytes()!.Value.ToArray());
            else ILPopulatePropertyField(key, ref reader, owner, repo, withMeta, fromDb, isInit);
        }
        return false;
    }

    void TakeId(string? id) {
        if (id == null || id == Id) return;
        GameServer.EndDuplicate(id);
        string old = Id;
        GameServer.EntityManager.AddEntity(id, this);
        Id = id;
        GameServer.EntityManager.RemoveEntity(old);
        OnIdChanged();
    }

    /// <summary>Whoever keeps the id elsewhere takes the new one.</summary>
    private protected virtual void OnIdChanged() { }

    void FinishProperties() {
        SetupMetaInfoInternal();
        SetupPropertyTreeInternal();
        isPropertyTreeReady = true;
        EnterHost();
        OnPostInitProperties();
        if (SaveInterval(__db_version__ > 0 ? UsualSaveInterval : 0) > 0) _entityStatusFlag |= ServerEntityStatusFlag.IS_PERSISTENT_ENTITY;
        uint interval = GetPullMessageIntervalSecondsInternal();
        if (interval > 0) _pullMessageTimerId = AddRepeatTimer(TimeSpan.FromSeconds(interval), _ => {
            Log.Info($"{this} OnPullReliableMessage");
            Guard(OnPullReliableMessage);
        });
    }

    /// <summary>A kind of entity that the host counts takes its place there, whatever a game's hook does.</summary>
    private protected virtual void EnterHost() { }

    /// <summary>Gives the containers in the entity's fields their ids. What a document has brought has them already.</summary>
    public void SetupMetaInfoInternal() {
        foreach ((PropertyDescriptor property, ICustomTypeServer container) in Containers()) {
            if (container.FieldTarget == 0) ((TCustomTypeServer)container).SetupMetaInfo(PropertyOwner, property.Property.Flag, true);
        }
    }

    public void SetupPropertyTreeInternal() {
        foreach ((PropertyDescriptor property, ICustomTypeServer container) in Containers())
            ((TCustomTypeServer)container).SetupPropertyTree(this, property.Name, true);
    }

    IEnumerable<(PropertyDescriptor, ICustomTypeServer)> Containers() =>
        from property in TypeFieldCache.GetTypeProperties(GetType()).PropertDiscriptors
        where PropertyAttribute.IsCustomTypeServer(property.Field.FieldType)
        let container = (ICustomTypeServer?)property.Access.Get(this)
        where container != null
        select (property, container);

    /// <summary>
    /// In the order in which they joined, so that calls find a component by the same number in each entity of the class. Where its components stand all learn
    /// from the first one whose construction came to its end.
    /// </summary>
    IReadOnlyList<BaseComponent> NumberComponents(bool isWhole) {
        if (isWhole) BuildComponentIndexCaches();
        BaseComponent[] components = [.. GetComponents() ?? []];
        if (components.Length > 0) AllocIdSlots(components.Length);
        uint id = BaseComponent.COMPONENT_ID_START;
        foreach (BaseComponent component in components) component.SetComponentId(id++);
        return components;
    }

    /// <summary>False when the image has some that the entity lacks.</summary>
    bool ReadComponents(
        ref MessagePackReader reader, IReadOnlyList<BaseComponent> components,
        IPropertyOwner? owner, IPropertyRepo? repo, bool withMeta, bool fromDb, bool isInit) {
        int count = reader.ReadMapHeader();
        if (count != components.Count) Log.Error($"net component count is not equal to local component count, net: {count}, local: {components.Count}");
        bool areThere = true;
        for (; count > 0; count--) {
            string? tag = reader.ReadString();
            if (components.FirstOrDefault(component => component.TagName == tag) is { } component) {
                component.ILPopulateProperties(ref reader, owner, repo, withMeta, fromDb, 0, isInit);
            } else {
                areThere = false;
                reader.Skip();
            }
        }
        return areThere;
    }

    void FinishComponents(IReadOnlyList<BaseComponent> components, bool isWhole) {
        if (isWhole && !Metadata.Instance.EntityRpcMetadataFound(GetType())) {
            foreach (BaseComponent component in components) Metadata.Instance.RegisterComponentInfo(GetType(), component.GetType(), component.GetComponentId());
            Metadata.Instance.SetEntityRpcMetadataMark(GetType());
        }
        if (Has(ServerEntityStatusFlag.IS_PERSISTENT_ENTITY) && !Has(ServerEntityStatusFlag.CREATING_IN_DB)) WriteJournalStart();
    }

    /// <summary>Any of these hooks may end the entity; the others then don't run.</summary>
    void InitializeComponents(IReadOnlyList<BaseComponent> components) {
        foreach (BaseComponent component in components) {
            if (!IsDestroyed()) Guard(component.OnInitializeComponent);
        }
    }

    void FinishCreation() {
        if (!IsDestroyed()) OnPostCreated();
        if (!IsDestroyed()) _entityStatusFlag |= ServerEntityStatusFlag.CREATED;
    }

    public void ShutdownAutoPullMessage() {
        if (_pullMessageTimerId != 0) RemoveTimer(_pullMessageTimerId);
        _pullMessageTimerId = 0;
    }
}
