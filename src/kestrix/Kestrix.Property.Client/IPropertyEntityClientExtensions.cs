/*
 * Takes a change from the server and applies it to the entity, one of its components, or a
 * container in the repository. HandlePropertyChange decodes the target number; containers then
 * apply the change themselves, while fields of the entity and its components are looked up by name
 * in OnPropertyChanged. From there Store writes a plain value and Replace builds a whole new
 * container. Both then report to the root through OnFullFieldChanged, with hooks for the profiler
 * around the report.
 */
using System.Text;
using Kestrix.Base;
using Kestrix.Property.Common;
using MessagePack;

namespace Kestrix.Property.Client;

/// <summary>Brings what the server has changed to the field or container that it is for.</summary>
public static class IPropertyEntityClientExtensions {
    /// <summary>
    /// Counted in characters for the buffer and in bytes for the check. UTF-8 never gives more
    /// characters than bytes, so a name that passes the check fits the buffer.
    /// </summary>
    const int LongestName = 128;

    /// <summary>
    /// Applies one change. With <paramref name="ignoreErr"/>, a change for something that this client doesn't know is dropped without a word.
    /// </summary>
    public static void HandlePropertyChange(this IPropertyEntityClient entity, in PropertyChange change, bool ignoreErr) {
        IPropertyRepo repo = entity.GetPropertyRepo() ?? throw new InvalidOperationException($"property repo is not found for entity: {entity}");
        // The lowest bit tells the kind of target and the rest is the id. 7 is odd and gives
        // component 3; 6 is even and gives container 3 in the repository. 0 and 1 both give id 0,
        // which means the entity itself.
        uint target = change.PropertyId, id = target >> 1;
        if (target % 2 == 1 || target == 0) entity.OnPropertyChanged(id, change.OpType, change.ReadPayload, ignoreErr);
        else if (repo.GetProperty(id) is { } container) container.OnPropertyChanged(repo, change.OpType, change.ReadPayload);
        else if (!ignoreErr) throw new InvalidOperationException($"no custom type found for propertyId: {id}");
    }

    /// <summary>Stores a new value in a field of the entity, or of one of its components, and runs the callback. The data is name and value.</summary>
    public static void OnPropertyChanged(this IPropertyEntityClient entity, uint componentId, byte opType, ReadOnlyMemory<byte> opData, bool ignoreErr) {
        var reader = new MessagePackReader(opData);
        Span<char> letters = stackalloc char[LongestName];
        // The name has to be read first, as the reader then stands at the value, which Store or
        // Replace takes from it.
        ReadOnlySpan<char> name = letters[..ReadName(ref reader, letters)];
        IPropertyContainerClient? target = componentId == 0 ? entity : entity.GetComponentById(componentId);
        if (target == null) {
            if (!ignoreErr) throw new InvalidOperationException("no target property handler found");
            return;
        }
        // Only what is declared as replicated; other fields are nobody's business.
        if (TypeFieldCache.GetTypeProperties(target.GetType()).Find(name) is not { IsPublic: true } property) {
            if (!ignoreErr) throw new InvalidOperationException($"no field of name: {name} found in type: {target.GetType()}, componentId: {componentId}");
            return;
        }
        if (property.Access.IsContainer) Replace(entity, target, property, ref reader);
        else Store(target, property, ref reader);
    }

    /// <summary>
    /// Returns the number of characters written. A nil name or one of more than 128 bytes gives 0,
    /// so the caller looks up an empty name. The bytes are decoded into the caller's buffer, which
    /// avoids a string for each change.
    /// </summary>
    static int ReadName(scoped ref MessagePackReader reader, scoped Span<char> name) {
        if (reader.TryReadStringSpan(out ReadOnlySpan<byte> bytes)) return bytes.Length <= name.Length ? Encoding.UTF8.GetChars(bytes, name) : 0;
        return reader.TryReadNil() ? 0 : throw new MessagePackSerializationException("A changed field has no name.");
    }

    static void Store(IPropertyContainerClient target, PropertyDescriptor property, ref MessagePackReader reader) {
        // Receive reads the value straight into the field and hands back the old and the new one
        // for the callback.
        property.Access.Receive(target, ref reader, out object? old, out object? now);
        string name = property.Name;
        Tell(target, name, true);
        ((IPropertyContainerClient)target.GetRootContainer()!).OnFullFieldChanged(name, target, PNotify.OBJ_MODIFY, old, now, name);
        Tell(target, name, false);
    }

    static void Replace(IPropertyEntityClient entity, IPropertyContainerClient target, PropertyDescriptor property, ref MessagePackReader reader) {
        IPropertyRepo repo = entity.GetPropertyRepo()!;
        string name = property.Name;
        object? old = property.Access.Get(target);
        // The old container and all inside it must leave the repository before the new image is
        // read. The image may bring the same ids again, and a second registration under a taken id
        // throws PropertyIdConflictException.
        if (old != null) ((TCustomTypeClient)old).RemoveAllElementsFromRepo(repo);
        Tell(target, name, true);
        object? now = null;
        if (!reader.TryReadNil()) {
            // The empty container has to exist before unpacking: with a null here,
            // UnpackPropertyObject would read the data as a plain value.
            now = property.Access.Create();
            PackUtil.UnpackPropertyObject(repo, ref reader, ref now);
            ((ICustomTypeClient)now!).SetParentCustomType(target);
            ((ICustomTypeClient)now).SetPropertyPath(name);
        }
        // The field gets the container only once it is read and has its parent and path, so the
        // callback finds it complete. After nil the field becomes null.
        property.Access.Set(target, now);
        ((IPropertyContainerClient)target.GetRootContainer()!).OnFullFieldChanged(name, target, PNotify.OBJ_MODIFY, old, now, name);
        Tell(target, name, false);
    }

    static void Tell(IPropertyContainerClient target, string name, bool before) {
        if (PropertyProfiler.Profiler is not { } profiler) return;
        // An exception from a profiler hook goes to the default handler, so that a broken hook
        // doesn't by itself stop the change from being applied and reported.
        try {
            switch (target) {
                case IPropertyComponentClient component when before: profiler.BeforeComponentOnFieldChanged(component, name); break;
                case IPropertyComponentClient component: profiler.AfterComponentOnFieldChanged(component, name); break;
                case IPropertyEntityClient entity when before: profiler.BeforeEntityOnFieldChanged(entity, name); break;
                case IPropertyEntityClient entity: profiler.AfterEntityOnFieldChanged(entity, name); break;
            }
        } catch (Exception e) {
            ExceptionHandler.Default.HandleException(e);
        }
    }
}

public static class PackUtil {
    /// <summary>Reads what comes next into the container, or as a plain value.</summary>
    public static bool UnpackPropertyObject(IPropertyRepo? repo, ref MessagePackReader reader, ref object? obj) {
        // What obj holds on entry decides how the data is read: a container is filled in place,
        // anything else is replaced by the deserialized value. Nil gives null in both cases. The
        // result is true in every case that doesn't throw.
        if (reader.TryReadNil()) obj = null;
        else if (obj is ICustomTypeClient container) container.ILPopulateProperties(ref reader, null, repo, true, false, 0, false);
        else obj = KestrixPropertyFormatter.Instance.Deserialize(ref reader, KestrixPropertyResolver.Options);
        return true;
    }
}
