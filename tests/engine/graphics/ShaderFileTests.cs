/*
 * Checks the shader file format without drawing: parsing, packing into one text, writing GLSL, and
 * the messages for faults. Sources are strings in the tests, and Include stands for the file
 * system by mapping a few names to texts. ShaderParser.Parse turns a source into passes, values
 * and states; Flatten first resolves the includes, so that its result can be parsed without
 * Include. GlslWriter then makes the text of one stage from a parsed pass, with #line directives
 * that lead back to the source.
 */
using System.Text.RegularExpressions;
using Engine.Assets;
using Engine.Graphics;

namespace Engine.Tests;

public sealed class ShaderFileTests : EngineTest {
    /// <summary>
    /// Holds traps on purpose: signs and semicolons inside a comment, a declaration that is
    /// commented out, several varyings on one line, and a value that comes from an include. Tests
    /// count its 20 lines and cut it at "#pass Shadow", so changes here reach them.
    /// </summary>
    const string surface = """
        #shader World/Surface
        #keyword FADE WET
        #queue 2450
        uniform sampler2D _MainTex = white;     // a comment = with signs;
        uniform vec4 _MainTex_ST;
        uniform colour _Color = vec4(1);
        /* varying vec3 nothing; */
        instance float _Alpha = 0.5;
        varying vec2 uv;  varying vec3 normal;  varying ivec2 cell;
        #include "light.glsl"
        #pass Forward UniversalForward
        #stencil _StencilParam always replace
        #depth less-equal _ZWrite
        #blend source-alpha 1-source-alpha
        #vertex
        void main() { uv = vertexUv0.xy; }
        #fragment
        void main() { pixel = texture(_MainTex, uv) * _Alpha; }
        #pass Shadow
        #colour off
        """;

    /// <summary>
    /// Returns the path and text of an include, or null where there is no such file. "round.glsl"
    /// includes itself and "shader.glsl" holds a #shader line, both of which the parser must
    /// refuse.
    /// </summary>
    static (string, string)? Include(string name, string from) => name switch {
        "light.glsl" => ("lib/light.glsl", "uniform float _Gloss = 2;\nfloat shine() { return _Gloss; }"),
        "round.glsl" => ("lib/round.glsl", "#include \"round.glsl\""),
        "shader.glsl" => ("lib/shader.glsl", "#shader Other"),
        _ => null,
    };

    [Fact]
    public void A_file_is_read_into_passes_values_and_states() {
        var file = ShaderParser.Parse("world/surface.glsl", surface, Include);

        Assert.Equal(("World/Surface", 2450), (file.Name, file.Queue));
        // A pass without a tag of its own takes its name as the tag, as Shadow does.
        Assert.Equal(["Forward:UniversalForward", "Shadow:Shadow"], file.Passes.Select(p => $"{p.Name}:{p.Tag}"));
        Assert.Equal(["_MainTex Texture", "_MainTex_ST Vector", "_Color Colour", "_Alpha Float", "_Gloss Float"],
            file.Values.TakeLast(5).Select(v => $"{v.Name} {v.Kind}"));        // after those that all shaders have
        Assert.Null(file.Passes[1].Fragment);
        // The default of a uniform becomes part of the value list and is taken out of the GLSL
        // text.
        Assert.DoesNotContain("_Gloss =", file.Common);

        var values = new ShaderValues();
        values.SetFloat("_StencilParam", 32);
        // States may name a value instead of a constant. _StencilParam is read as 32 from the
        // values, while _ZWrite is set nowhere here and still turns depth writing on.
        var state = file.Passes[0].State.Read(new(values, null, null));
        Assert.Equal((32, 8, 2, 4, true, 5, 10),
            ((int)state.StencilReference, (int)state.StencilTest, (int)state.StencilStep,
            (int)state.DepthTest, state.DepthWrite, (int)state.BlendSource, (int)state.BlendTarget));
    }

    /// <summary>One program draws all shadows of meshes as they stand.</summary>
    [Theory]
    [InlineData("#vertex\nvoid main() {\n    gl_Position = toClip(toWorld(vertexPosition));\n}", true)]
    [InlineData("", false)]                              // with the vertices of the first pass, whatever they do
    [InlineData("#vertex\nvoid main() { gl_Position = toClip(toWorld(vertexPosition * 2)); }", false)]
    [InlineData("#cull off\n#vertex\nvoid main() { gl_Position = toClip(toWorld(vertexPosition)); }", false)]
    [InlineData("#vertex\nvoid main() { gl_Position = toClip(toWorld(vertexPosition)); }\n#fragment\nvoid main() { if (_Alpha < 0.5) discard; }", false)]
    [InlineData("#vertex\nvoid main() { gl_Position = toClip(toWorld(vertexPosition)); }", false, "#define vertexPosition (vertexPosition + vec3(0, 1, 0))\n")]
    [InlineData("#vertex\nvoid main() { gl_Position = toClip(toWorld(vertexPosition)); }", true, "#define bright (_Alpha * 2)\n")]
    public void Plain_shadows_are_known(string pass, bool isPlain, string before = "") {
        // The Shadow pass of the surface is cut off so that each case brings its own. Layout and
        // an unrelated macro leave a shadow plain. Another position, a cull state, a fragment
        // stage that discards, or a macro that changes vertexPosition must each prevent it, since
        // a shared program would then draw the wrong shadow.
        string lit = surface[..surface.IndexOf("#pass Shadow", StringComparison.Ordinal)];
        Assert.Equal(isPlain, ShaderParser.Parse("a.glsl", before + lit + "#pass Shadow\n" + pass, Include).CastsPlainly);
    }

    [Fact]
    public void Lines_keep_their_numbers_also_after_packing() {
        var packed = ShaderParser.Flatten("world/surface.glsl", surface, Include);
        var file = ShaderParser.Parse("packed", packed);
        // The path given to Parse here is "packed", but the packed text carries the names of its
        // sources, and these win.
        Assert.Equal("world/surface.glsl", file.Path);
        Assert.Equal(["world/surface.glsl", "engine.glsl", "lib/light.glsl"], file.Files);
        var error = Assert.Throws<ShaderException>(() => ShaderParser.Parse("world/surface.glsl", packed + "#depth lower on\n"));
        Assert.Equal(("world/surface.glsl", 21), (error.File, error.Line));
    }

    [Theory]
    [InlineData("pixel = vec4(fogged(vec3(1), vec3(0)), 1);", "fogged, foggedLow, hazed, inRamp")]
    [InlineData("pixel.rgb = mirroredAt(vec3(0, 1, 0));", "ambientAt, mirroredAt")]             // both forms of the first
    [InlineData("pixel = vec4(1);", "")]
    public void A_program_gets_the_engine_s_functions_that_it_calls(string body, string expected) {
        var file = ShaderParser.Parse("a.glsl", $"#shader A\n#pass Forward\n#vertex\nvoid main() {{}}\n#fragment\nvoid main() {{ {body} }}");
        // Only functions that are reached may be written. The first case calls just fogged and
        // still expects four names, because what a called function calls itself has to come along.
        var lines = GlslWriter.Fragment(file, file.Passes[0], 0)!.Split('\n');
        var engine = BuiltInFiles.Text("shaders/engine.glsl").Split('\n');
        // Being sorted and without duplicates, the set gives the expected names in alphabetical
        // order, and two forms of one function count once.
        var found = new SortedSet<string>();
        int at = 0, source = -1;                        // where a line comes from
        foreach (var line in lines) {
            if (line.Split(' ') is ["#line", var number, var of]) { (at, source) = (int.Parse(number), int.Parse(of)); continue; }
            if (source == 1 && Regex.Match(line, @"^\w+ (\w+)\(") is { Success: true } function) {
                found.Add(function.Groups[1].Value);
                // Source 1 is the engine's file. Comparing the text with its line at - 1, as the
                // array starts at zero, proves that the #line numbers are right and not only that
                // the function is there.
                Assert.StartsWith(line.TrimEnd(), engine[at - 1]);
            }
            at++;
        }
        Assert.Equal(expected, string.Join(", ", found));
    }

    [Theory]
    [InlineData("#shader A\n#pass B\n#vertex\nvoid main() {}\n#blend half one", 5, "expected zero, one")]
    [InlineData("#shader A\nuniform vec5 _X;", 2, "no type \"vec5\"")]
    [InlineData("#shader A\nuniform vec3 _X = vec3(1, 2);", 2, "expected 3 numbers")]
    [InlineData("#shader A\nuniform vec3 _X\n#pass B", 2, "expected ; after")]
    [InlineData("#shader A\nbuffer Points;\n#pass B", 2, "expected \"buffer Name {\"")]
    [InlineData("#shader A\nuniform float _X;\n#pass B\nuniform vec2 _X;", 4, "declared differently in a.glsl(2)")]
    [InlineData("#shader A\n#push B", 2, "there is no #push")]
    [InlineData("#shader A\n#vertex", 2, "begin one with #pass")]
    [InlineData("#shader A\ninstance sampler2D _T;", 2, "can't be an instance value")]
    [InlineData("#shader A\n\n#include \"nowhere.glsl\"", 3, "no file \"nowhere.glsl\"")]
    [InlineData("#shader A\n#include \"round.glsl\"", 1, "includes itself")]
    [InlineData("#shader A\n#include \"shader.glsl\"", 1, "can't be included")]
    [InlineData("void main() {}", 1, "expected #shader")]
    [InlineData("#shader A\n", 1, "no #pass")]
    [InlineData("#kernel Fill 8 0", 1, "\"0\" is no group size")]
    public void A_fault_names_the_line_and_what_was_expected(string text, int line, string expected) {
        var error = Assert.Throws<ShaderException>(() => ShaderParser.Parse("a.glsl", text, Include));
        Assert.Equal(line, error.Line);
        Assert.Contains(expected, error.Message);
    }
}
