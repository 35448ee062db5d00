using Engine.Assets;

namespace Engine.Graphics;

/// <summary>A shader file: its passes, their state, and the values it knows.</summary>
public sealed class Shader : Asset {
    static readonly HashSet<string> missing = [];       // named once each
    static Shader? error;

    /// <summary>From the text of a file; throws a <see cref="ShaderException"/> when it has a fault.</summary>
    internal Shader(string path, string text, ShaderInclude? include = null) : this(ShaderParser.Parse(path, text, include)) { }

    internal Shader(ShaderFile file) {
        Programs = new(file);
        Name = file.Name;
    }

    /// <summary>By the name after #shader, in open bundles and among the built-in ones.</summary>
    public static Shader? Find(string name) {
        var found = (Shader?)Bundle.LoadFromAny(name, typeof(Shader)) ?? BuiltIn<Shader>(name);
        if (found == null && missing.Add(name)) Log.Warning($"There is no shader \"{name}\"{Spelling.Hint(name, NamesOf(typeof(Shader)))}");
        return found;
    }

    /// <summary>The number of a value's name, the same during the whole run.</summary>
    public static int IdOf(string name) => ValueName.IdOf(name);

    /// <summary>Its passes.</summary>
    public int PassCount => File.Passes.Count;
    /// <summary>The name of a pass.</summary>
    public string PassName(int pass) => File.Passes[pass].Name;

    /// <summary>The values that its file declares.</summary>
    public KnownValue[] KnownValues => [.. File.Values
        .Where(static v => v.Use <= ValueUse.Image && !v.Name.StartsWith("engine_", StringComparison.Ordinal))
        .Select(static v => new KnownValue(v.Name, v.Kind))];
    /// <summary>Whether its file lists the keyword.</summary>
    public bool HasKeyword(string keyword) => File.Keywords.IndexOf(keyword) >= ShaderFile.EngineKeywords.Length;

    /// <summary>During work: a file saved below this folder is in use within half a second.</summary>
    public static string? SourceFolder { get => ShaderReload.Folder; set => ShaderReload.Folder = value; }

    /// <summary>The one that nobody overlooks.</summary>
    internal static Shader Error => error.Alive() ? error : error = BuiltIn<Shader>("Error")!;

    internal ProgramSet Programs { get; }
    internal ShaderFile File => Programs.File;

    /// <inheritdoc/>
    protected override void OnReleased() => Programs.Drop();
}
