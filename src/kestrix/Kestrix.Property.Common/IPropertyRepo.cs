namespace Kestrix.Property.Common;

/// <summary>An entity's nested containers by the ids that changes address them with.</summary>
public interface IPropertyRepo {
    /// <summary>False when the id is taken; nothing changes then.</summary>
    bool AddProperty(uint propertyId, ICustomTypeClient property);
    bool RemoveProperty(uint propertyId);
    ICustomTypeClient? GetProperty(uint propertyId);
    void DebugPrint();
}

/// <summary>Gives out the ids of nested containers, unique within one entity.</summary>
public interface IPropertyOwner {
    uint AllocPropertyId();
    void CapturePropertyId(out uint propertyId);
}
