using System.Reflection;
using System.Runtime.Loader;

namespace Builder;

/// <summary>Loads the assemblies of the program whose content is built, so that texts can be checked against its classes.</summary>
static class ProgramTypes {
    /// <summary>The game that was built last beside the builder; none when there is none yet.</summary>
    public static string? FindGame() {
        var builds = new DirectoryInfo(Path.Combine(AppContext.BaseDirectory, "../../Program"));
        if (!builds.Exists) return null;
        return builds.GetDirectories().SelectMany(static d => d.GetFiles("Program.dll")).MaxBy(static f => f.LastWriteTimeUtc)?.FullName;
    }

    /// <summary>Loads the assembly and all that it uses of its folder. Gives a text that differs when any of them was built anew.</summary>
    public static string Load(string? path) {
        var all = new SortedSet<string>(StringComparer.Ordinal) { IdOf(typeof(Engine.App).Assembly) };
        if (path != null) {
            string folder = Path.GetDirectoryName(Path.GetFullPath(path))!;
            AssemblyLoadContext.Default.Resolving += (context, name) =>
                Path.Combine(folder, name.Name + ".dll") is var file && File.Exists(file) ? context.LoadFromAssemblyPath(file) : null;
            Add(AssemblyLoadContext.Default.LoadFromAssemblyPath(Path.GetFullPath(path)), folder, all);
        }
        return string.Join(' ', all);
    }

    // Only what knows the engine can have classes that content files name.
    static void Add(Assembly assembly, string folder, SortedSet<string> all) {
        var uses = assembly.GetReferencedAssemblies();
        if (!uses.Any(static u => u.Name == "Engine") || !all.Add(IdOf(assembly))) return;
        foreach (var name in uses)
            if (name.Name != "Engine" && File.Exists(Path.Combine(folder, name.Name + ".dll"))) Add(Assembly.Load(name), folder, all);
    }

    static string IdOf(Assembly assembly) => assembly.ManifestModule.ModuleVersionId.ToString("N");
}
