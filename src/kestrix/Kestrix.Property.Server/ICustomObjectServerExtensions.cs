/*
 * Turns a server object and the containers nested in it into documents of names and values.
 * RetrieveProperties walks the fields; plain values go in as they are, while containers pass
 * through Retrieve, which makes an array for a list and a PropertyDocument for the rest, then lets
 * the container fill it. Elements of dictionaries and lists come back in by RetrieveElement, which
 * keeps the recursion going.
 */
using Kestrix.Property.Common;

namespace Kestrix.Property.Server;

public static class ICustomObjectServerExtensions {
    /// <summary>Writes the fields that have all these flags into a document, for the store or for a client. With meta, containers say their id.</summary>
    public static void RetrieveProperties(this ICustomObjectServer customObject, uint propertyFlag, bool withMeta, ref Dictionary<string, object?> props) {
        foreach (PropertyDescriptor property in TypeFieldCache.GetTypeProperties(customObject.GetType()).PropertDiscriptors) {
            // All the flags asked for are needed: 16 & 18 gives 16, not 18, so a field with only
            // 16 is left out. Asking for 0 takes every field.
            if ((property.Property.Flag & propertyFlag) != propertyFlag) continue;
            object? value = property.Access.Get(customObject);
            bool isPlain = value == null || PropertyAttribute.IsPrimitive(property.Field);
            props.Add(property.Name, isPlain ? value : Retrieve(customObject, property, value!, propertyFlag, withMeta));
        }
    }

    internal static object? RetrieveElement(object? value, uint propertyFlag, bool withMeta) =>
        value is ICustomTypeServer ? Retrieve(value, null, value, propertyFlag, withMeta) : value;

    static object Retrieve(object parent, PropertyDescriptor? property, object value, uint propertyFlag, bool withMeta) {
        Dictionary<string, object?>? meta = withMeta && value is ICustomTypeServer container
            ? new PropertyMeta(container.FieldTarget >> 1, 0).ToDictionary() : null;
        if (value is ICustomListServer list) {
            // An array has no keys, so the meta goes in as its first element, and the list adds
            // its own behind it.
            object?[] elements = meta == null ? [] : [meta];
            list.RetrieveProperties(propertyFlag, withMeta, ref elements);
            return elements;
        }
        Dictionary<string, object?> document = new PropertyDocument(value);
        if (meta != null) document.Add(PropertyMeta.Key, meta);
        if (value is ICustomDictServer dict) dict.RetrieveProperties(propertyFlag, withMeta, ref document);
        else if (value is ICustomObjectServer inner) inner.RetrieveProperties(propertyFlag, withMeta, ref document);
        else throw new InvalidOperationException($"unsupported property type found, type name: {parent.GetType().FullName}, field: {property?.Name}");
        return document;
    }
}
