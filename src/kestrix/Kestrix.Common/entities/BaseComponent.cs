/*
 * Links a part of an entity, with its replicated fields, to the entity that owns it. The owner is
 * set when the component joins; its id comes after the entity has allocated its id slots, and
 * files the component there. Incoming values are read from a MessagePack map by field name, and
 * changes go out through the owner's publisher. Server containers in the fields are found by their
 * declared types and receive ids and a place in the property tree in separate setup passes.
 */
using Kestrix.Core;
using Kestrix.Property.Client;
using Kestrix.Property.Common;
using Kestrix.Property.Server;
using MessagePack;

namespace Kestrix.Common;

/// <summary>A part of an entity with replicated fields and callable methods of its own.</summary>
public partial class BaseComponent : IPropertyComponentClient, IPropertyComponentServer, ICustomObjectServer, IPropertyChangePublisher, IResettable {
    /// <summary>
    /// Zero means no id yet: the owner finds no component for it, and nothing is published.
    /// </summary>
    public const uint COMPONENT_ID_INVALID = 0;
    /// <summary>
    /// The owner keeps a component at index id - 1, so id 1 takes slot 0.
    /// </summary>
    public const uint COMPONENT_ID_START = 1;

    uint _componentId;
    BaseEntity? _owner;

    public string? TagName { get; set; }

    public virtual uint GetComponentId() => _componentId;

    /// <summary>
    /// With an owner set, its slots must have been allocated, or this throws; the id must lie
    /// between 1 and the slot count. Without an owner the id is just stored, and a later SetOwner
    /// does not file it.
    /// </summary>
    public void SetComponentId(uint componentId) {
        _componentId = componentId;
        _owner?.AddIdToComponent(componentId, this);
    }

    public BaseEntity? GetOwner() => _owner;

    /// <summary>
    /// Null without an owner; an owner of another class throws InvalidCastException.
    /// </summary>
    public T? GetOwner<T>() where T : BaseEntity => (T?)_owner;

    public virtual BaseEntity? GetOwnerEntity() => _owner;

    public void SetOwner(BaseEntity? entity) => _owner = entity;

    public virtual IPropertyOwner? GetPropertyOwner() => _owner?.PropertyOwner;

    public virtual void OnInitializeComponent() { }

    /// <summary>
    /// Runs for each component of a destroyed entity before the first is taken off its list, so the
    /// owner and the sibling components can still be reached here.
    /// </summary>
    public virtual void OnUninitializeComponent() { }

    /// <summary>Makes the component as good as new, for another entity.</summary>
    public virtual bool TryReset() {
        // Only the name, owner and id are cleared here; a subclass with state of its own clears
        // that in an override.
        TagName = null;
        _owner = null;
        _componentId = COMPONENT_ID_INVALID;
        return true;
    }

    // Replicated fields.

    public virtual int ILRetrievePropertiesCount(uint propertyFlag, byte retrieveFlag) => PropertyImage.Count(this, propertyFlag);

    /// <summary>Writes the fields that have one of the flags, as one map.</summary>
    public virtual void ILRetrieveProperties(ref MessagePackWriter writer, uint propertyFlag, byte retrieveFlag) {
        // MessagePack puts the number of entries before the entries, so an override of the count
        // must agree with what is written below.
        writer.WriteMapHeader(ILRetrievePropertiesCount(propertyFlag, retrieveFlag));
        PropertyImage.Write(ref writer, this, propertyFlag, retrieveFlag);
    }

    public virtual void ILPopulateProperties(
        ref MessagePackReader reader, IPropertyOwner? propertyOwner, IPropertyRepo? propertyRepo, bool withMeta, bool fromDb, uint propertyFlag, bool isInit) {
        // The reader is passed on by reference, and each field must consume exactly its own value,
        // or the next name would be read from the wrong place.
        for (int count = reader.ReadMapHeader(); count > 0; count--) {
            ILPopulatePropertyField(reader.ReadString() ?? "", ref reader, propertyOwner, propertyRepo, withMeta, fromDb, isInit);
        }
    }

    /// <summary>Reads the value of the named field, as for entities.</summary>
    public virtual void ILPopulatePropertyField(
        string name, ref MessagePackReader reader, IPropertyOwner? propertyOwner, IPropertyRepo? propertyRepo, bool withMeta, bool fromDb, bool isInit) =>
        FieldReader.Read(this, name, ref reader, propertyRepo);

    // On a server the entity tells of the component's changes, once the component has its id.
    IPropertyChangePublisher? Publisher => _componentId == COMPONENT_ID_INVALID ? null : _owner as IPropertyChangePublisher;
    /// <summary>
    /// Without a publisher these members fall back to null or false, and changes are dropped
    /// silently.
    /// </summary>
    IPropertyOwner? IPropertyChangePublisher.LivePropertyOwner => Publisher?.LivePropertyOwner;
    /// <summary>
    /// The shift binds before the "or", so the result is odd and distinct for ids below 2^31: id 1
    /// gives 3, id 2 gives 5.
    /// </summary>
    uint IPropertyChangePublisher.FieldTarget => _componentId << 1 | 1;
    bool IPropertyChangePublisher.PublishesPropertyChanges => Publisher?.PublishesPropertyChanges ?? false;
    void IPropertyChangePublisher.PublishPropertyChange(in PropertyChange change) => Publisher?.PublishPropertyChange(change);
    void IPropertyChangePublisher.OnPropertyChangePublished(in PropertyChange change) => Publisher?.OnPropertyChangePublished(change);

    public virtual bool IsPropertyCallbackPrepared() => true;

    public virtual IPropertyContainer GetRootContainer() => this;

    public virtual void SetParentCustomType(IPropertyContainer? container) { }

    /// <summary>
    /// A component is the root of its own fields' tree, so it has no path to be given.
    /// </summary>
    public virtual void SetPropertyPath(string fieldName) => throw new InvalidOperationException("BaseComponent should not SetFieldName");

    public virtual string GetFullFieldPath() => "";

    public virtual void OnFullFieldChanged(string fieldPath, object obj, PNotify op, object? old, object? now, object? key) {
        if (IsPropertyCallbackPrepared()) PropertyCallbacks.Invoke(this, fieldPath, obj, op, old, now, key, ", msg: ");
    }

    /// <summary>On servers: gives the containers in the component's fields their ids.</summary>
    public void SetupMetaInfoInternal() {
        // Each container takes the flag of the field that holds it.
        foreach ((PropertyDescriptor property, object value) in ServerContainers())
            ((TCustomTypeServer)value).SetupMetaInfo(GetPropertyOwner(), property.Property.Flag, true);
    }

    public void SetupPropertyTreeInternal() {
        foreach ((PropertyDescriptor property, object value) in ServerContainers()) ((TCustomTypeServer)value).SetupPropertyTree(this, property.Name, true);
    }

    /// <summary>
    /// Chosen by the field's declared type, not by the value's. Fields that are null are left out,
    /// and as the query is lazy, each loop reads the fields afresh.
    /// </summary>
    IEnumerable<(PropertyDescriptor Property, object Value)> ServerContainers() =>
        from property in TypeFieldCache.GetTypeProperties(GetType()).PropertDiscriptors
        where PropertyAttribute.IsCustomTypeServer(property.Field.FieldType)
        let value = property.Access.Get(this)
        where value != null
        select (property, value);

    public void DebugPropertyMetaInfo() {
        foreach ((_, object value) in ServerContainers()) ((ICustomTypeServer)value).DebugMetaInfo();
    }

    /// <summary>
    /// The first container that knows the id supplies the path.
    /// </summary>
    public bool DebugQueryPropertyPathById(uint propertyId, out string? path) {
        foreach ((_, object value) in ServerContainers()) {
            if (((ICustomTypeServer)value).DebugQueryPropertyPathById(propertyId, out path)) return true;
        }
        path = null;
        return false;
    }
}
