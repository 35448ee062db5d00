/*
 * Ties a client-only container to its parent, field name and property id; path and root are found
 * by climbing the parents at each call.
 */
using Kestrix.Property.Common;

namespace Kestrix.Property.Client;

/// <summary>Base of containers that only clients have.</summary>
public abstract class CustomType {
    protected uint _properetyId;
    private protected IPropertyContainer? _parent;
    string _fieldName = "";

    public IPropertyEntityClient OwnerEntity { protected get; set; } = null!;

    public void SetupPropertyId(uint propertyId) => _properetyId = propertyId;

    public void SetParentCustomType(IPropertyContainer? container) => _parent = container;

    public void SetPropertyPath(string fieldName) => _fieldName = fieldName;

    /// <summary>
    /// Parent path "bag" and name "*" give "bag.*"; with no parent, or an empty parent path, the
    /// name stands alone.
    /// </summary>
    public string GetFullFieldPath() => _parent?.GetFullFieldPath() is { Length: > 0 } path ? $"{path}.{_fieldName}" : _fieldName;

    public IPropertyContainer? GetRootContainer() => _parent?.GetRootContainer();

    public void RemoveFromRepo(IPropertyRepo repo) {
        // Zero means no id, so SetupPropertyId has to come first.
        if (_properetyId == 0) throw new InvalidOperationException($"{GetType().FullName} has no property id");
        repo.RemoveProperty(_properetyId);
    }
}
