/*
 * Fills an object's replicated fields from a document of names and values, and clears what must
 * not go along on a teleport. PopulateProperties walks the declared fields: plain ones go through
 * Store, containers through Populate, which finds or creates the container, gives it its parent
 * and path, and then has Fill read its content. For a nested object Fill comes back to
 * PopulateProperties, so the recursion follows the document downwards. Which of owner and
 * repository is given decides whether containers are set up with new ids or registered under the
 * ids in the document.
 */
using Kestrix.Logging;
using Kestrix.Property.Common;

namespace Kestrix.Property.Client;

/// <summary>What entities, components and nested objects have in common: they hold replicated fields by name.</summary>
public static class ICustomObjectClientExtensions {
    // Names with a meaning of their own in documents: a container's id, components, the entity's id, ids of components.
    static readonly HashSet<string> reserved = [PropertyMeta.Key, "@", "_id", "#"];

    /// <summary>Drops the containers that don't go along to another place, and lets the others do the same inside.</summary>
    public static void AutoResetClientPropertiesAfterTeleport(this ICustomObjectClient customObject, IPropertyRepo repo) {
        foreach (PropertyDescriptor property in TypeFieldCache.GetTypeProperties(customObject.GetType()).PropertDiscriptors) {
            if (!PropertyAttribute.IsCustomType(property.Field.FieldType) || property.Access.Get(customObject) is not { } value) continue;
            // One of the two flags is enough for a container to stay. It is then asked to do the
            // same inside, since a container that stays can hold some that don't. Lists and
            // dictionaries without a flag are only emptied, so the field keeps the same instance;
            // a nested object is replaced by null.
            if ((property.Property.Flag & (PropertyFlag.PERSISTENT | PropertyFlag.MIGRATABLE)) != 0)
                ((TCustomTypeClient)value).AutoResetClientPropertiesAfterTeleport(repo);
            else if (value is ICustomListClient list) list.ClientPropertiesAutoReset(repo);
            else if (value is ICustomDictClient dict) dict.ClientPropertiesAutoReset(repo);
            else {
                // The next server gives the ids out anew, so they must be free.
                (value as TCustomTypeClient)?.RemoveAllElementsFromRepo(repo);
                property.Access.Set(customObject, null);
            }
        }
    }

    /// <summary>
    /// Fills the object from a document. On a server, with an owner, its containers get their place and new ids; on a client, with a
    /// repository, they enter it under the ids that the document gives.
    /// </summary>
    public static void PopulateProperties(
        this ICustomObjectClient customObject, ref Dictionary<string, object?> props, ref IPropertyOwner? propertyOwner,
        ref IPropertyRepo? propertyRepo, bool withMeta, bool fromDb, bool isRoot) {
        Type type = customObject.GetType();
        TypeProperties properties = TypeFieldCache.GetTypeProperties(type);
        // Only a debugging aid: the loop below goes by the declared fields, so a key without a
        // field is ignored either way.
        if (PropertyUtil.EnableDebug) {
            foreach (string key in props.Keys.Where(key => !reserved.Contains(key) && properties.Find(key) == null))
                Log.Warn($"PropertySystem: the type `{type.FullName}` does not contain the field `{key}`");
        }
        // The root is left out because it needs no id entry of its own in the document. A nested
        // object without one can't be addressed by later changes, so its absence is an error.
        // Registering comes before the fields, so the object has its id before its children are
        // read.
        if (propertyRepo != null && !isRoot) {
            if (!props.TryGetValue(PropertyMeta.Key, out object? meta)) throw new MetaInfoNotFoundException();
            PropertyContainer.Register((ICustomTypeClient)customObject, PropertyMeta.FromMetaDict((Dictionary<string, object?>)meta!).PropertyId, propertyRepo);
        }
        foreach (PropertyDescriptor property in properties.PropertDiscriptors) {
            bool isThere = props.TryGetValue(property.Name, out object? stored);
            if (PropertyAttribute.IsPrimitive(property.Field)) {
                // A plain field that the document lacks keeps the value it has, such as the
                // default from the constructor.
                if (isThere) Store(customObject, property, stored, fromDb);
            } else if (isThere && stored == null) {
                // A stored null clears the container, whereas a missing name leads to Populate,
                // where an existing container is kept and still gets its place.
                property.Access.Set(customObject, null);
            } else {
                Populate(customObject, property, stored, isThere, ref propertyOwner, ref propertyRepo, withMeta, fromDb);
            }
        }
    }

    static void Store(ICustomObjectClient parent, PropertyDescriptor property, object? stored, bool fromDb) {
        try {
            // Convert runs before Set, so a value that can't be converted leaves the field as it
            // was. Outside a database load the exception goes on to the caller.
            property.Access.Set(parent, FieldValues.Convert(property.Field.FieldType, stored, fromDb));
        } catch (Exception e) when (fromDb && FieldValues.IsMisfit(e)) {
            FieldValues.LeaveOut((IPropertyContainer)parent, property.Name, property.Field.FieldType, stored);
        }
    }

    static void Populate(
        ICustomObjectClient parent, PropertyDescriptor property, object? stored, bool isThere,
        ref IPropertyOwner? owner, ref IPropertyRepo? repo, bool withMeta, bool fromDb) {
        // From here on, content of the wrong shape counts as missing: a container that the
        // constructor made stays and is set up as a new one, and a null field stays null.
        if (isThere && fromDb && !Fits(property.Field.FieldType, stored)) {
            FieldValues.LeaveOut((IPropertyContainer)parent, property.Name, property.Field.FieldType, stored);
            isThere = false;
        }
        object? container = property.Access.Get(parent);
        if (container == null) {
            if (!isThere) return;
            // The container is put into the field before it is filled, and one that already exists
            // is used again rather than replaced.
            property.Access.Set(parent, container = property.Access.Create());
        }
        // Place first, then ids, then content: Fill hands the owner on to what is inside, so the
        // container must be in the tree by then. The last argument is true if the document has
        // nothing for this container.
        if (owner != null) {
            var placed = (TCustomTypeServer)container;
            placed.SetupPropertyTree((IPropertyContainer)parent, property.Name, !isThere);
            placed.SetupMetaInfo(owner, property.Property.Flag, !isThere);
        } else if (container is ICustomTypeClient nested) {
            nested.SetParentCustomType((IPropertyContainer)parent);
            nested.SetPropertyPath(property.Name);
        }
        if (isThere) Fill(container, stored!, ref owner, ref repo, withMeta, fromDb);
    }

    /// <summary>
    /// Lists are stored as arrays, dictionaries and nested objects as maps. A map stored for a list
    /// field therefore gives false, and so does null for either kind.
    /// </summary>
    static bool Fits(Type container, object? stored) =>
        typeof(ICustomListClient).IsAssignableFrom(container) ? stored is object[] : stored is Dictionary<string, object?>;

    /// <summary>
    /// Picks the reader by the kind of container. The casts expect that the shape was checked
    /// before; content of another shape throws InvalidCastException. Nested objects are read with
    /// isRoot false, so with a repository they must bring their id.
    /// </summary>
    internal static void Fill(object container, object stored, ref IPropertyOwner? owner, ref IPropertyRepo? repo, bool withMeta, bool fromDb) {
        if (container is ICustomDictClient dict) {
            var entries = (Dictionary<string, object?>)stored;
            dict.PopulateProperties(ref entries, owner, repo, withMeta, fromDb);
        } else if (container is ICustomListClient list) {
            var elements = (object?[])stored;
            list.PopulateProperties(ref elements, owner, repo, withMeta, fromDb);
        } else {
            var document = (Dictionary<string, object?>)stored;
            ((ICustomObjectClient)container).PopulateProperties(ref document, ref owner, ref repo, withMeta, fromDb, false);
        }
    }
}
