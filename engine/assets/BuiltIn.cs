using System.Text;

namespace Engine.Assets;

public abstract partial class Asset {
    static readonly Dictionary<string, List<Shipped>> builtIn = [];

    /// <summary>Made when somebody asks for it; anew when somebody has destroyed it.</summary>
    sealed class Shipped(Type kind, Func<Asset> make) {
        Asset? made;

        public Type Kind => kind;
        public Asset Take() {
            if (made.Alive()) return made;
            made = make();
            made.Anew = make;
            return made;
        }
        public void Drop() => made.DestroyNow();
    }

    /// <summary>An asset that is shipped with the program; there from <see cref="App.Start"/> on.</summary>
    public static T? BuiltIn<T>(string name) where T : Asset => (T?)BuiltIn(name, typeof(T));

    /// <summary>An asset that is shipped with the program, of a class that is known only now.</summary>
    public static Asset? BuiltIn(string name, Type type) {
        MainThread.Check();
        if (builtIn.TryGetValue(name, out var all))
            foreach (var one in all) if (one.Kind.IsAssignableTo(type)) return one.Take();
        return Bundle.LoadBuiltIn(name, type);
    }

    /// <summary>The same without holding up the frame, for what came with the content; none when that has none of this name.</summary>
    public static Operation<Asset>? LoadBuiltIn<T>(string name) where T : Asset {
        MainThread.Check();
        return Bundle.LoadBuiltInAsync(name, typeof(T));
    }

    /// <summary>What one can ask for: the names of all assets of a class, in open bundles and among the shipped ones.</summary>
    public static IEnumerable<string> NamesOf(Type type) =>
        Bundle.NamesOf(type).Concat(builtIn.Where(all => all.Value.Exists(one => one.Kind.IsAssignableTo(type))).Select(static all => all.Key));

    /// <summary>For engine parts, when they start. The asset is made when somebody first asks for it.</summary>
    internal static void AddBuiltIn<T>(string name, Func<T> make) where T : Asset {
        if (!builtIn.TryGetValue(name, out var all)) builtIn.Add(name, all = []);
        all.RemoveAll(static a => a.Kind == typeof(T));
        all.Add(new(typeof(T), () => {
            var asset = make();
            asset.Name = name;
            return asset;
        }));
    }

    /// <summary>When the program ends.</summary>
    internal static void DropBuiltIn() {
        foreach (var all in builtIn.Values) foreach (var one in all) one.Drop();
        builtIn.Clear();
    }
}

/// <summary>Files that lie inside the program, from engine/builtin.</summary>
internal static class BuiltInFiles {
    static BundleFile? bundle;

    /// <summary>All but shaders and fonts, as a bundle. A file is asked for by its path without ending.</summary>
    public static BundleFile Bundle => bundle ??= Pack();

    /// <summary>The names of all files below a folder, such as "shaders/".</summary>
    public static IEnumerable<string> Below(string folder) =>
        typeof(BuiltInFiles).Assembly.GetManifestResourceNames()
            .Where(n => n.StartsWith("builtin/" + folder, StringComparison.Ordinal)).Select(static n => n["builtin/".Length..]);

    public static byte[] Bytes(string name) {
        using var from = typeof(BuiltInFiles).Assembly.GetManifestResourceStream("builtin/" + name)
            ?? throw new FileNotFoundException($"The program holds no file \"{name}\"");
        var all = new byte[from.Length];
        from.ReadExactly(all);
        return all;
    }

    /// <summary>A file where it lies in the memory of the program, which stays as long as that runs.</summary>
    public static unsafe (nint Address, int Length) Memory(string name) {
        using var from = (UnmanagedMemoryStream?)typeof(BuiltInFiles).Assembly.GetManifestResourceStream("builtin/" + name)
            ?? throw new FileNotFoundException($"The program holds no file \"{name}\"");
        return ((nint)from.PositionPointer, (int)from.Length);
    }

    public static string Text(string name) => Encoding.UTF8.GetString(Bytes(name));

    static BundleFile Pack() {
        var writer = new BundleWriter("builtin");
        foreach (var name in Below("")) {
            if (name.StartsWith("shaders/", StringComparison.Ordinal) || name.StartsWith("fonts/", StringComparison.Ordinal)) continue;
            var data = Bytes(name);
            writer.Add(name, AssetData.RequestNameOf(name), AssetData.KindOf(name, data), data);
        }
        var packed = new MemoryStream();
        writer.Save(packed);
        return new(packed.ToArray());
    }
}
