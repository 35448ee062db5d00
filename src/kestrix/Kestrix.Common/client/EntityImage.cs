/*
 * Reads an entity's full image in one forward pass and brings its components to life on the way.
 * `PutProperties` starts it with a new repo; the entity's own fields come first, then
 * `OnConstruction` adds the components, whose ids and fields are read next, and `OnCreated` ends
 * it. Game hooks run between these stages and may destroy the entity, which stops the reading.
 * Since nothing can be read twice, each value must be consumed or skipped.
 */
using Kestrix.Logging;
using Kestrix.Property.Common;
using MessagePack;

namespace Kestrix.Common.Entity;

/// <summary>
/// How an entity's full image is laid out: flags, with bit 0 a transform, then a map of the entity's own fields. If the entity has
/// components, "#" follows with their ids by tag name, and "@" with their fields.
/// </summary>
public partial class ClientEntity {
    const byte HasTransform = PacketHeader.HAS_TRANSFORM;

    public override void ILPopulateProperties(
        ref MessagePackReader reader, IPropertyOwner? propertyOwner, IPropertyRepo? propertyRepo, bool withMeta, bool fromDb, uint propertyFlag, bool isInit) {
        if ((reader.ReadByte() & HasTransform) != 0) ReadTransform(ref reader);

        string? section = null;
        // Stops at a section key with its value still unread. Of the keys "_id", "hp", "#", "@",
        // the loop takes three, and the "@" is read further down.
        for (int count = reader.ReadMapHeader(); count > 0 && section == null; count--) {
            string key = reader.ReadString() ?? "";
            if (key is "@" or "#") section = key;
            else if (key == "_id") TakeId(reader.ReadString());
            else ILPopulatePropertyField(key, ref reader, propertyOwner, propertyRepo, withMeta, fromDb, isInit);
        }

        // Stays false if `OnConstruction` throws. Reading still goes on, but no index caches are
        // built and the class's component table is not registered.
        bool isWhole = false;
        AddComponentFinished = false;
        Guard(() => {
            OnConstruction();
            isWhole = true;
        });
        AddComponentFinished = true;
        if (IsDestroyed()) return;
        if (isWhole) BuildComponentIndexCaches();

        if (GetComponents() is { Count: > 0 } components) {
            Dictionary<string, uint> ids = section == "#" ? ReadComponentIds(ref reader) : [];
            // Room for the worst case, where none of the components is among the image's ids: 3
            // ids and 2 components give 5 slots.
            int slots = ids.Count + components.Count;
            AllocIdSlots(slots);
            if (section == "#" && reader.ReadString() != "@") throw new InvalidOperationException("the components' ids must be followed by \"@\"");
            if (section != null) {
                for (int count = reader.ReadMapHeader(); count > 0; count--) {
                    string? name = reader.ReadString();
                    BaseComponent? component = components.FirstOrDefault(component => component.TagName == name);
                    bool hasId = ids.TryGetValue(name ?? "", out uint id);
                    // The server may send components that this client lacks; their fields are
                    // skipped to keep the reader in step.
                    if (component == null || section == "#" && !hasId) {
                        reader.Skip();
                        continue;
                    }
                    // Fields come before `Join`, so that `OnInitializeComponent` finds them
                    // filled.
                    component.ILPopulateProperties(ref reader, propertyOwner, propertyRepo, withMeta, fromDb, 0, isInit);
                    if (id > slots) Log.Error($"{this}: component {name} has number {id}, but there are only {slots}; it gets another one");
                    else if (id != BaseComponent.COMPONENT_ID_INVALID) Join(component, id);
                    if (IsDestroyed()) return;
                }
            }
            // Starts after the image's numbers, provided those run without gaps from
            // `COMPONENT_ID_START`. This serves components that the image left out or whose number
            // was too high.
            uint next = (uint)ids.Count + BaseComponent.COMPONENT_ID_START;
            foreach (BaseComponent component in components) {
                if (component.GetComponentId() == BaseComponent.COMPONENT_ID_INVALID) Join(component, next++);
                if (IsDestroyed()) return;
            }
        }
        // Waits until every component has its final number, because the table records it.
        if (isWhole) RegisterCallableComponents();
        Guard(OnCreated);
    }

    void TakeId(string? id) {
        if (id == null || id == Id) return;
        // `Register` moves the entity to the new id in the manager and destroys whichever entity
        // held it.
        if (_gameClient is BaseGameClient client) client.Register(this, id);
        else Id = id;
    }

    /// <summary>
    /// All six floats are read even if the entity has no place in the world; otherwise the map
    /// header would be read from the wrong position.
    /// </summary>
    void ReadTransform(ref MessagePackReader reader) {
        float x = reader.ReadSingle(), y = reader.ReadSingle(), z = reader.ReadSingle();
        float pitch = reader.ReadSingle(), yaw = reader.ReadSingle(), roll = reader.ReadSingle();
        (this as ClientArenaEntity)?.OnSerializeTransform(x, y, z, pitch, yaw, roll);
    }

    static Dictionary<string, uint> ReadComponentIds(ref MessagePackReader reader) {
        Dictionary<string, uint> ids = [];
        // Nil stands for no ids. A name that comes twice makes `Add` throw, which ends the
        // reading.
        if (reader.TryReadNil()) return ids;
        for (int count = reader.ReadMapHeader(); count > 0; count--) {
            string name = reader.ReadString() ?? throw new MessagePackSerializationException("A component has no name.");
            ids.Add(name, reader.ReadUInt32());
        }
        return ids;
    }

    void Join(BaseComponent component, uint id) {
        // Set before the hook, which may use the number; it also keeps the later numbering loop
        // from joining the component again.
        component.SetComponentId(id);
        Guard(component.OnInitializeComponent);
    }

    /// <summary>For the first entity of its class that was made and read to the end: half of one would leave half a table.</summary>
    void RegisterCallableComponents() {
        if (Metadata.Instance.EntityRpcMetadataFound(GetType())) return;
        foreach (BaseComponent component in GetComponents() ?? [])
            Metadata.Instance.RegisterComponentInfo(GetType(), component.GetType(), component.GetComponentId());
        // Marked last, so that a failed registration is tried again with the next entity of the
        // class.
        Metadata.Instance.SetEntityRpcMetadataMark(GetType());
    }
}
