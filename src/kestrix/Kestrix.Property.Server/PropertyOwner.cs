/*
 * Counts up from one field, so 0 stays free for none and the id of a container that left isn't
 * reused.
 */
using Kestrix.Property.Common;

namespace Kestrix.Property.Server;

/// <summary>Numbers the containers of one server entity: 1, 2, 3, never again.</summary>
public sealed class PropertyOwner(IPropertyEntityServer entity) : IPropertyOwner {
    readonly IPropertyEntityServer _entity = entity;
    uint _allocPropertyId;

    public uint AllocPropertyId() {
        // The last id given is 4294967294; past it the counter stops instead of wrapping round to
        // 0.
        if (_allocPropertyId == uint.MaxValue - 1) throw new InvalidOperationException($"{_entity} has no property ids left");
        return ++_allocPropertyId;
    }

    /// <summary>
    /// Shows the last id given, or 0 before the first, without taking one.
    /// </summary>
    public void CapturePropertyId(out uint propertyId) => propertyId = _allocPropertyId;
}
