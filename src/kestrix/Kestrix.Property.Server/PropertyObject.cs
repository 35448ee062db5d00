using Kestrix.Property.Client;
using Kestrix.Property.Common;
using MessagePack;

namespace Kestrix.Property.Server;

/// <summary>
/// Base of a game's nested objects on a server: a class with replicated properties, itself a replicated property of an entity, a component
/// or another container. It is in one place at a time; taken out, it may go to another.
/// </summary>
public abstract class PropertyObject : CustomObject, ICustomTypeClient, ICustomTypeServer {
    IPropertyEntityClient ICustomTypeClient.OwnerEntity { set { } }

    void ICustomTypeClient.SetupPropertyId(uint propertyId) { }

    void ICustomTypeClient.OnPropertyChanged(IPropertyRepo repo, byte opType, ReadOnlyMemory<byte> opData) =>
        throw new NotSupportedException("nobody but its server changes a server's object");

    public void ILPopulateProperties(
        ref MessagePackReader reader, IPropertyOwner? propertyOwner, IPropertyRepo? propertyRepo, bool withMeta, bool fromDb, uint propertyFlag, bool isInit) {
        TypeProperties properties = TypeFieldCache.GetTypeProperties(GetType());
        for (int count = reader.ReadMapHeader(); count > 0; count--) {
            string? name = reader.ReadString();
            if (name == PropertyMeta.Key) reader.Skip(); // the id that it had elsewhere
            else FieldReader.Read(this, this, properties, name, ref reader, propertyRepo);
        }
    }

    void IPropertyContainerClient.OnFullFieldChanged(string fieldPath, object obj, PNotify op, object? old, object? now, object? key) =>
        PropertyContainer.Report(this, fieldPath, op, old, now, key);
}
