/*
 * Blends the float, vector and colour values of two materials into a third, going by the list of
 * values that the shader of the third one has.
 */
using System.Numerics;
using System.Runtime.CompilerServices;
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>Brings the colours and numbers of materials with one shader over to another, or in between. Textures and whole numbers stay.</summary>
static class MaterialBlend {
    /// <summary>
    /// Each shader is listed once. The weak keys let a shader be collected although it has an entry
    /// here.
    /// </summary>
    static readonly ConditionalWeakTable<Shader, (ValueName Name, ValueKind Kind)[]> known = [];

    /// <summary>
    /// A blend at 0 between a material and itself is a plain copy; copying onto itself is skipped.
    /// </summary>
    public static void Copy(Material? from, Material? into) { if (from != into) Lerp(from, from, into, 0); }

    public static void Lerp(Material? from, Material? to, Material? into, float t) {
        // If one of the three is missing, the target keeps its values.
        if (!from.Alive() || !to.Alive() || !into.Alive()) return;
        foreach (var (name, kind) in known.GetValue(into.Shader, ValuesOf))
            switch (kind) {
                case ValueKind.Float: into.SetFloat(name, Calc.Lerp(from.GetFloat(name), to.GetFloat(name), t)); break;
                case ValueKind.Vector: into.SetVector(name, Vector4.Lerp(from.GetVector(name), to.GetVector(name), t)); break;
                case ValueKind.Colour: into.SetColour(name, Colour.Lerp(from.GetColour(name), to.GetColour(name), t)); break;
            }
    }

    static (ValueName, ValueKind)[] ValuesOf(Shader shader) => [.. shader.KnownValues
        .Where(static v => v.Kind is ValueKind.Float or ValueKind.Vector or ValueKind.Colour)
        .Select(static v => ((ValueName)v.Name, v.Kind))];
}
