/*
 * Gives nested objects their reading and change handling, with FieldReader doing the work for each
 * field. An image goes field by field through ILPopulateProperties, which also registers the
 * object under its id. OnPropertyChanged takes a single field, frees the ids of its old value, has
 * FieldReader read the new one, and reports to the root with the full path.
 */
using Kestrix.Property.Common;
using MessagePack;

namespace Kestrix.Property.Client;

/// <summary>
/// Base of a game's nested objects: a class with replicated fields, itself a replicated field of an entity, a component or another container.
/// </summary>
public abstract class PropertyObject : CustomObject, ICustomTypeClient {
    /// <summary>
    /// Goes by the runtime type, so that fields of the game's derived class are found.
    /// </summary>
    TypeProperties Properties => TypeFieldCache.GetTypeProperties(GetType());

    public void ILPopulateProperties(
        ref MessagePackReader reader, IPropertyOwner? propertyOwner, IPropertyRepo? propertyRepo, bool withMeta, bool fromDb, uint propertyFlag, bool isInit) {
        for (int count = reader.ReadMapHeader(); count > 0; count--) {
            string? name = reader.ReadString();
            // The id is recognized by its name, so it may stand anywhere in the map. An image
            // without it leaves the object unregistered, and no exception is thrown.
            if (name == PropertyMeta.Key) PropertyContainer.Register(this, ref reader, propertyRepo);
            else FieldReader.Read(this, this, Properties, name, ref reader, propertyRepo);
        }
    }

    public void OnPropertyChanged(IPropertyRepo repo, byte opType, ReadOnlyMemory<byte> opData) {
        if (opType != PropertyOp.SET) throw new InvalidOperationException($"an object has no change of kind {opType}");
        var reader = new MessagePackReader(opData);
        string? name = reader.ReadString();
        // A field that this class doesn't have is passed over: no callback, no profiler hook and
        // no exception.
        if (Properties.Find(name) is not { } property) return;
        PropertyContainer.TellProfiler((Self: this, name), static (profiler, about) => profiler.BeforeCustomObjectOnFieldChanged(about.Self, about.name!));
        object? old = property.Access.Get(this);
        // Must come before the read, as a new container may bring ids that the old one still
        // holds. For plain values this does nothing.
        PropertyContainer.Forget(old, repo);
        FieldReader.Read(this, this, Properties, name, ref reader, repo);
        // An object at "bag" with the field "count" reports "bag.count"; with an empty path of its
        // own it is just "count".
        string path = GetFullFieldPath() is { Length: > 0 } own ? $"{own}.{name}" : name!;
        PropertyContainer.Report(this, path, PNotify.OBJ_MODIFY, old, property.Access.Get(this), name);
        PropertyContainer.TellProfiler((Self: this, name), static (profiler, about) => profiler.AfterCustomObjectOnFieldChanged(about.Self, about.name!));
    }

    public void OnFullFieldChanged(string fieldPath, object obj, PNotify op, object? old, object? now, object? key) =>
        PropertyContainer.Report(this, fieldPath, op, old, now, key);

    /// <summary>
    /// The cast selects the extension method. Called on this directly, the name would mean this
    /// very method, which would then call itself without end.
    /// </summary>
    public override void AutoResetClientPropertiesAfterTeleport(IPropertyRepo repo) => ((ICustomObjectClient)this).AutoResetClientPropertiesAfterTeleport(repo);
}

/// <summary>Reads named fields out of an image.</summary>
static class FieldReader {
    public static void Read(IPropertyContainer target, string name, ref MessagePackReader reader, IPropertyRepo? repo) =>
        Read(target, target, TypeFieldCache.GetTypeProperties(target.GetType()), name, ref reader, repo);

    /// <summary>Skips what the class doesn't have: the server may know more than this client.</summary>
    public static void Read(
        object target, IPropertyContainer place, TypeProperties properties, string? name, ref MessagePackReader reader, IPropertyRepo? repo) {
        if (properties.Find(name) is not { } property) {
            reader.Skip();
        } else if (!property.Access.IsContainer) {
            // The old and new values are dropped here; a caller that reports a change reads them
            // from the field itself.
            property.Access.Receive(target, ref reader, out _, out _);
        } else if (reader.TryReadNil()) {
            property.Access.Set(target, null);
        } else {
            // A new container is made each time, even if the field has one. The replaced one isn't
            // taken out of the repository here, so OnPropertyChanged does that before calling.
            var container = (ICustomTypeClient)property.Access.Create();
            PropertyContainer.Fill(container, ref reader, place, name!, repo);
            property.Access.Set(target, container);
        }
    }
}
