/*
 * Keeps a container's id and flag in its meta data, and its place as a parent plus a field name.
 * Path and root are found by asking upwards through the parents, so both depend on the parent
 * being set first.
 */
namespace Kestrix.Property.Common;

/// <summary>Base of containers on the server: knows its id, its owner and its place.</summary>
public abstract class CustomType {
    protected PropertyMeta _meta;
    protected IPropertyOwner? _owner;
    protected IPropertyContainer? _parent;
    protected string _fieldName = "";

    public virtual uint GetPropertyFlag() => _meta.PropertyFlag;
    public virtual uint GetPropertyId() => _meta.PropertyId;
    public virtual void SetParentCustomType(IPropertyContainer? node) => _parent = node;
    public virtual void SetPropertyPath(string fieldName) => _fieldName = fieldName;
    /// <summary>
    /// Under a parent at "bag", the field "slots" gives "bag.slots". Without a parent, or under one
    /// whose path is empty, the bare field name remains.
    /// </summary>
    public virtual string GetFullFieldPath() => _parent?.GetFullFieldPath() is { Length: > 0 } path ? $"{path}.{_fieldName}" : _fieldName;
    public virtual IPropertyContainer? GetRootContainer() => _parent?.GetRootContainer();
    public abstract void DebugMetaInfo();
    public abstract bool DebugQueryPropertyPathById(uint propertyId, out string? propertyPath);

    public void SetupPropertyOwner(IPropertyOwner? owner) => _owner = owner;
    public void SetPropertyFlag(uint flag) => _meta.PropertyFlag = flag;
    public Dictionary<string, object?> GetMetaDictionary() => _meta.ToDictionary();

    /// <summary>False for a container that never got an id.</summary>
    public bool RemoveFromRepo(IPropertyRepo repo) {
        if (_meta.PropertyId == 0) return false;
        // The repository's own answer is dropped: true says only that there was an id.
        repo.RemoveProperty(_meta.PropertyId);
        return true;
    }
}
