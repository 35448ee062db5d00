/*
 * Checks the life of shaders on a real graphics context with a target of 16 by 16 pixels: values,
 * compiling, reloading, preparing in advance, and the cache on disk. Most tests vary the text of
 * one small shader, green, and tell from the colour that Drawn reads back which program was used.
 * ShaderVariants makes programs before they are needed; Prepare and Expect both return work that
 * goes on while frames run. Faults are expected in the log and as the error colour, not as
 * exceptions.
 */
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Engine.Tests;

public sealed class ShaderTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen, Width = 16, Height = 16 }) {
    const string green = """
        #shader Green
        uniform vec2 _Grey = vec2(0, 0);
        #pass Forward
        #vertex
        void main() { gl_Position = vec4(vertexPosition.xy * 2 - 1, 0, 1); }
        #fragment
        void main() { pixel = vec4(_Grey.x, 1, 0, 1); }
        """;

    // Blits without a source, so the colour comes from the material alone, and reads one pixel
    // back. The rented target isn't returned here, as it goes back with the frame.
    static Colour Drawn(Material material) {
        var target = RenderTexture.Rent(16, 16);
        CommandList.Now.Blit(null, target, material);
        return Texture2D.CopyOf(target).GetPixel(3, 3);
    }

    static readonly Colour error = new(1, 0, 1);

    [Fact]
    public void A_value_that_changes_its_length_by_turns_takes_no_new_room() {
        var values = new ShaderValues();
        var all = new System.Numerics.Vector4[8];
        values.SetFloat("_Other", 5);
        Assert.Equal(0, LeastAllocated(() => {
            // The same name holds eight vectors and then one float in each round. If each change
            // of length took new room, 2000 rounds would show it.
            for (int i = 0; i < 2000; i++) {
                all[7].W = i;
                values.SetVectors("_Value", all);
                values.SetFloat("_Value", i + 1);
            }
        }));
        // The last round stores 1999 + 1. _Other must still be 5, so the changes of length haven't
        // touched its neighbour.
        Assert.Equal((2000, 5), (values.GetFloat("_Value"), values.GetFloat("_Other")));
    }

    [Fact]
    public void What_somebody_gives_to_every_shader_ends_with_him_and_others_count_again() {
        var all = ShaderValues.Global;
        OwnValues meadow = new(), storm = new();
        meadow.SetFloat("_OwnWind", 5);
        meadow.SetKeyword("OWN_WET", true);
        storm.SetFloat("_OwnWind", 13);
        storm.SetTexture("_OwnRings", RenderTexture.Screen);
        storm.SetKeyword("OWN_WET", true);
        (float, bool, Texture?) Now() => (all.GetFloat("_OwnWind"), all.HasKeyword("OWN_WET"), all.GetTexture("_OwnRings"));
        // The later of two owners wins, so 13 hides the 5 of the meadow.
        Assert.Equal((13, true, RenderTexture.Screen), Now());
        storm.Withdraw();
        // With the storm gone the meadow's 5 shows again. The keyword stays because the meadow set
        // it too, but the texture had only the one owner.
        Assert.Equal((5, true, null), Now());
        meadow.Withdraw();
        Assert.Equal((0, false, null), Now());
        storm.SetFloat("_OwnWind", 7);
        // An owner can come back after Withdraw, but only with what it sets anew: its old keyword
        // and texture stay gone.
        Assert.Equal((7, false, null), Now());
    }

    [Fact]
    public void A_fault_that_only_the_driver_finds_is_logged_once_with_its_line_and_seen() {
        // An undeclared name passes the shader parser, which doesn't check GLSL bodies, so the
        // fault shows only when the program is compiled.
        var shader = new Shader("green.glsl", green.Replace("x, 1, 0, 1)", "x, 1, nothing, 1)"));
        var material = new Material(shader);
        Assert.Equal(error, Drawn(material));
        Assert.Equal(error, Drawn(material));
        Assert.StartsWith("green.glsl(7): ", TakeError());
        // A material without a shader is drawn in the same error colour.
        Assert.Equal(error, Drawn(new Material(null)));
    }

    [Fact]
    public void A_saved_file_is_in_use_one_frame_later_and_a_faulty_one_changes_nothing() {
        var file = TemporaryFolder + "/green.glsl";
        File.WriteAllText(file, green);
        var material = new Material(new Shader("green.glsl", green));
        Assert.Equal(new Colour(0, 1, 0), Drawn(material));
        Shader.SourceFolder = TemporaryFolder;

        void Save(string text, int second) {
            File.WriteAllText(file, text);
            // Each save gets a later time than the one before, because two writes in quick
            // succession could carry the same time and look like no change.
            File.SetLastWriteTimeUtc(file, DateTime.UtcNow.AddSeconds(second));
            App.RunFrames(1);
        }
        Save(green.Replace("x, 1, 0, 1)", "x, 1, 1, 1)"), 1);
        Assert.Equal(new Colour(0, 1, 1), Drawn(material));
        // The first fault is found by the driver and the second by the parser. After both, the
        // last program that worked must still draw, with blue at 1.
        Save(green.Replace("x, 1, 0, 1)", "x, 1, nothing, 1)"), 2);
        Assert.StartsWith("green.glsl(7): ", TakeError());
        Save(green.Replace("#pass", "#push"), 3);
        Assert.Contains("green.glsl(", TakeError());
        Assert.Equal(new Colour(0, 1, 1), Drawn(material));
    }

    [Fact]
    public void What_was_prepared_is_not_made_again_when_a_camera_first_sees_it() {
        // Counts the compiled programs on disk; the folder doesn't exist before the first is kept.
        int Kept() => Directory.Exists(Folders.Cache + "/shaders") ? Directory.GetFiles(Folders.Cache + "/shaders").Length : 0;
        var shader = new Shader("green.glsl", green);
        var variants = new ShaderVariants {
            Variants = [
                new() { Shader = shader, Keywords = ["engine_VALUES"] },
                new() { Shader = shader, Keywords = ["engine_VALUES", "SKINNED"] },
                new(),
            ],
        };
        variants.Prepare().Finish();
        // Two files for three variants: the one without a shader is passed over.
        Assert.Equal(2, Kept());
        var shown = new SceneObject("Shown").Add<MeshRenderer>();
        (shown.Mesh, shown.Material) = (Asset.BuiltIn<Mesh>("Cube"), new(shader));
        var camera = new SceneObject("Eye").Add<Camera>();
        (camera.Clear, camera.Transform.Position) = (CameraClear.Colour, new(0, 0, -5));
        App.RunFrames(2);
        // The count stays at 2 only if the keywords with which the camera draws the mesh are among
        // those prepared.
        Assert.Equal(2, Kept());
        Assert.True(variants.Prepare().Progress == 0);
        App.RunFrames(2);
    }

    [Fact]
    public void A_draw_takes_its_shader_out_of_the_queue_of_those_that_are_made_beside_the_frames() => MakeMany();

    [Fact]
    public void Where_the_driver_takes_no_second_thread_shaders_are_made_between_the_frames() {
        // Has to be set before any shader is prepared, so that the whole batch goes the other way.
        GlContext.Current!.Maker!.HasFailed = true;
        MakeMany();
    }

    static ShaderVariants Many(Shader[] shaders) => new() { Variants = [.. shaders.Select(static shader => new ShaderVariant { Shader = shader })] };

    // Blue is 1, 2, 3 and so on. Each text therefore differs and needs its own program, while the
    // target cuts each blue to 1 and the colour seen is the same.
    static Shader[] Shaders(int count) => [.. Enumerable.Range(1, count).Select(static i => Long(i, 0))];

    // With more steps its file is longer.
    static Shader Long(int blue, int steps) {
        // _Grey.y is 0 unless a material sets it, so each step adds sin(0) = 0 and only the amount
        // of code grows.
        string text = string.Concat(Enumerable.Range(0, steps).Select(static i => $" pixel.z += sin(_Grey.y * {i}.5);"));
        return new("green.glsl", green.Replace("x, 1, 0, 1);", $"x, 1, {blue}, 1);{text}"));
    }

    static void MakeMany() {
        var shaders = Shaders(40);
        var work = Many(shaders).Prepare();
        App.RunFrames(1);
        // The last shader is drawn after a single frame, when it may still be waiting in the
        // queue. The draw must get the right program at once and not the error colour.
        Assert.Equal(new Colour(0, 1, 1), Drawn(new Material(shaders[^1])));
        Assert.True(App.RunUntil(() => work.IsDone));
        Assert.Equal(new Colour(0, 1, 1), Drawn(new Material(shaders[19])));
    }

    [Fact]
    public void What_a_load_waits_for_is_made_before_what_is_only_expected() {
        using var isAsked = new ManualResetEventSlim();
        string vertex = "#version 330\nvoid main() { gl_Position = vec4(0); }";
        // These drafts hold up the threads until isAsked is set, so that the expected shaders and
        // the loaded one are both waiting before any of them is begun.
        var busy = Enumerable.Range(0, 3).Select(_ => new ProgramDraft(GlContext.Current!, () => {
            isAsked.Wait();                             // so long none of the threads gets to the others
            return [(Silk.NET.OpenGL.ShaderType.VertexShader, vertex)];
        }, beside: true)).ToArray();
        var work = Many(Shaders(60)).Expect();
        IGetsReady loaded = new SceneObject("Loaded").Add<MeshRenderer>();
        ((MeshRenderer)loaded).Material = new(Long(1, steps: 40));
        for (int frames = 0; frames < 5; frames++) {    // loads that have no time in one of them have it in the next
            LoadTime.Run(false, loaded.GetReady);
            App.RunFrames(1);
        }
        isAsked.Set();
        Assert.True(App.RunUntil(() => LoadTime.Run(false, loaded.GetReady)));
        // The renderer was asked for after the 60 expected shaders. That it is ready while they
        // aren't done shows that it overtook them.
        Assert.False(work.IsDone);
        foreach (var one in busy) one.Drop();
    }

    [Fact]
    public void The_log_tells_which_shader_a_draw_had_to_wait_for() {
        var told = new List<string>();
        Log.Written += (text, _, _) => { if (text.StartsWith("A draw waited", StringComparison.Ordinal)) told.Add(text); };
        // The replacement changes the vertex line as well as the fragment line. What counts is
        // that the text is new, so that no program made before fits it.
        var (expected, sudden) = (new Material(new Shader("green.glsl", green)), new Material(new Shader("green.glsl", green.Replace("1, 0, 1", "1, 1, 1"))));
        var upload = Asset.BuiltIn<ComputeProgram>("Shader/UploadBuffer")!;
        new ShaderVariants { Variants = [new() { Shader = expected.Shader }], Programs = [upload] }.Prepare().Finish();
        Drawn(expected);
        var soon = new Material(new Shader("green.glsl", green.Replace("1, 0, 1", "1, 0.5, 1")));
        var work = new ShaderVariants { Variants = [new() { Shader = soon.Shader }] }.Expect();
        Assert.True(App.RunUntil(() => work.IsDone));
        Drawn(soon);
        CommandList.Now.Dispatch(upload, 0, 1);
        // Neither finished preparation, nor expected work that had time to end, nor a prepared
        // compute program may be told as a wait.
        Assert.Empty(told);
        Drawn(sudden);
        Drawn(sudden);
        // The shader was drawn twice but waited for only once, so there is one line.
        Assert.Equal(["A draw waited for its shader: Green (green.glsl), pass 0, with []"], told);
    }

    [Fact]
    public void Compiled_programs_are_kept_for_the_next_run() {
        Drawn(new Material(new Shader("green.glsl", green)));
        var kept = Directory.GetFiles(Folders.Cache + "/shaders");
        Assert.NotEmpty(kept);
        foreach (var path in kept) File.WriteAllBytes(path, [1, 2, 3, 4, 5, 6, 7, 8]);         // a broken one is made again
        // A new shader with the same text meets the broken files and must still draw correctly.
        Assert.Equal(new Colour(0, 1, 0), Drawn(new Material(new Shader("green.glsl", green))));
    }

    [Fact]
    public void Every_built_in_shader_compiles() {
        foreach (var file in BuiltInFiles.Below("shaders/")) {
            var text = BuiltInFiles.Text(file);
            // Texts without a #shader line are there to be included and can't be compiled by
            // themselves.
            if (!text.Contains("#shader")) continue;
            var shader = new Shader(file, text, BuiltInGraphics.Include);
            // Compiles two variants of each shader, one with no keywords and one with all of them
            // at once.
            new ShaderVariants { Variants = [new() { Shader = shader }, new() { Shader = shader, Keywords = [.. shader.File.Keywords] }] }.Prepare().Finish();
        }
    }
}
