/*
 * Applies joining, leaving and searching to the elements of a dictionary or list. Elements are
 * tested one by one with as or is, so plain values and nulls are passed over. A container that is
 * found takes the same step for what it holds.
 */
using Kestrix.Property.Common;

namespace Kestrix.Property.Server;

/// <summary>What dictionaries and lists do alike with the containers in them.</summary>
static class ServerPlace {
    /// <summary>Only for a container that has none: one container can't be in two places.</summary>
    public static uint NewId(uint id, IPropertyOwner? owner) {
        // A container put under a second key still has its first id, and is refused here before
        // another id is used up.
        if (id != 0) throw new InvalidCustomTypeException("invalid property id");
        return (owner ?? throw new PropertyOwnerNotFoundException()).AllocPropertyId();
    }

    public static void SetupMetaInfo<T>(IEnumerable<T> elements, IPropertyOwner? owner, uint flag) {
        foreach (T element in elements) (element as TCustomTypeServer)?.SetupMetaInfo(owner, flag, true);
    }

    public static void SetupPropertyTree<T>(IEnumerable<T> elements, IPropertyContainer parent) {
        // Elements share the path segment *, so a path doesn't tell which element it means.
        foreach (T element in elements) (element as TCustomTypeServer)?.SetupPropertyTree(parent, "*", true);
    }

    public static void Leave<T>(IEnumerable<T> elements) {
        foreach (T element in elements) (element as ICustomTypeServer)?.Leave();
    }

    public static void DebugMetaInfo<T>(IEnumerable<T> elements) {
        foreach (T element in elements) (element as ICustomTypeServer)?.DebugMetaInfo();
    }

    public static bool FindPath<T>(ICustomTypeServer container, IEnumerable<T> elements, uint propertyId, out string? path) {
        // FieldTarget is the id shifted up by one bit: 10 stands for id 5.
        if (propertyId == container.FieldTarget >> 1) {
            path = $"{container.GetRootContainer()?.GetType().Name}.{container.GetFullFieldPath()}";
            return true;
        }
        foreach (T element in elements) {
            // Goes depth first and stops at the first match.
            if (element is ICustomTypeServer inner && inner.DebugQueryPropertyPathById(propertyId, out path)) return true;
        }
        path = null;
        return false;
    }
}
