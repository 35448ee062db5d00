using System.Reflection;
using System.Reflection.Metadata;
using System.Reflection.PortableExecutable;

namespace Builder;

/// <summary>The names that games, stored files and other programs know the system by. One that is gone stops the build; all others may change.</summary>
static class GivenNames {
    /// <summary>From the project's folder.</summary>
    public const string List = "src/given-names.txt";

    /// <summary>Those of the list that no class of the program has any more, with their lines. Looks only when list or program have changed.</summary>
    public static List<(int Line, string Text)> FindGone(string list, string program, string stamp) {
        var own = new DirectoryInfo(Path.GetDirectoryName(Path.GetFullPath(program))!).GetFiles("*.pdb")        // packages come without
            .Select(static symbols => new FileInfo(Path.ChangeExtension(symbols.FullName, ".dll"))).Where(static file => file.Exists).ToList();
        string state = string.Join('\n', own.Append(new(list)).Select(static file => $"{file.Name} {file.Length} {file.LastWriteTimeUtc.Ticks}").Order());
        if (File.Exists(stamp) && File.ReadAllText(stamp) == state) return [];
        var there = new HashSet<string>(StringComparer.Ordinal);
        var bases = new Dictionary<string, string>(StringComparer.Ordinal);
        foreach (var file in own) Add(file.FullName, there, bases);
        bool Has(string? type, string name) {
            for (int up = 0; type != null && up < 20; up++, type = bases.GetValueOrDefault(type)) if (there.Contains($"{type}.{name}")) return true;
            return false;
        }
        var gone = new List<(int, string)>();
        string type = "";
        int line = 0;
        foreach (string text in File.ReadLines(list)) {
            line++;
            if (text.StartsWith('#')) continue;
            var words = text.Split(' ', StringSplitOptions.RemoveEmptyEntries);
            if (words.Length > 0 && text[0] != ' ') {
                type = words[0];
                if (!there.Contains(type)) gone.Add((line, $"The class {type} is gone, which others know by this name"));
                words = words[1..];
            }
            if (there.Contains(type)) foreach (string name in words)
                if (!Has(type, name)) gone.Add((line, $"{type}.{name} is gone, which others know by this name"));
        }
        if (gone.Count == 0) File.WriteAllText(stamp, state);
        return gone;
    }

    static void Add(string assembly, HashSet<string> all, Dictionary<string, string> bases) {
        using var file = new PEReader(File.OpenRead(assembly));
        var data = file.GetMetadataReader();
        foreach (var handle in data.TypeDefinitions) {
            var type = data.GetTypeDefinition(handle);
            string name = NameOf(data, type);
            all.Add(name);
            if (BaseOf(data, type.BaseType) is { } above && above != name) bases[name] = above;         // what a class inherits is still there
            foreach (var one in type.GetMethods()) all.Add($"{name}.{data.GetString(data.GetMethodDefinition(one).Name)}");
            foreach (var one in type.GetFields()) all.Add($"{name}.{data.GetString(data.GetFieldDefinition(one).Name)}");
            foreach (var one in type.GetProperties()) all.Add($"{name}.{data.GetString(data.GetPropertyDefinition(one).Name)}");
            foreach (var one in type.GetEvents()) all.Add($"{name}.{data.GetString(data.GetEventDefinition(one).Name)}");
        }
    }

    static string? BaseOf(MetadataReader data, EntityHandle above) => above.Kind switch {
        HandleKind.TypeDefinition when !above.IsNil => NameOf(data, data.GetTypeDefinition((TypeDefinitionHandle)above)),
        HandleKind.TypeReference => data.GetString(data.GetTypeReference((TypeReferenceHandle)above).Name),
        _ => null
    };

    // Without namespace, as everybody writes it; a class in a class stands behind that.
    static string NameOf(MetadataReader data, TypeDefinition type) {
        string name = data.GetString(type.Name).Split('`')[0];
        return type.GetDeclaringType() is { IsNil: false } outer ? $"{NameOf(data, data.GetTypeDefinition(outer))}.{name}" : name;
    }
}
