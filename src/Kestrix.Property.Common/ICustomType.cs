namespace Kestrix.Property.Common;

/// <summary>A container inside an entity, as the client holds it.</summary>
public interface ICustomTypeClient : IPropertyContainerClient {
    void SetupPropertyId(uint propertyId);
    IPropertyEntityClient OwnerEntity { set; }

    /// <summary>Applies one change; its code and data mean what the kind of container says.</summary>
    void OnPropertyChanged(IPropertyRepo repo, byte opType, ReadOnlyMemory<byte> opData);
}

public interface ICustomTypeServer : IPropertyContainerServer;

public interface ICustomObjectClient;

public interface ICustomObjectServer : ICustomObjectClient;
