using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>What kind of binding a value of a shader has.</summary>
internal enum ValueUse { Constant, Instance, Texture, Image, Buffer, ConstantBuffer }

/// <summary>A value that a shader file names, with its place in the constant block or its binding.</summary>
internal sealed class ShaderValue {
    public required string Name;
    public required string Type;                        // in GLSL; a colour is a vec4
    public required ValueUse Use;
    public int Id;
    public bool IsColour;
    public int Length;                                  // of an array, else 0
    public int Offset;                                  // bytes from the start of the constant block
    public int Binding;
    public uint[] Default = [];                         // the bits of its numbers
    public string DefaultTexture = "white";
    public Texture? Fallback;                           // that texture, in the form that the sampler takes
    public string File = "";
    public int Line;

    /// <summary>What its sampler takes: a flat texture, an array or a cube.</summary>
    public TextureTarget Target => target != 0 ? target : target =
        Type.EndsWith("2DArray", StringComparison.Ordinal) ? TextureTarget.Texture2DArray
        : Type.EndsWith("Cube", StringComparison.Ordinal) ? TextureTarget.TextureCubeMap
        : TextureTarget.Texture2D;
    TextureTarget target;

    public NumberType Numbers => numbers.Rows > 0 ? numbers : numbers = NumberType.Of(Type)!.Value;
    NumberType numbers;
    /// <summary>Each thing can have its own: those of renderers and their materials lie in arrays by slot.</summary>
    public bool MayDiffer => Use == ValueUse.Instance && Numbers.Columns == 1;
    public bool IsConstant => Use is ValueUse.Constant or ValueUse.Instance;
    public ValueKind Kind => Use is ValueUse.Texture or ValueUse.Image ? ValueKind.Texture : IsColour ? ValueKind.Colour : Numbers.Kind;
}

/// <summary>How a GLSL type of numbers lies in memory: columns of rows, each column at a multiple of 16 when there are several.</summary>
internal readonly record struct NumberType(char Base, int Rows, int Columns) {
    public bool IsFloat => Base == 'f';
    public int Count => Rows * Columns;
    public int Alignment => Columns > 1 || Rows >= 3 ? 16 : Rows * 4;
    public int Size => Columns > 1 ? Columns * 16 : Rows * 4;
    public ValueKind Kind => Columns > 1 ? ValueKind.Matrix : Rows > 1 ? ValueKind.Vector : IsFloat ? ValueKind.Float : ValueKind.Int;

    public static NumberType? Of(string type) => type switch {
        "float" => new('f', 1, 1), "int" => new('i', 1, 1), "uint" => new('u', 1, 1), "bool" => new('b', 1, 1),
        "vec2" or "vec3" or "vec4" => new('f', type[3] - '0', 1),
        "ivec2" or "ivec3" or "ivec4" => new('i', type[4] - '0', 1),
        "uvec2" or "uvec3" or "uvec4" => new('u', type[4] - '0', 1),
        "mat2" or "mat3" or "mat4" => new('f', type[3] - '0', type[3] - '0'),
        "colour" => new('f', 4, 1),
        _ => null,
    };
}
