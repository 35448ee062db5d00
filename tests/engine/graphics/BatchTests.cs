/*
 * Tests how many things are drawn by few calls: batches whose instances a job picks from a GPU
 * buffer, and small meshes that share one draw. Each test shows four places side by side in a
 * picture of 64 by 16, reads one pixel in the middle of each and writes the result as four
 * letters, often along with the number of draws. The batch tests fill the buffer by hand, so the
 * byte offsets given to BatchRenderer.Add must match the order in which the numbers are appended.
 * The Show job fills the output that the renderer passes to its callback.
 */
using System.Numerics;
using Engine.Assets;
using Engine.Graphics;
using Engine.Jobs;
using Engine.Maths;
using Engine.Native;
using Engine.Scenes;

namespace Engine.Tests;

public sealed unsafe class BatchTests : EngineTest {
    // Four squares beside each other; sees those whose number is in the mask.
    struct Show : IJob {
        /// <summary>
        /// The callback sets this anew for each view before it runs the job; a pointer kept from an
        /// earlier view would fill the wrong output.
        /// </summary>
        public BatchOutput* Output;
        public uint Batch, Mesh, Material;
        public int Mask;
        public ShadowMode Shadows;

        public void Run() {
            // The lists are taken with the lifetime of a frame, so the job does not free them.
            Output->Ranges = (BatchRange*)NativeHeap.Allocate(sizeof(BatchRange), Lifetime.Frame);
            Output->Draws = (BatchDraw*)NativeHeap.Allocate(sizeof(BatchDraw), Lifetime.Frame);
            Output->Visible = (int*)NativeHeap.Allocate(4 * sizeof(int), Lifetime.Frame);
            // A mask of 0b1011 gives the list 0, 1, 3 and a count of 3. VisibleCount is the write
            // position too, so it has to be zero when the job begins.
            for (int i = 0; i < 4; i++) if ((Mask >> i & 1) != 0) Output->Visible[Output->VisibleCount++] = i;
            Output->Draws[0] = new() { Batch = Batch, Mesh = Mesh, Material = Material, VisibleCount = Output->VisibleCount };
            // Layer 3 is the bit that the callback in Jobs_decide_what_is_seen_of_a_batch looks
            // for in the view's layers.
            Output->Ranges[0] = new() { DrawCount = 1, Layer = 3, RenderLayers = 1, Shadows = Shadows, TakesShadows = true };
            (Output->RangeCount, Output->DrawCount) = (1, 1);
        }
    }

    /// <summary>
    /// 64 by 16 pixels at a half height of 0.5 show an area 4 wide and 1 high, so each unit square
    /// fills 16 by 16 pixels.
    /// </summary>
    public BatchTests() : base(new AppOptions { Mode = AppMode.OffScreen, Width = 64, Height = 16 }) { }

    [Fact]
    public void Instances_are_lit_by_probes_of_their_own() {
        var eye = new SceneObject("eye").Add<Camera>();
        (eye.Orthographic, eye.HalfHeight, eye.Clear, eye.Background) = (true, 0.5f, CameraClear.Colour, Colour.Black);
        eye.Transform.Position = new(2, 0.5f, 0);
        var show = new Show { Mask = 0b1111 };
        // The lambda captures the variable show, so later changes to its mask, mesh or batch take
        // effect in the next frame without a new renderer.
        using var renderer = new BatchRenderer((view, output) => { show.Output = output; return Job.Run(show); });
        (show.Mesh, show.Material) = (renderer.Register(Asset.BuiltIn<Mesh>("Quad")!), renderer.Register(new Material(Shader.Find("Standard"))));

        // Red from all sides, green from the front, blue from behind alone, and blue along the axis that the squares face.
        var numbers = new List<float>();
        // Each probe is 32 floats, 128 bytes, with a single one set at part * 4 + number: 3, 6, 10
        // and 22. Four probes fill 512 bytes, which is why the places begin at 512 below.
        foreach (var (part, number, value) in (ReadOnlySpan<(int, int, float)>)[(0, 3, 1), (1, 2, -1), (2, 2, 1), (5, 2, 1)]) {
            var probe = new float[32];
            probe[part * 4 + number] = value;
            numbers.AddRange(probe);
        }
        // A place is 12 floats: three for each axis, then the position. The centres lie at x 0.5,
        // 1.5, 2.5 and 3.5, the middles of the four fields.
        for (int i = 0; i < 4; i++) numbers.AddRange([1, 0, 0, 0, 1, 0, 0, 0, 1, i + 0.5f, 0.5f, 5]);
        var data = new GpuBuffer(numbers.Count, 4);
        CommandList.Now.Write<float>(data, numbers.ToArray());
        show.Batch = renderer.Add([new(Shader.IdOf("engine_SHCoefficients"), 0), new(Shader.IdOf("engine_ObjectToWorld"), 512)], data);
        (string, int) Seen() {
            App.RunFrames(1);
            var picture = Texture2D.CopyOf(RenderTexture.Screen);
            char Letter(int i) {
                var c = picture.GetPixel(i * 16 + 8, 8);
                return c.R > 0.9f ? 'r' : c.G > 0.9f ? 'g' : c.B > 0.9f ? 'b' : c == Colour.Black ? '.' : '?';
            }
            return (string.Concat(Enumerable.Range(0, 4).Select(Letter)), Gpu.LastFrame.Draws);
        }
        var (seen, draws) = Seen();
        // The third square is lit from behind alone, so its face stays black.
        Assert.Equal("rg.b", seen);

        // So many corners that several threads may share them.
        var quad = Asset.BuiltIn<Mesh>("Quad")!;
        uint simple = show.Mesh;
        // The same triangles are repeated 2500 times, which must alter neither the picture nor the
        // number of draws.
        show.Mesh = renderer.Register(new Mesh {
            Positions = quad.Positions, Normals = quad.Normals, Indices = [.. Enumerable.Repeat(quad.Indices, 2500).SelectMany(static all => all)]
        });
        Assert.Equal(("rg.b", draws), Seen());
        show.Mesh = simple;

        // The last two as a batch of their own, whose places and light begin elsewhere: that is still one draw.
        show.Mask = 0b0011;
        // This copy has the mask 0b0011 as well, but its batch starts two instances later, so its
        // numbers 0 and 1 are the third and fourth square.
        var rest = show;
        using var other = new BatchRenderer((view, output) => { rest.Output = output; return Job.Run(rest); });
        (rest.Mesh, rest.Material) = (other.Register(Asset.BuiltIn<Mesh>("Quad")!), other.Register(renderer.GetMaterial(show.Material)!));
        // Two probes of 128 bytes are skipped to reach 256, and two places of 48 bytes after 512
        // to reach 608.
        rest.Batch = other.Add([new(Shader.IdOf("engine_SHCoefficients"), 256), new(Shader.IdOf("engine_ObjectToWorld"), 608)], data);
        Assert.Equal(("rg.b", draws), Seen());
        other.Remove(rest.Batch);
        Assert.Equal("rg..", Seen().Item1);
    }

    [Fact]
    public void Small_meshes_are_drawn_by_one_call_until_somebody_changes_them() {
        var eye = new SceneObject("eye").Add<Camera>();
        (eye.Orthographic, eye.HalfHeight, eye.Clear, eye.Background) = (true, 0.5f, CameraClear.Colour, Colour.Black);
        eye.Transform.Position = new(2, 0.5f, -5);
        var material = new Material(Shader.Find("Unlit/Colour"));
        // The position is in the vertices themselves and the objects stay at the origin, so a mesh
        // must be changed to move its square.
        Vector3[] SquareAt(float x) => [new(x, 0, 0), new(x, 1, 0), new(x + 1, 1, 0), new(x + 1, 0, 0)];
        MeshRenderer Put(int i) {
            var shown = new SceneObject("square").Add<MeshRenderer>();
            (shown.Mesh, shown.Material) = (new Mesh { Positions = SquareAt(i), Indices = [0, 1, 2, 0, 2, 3], MayShare = true }, material);
            return shown;
        }
        (string, int) Seen() {
            App.RunFrames(1);
            var picture = Texture2D.CopyOf(RenderTexture.Screen);
            return (string.Concat(Enumerable.Range(0, 4).Select(i => picture.GetPixel(i * 16 + 8, 8).R > 0.9f ? 'x' : '.')), Gpu.LastFrame.Draws);
        }
        var squares = Enumerable.Range(0, 3).Select(Put).ToArray();
        var (seen, draws) = Seen();
        Assert.Equal("xxx.", seen);
        squares[1].Mesh!.Positions = SquareAt(3);
        // The changed mesh leaves the shared draw. As it lies between the others in order, they no
        // longer join: three draws instead of one.
        Assert.Equal(("x.xx", draws + 2), Seen());      // it stands between the two others
        squares[0].Mesh!.DestroyNow();
        // With the first square gone, two separate draws remain, one more than at the beginning.
        Assert.Equal(("..xx", draws + 1), Seen());
        Put(1);                                         // where the first one lay
        Assert.Equal(".xxx", Seen().Item1);
        squares[2].Mesh!.DropData();
        // Dropping the mesh's data must not take away what is already there to be drawn.
        Assert.Equal(".xxx", Seen().Item1);
    }

    [Fact]
    public void Jobs_decide_what_is_seen_of_a_batch() {
        var eye = new SceneObject("eye").Add<Camera>();
        (eye.Orthographic, eye.HalfHeight, eye.Clear, eye.Background) = (true, 0.5f, CameraClear.Colour, Colour.Black);
        eye.Transform.Position = new(2, 0.5f, 0);
        // _Tint is declared per instance and written out unlit, so the colour of a pixel tells
        // which instance's data was read.
        var material = new Material(new Shader("tinted.glsl", """
            #shader Tinted
            instance vec4 _Tint = vec4(1, 1, 1, 1);
            #pass Forward
            #vertex
            void main() { gl_Position = toClip(toWorld(vertexPosition)); }
            #fragment
            void main() { pixel = _Tint; }
            """));
        var show = new Show { Mask = 0b1011 };
        int asked = 0;
        using var renderer = new BatchRenderer((view, output) => {
            asked++;
            // A view without layer 3 gets no job, and its output stays as it came, with nothing to
            // draw.
            if ((view.Layers.Bits >> 3 & 1) == 0) return default;
            Assert.Equal(6, view.Planes.Length);
            show.Output = output;
            return Job.Run(show);
        });
        var quad = Asset.BuiltIn<Mesh>("Quad")!;
        (show.Mesh, show.Material) = (renderer.Register(quad), renderer.Register(material));
        Assert.Equal(show.Mesh, renderer.Register(quad));
        // The mesh was registered twice under one number, so giving it back once must leave it
        // usable for the draws below.
        renderer.UnregisterMesh(show.Mesh);

        // 32 bytes that belong to others, four tints, four places.
        var data = new GpuBuffer(32 + 4 * 16 + 4 * 48, 1);
        // Eight zeros are the 32 foreign bytes. Add is told to start at 32, so its offsets 0 and
        // 64 mean bytes 32 and 96 of the buffer.
        var numbers = new List<float>(new float[8]);
        foreach (var c in (Colour[])[new(1, 0, 0), new(0, 1, 0), new(0, 0, 1), new(1, 1, 0)]) numbers.AddRange([c.R, c.G, c.B, 1]);
        for (int i = 0; i < 4; i++) numbers.AddRange([1, 0, 0, 0, 1, 0, 0, 0, 1, i + 0.5f, 0.5f, 5]);
        CommandList.Now.Write<float>(data, numbers.ToArray());
        show.Batch = renderer.Add([new(Shader.IdOf("_Tint"), 0), new(Shader.IdOf("engine_ObjectToWorld"), 64)], data, 32);

        string Seen() {
            App.RunFrames(1);
            var picture = Texture2D.CopyOf(RenderTexture.Screen);
            char Letter(int i) {
                var c = picture.GetPixel(i * 16 + 8, 8);
                return c.R > 0.5f ? c.G > 0.5f ? 'y' : 'r' : c.G > 0.5f ? 'g' : c.B > 0.5f ? 'b' : '.';
            }
            return string.Concat(Enumerable.Range(0, 4).Select(Letter));
        }
        // Mask 0b1011 leaves out the third instance, the blue one.
        Assert.Equal("rg.y", Seen());
        show.Mask = 0b0100;
        Assert.Equal("..b.", Seen());
        show.Shadows = ShadowMode.Only;
        Assert.Equal("....", Seen());
        (show.Shadows, eye.Layers) = (ShadowMode.On, 1);
        Assert.Equal("....", Seen());
        // -1 sets every layer bit, so the view takes layer 3 again and the empty picture that
        // follows is due to the missing material.
        eye.Layers = -1;
        renderer.UnregisterMaterial(show.Material);
        Assert.Equal("....", Seen());
        // One call for each of the five pictures, including the one whose layers left the batch
        // out and the one without a material.
        Assert.Equal(5, asked);
        Assert.Throws<ArgumentException>(() => renderer.Add([new(1, 8)], data));
    }
}
