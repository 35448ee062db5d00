using MessagePack;

namespace Kestrix.Property.Common;

/// <summary>A container inside an entity, as the client holds it.</summary>
public interface ICustomTypeClient : IPropertyContainerClient {
    void SetupPropertyId(uint propertyId);
    IPropertyEntityClient OwnerEntity { set; }

    /// <summary>Applies one change; its code and data mean what the kind of container says.</summary>
    void OnPropertyChanged(IPropertyRepo repo, byte opType, ReadOnlyMemory<byte> opData);
}

/// <summary>A container inside an entity, as the server holds it.</summary>
public interface ICustomTypeServer : IPropertyContainerServer {
    /// <summary>How changes address it; see <see cref="PropertyChange"/>.</summary>
    uint FieldTarget { get; }

    /// <summary>Whom its changes may reach: its own flags, less those that a container around it doesn't have.</summary>
    uint Audience { get; }

    /// <summary>Writes what in it has one of the flags; with <see cref="RetrievePropertiesFlags.META"/> its id goes in front.</summary>
    void ILRetrieveProperties(ref MessagePackWriter writer, uint propertyFlag, byte retrieveFlag);

    /// <summary>It is in no entity any more, and may join another one.</summary>
    void Leave();

    void DebugMetaInfo();
    bool DebugQueryPropertyPathById(uint propertyId, out string? propertyPath);
}

/// <summary>Gives a container on the server its id and its place, if wanted with all below it.</summary>
public interface TCustomTypeServer {
    void SetupMetaInfo(IPropertyOwner? owner, uint propertyFlag, bool recursive);
    void SetupPropertyTree(IPropertyContainer parent, string fieldName, bool recursive);
}

public interface TCustomTypeClient {
    /// <summary>Takes the container and all below it out of the entity's repository.</summary>
    void RemoveAllElementsFromRepo(IPropertyRepo repo);

    /// <summary>Drops what does not go along to another place.</summary>
    void AutoResetClientPropertiesAfterTeleport(IPropertyRepo repo);
}

public interface ICustomObjectClient;

public interface ICustomObjectServer : ICustomObjectClient;

public interface ICustomDictClient {
    void PopulateProperties(ref Dictionary<string, object?> dict, IPropertyOwner? propertyOwner, IPropertyRepo? propertyRepo, bool withMeta, bool fromDb);
    void ClientPropertiesAutoReset(IPropertyRepo repo);
}

public interface ICustomDictServer : ICustomDictClient {
    void RetrieveProperties(uint propertyFlag, bool withMeta, ref Dictionary<string, object?> dict);
}

public interface ICustomListClient {
    void PopulateProperties(ref object?[] list, IPropertyOwner? propertyOwner, IPropertyRepo? propertyRepo, bool withMeta, bool fromDb);
    void ClientPropertiesAutoReset(IPropertyRepo repo);
}

public interface ICustomListServer : ICustomListClient {
    void RetrieveProperties(uint propertyFlag, bool withMeta, ref object?[] list);
}
