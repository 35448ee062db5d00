using MessagePack;

namespace Kestrix.Property.Common;

/// <summary>Anything that holds replicated fields: an entity, a component, or a container inside one of them.</summary>
public interface IPropertyContainer {
    IPropertyContainer? GetRootContainer();
    void SetParentCustomType(IPropertyContainer? container);

    /// <summary>Field names from the root container down, joined by dots.</summary>
    string GetFullFieldPath();
    void SetPropertyPath(string fieldName);
}

public interface IPropertyContainerClient : IPropertyContainer {
    /// <summary>Reads the values of the container's fields.</summary>
    void ILPopulateProperties(
        ref MessagePackReader reader, IPropertyOwner? propertyOwner, IPropertyRepo? propertyRepo, bool withMeta, bool fromDb, uint propertyFlag, bool isInit);

    /// <summary>Runs the callback that is declared for the path, if there is one.</summary>
    void OnFullFieldChanged(string fieldPath, object obj, PNotify op, object? old, object? now, object? key);
}

public interface IPropertyContainerServer : IPropertyContainer;

public interface IPropertyEntityClient : IPropertyContainerClient {
    IPropertyComponentClient? GetComponentById(uint componentId);
    IPropertyRepo? GetPropertyRepo();
}

public interface IPropertyComponentClient : IPropertyContainerClient;
