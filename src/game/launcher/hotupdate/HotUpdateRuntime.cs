using System.Reflection;
using System.Runtime.Loader;

namespace Vexmoor.Tidecore;

/// <summary>Loads assemblies beside the program's own. They stay until it ends, so this is for its start, before the first scene that uses them.</summary>
public sealed class HotUpdateRuntime : IHotUpdateRuntime {
    readonly Dictionary<string, Assembly> replaced = [];

    /// <summary>Nothing to do: the program loads it when it first needs it.</summary>
    public HotUpdateCode LoadShipped(string assemblyName) => HotUpdateCode.Ok;

    public HotUpdateCode LoadWithMetaVersion(byte[]? assembly, byte[]? symbols, byte[] shippedMetaVersion, byte[]? currentMetaVersion) {
        if (assembly == null || currentMetaVersion == null) return HotUpdateCode.NoData;
        if (!currentMetaVersion.AsSpan().StartsWith(shippedMetaVersion)) return HotUpdateCode.OtherProgram;
        try {
            var context = new AssemblyLoadContext("hot update");        // one takes a name only once
            context.Resolving += (_, needed) => Find(needed.Name!);
            var loaded = context.LoadFromStream(new MemoryStream(assembly), symbols == null ? null : new MemoryStream(symbols));
            replaced[loaded.GetName().Name!] = loaded;
            return HotUpdateCode.Ok;
        } catch (Exception e) when (e is BadImageFormatException or FileLoadException) {
            TidecoreLogger.LogError(e.Message);
            return HotUpdateCode.BadAssembly;
        }
    }

    public Assembly? Find(string assemblyName) => replaced.GetValueOrDefault(assemblyName);
}
