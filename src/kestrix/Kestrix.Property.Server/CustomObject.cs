/*
 * Keeps a nested object's id, owner, parent and path in step with its place in an entity, and
 * writes its fields out. On joining, SetupMetaInfo gives it an id and SetupPropertyTree a parent
 * and a path; on leaving, Leave clears id, owner and parent. These walk down through Containers,
 * the fields that hold other containers, so that a subtree can move as one.
 */
using Kestrix.Logging;
using Kestrix.Property.Client;
using Kestrix.Property.Common;
using MessagePack;

namespace Kestrix.Property.Server;

/// <summary>A container with named fields on the server. It gets its id when it gets its place in an entity, and keeps it.</summary>
public abstract class CustomObject : Common.CustomType, ICustomObjectServer, TCustomTypeServer, TCustomTypeClient {
    /// <summary>
    /// Each walk reads the fields anew and skips those that are null.
    /// </summary>
    IEnumerable<(PropertyDescriptor Property, object Value)> Containers =>
        from property in TypeFieldCache.GetTypeProperties(GetType()).PropertDiscriptors
        where PropertyAttribute.IsCustomType(property.Field.FieldType)
        let value = property.Access.Get(this)
        where value != null
        select (property, value);

    public virtual void SetupMetaInfo(IPropertyOwner? owner, uint propertyFlag, bool recursive) {
        // An id other than 0 means that it has a place already. Both checks come before any state
        // changes.
        if (_meta.PropertyId != 0) throw new InvalidCustomTypeException("invalid property id");
        if (owner == null) throw new PropertyOwnerNotFoundException();
        SetPropertyFlag(propertyFlag);
        SetupPropertyOwner(owner);
        uint id = owner.AllocPropertyId();
        _meta.PropertyId = id;
        (this as ICustomTypeClient)?.SetupPropertyId(id);
        if (!recursive) return;
        // Parents take their id before their children: with a fresh owner this object gets 1 and
        // its first container 2. Each child gets the flag of its own field, not this object's.
        foreach ((PropertyDescriptor property, object value) in Containers) ((TCustomTypeServer)value).SetupMetaInfo(owner, property.Property.Flag, true);
    }

    public virtual void SetupPropertyTree(IPropertyContainer parent, string fieldName, bool recursive) {
        SetParentCustomType(parent);
        SetPropertyPath(fieldName);
        if (!recursive) return;
        foreach ((PropertyDescriptor property, object value) in Containers)
            ((TCustomTypeServer)value).SetupPropertyTree((IPropertyContainer)this, property.Name, true);
    }

    public virtual void RemoveAllElementsFromRepo(IPropertyRepo repo) {
        // Children go first; an id that is missing from the repo only brings a warning.
        foreach ((_, object value) in Containers) ((TCustomTypeClient)value).RemoveAllElementsFromRepo(repo);
        if (!RemoveFromRepo(repo)) Log.Warn($"RemoveAllElementsFromRepo failed, propertyId: {GetPropertyId()}, property container type: {GetType()}");
    }

    public virtual void AutoResetClientPropertiesAfterTeleport(IPropertyRepo repo) => ((ICustomObjectClient)this).AutoResetClientPropertiesAfterTeleport(repo);

    /// <summary>
    /// The id sits one bit up, so id 3 gives 6; readers shift it back.
    /// </summary>
    public uint FieldTarget => GetPropertyId() << 1;

    /// <summary>
    /// Narrowed by the containers above: flag 6 inside a parent whose audience is 2 leaves 2.
    /// Without a server container above, the own flag stands.
    /// </summary>
    public uint Audience => GetPropertyFlag() & ((_parent as ICustomTypeServer)?.Audience ?? uint.MaxValue);

    public void ILRetrieveProperties(ref MessagePackWriter writer, uint propertyFlag, byte retrieveFlag) {
        bool hasMeta = PropertyImage.HasMeta(retrieveFlag);
        // The header must match the pairs that follow: three fields taken plus meta make 4. Count
        // and Write pick fields by the same test.
        writer.WriteMapHeader(PropertyImage.Count(this, propertyFlag) + (hasMeta ? 1 : 0));
        if (hasMeta) {
            writer.Write(PropertyMeta.Key);
            PropertyImage.WriteMeta(ref writer, GetPropertyId());
        }
        PropertyImage.Write(ref writer, this, propertyFlag, retrieveFlag);
    }

    /// <summary>
    /// Id 0 is what lets SetupMetaInfo accept it again; it then gets a new id, as the old one isn't
    /// given back.
    /// </summary>
    public void Leave() {
        (_meta, _owner, _parent) = (default, null, null);
        foreach ((_, object value) in Containers) (value as ICustomTypeServer)?.Leave();
    }

    public override void DebugMetaInfo() {
        foreach ((_, object value) in Containers) (value as ICustomTypeServer)?.DebugMetaInfo();
    }

    public override bool DebugQueryPropertyPathById(uint propertyId, out string? propertyPath) {
        if (propertyId == GetPropertyId()) {
            propertyPath = $"{GetRootContainer()?.GetType().Name}.{GetFullFieldPath()}";
            return true;
        }
        foreach ((_, object value) in Containers) {
            if (value is ICustomTypeServer container && container.DebugQueryPropertyPathById(propertyId, out propertyPath)) return true;
        }
        propertyPath = null;
        return false;
    }
}
