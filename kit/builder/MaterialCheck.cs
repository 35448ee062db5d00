/*
 * Compares the values that a material sets with those that its shader declares, and yields a fault
 * for each name that is unknown or stands in the wrong group. Faults reads the material and asks
 * ValuesOf for the shader's values, which are looked up once per shader and then kept for later
 * materials.
 */
using Engine;
using Engine.Assets;
using Engine.Graphics;

namespace Builder;

/// <summary>Finds what materials set and their shaders don't know: it would change nothing.</summary>
sealed class MaterialCheck(Func<string, ImportedAsset?> find) {
    readonly Dictionary<string, KnownValue[]?> known = [];

    public IEnumerable<Fault> Faults(ImportedAsset material) {
        var node = ContentNode.Read(material.Path, material.Data());
        if (node.Get("shader") is not { IsText: true, Text: var shader }) yield break;
        if (ValuesOf(shader) is not { } values) yield break;
        foreach (string group in new[] { "textures", "colours", "numbers", "vectors" })
            foreach (var (name, value) in node.Get(group)?.Members ?? []) {
                int at = Array.FindIndex(values, v => v.Name == name);
                if (at < 0) {
                    string hint = Spelling.Hint(name, values.Select(static v => v.Name));
                    // A colour may stand under "vectors" and a vector under "colours". A Float
                    // under "vectors" is a fault, since GroupOf gives "numbers" for it.
                    yield return new(material.Path, value.Line, $"the shader \"{shader}\" has no \"{name}\"{hint}");
                } else if (GroupOf(values[at].Kind) is var right && right != group && !(IsVector(right) && IsVector(group)))
                    yield return new(material.Path, value.Line, $"\"{name}\" of the shader \"{shader}\" belongs under \"{right}\", not \"{group}\"");
            }
    }

    static string GroupOf(ValueKind kind) => kind switch {
        ValueKind.Texture => "textures",
        ValueKind.Colour => "colours",
        ValueKind.Float or ValueKind.Int => "numbers",
        _ => "vectors"
    };
    static bool IsVector(string group) => group is "colours" or "vectors";      // a colour is a vector, too

    // None where the shader itself is a fault.
    KnownValue[]? ValuesOf(string shader) {
        // A null is remembered as well, so a shader without values is not looked up again for the
        // next material.
        if (known.TryGetValue(shader, out var values)) return values;
        // A shader of the content comes before a built-in one of the same name.
        var from = find(shader) is { } made ? (Shader)AssetData.Read(made.Path, typeof(Shader), made.Data()).Create() : Asset.BuiltIn<Shader>(shader);
        return known[shader] = from?.KnownValues;
    }
}
