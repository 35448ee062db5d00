/*
 * Checks that a change to a material, renderer, mesh, texture or shader shows in the next picture,
 * although the data for draws is kept between frames. Four squares fill the picture side by side,
 * and Seen draws a frame and turns it into four letters, one for each place. Tests let some frames
 * pass so that kept data is in use, make a change and compare the letters. Some also read
 * Gpu.LastFrame.Draws, which tells how many draws the frame of the last Seen or RunFrames needed.
 */
using System.Numerics;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Engine.Tests;

/// <summary>Four squares in a row, each with a material of its own, stand until all that their draws need is kept. Then something changes.</summary>
public sealed class LookTests : EngineTest {
    static readonly Colour red = new(1, 0, 0), green = new(0, 1, 0), blue = new(0, 0, 1);

    readonly MeshRenderer[] shown = new MeshRenderer[4];

    public LookTests() : base(new AppOptions { Mode = AppMode.OffScreen, Width = 64, Height = 16 }) {
        var eye = new SceneObject("eye").Add<Camera>();
        (eye.Orthographic, eye.HalfHeight, eye.Clear, eye.Background, eye.Smooth) = (true, 0.5f, CameraClear.Colour, Colour.Black, false);
        eye.Transform.Position = new(2, 0.5f, -5);
        for (int i = 0; i < 4; i++) {
            shown[i] = new SceneObject("square").Add<MeshRenderer>();
            (shown[i].Mesh, shown[i].Material) = (Asset.BuiltIn<Mesh>("Quad"), new Material(Shader.Find("Unlit/Texture")));
            shown[i].Transform.Position = new(i + 0.5f, 0.5f, 0);
        }
    }

    /// <summary>
    /// Draws a frame before it reads, so each call also moves the app on by one frame and renews
    /// Gpu.LastFrame. It samples the middle of each place, at x = 8, 24, 40 and 56.
    /// </summary>
    string Seen() {
        App.RunFrames(1);
        var picture = Texture2D.CopyOf(RenderTexture.Screen);
        return string.Concat(Enumerable.Range(0, 4).Select(i => {
            var c = picture.GetPixel(i * 16 + 8, 8);
            // Red counts 1, green 2 and blue 4 when above 0.5. Pure green gives 2 and the letter
            // g; red with green gives 3, which has no letter and becomes a question mark, so a
            // wrong mixture can't pass for a plain colour.
            return ((c.R > 0.5f ? 1 : 0) + (c.G > 0.5f ? 2 : 0) + (c.B > 0.5f ? 4 : 0)) switch { 0 => '.', 1 => 'r', 2 => 'g', 4 => 'b', 7 => 'w', _ => '?' };
        }));
    }

    static Texture2D Plain(Colour colour) {
        var texture = new Texture2D(1, 1);
        texture.SetPixel(0, 0, colour);
        texture.Upload();
        return texture;
    }

    /// <summary>
    /// Gives the material that the square has now, so after a test has put in another one, changes
    /// go to that one. The square must have a material.
    /// </summary>
    Material this[int i] => shown[i].Material!;

    /// <summary>
    /// Walks through the places a value can come from. That of the renderer goes before that of the
    /// material, which goes before the global one; the shader's own default comes last. The steps
    /// build on each other, so moving one changes what the later ones expect.
    /// </summary>
    [Fact]
    public void Whatever_changes_is_seen_in_the_next_picture_and_stays() {
        this[0].SetColour("_Color", red);
        After("rwww", () => { });
        After("rgww", () => this[1].SetColour("_Color", green));
        After("rgwb", () => shown[3].Values.SetColour("_Color", blue));
        After("rgbb", () => ShaderValues.Global.SetColour("_Color", blue));         // only for who has none
        After("rggb", () => { this[2].SetTexture("_MainTex", Plain(green)); ShaderValues.Global.Clear(); });
        // Texture and colour are multiplied: a green texture times the global blue gives black, so
        // the third square seems to vanish.
        After("rg.b", () => ShaderValues.Global.SetColour("_Color", blue));
        After("rgwb", () => { this[2].SetTexture("_MainTex", null); ShaderValues.Global.Clear(); });
        After("wgwb", () => this[0].Clear());
        After("wgwr", () => { shown[3].Values.Clear(); this[3].SetColour("_Color", red); });
        After("wgwg", () => { this[3].Shader = Shader.Find("Unlit/Colour")!; this[3].SetColour("_Color", green); });
        After("w.wg", () => this[1].SetPass("Forward", false));
        After("w.rg", () => shown[2].Values.SetTexture("_MainTex", Plain(red)));    // no instance value, so it is drawn alone
        After("w.gg", () => shown[2].Values.SetTexture("_MainTex", Plain(green)));
        // The renderer's texture is still green, and red times green is black.
        After("w..g", () => this[2].SetColour("_Color", red));
        // With the renderer's values gone the material's own texture counts, which was set to null
        // and is white, so its red shows.
        After("w.rg", () => shown[2].Values.Clear());
        var last = Plain(red);
        After("w.gg", () => { this[2].SetTexture("_MainTex", Plain(green)); this[2].SetColour("_Color", Colour.White); });
        After("w.rg", () => shown[2].Values.SetTexture("_MainTex", last));
        After("w.gg", () => last.DestroyNow());                                     // that of the material counts again

        // Looks twice: in the first picture after the change, and again four frames later, when
        // the draws may come from kept data that could be out of date.
        void After(string expected, Action change) {
            change();
            Assert.Equal(expected, Seen());
            App.RunFrames(4);
            Assert.Equal(expected, Seen());
        }
    }

    [Fact]
    public void Keywords_that_come_with_a_copy_are_seen() {
        var shader = new Shader("marked.glsl", """
            #shader Marked
            #keyword GREEN
            instance colour _Color = vec4(1);
            uniform float _Light = 1;
            #pass Forward
            #vertex
            void main() { gl_Position = toClip(toWorld(vertexPosition)); }
            #fragment
            void main() {
                pixel = _Color * _Light;
            #ifdef GREEN
                pixel = vec4(0, 1, 0, 1);
            #endif
            }
            """);
        // Within each pair, plain and marked or bare and onlyMarked, the keyword is the sole
        // difference. If a copy took over the values but not the keywords, the squares would keep
        // their colours.
        Material plain = new(shader), marked = new(shader), bare = new(shader), onlyMarked = new(shader);
        plain.SetColour("_Color", red);
        marked.CopyFrom(plain);
        marked.SetKeyword("GREEN", true);
        onlyMarked.SetKeyword("GREEN", true);
        shown[0].Values.SetFloat("_Light", 0.9f);               // so that what its draws need is kept with the renderer
        (shown[0].Material, shown[1].Material) = (plain.Copy(), bare);
        App.RunFrames(5);
        Assert.Equal("rwww", Seen());
        shown[0].Material = marked.Copy();
        // Here the material stays the same object and its content is replaced, while the first
        // square gets a new object. Both ways have to be noticed.
        bare.CopyFrom(onlyMarked);
        App.RunFrames(5);
        Assert.Equal("ggww", Seen());
    }

    [Fact]
    public void Meshes_with_the_same_kinds_of_vertices_are_drawn_by_one_call_wherever_they_stand_among_others() {
        var quad = Asset.BuiltIn<Mesh>("Quad")!;
        for (int i = 0; i < 4; i++)
            shown[i].Mesh = new Mesh { Positions = quad.Positions, Uv = i % 2 == 0 ? quad.Uv : [], Indices = quad.Indices, MayShare = true };
        Seen();
        App.RunFrames(3);
        Assert.Equal("wwww", Seen());
        // Drawn strictly in order, the alternating kinds would need four calls; gathered by kind
        // they need two.
        Assert.Equal(2, Gpu.LastFrame.Draws);
    }

    [Fact]
    public void A_shader_that_is_saved_finds_the_values_of_materials_that_it_takes_in_another_way() {
        const string text = """
            #shader Tinted
            uniform colour _Tint = vec4(1);
            #pass Forward
            #vertex
            void main() { gl_Position = toClip(toWorld(vertexPosition)); }
            #fragment
            void main() { pixel = _Tint; }
            """;
        string file = TemporaryFolder + "/tinted.glsl";
        File.WriteAllText(file, text);
        // Has the same name as the file in the source folder that is set below, which ties the
        // shader to the file on disk.
        this[1].Shader = new Shader("tinted.glsl", text);
        this[1].SetColour("_Tint", green);
        Shader.SourceFolder = TemporaryFolder;
        App.RunFrames(5);
        Assert.Equal("wgww", Seen());
        File.WriteAllText(file, text.Replace("uniform", "instance"));
        // Puts the time a second ahead, so that the file counts as newer even if both writes fall
        // into one step of the file system's clock.
        File.SetLastWriteTimeUtc(file, DateTime.UtcNow.AddSeconds(1));
        App.RunFrames(5);
        Assert.Equal("wgww", Seen());
    }

    [Fact]
    public void Things_that_differ_only_in_instance_values_are_one_draw() {
        Colour[] colours = [red, green, blue, Colour.White];
        for (int i = 0; i < 4; i++) this[i].SetColour("_Color", colours[i]);
        App.RunFrames(5);
        Assert.Equal("rgbw", Seen());
        Assert.Equal(1, Gpu.LastFrame.Draws);
        // The white texture changes nothing to be seen, but a texture is no instance value, so
        // this square needs a draw of its own. The rest take one draw if gathered, or two if split
        // around it, hence 2 to 3.
        this[2].SetTexture("_MainTex", Plain(Colour.White));
        App.RunFrames(5);
        Assert.Equal("rgbw", Seen());
        Assert.InRange(Gpu.LastFrame.Draws, 2, 3);
    }

    [Fact]
    public void Things_of_many_colours_are_one_draw_from_their_first_picture_on_and_while_a_colour_changes() {
        Colour[] colours = [red, green, blue, Colour.White];
        App.RunFrames(5);                               // until the first values for every shader are there
        // New materials after the frames above, so nothing is kept for them yet and their very
        // first picture has to be a single draw.
        for (int i = 0; i < 4; i++) {
            shown[i].Material = new(Shader.Find("Unlit/Texture"));
            this[i].SetColour("_Color", colours[i]);
        }
        Assert.Equal("rgbw", Seen());
        Assert.Equal(1, Gpu.LastFrame.Draws);
        // Changes a colour before each of six frames. Kept data has no time to settle, and still
        // the four squares may not fall apart into several draws.
        for (int i = 0; i < 6; i++) {
            this[1].SetColour("_Color", colours[i % 3]);
            Assert.Equal($"r{"rgb"[i % 3]}bw", Seen());
            Assert.Equal(1, Gpu.LastFrame.Draws);
        }
    }

    [Fact]
    public void Things_that_are_one_draw_keep_their_own_colours_when_their_texture_ends() {
        var white = Plain(Colour.White);
        for (int i = 0; i < 4; i++) this[i].SetTexture("_MainTex", white);
        this[0].SetColour("_Color", red);
        App.RunFrames(5);
        Assert.Equal(("rwww", 1), (Seen(), Gpu.LastFrame.Draws));
        // The four materials share this texture. When it ends they fall back to white, and the
        // first square must keep its red while the shared draw is made anew.
        white.DestroyNow();
        Assert.Equal("rwww", Seen());
    }

    [Fact]
    public void A_view_that_has_long_seen_the_same_notices_what_changes() {
        Colour[] colours = [red, green, blue, Colour.White];
        for (int i = 0; i < 4; i++) this[i].SetColour("_Color", colours[i]);
        // The camera sees every layer but 9, so a square can be hidden by moving it there.
        Camera.All[0].Layers = ~(1 << 9);
        After("rgbw", () => { });
        After("rg.w", () => shown[2].SceneObject.Layer = 9);
        After("rgbw", () => shown[2].SceneObject.Layer = 0);
        After(".gbw", () => shown[0].Mesh = null);
        After("rgbw", () => shown[0].Mesh = Asset.BuiltIn<Mesh>("Quad"));
        // Squares 0 and 2 swap places, so from here on the leftmost letter belongs to shown[2] and
        // the third to shown[0].
        After("bgrw", () => (shown[0].Transform.Position, shown[2].Transform.Position) = (shown[2].Transform.Position, shown[0].Transform.Position));
        // Square 1 now shares the blue material of shown[2], which stands on the left.
        After("bbrw", () => shown[1].Material = this[2]);
        After(".brw", () => shown[2].Enabled = false);
        After("gbrw", () => {                           // another one in its place, maybe under the same number
            var next = new SceneObject("square").Add<MeshRenderer>();
            next.Mesh = Asset.BuiltIn<Mesh>("Quad");
            next.Material = new Material(Shader.Find("Unlit/Texture"));
            next.Transform.Position = shown[2].Transform.Position;
            next.Material.SetColour("_Color", green);
        });

        // Waits three frames before the change, so that the view has seen the same picture for a
        // while, then looks at just the next one.
        void After(string expected, Action change) {
            App.RunFrames(3);
            change();
            Assert.Equal(expected, Seen());
        }
    }

    [Fact]
    public void A_list_that_waits_keeps_the_values_of_its_recording() {
        this[0].SetColour("_Color", red);
        App.RunFrames(5);
        var target = new RenderTexture(16, 16);
        using var list = CommandList.Take();
        list.SetTarget(target);
        // Without a camera's transform the quad, scaled to 2, reaches from -1 to 1 and fills the
        // target, so the middle pixel is sure to show it.
        list.SetCamera(Matrix4.Identity, Matrix4.Identity);
        list.Draw(Asset.BuiltIn<Mesh>("Quad")!, Matrix4.Pose(default, Quaternion.Identity, new(2, 2, 1)), this[0]);
        // The recorded material is among those that turn green here. The list must still draw red,
        // so it can't look up the material's values when it runs.
        for (int i = 0; i < 4; i++) {                   // others would take its place
            this[i].SetColour("_Color", green);
            App.RunFrames(3);
        }
        list.Run();
        Assert.Equal(red, Texture2D.CopyOf(target).GetPixel(8, 8));
    }

    /// <summary>
    /// Without a graphics card a shader may run as a shorter program that leaves out what a zero
    /// value switches off. The test waits for such programs, then changes the values they rely on;
    /// the next picture must already be right.
    /// </summary>
    [Fact]
    public void What_comes_to_nothing_is_left_out_without_a_graphics_card_and_is_there_again_at_once() {
        var shader = Asset.Parse<Shader>("""
            #shader Asks
            uniform float _Green = 0;
            uniform float _Blue = 0;
            uniform sampler2D _Picture = white;
            #pass Forward
            #vertex
            void main() { gl_Position = toClip(toWorld(vertexPosition)); }
            #fragment
            void main() {
                pixel = vec4(texture(_Picture, (vec2(0.5) + 0.5) * 0.5).r, 0, 0, 1);
                if (_Green > 0) pixel = vec4(0, _Green, 0, 1);
                if (_Blue != 0 || light._isRain.x > 0) pixel = vec4(0, 0, 1, 1);
            }
            """);
        foreach (var one in shown) one.Material = new(shader);
        this[1].SetFloat("_Green", 1);
        Assert.Equal("rgrr", Seen());
        // The squares have two different sets of values at this point, with _Green at 0 and at 1,
        // and two shorter programs are awaited.
        if (Gpu.IsSoftware) Assert.True(App.RunUntil(() => shader.Programs.ShorterCount == 2));
        Assert.True(App.RunUntil(() => GlContext.Current!.Translations is not { IsBusy: true }));
        Assert.Equal("rgrr", Seen());
        // The branch for _Blue had come to nothing until now, and must be there in the very next
        // picture.
        this[2].SetFloat("_Blue", 1);
        Assert.Equal("rgbr", Seen());
        // A global value can bring back a branch too, here for the four squares at once.
        ShaderValues.Global.SetFloat("_isRain", 1);
        Assert.Equal("bbbb", Seen());
        ShaderValues.Global.Clear();
        this[1].SetFloat("_Green", 0);
        Assert.Equal("rrbr", Seen());
        // The shader shows the picture's red, which is 0 in this colour, so the square turns
        // black. Setting null below brings back the white default.
        this[3].SetTexture("_Picture", Plain(new(0, 1, 1)));
        Assert.Equal("rrb.", Seen());
        this[3].SetTexture("_Picture", null);
        Assert.Equal("rrbr", Seen());
    }

    [Fact]
    public void A_program_that_has_rested_draws_as_before() {
        if (!Gpu.IsSoftware) return;
        var awake = GlContext.Current!.Awake;
        (awake.Most, awake.Unused) = (0, 0);            // whatever a picture doesn't need rests as soon as another one begins
        // One shader has its colour fixed in the code, the other takes it from a uniform's
        // default. So both the code and the values of a program have to survive its rest.
        var shaders = new[] { "pixel = vec4(1, 0, 0, 1);", "pixel = _Colour;" }.Select(static text => Asset.Parse<Shader>($$"""
            #shader Rests
            uniform vec4 _Colour = (0, 1, 0, 1);
            #pass Forward
            #vertex
            void main() { gl_Position = toClip(toWorld(vertexPosition)); }
            #fragment
            void main() { {{text}} }
            """)).ToArray();
        // Each shader has its turn twice with the other in between, so the second time it has to
        // wake up again.
        foreach (var (shader, expected) in new[] { (shaders[0], "rrrr"), (shaders[1], "gggg"), (shaders[0], "rrrr"), (shaders[1], "gggg") }) {
            foreach (var one in shown) one.Material = new(shader);
            Assert.Equal(expected, Seen());
        }
        // Makes sure that programs did rest; otherwise the colours above would prove nothing.
        Assert.True(awake.Rested > 1);
    }
}
