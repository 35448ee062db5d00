using Kestrix.Common;
using Kestrix.Core;
using Kestrix.Property.Common;
using Kestrix.Property.Server;
using MessagePack;
using MongoDB.Bson;

namespace Kestrix.GameHost;

/// <summary>
/// Images of the entity: for its player, for those who see it, for another server and for the journal. A flag says whether its place
/// follows; then comes a map of its properties, with its id under "_id", its components' numbers under "#" and their properties under "@".
/// </summary>
public partial class ServerEntity {
    /// <summary>For another server, all that the store has, if that is more than the class can read. Whoever doesn't know it skips it.</summary>
    const string StoredKey = "__stored__";

    const RetrievePropertiesFlags ForClients = RetrievePropertiesFlags.BOTH | RetrievePropertiesFlags.DEFAULT_VALUE_OPTIMAZATION;

    /// <summary>For its own client, in an array from <see cref="IOManager.ArrayPool"/> that the caller gives back.</summary>
    public (byte[] Array, int Length) GetPropertyBytes() {
        FrameworkProfiler.Tell(this, static (profiler, entity) => profiler.BeforeServerGetProperties(entity));
        (byte[], int Length) image = Rent(PropertyFlag.OWN_CLIENT);
        FrameworkProfiler.Tell((Entity: this, image.Length), static (profiler, got) => profiler.AfterServerGetProperties(got.Entity, got.Length));
        return image;
    }

    /// <summary>The same for the clients of others.</summary>
    public (byte[] Array, int Length) GetOtherPropertyBytes() {
        FrameworkProfiler.Tell(this, static (profiler, entity) => profiler.BeforeServerGetOtherProperties(entity));
        (byte[], int Length) image = Rent(PropertyFlag.OTHER_CLIENTS);
        FrameworkProfiler.Tell((Entity: this, image.Length), static (profiler, got) => profiler.AfterServerGetOtherProperties(got.Entity, got.Length));
        return image;
    }

    (byte[], int) Rent(uint propertyFlag) {
        MessagePackWriter writer = GlobalMessagePackWriter.BuildGlobalMessagePackWriter();
        ReadOnlySpan<byte> image = Write(ref writer, propertyFlag, ForClients);
        byte[] array = IOManager.ArrayPool.Rent(image.Length);
        image.CopyTo(array);
        return (array, image.Length);
    }

    /// <summary>All that the entity needs to go on elsewhere.</summary>
    public byte[] GetPropertyBytesForMigrating(bool ignoreId) {
        FrameworkProfiler.Tell(this, static (profiler, entity) => profiler.BeforeServerGetMigrateProperties(entity));
        byte[]? stored = StoredBeyondImage();
        MessagePackWriter writer = GlobalMessagePackWriter.BuildGlobalMessagePackWriter();
        uint flag = GameServer.EnableMigrateFull ? PropertyImage.All : PropertyFlag.PERSISTENT | PropertyFlag.MIGRATABLE;
        byte[] image = Write(ref writer, flag, RetrievePropertiesFlags.BOTH | (ignoreId ? RetrievePropertiesFlags.IGNORE_ID : 0), stored).ToArray();
        FrameworkProfiler.Tell((Entity: this, image.Length), static (profiler, got) => profiler.AfterServerGetMigrateProperties(got.Entity, got.Length));
        return image;
    }

    byte[]? StoredBeyondImage() {
        Dictionary<string, object?> document = new PropertyDocument(this);
        GetPersistentDoc(ref document);
        return KeptValues.AreIn(document) ? PropertyDocuments.ToBson(document).ToBson() : null;
    }

    /// <summary>The entity as one record, from which <see cref="GameServer.CreateEntity"/> makes another like it.</summary>
    public byte[] DumpEntity() {
        uint lastPropertyId = 0;
        GetPropertyOwner()?.CapturePropertyId(out lastPropertyId);
        return MessagePackSerializer.Serialize(new EntityDumpStruct { Properties = GetPropertyBytesForMigrating(true), LastPropertyId = lastPropertyId });
    }

    /// <summary>Without the flag and the place.</summary>
    public byte[] GetPropertyBytesForJournal() {
        MessagePackWriter writer = GlobalMessagePackWriter.BuildGlobalMessagePackWriter();
        GetPropertyGenImpl(ref writer, PropertyFlag.PERSISTENT, (byte)RetrievePropertiesFlags.META);
        return GlobalMessagePackWriter.GetGlobalMessagePackWriterSpan(ref writer).ToArray();
    }

    ReadOnlySpan<byte> Write(ref MessagePackWriter writer, uint propertyFlag, RetrievePropertiesFlags retrieveFlag, byte[]? stored = null) {
        writer.Write(HasTransform ? PacketHeader.HAS_TRANSFORM : (byte)0);
        if (HasTransform) SerializeTransform(ref writer);
        WriteProperties(ref writer, propertyFlag, (byte)retrieveFlag, stored);
        return GlobalMessagePackWriter.GetGlobalMessagePackWriterSpan(ref writer);
    }

    public void GetPropertyGenImpl(ref MessagePackWriter writer, uint propertyFlag, byte retrieveFlag) =>
        WriteProperties(ref writer, propertyFlag, retrieveFlag, null);

    void WriteProperties(ref MessagePackWriter writer, uint propertyFlag, byte retrieveFlag, byte[]? stored) {
        IReadOnlyList<BaseComponent> components = GetComponents() ?? [];
        bool hasMeta = PropertyImage.HasMeta(retrieveFlag), hasId = (retrieveFlag & (byte)RetrievePropertiesFlags.IGNORE_ID) == 0;
        int parts = components.Count == 0 ? 0 : hasMeta ? 2 : 1;
        writer.WriteMapHeader(ILRetrievePropertiesCount(propertyFlag, retrieveFlag) + parts + (hasId ? 1 : 0) + (stored != null ? 1 : 0));
        if (stored != null) {
            writer.Write(StoredKey);
            writer.Write(stored);
        }
        ILRetrieveProperties(ref writer, propertyFlag, retrieveFlag);
        if (hasId) {
            writer.Write("_id");
            writer.Write(Id);
        }
        if (parts == 0) return;
        if (hasMeta) {
            writer.Write("#");
            writer.WriteMapHeader(components.Count);
            foreach (BaseComponent component in components) {
                writer.Write(component.TagName);
                writer.WriteUInt32(component.GetComponentId());
            }
        }
        writer.Write("@");
        writer.WriteMapHeader(components.Count);
        foreach (BaseComponent component in components) {
            writer.Write(component.TagName);
            component.ILRetrieveProperties(ref writer, propertyFlag, retrieveFlag);
        }
    }

    public virtual int ILRetrievePropertiesCount(uint propertyFlag, byte retrieveFlag) => PropertyImage.Count(this, propertyFlag);

    /// <summary>Writes the entity's own properties that have one of the flags.</summary>
    public virtual void ILRetrieveProperties(ref MessagePackWriter writer, uint propertyFlag, byte retrieveFlag) =>
        PropertyImage.Write(ref writer, this, propertyFlag, retrieveFlag);

    // A kind of entity with a place in the world writes six numbers: x, y, z, pitch, yaw, roll.

    private protected virtual bool HasTransform => false;

    private protected virtual void SerializeTransform(ref MessagePackWriter writer) { }

    private protected virtual void OnDeserializeTransform(float x, float y, float z, float pitch, float yaw, float roll) { }

    public void DebugPropertyMetaInfo() {
        foreach ((_, ICustomTypeServer container) in Containers()) container.DebugMetaInfo();
        foreach (BaseComponent component in GetComponents() ?? []) component.DebugPropertyMetaInfo();
    }

    /// <summary>Which property has the container with that id.</summary>
    public bool DebugQueryPropertyPathById(uint propertyId, out string? path) {
        foreach ((_, ICustomTypeServer container) in Containers()) {
            if (container.DebugQueryPropertyPathById(propertyId, out path)) return true;
        }
        foreach (BaseComponent component in GetComponents() ?? []) {
            if (component.DebugQueryPropertyPathById(propertyId, out path)) return true;
        }
        path = null;
        return false;
    }
}
