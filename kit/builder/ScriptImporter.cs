/*
 * Checks Lua scripts and adds their bytes as compressed text assets. A syntax fault is recorded in
 * Faults; only a script without one is searched for doubts, which go to Notes.
 */
using Client.Scripts;
using Engine.Assets;

namespace Builder;

/// <summary>Scripts go into bundles as they are, unless Lua can't read them.</summary>
sealed class ScriptImporter : IImporter {
    public int Version => 3;
    const string Folder = "scripts/";

    public bool Takes(string path) => path.EndsWith(".lua", StringComparison.Ordinal);

    public void Import(Source file) {
        if (ScriptSyntax.Check(file.Bytes) is { } fault) file.Faults.Add(new(file.Path, fault.Line, fault.Text));
        else foreach (var (line, text) in ScriptDoubts.In(file.Text, file.PlaceOf(Folder))) file.Notes.Add(new(file.Path, line, text));
        // "ai/a.lua" is told to move to "scripts/ai/a.lua", but is added all the same.
        if (!file.Path.StartsWith(Folder, StringComparison.Ordinal))
            file.Notes.Add(new(file.Path, 1, $"nobody finds a script here: move it to {Folder}{file.Path}"));
        file.Add(typeof(TextAsset), file.Bytes, compress: true);
    }
}
