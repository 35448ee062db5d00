using Client.Scripts;
using Engine.Assets;

namespace Builder;

/// <summary>Scripts go into bundles as they are, unless Lua can't read them.</summary>
sealed class ScriptImporter : IImporter {
    public int Version => 1;
    public bool Takes(string path) => path.EndsWith(".lua", StringComparison.Ordinal);

    public void Import(Source file) {
        if (ScriptSyntax.Check(file.Bytes) is { } fault) file.Faults.Add(new(file.Path, fault.Line, fault.Text));
        file.Add(typeof(TextAsset), file.Bytes, compress: true);
    }
}
