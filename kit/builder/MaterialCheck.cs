using Engine;
using Engine.Assets;
using Engine.Graphics;

namespace Builder;

/// <summary>Finds what materials set and their shaders don't know: it would change nothing.</summary>
sealed class MaterialCheck(Func<string, ImportedAsset?> find) {
    readonly Dictionary<string, List<string>?> known = [];

    public IEnumerable<Fault> Faults(ImportedAsset material) {
        var node = ContentNode.Read(material.Path, material.Data());
        if (node.Get("shader") is not { IsText: true, Text: var shader }) yield break;
        foreach (string group in new[] { "textures", "colours", "numbers", "vectors" })
            foreach (var (name, value) in node.Get(group)?.Members ?? [])
                if (ValuesOf(shader) is { } values && !values.Contains(name)) yield return new(material.Path, value.Line, $"the shader \"{shader}\" has no \"{name}\"{Spelling.Hint(name, values)}");
    }

    // None where the shader itself is a fault.
    List<string>? ValuesOf(string shader) {
        if (known.TryGetValue(shader, out var values)) return values;
        var from = find(shader) is { } made ? (Shader)AssetData.Read(made.Path, typeof(Shader), made.Data()).Create() : Asset.BuiltIn<Shader>(shader);
        return known[shader] = from?.KnownValues.Select(static v => v.Name).ToList();
    }
}
