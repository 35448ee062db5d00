/*
 * Builds the GLSL text for the vertex, fragment and compute stages of a shader file, for one set
 * of keywords at a time. Vertex, Fragment and Compute each start from Head, which writes version,
 * keyword defines, shared blocks and the constant block, then add their stage's declarations and
 * hand the file's own code to WithEngine. Instance values cross the stages: Head declares the
 * material's value under an engine_Own name, Vertex picks between that and the draw's value, and
 * Fragment receives the result as a flat input. Nothing is kept between calls.
 */
using System.Text;

namespace Engine.Graphics;

/// <summary>
/// Makes GLSL of a shader file. Plain values are members of one constant block. An instance value is read from a storage
/// buffer, at an address that each draw brings, before the file's own main begins; so one text serves single draws,
/// renderers that are drawn together, and batches.
/// </summary>
internal static class GlslWriter {
    /// <summary>Bindings and places of uniforms that the engine keeps for itself.</summary>
    public const int CameraConstants = 0, ValueConstants = 1, LightConstants = 2,
        ShadowTexture = 0, DataStorage = 0, ValueStorage = 2,
        ClipPlace = 1, AddressPlace = 2;

    /// <summary>The bits that mean: no value here, take that of the material.</summary>
    public const uint NotSet = 0x7FFFDEAD;

    /// <summary>The address of an array that a draw does not bring.</summary>
    public const uint NoAddress = uint.MaxValue;

    /// <summary>A bit of an address: colours are linear there.</summary>
    public const uint IsLinear = 1u << 31;

    /// <summary>
    /// The bindings 0 and 2 and the texture binding 0 are written out here, so they must change
    /// together with CameraConstants, LightConstants and ShadowTexture.
    /// </summary>
    static readonly string camera = $$"""
        layout(std140, binding = 0) uniform engine_Camera {
            mat4 toView; mat4 toClip; mat4 fromClip; vec3 position; float time; vec2 size; float near; float far;
        } camera;
        layout(std140, binding = 2) uniform engine_Light {
            vec4 sunDirection; vec4 sunColour; vec4 sky; vec4 equator; vec4 ground; vec4 fogColour; vec4 fogRange; vec4 shadowSize;
            mat4 toShadow; vec4 shadows[8]; vec4 lampCount; vec4 shadowColour; vec4 lamps[32];
            {{SharedValues.Members}}
        } light;
        layout(binding = 0) uniform sampler2DShadow engine_ShadowMap;

        """;

    /// <summary>
    /// With engine_LISTED a vertex brings only numbers that lead into engine_Data; without it the
    /// three rows of the place come as attributes. Location 1 of engine_Clip repeats ClipPlace;
    /// uniforms and inputs count their locations apart, so it doesn't clash with vertexNormal.
    /// </summary>
    const string vertexInputs = """
        layout(location = 0) in vec3 vertexPosition;
        layout(location = 1) in vec3 vertexNormal;
        layout(location = 2) in vec4 vertexTangent;
        layout(location = 3) in vec4 vertexColour;
        layout(location = 4) in vec4 vertexUv0;
        layout(location = 5) in vec4 vertexUv1;
        layout(location = 6) in vec4 vertexUv2;
        layout(location = 7) in vec4 vertexUv3;
        layout(location = 8) in uvec4 vertexBones;
        layout(location = 9) in vec4 vertexWeights;
        #ifdef engine_LISTED
        layout(location = 14) in uint engine_Number;
        layout(location = 15) in uvec2 engine_Batch;
        #define engine_Places engine_Batch.x
        #define engine_Probes engine_Batch.y
        #else
        layout(location = 10) in uint engine_Number;
        layout(location = 11) in vec4 engine_PlaceA;
        layout(location = 12) in vec4 engine_PlaceB;
        layout(location = 13) in vec4 engine_PlaceC;
        #endif
        layout(location = 1) uniform vec4 engine_Clip;
        mat4x3 engine_Place;
        #define instanceNumber gl_InstanceID

        """;

    /// <summary>
    /// Elements are raw bits, so floats and integers can lie in one buffer; each reader converts
    /// them itself. Storage buffers have bindings of their own, so 0 doesn't meet the camera's
    /// block.
    /// </summary>
    const string data = "layout(std430, binding = 0) readonly buffer engine_DataBlock { uvec4 engine_Data[]; };\n";

    // The place of the instance comes with it, or its number leads to it.
    const string readPlace = """
        #ifdef engine_LISTED
            uint at = engine_Places + engine_Number * 3u;
            vec4 a = uintBitsToFloat(engine_Data[at]), b = uintBitsToFloat(engine_Data[at + 1u]), c = uintBitsToFloat(engine_Data[at + 2u]);
        #else
            vec4 a = engine_PlaceA, b = engine_PlaceB, c = engine_PlaceC;
        #endif
            engine_Place = mat4x3(a.xyz, vec3(a.w, b.xy), vec3(b.zw, c.x), c.yzw);

        """;

    public static string Vertex(ShaderFile file, ShaderPass pass, ulong keywords) {
        var text = Head(file, keywords, "VERTEX", "out");
        text.Append(data).Append(vertexInputs);
        // The order in the file gives each instance value its index in engine_At; whoever sets the
        // addresses must count the same way.
        var instances = file.Values.Where(static v => v.Use == ValueUse.Instance).ToList();
        if (instances.Count > 0) text.Append($"layout(location = {AddressPlace}) uniform uint engine_At[{instances.Count}];\n");
        foreach (var v in instances) text.Append($"flat out {v.Type} {v.Name};\n");
        // Renames the file's main, so that the generated one below can fill place and values
        // before calling it.
        text.Append("#define main engine_Main\n");

        var own = new StringBuilder(file.Common).Append(pass.Common).Append(VertexOf(file, pass));
        // The define must end before the real main is written. Its lines get the source number
        // Files.Count, one past the last index, so compiler messages there don't point into a
        // listed file. When listed, places at 100 and number 2 give element 106, and 106 to 108
        // are read.
        own.Append($"\n#undef main\n#line 1 {file.Files.Count}\nvoid main() {{\n").Append(readPlace);
        for (int i = 0; i < instances.Count; i++) Read(own, instances[i], i);
        own.Append("    engine_Begin();\n    engine_Main();\n");
        // A negative distance cuts the vertex off: with engine_Clip.x = 10, a vertex at x = 4 gets
        // -6. The bounds are in the space of vertexPosition, before any transform.
        if (IsOn(file, keywords, "engine_CLIPPED"))
            own.Append("    gl_ClipDistance[0] = vertexPosition.x - engine_Clip.x; gl_ClipDistance[1] = vertexPosition.y - engine_Clip.y;\n")
                .Append("    gl_ClipDistance[2] = engine_Clip.z - vertexPosition.x; gl_ClipDistance[3] = engine_Clip.w - vertexPosition.y;\n");
        return WithEngine(text, file, own.Append("}\n").ToString());
    }

    /// <summary>None for a pass that writes only depth and stencil.</summary>
    public static string? Fragment(ShaderFile file, ShaderPass pass, ulong keywords) {
        if (pass.Fragment == null) return null;
        var text = Head(file, keywords, "FRAGMENT", "in");
        // Type and name must equal the flat outputs of Vertex, or the stages don't link.
        foreach (var v in file.Values) if (v.Use == ValueUse.Instance) text.Append($"flat in {v.Type} {v.Name};\n");
        if (IsOn(file, keywords, "engine_PROBES")) text.Append(data);
        if (!pass.OwnsResult) text.Append("layout(location = 0) out vec4 pixel;\n");
        return WithEngine(text, file, file.Common + pass.Common + pass.Fragment);
    }

    // There are no instances, so their values are those of the program.
    public static string Compute(ShaderFile file, ShaderKernel kernel, ulong keywords) {
        var instances = file.Values.Where(static v => v.Use == ValueUse.Instance);
        // The defines let kernels use the plain name, which then reads the engine_Own member of
        // the block.
        var head = Head(file, keywords, "COMPUTE", "")
            .AppendJoin("", instances.Select(static v => $"#define {v.Name} engine_Own{v.Name}\n"))
            .Append($"layout(local_size_x = {kernel.X}, local_size_y = {kernel.Y}, local_size_z = {kernel.Z}) in;\n");
        return WithEngine(head, file, file.Common + $"\n#line 1 {file.Files.Count}\nvoid main() {{ {kernel.Name}(); }}\n");
    }

    static string WithEngine(StringBuilder head, ShaderFile file, string own) {
        // Gets the finished own text, generated main included, and adds to the head, so what it
        // adds stands before the code that uses it.
        file.Engine.AppendFor(own, head);
        return head.Append(own).ToString();
    }

    static StringBuilder Head(ShaderFile file, ulong keywords, string stage, string varying) {
        // GLSL wants the version first, and extensions before any declaration.
        var text = new StringBuilder("#version 450 core\n").Append(file.Extensions);
        text.Append($"#define engine_{stage} 1\n#define engine_Varying {varying}\n");
        // Bit i switches keyword i: a mask of 5 defines the first and the third.
        for (int i = 0; i < file.Keywords.Count; i++) if ((keywords >> i & 1) != 0) text.Append($"#define {file.Keywords[i]} 1\n");
        text.Append(camera);
        // GLSL allows no block without members.
        if (file.ConstantBytes == 0) return text;
        text.Append(IsLarge(file)
            ? $"layout(std140, binding = {ValueStorage}) readonly buffer engine_Values {{\n"
            : $"layout(std140, binding = {ValueConstants}) uniform engine_Values {{\n");
        foreach (var v in file.Values) {
            if (v.Use == ValueUse.Constant) text.Append($"    {v.Type} {v.Name}{(v.Length > 0 ? $"[{v.Length}]" : "")};\n");
            else if (v.Use == ValueUse.Instance) text.Append($"    {v.Type} engine_Own{v.Name};\n");
        }
        return text.Append("};\n");
    }

    /// <summary>More constants than a block can hold lie in a storage buffer, in the same order.</summary>
    public static bool IsLarge(ShaderFile file) => file.ConstantBytes > Gpu.Limit(GpuLimit.ConstantBytes);

    /// <summary>
    /// A borrowed vertex stage may need the Common of the first pass. For the first pass itself
    /// Vertex has already added it, and twice would define things twice.
    /// </summary>
    static string VertexOf(ShaderFile file, ShaderPass pass) => pass.Vertex ?? (pass == file.Passes[0] ? "" : file.Passes[0].Common) + file.Passes[0].Vertex;

    static void Read(StringBuilder text, ShaderValue v, int index) {
        var type = v.Numbers;
        // The material's value comes first and stays when the draw brings no address or the entry
        // is NotSet. NoAddress is tested before masking, as it has the IsLinear bit too.
        text.Append($"    {v.Name} = engine_Own{v.Name};\n#ifdef engine_VALUES\n    if (engine_At[{index}] != 0xFFFFFFFFu) {{\n");
        // A matrix takes four elements for each instance, so number 3 begins 12 after the address.
        // The address is used unmasked and must not carry IsLinear.
        if (type.Columns > 1)
            text.Append($"        uint at = engine_At[{index}] + engine_Number * 4u;\n        if (engine_Data[at].x != 0x{NotSet:X}u) {v.Name} = mat4(")
                .Append("uintBitsToFloat(engine_Data[at]), uintBitsToFloat(engine_Data[at + 1u]), ")
                .Append("uintBitsToFloat(engine_Data[at + 2u]), uintBitsToFloat(engine_Data[at + 3u]));\n");
        else {
            string part = "d." + "xyzw"[..type.Rows];
            // Colours without the IsLinear bit are converted, except for alpha.
            part = v.IsColour
                ? $"engine_At[{index}] > 0x7FFFFFFFu ? uintBitsToFloat(d) : vec4(toLinear(uintBitsToFloat(d.rgb)), uintBitsToFloat(d.a))"
                : type.IsFloat ? $"uintBitsToFloat({part})"
                : type.Base == 'i' ? $"{v.Type}({part})"
                : part;
            // Address 0x80000010 and number 3 read element 19, with the colour taken as linear.
            // NotSet is compared as bits, since as a float it is a NaN, which equals nothing.
            text.Append($"        uvec4 d = engine_Data[(engine_At[{index}] & 0x7FFFFFFFu) + engine_Number];\n")
                .Append($"        if (d.x != 0x{NotSet:X}u) {v.Name} = {part};\n");
        }
        text.Append("    }\n#endif\n");
    }

    /// <summary>
    /// For a name the file lacks, IndexOf gives -1, which shifts a ulong by 63, so bit 63 answers.
    /// </summary>
    static bool IsOn(ShaderFile file, ulong keywords, string name) => (keywords >> file.Keywords.IndexOf(name) & 1) != 0;
}
