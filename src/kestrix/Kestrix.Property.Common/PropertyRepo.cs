/*
 * Finds the nested containers of a client entity by id, and ties each one to the entity and its id
 * as it is added.
 */
namespace Kestrix.Property.Common;

/// <summary>The nested containers of one client entity.</summary>
public sealed class PropertyRepo(IPropertyEntityClient ownerEntity) : IPropertyRepo {
    readonly Dictionary<uint, ICustomTypeClient> _properties = [];
    readonly IPropertyEntityClient _ownerEntity = ownerEntity;

    /// <summary>
    /// The id is claimed first: if it is taken, the result is false and the new container stays
    /// untouched.
    /// </summary>
    public bool AddProperty(uint propertyId, ICustomTypeClient property) {
        if (!_properties.TryAdd(propertyId, property)) return false;
        property.OwnerEntity = _ownerEntity;
        property.SetupPropertyId(propertyId);
        return true;
    }

    /// <summary>
    /// Drops only the entry; the container's owner and id aren't reset here.
    /// </summary>
    public bool RemoveProperty(uint propertyId) => _properties.Remove(propertyId);

    public ICustomTypeClient? GetProperty(uint propertyId) => _properties.GetValueOrDefault(propertyId);

    public void DebugPrint() {
        Console.WriteLine("PropertyRepo DebugPrint");
        foreach ((uint id, ICustomTypeClient property) in _properties) Console.WriteLine($"{id}, {property}");
    }
}
