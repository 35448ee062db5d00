/*
 * Gives a host hooks in pairs, one before and one after a step, for field changes, dictionary and
 * list operations, and whole changes being written or read. PropertyProfiler holds the one
 * listener that the process has. It starts out null, so a caller of the hooks has to allow for
 * nobody listening.
 */
namespace Kestrix.Property.Common;

/// <summary>Hears of property changes while they are applied.</summary>
public interface IPropertyProfiler {
    void BeforeEntityOnFieldChanged(IPropertyEntityClient entity, string fieldName);
    void AfterEntityOnFieldChanged(IPropertyEntityClient entity, string fieldName);
    void BeforeComponentOnFieldChanged(IPropertyComponentClient component, string fieldName);
    void AfterComponentOnFieldChanged(IPropertyComponentClient component, string fieldName);
    void BeforeCustomObjectOnFieldChanged(ICustomTypeClient customType, string fieldName);
    void AfterCustomObjectOnFieldChanged(ICustomTypeClient customType, string fieldName);
    void BeforeCustomDictChanged(ICustomTypeClient customDict, byte opType);
    void AfterCustomDictChanged(ICustomTypeClient customDict, byte opType);
    void BeforeCustomListChanged(ICustomTypeClient customList, byte opType);
    void AfterCustomListChanged(ICustomTypeClient customList, byte opType);
    void BeforePropertyChangeSerialization(IPropertyOwner owner);
    void AfterPropertyChangeSerialization(IPropertyOwner owner);
    void BeforePropertyChangeDeserialization(IPropertyEntityClient entity);
    void AfterPropertyChangeDeserialization(IPropertyEntityClient entity);
}

public static class PropertyProfiler {
    /// <summary>
    /// Assigning a listener replaces the one before; there is no list of them.
    /// </summary>
    public static IPropertyProfiler? Profiler { get; set; }
}
