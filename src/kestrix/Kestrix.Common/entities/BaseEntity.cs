using Kestrix.Base;
using Kestrix.Core;
using Kestrix.Property.Client;
using Kestrix.Property.Common;
using MessagePack;

namespace Kestrix.Common;

/// <summary>
/// Something with an id that the framework replicates, calls and routes to. It owns components, which join it while it is set up, and
/// methods that peers call by name. Lives on the main thread.
/// </summary>
public partial class BaseEntity : IPropertyEntityClient {
    static readonly Dictionary<Type, Dictionary<Type, int>> s_componentsIndex = [];
    static BaseComponent[]? s_destroyingComponents = new BaseComponent[8];

    List<BaseComponent>? _ownedComponents;
    BaseComponent?[]? _idToComponents; // the component with id 1 comes first
    bool _addComponentFinished = true;
    bool _isDestroyed;

    /// <summary>Without an id the entity gets a new one.</summary>
    public BaseEntity(string? entityId) => Id = entityId ?? IdManager.GenerateId();

    public string Id { get; set; }

    /// <summary>
    /// Whoever wants to come back to the entity, or to kick it off its server, must know this. Nothing of it is an id: everybody hears those, and they follow
    /// each other.
    /// </summary>
    public string Auth { get; } = Utils.RandomString(28);

    public IPropertyOwner? PropertyOwner { get; set; }

    public IPropertyRepo? PropertyRepo { get; set; }

    public virtual IPropertyRepo? GetPropertyRepo() => PropertyRepo;

    public virtual bool IsDestroyed() => _isDestroyed;

    /// <summary>In the order in which they joined; none before the first one has.</summary>
    public IReadOnlyList<BaseComponent>? GetComponents() => _ownedComponents;

    public void AddComponent(BaseComponent component) => AddComponent(component.GetType().Name, component);

    public void AddComponent(string tagName, BaseComponent component) {
        if (_addComponentFinished) throw new InvalidOperationException("component can only be added in the OnInit()");
        component.TagName = tagName;
        component.SetOwner(this);
        (_ownedComponents ??= []).Add(component);
    }

    /// <summary>False while components may join.</summary>
    public bool AddComponentFinished {
        set {
            _addComponentFinished = value;
            CheckCallableConflictName();
        }
    }

    public void AllocIdSlots(int length) {
        if (!_addComponentFinished) throw new InvalidOperationException("only can be called after add all components");
        _idToComponents = new BaseComponent?[length];
    }

    public void AddIdToComponent(uint componentId, BaseComponent component) =>
        (_idToComponents ?? throw new InvalidOperationException("no id slots have been allocated"))[checked((int)(componentId - 1))] = component;

    public BaseComponent? GetComponentById(uint componentId) =>
        componentId == BaseComponent.COMPONENT_ID_INVALID || _idToComponents == null || componentId > _idToComponents.Length
            ? null : _idToComponents[componentId - 1];

    IPropertyComponentClient? IPropertyEntityClient.GetComponentById(uint componentId) => GetComponentById(componentId);

    /// <summary>The component of that class, or the last one that derives from it.</summary>
    public T? GetComponentByClass<T>() where T : BaseComponent {
        if (_ownedComponents == null) return null;
        if (!s_componentsIndex.TryGetValue(GetType(), out Dictionary<Type, int>? index)) return _GetComponentByClass<T>();
        return index.TryGetValue(typeof(T), out int at) && at < _ownedComponents.Count ? _ownedComponents[at] as T : null;
    }

    /// <summary>The same without the table, for the time before it is there; finds the first one.</summary>
    public T? _GetComponentByClass<T>() where T : BaseComponent => _ownedComponents?.OfType<T>().FirstOrDefault();

    /// <summary>Notes where the class keeps its components; all its entities have the same ones in the same order.</summary>
    public void BuildComponentIndexCaches() {
        if (_ownedComponents is not { Count: > 0 } || s_componentsIndex.ContainsKey(GetType())) return;
        Dictionary<Type, int> index = [];
        for (int i = 0; i < _ownedComponents.Count; i++) {
            for (Type? type = _ownedComponents[i].GetType(); type != null && type != typeof(BaseComponent); type = type.BaseType) index[type] = i;
        }
        s_componentsIndex.Add(GetType(), index);
    }

    /// <summary>Lets the components go. The manager still has the entity.</summary>
    public void DestroyEntity() {
        if (_isDestroyed) return;
        _isDestroyed = true;
        if (_ownedComponents == null) return;
        foreach (BaseComponent component in _ownedComponents) Guard(static component => component.OnUninitializeComponent(), component);
        _idToComponents = null;

        // A component may destroy another entity while it leaves; that one then finds no array here and makes its own.
        int count = _ownedComponents.Count;
        BaseComponent[]? leaving = Interlocked.Exchange(ref s_destroyingComponents, null);
        if (leaving == null || leaving.Length < count) leaving = new BaseComponent[Math.Max(8, count)];
        _ownedComponents.CopyTo(leaving);
        _ownedComponents.Clear();
        foreach (BaseComponent component in leaving.AsSpan(0, count))
            Guard(static left => left.Entity.OnComponentRemoved(left.component), (Entity: this, component));
        Array.Clear(leaving, 0, count);
        s_destroyingComponents = leaving;
    }

    public virtual void OnComponentRemoved(BaseComponent component) { }

    /// <summary>The server has thrown the entity out.</summary>
    public virtual void OnKickOffEntity() { }

    public virtual void OnChannelHeartbeat(AvatarChannelHeartbeatRequest request) => throw new NotImplementedException();

    public virtual void OnChannelHeartbeat(ServerChannelHeartbeatRequest request) => throw new NotImplementedException();

    public override string ToString() => $"[{GetType().Name}({Id})]";

    // Replicated fields.

    public virtual void ILPopulateProperties(
        ref MessagePackReader reader, IPropertyOwner? propertyOwner, IPropertyRepo? propertyRepo, bool withMeta, bool fromDb, uint propertyFlag, bool isInit) =>
        throw new NotImplementedException();

    /// <summary>Reads the value of the named field. What the class doesn't have is skipped: a newer server may send it.</summary>
    public virtual void ILPopulatePropertyField(
        string name, ref MessagePackReader reader, IPropertyOwner? propertyOwner, IPropertyRepo? propertyRepo, bool withMeta, bool fromDb, bool isInit) =>
        FieldReader.Read(this, name, ref reader, propertyRepo);

    public virtual bool IsPropertyCallbackPrepared() => true;

    public virtual IPropertyContainer GetRootContainer() => this;

    public virtual void SetParentCustomType(IPropertyContainer? container) { }

    public virtual void SetPropertyPath(string fieldName) => throw new InvalidOperationException("Entity should not SetFieldName");

    public virtual string GetFullFieldPath() => "";

    public virtual void OnFullFieldChanged(string fieldPath, object obj, PNotify op, object? old, object? now, object? key) {
        if (IsPropertyCallbackPrepared()) PropertyCallbacks.Invoke(this, fieldPath, obj, op, old, now, key, "");
    }

    public void DebugProperties() => PropertyRepo?.DebugPrint();
}
