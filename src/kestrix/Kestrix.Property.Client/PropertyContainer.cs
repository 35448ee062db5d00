using Kestrix.Base;
using Kestrix.Property.Common;
using MessagePack;

namespace Kestrix.Property.Client;

/// <summary>What nested objects, dictionaries and lists do alike: they register under their id, hold elements, and report to their root.</summary>
static class PropertyContainer {
    /// <summary>Reads the id that comes with a container, and enters the container under it.</summary>
    public static void Register(ICustomTypeClient container, ref MessagePackReader reader, IPropertyRepo? repo) {
        uint id = 0;
        for (int count = reader.ReadMapHeader(); count > 0; count--) {
            if (reader.ReadString() == PropertyMeta.PidKey) id = reader.ReadUInt32();
            else reader.Skip();
        }
        if (repo != null) Register(container, id, repo);
    }

    public static void Register(ICustomTypeClient container, uint id, IPropertyRepo repo) {
        if (!repo.AddProperty(id, container)) throw new PropertyIdConflictException($"PropertyId: {id}, Type: {container.GetType().FullName}");
    }

    /// <summary>The next value: as it was written, or a container with all that is in it.</summary>
    public static T? ReadElement<T>(ref MessagePackReader reader, IPropertyContainer parent, string name, IPropertyRepo? repo) {
        if (!typeof(ICustomTypeClient).IsAssignableFrom(typeof(T))) return PropertyAccess<T>.Read(ref reader);
        if (reader.TryReadNil()) return default;
        var container = (ICustomTypeClient)(object)Activator.CreateInstance<T>()!;
        Fill(container, ref reader, parent, name, repo);
        return (T)container;
    }

    /// <summary>Puts a new container into its place and reads all that is in it.</summary>
    public static void Fill(ICustomTypeClient container, ref MessagePackReader reader, IPropertyContainer parent, string name, IPropertyRepo? repo) {
        container.SetParentCustomType(parent);
        container.SetPropertyPath(name);
        MessagePackLimits.Nesting.DepthStep(ref reader);
        container.ILPopulateProperties(ref reader, null, repo, true, false, 0, false);
        reader.Depth--;
    }

    public static void Forget(object? element, IPropertyRepo repo) {
        if (element is ICustomTypeClient) ((TCustomTypeClient)element).RemoveAllElementsFromRepo(repo);
    }

    /// <summary>Tells the entity or component on top of all.</summary>
    public static void Report(ICustomTypeClient container, string path, PNotify op, object? old, object? now, object? key) =>
        (container.GetRootContainer() as IPropertyContainerClient)?.OnFullFieldChanged(path, container, op, old, now, key);

    public static void TellProfiler<T>(T about, Action<IPropertyProfiler, T> hook) {
        if (PropertyProfiler.Profiler is not { } profiler) return;
        try {
            hook(profiler, about);
        } catch (Exception e) {
            ExceptionHandler.Default.HandleException(e);
        }
    }
}
