/*
 * Checks the grass renderer by its picture: grass is put on known pixels, a frame is drawn off
 * screen and the pixels are read back. The constructor sets up a camera, the grass feature of the
 * render path and a config with a square mesh and the Paint shader. Add builds a piece of grass
 * with its chunks and tree and hands it over; Seen draws a frame and lists the places that show.
 * The tests add and remove pieces, move the camera or fill the texture, and compare those lists.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Native;
using Engine.Scenes;
using Engine.Tests;
using Format;
using Vexmoor;
using Vexmoor.CustomScene.Runtime.Grass;

namespace Stage.Tests;

/// <summary>Squares of a metre as grass, before a camera that sees 16 x 4 metres in as many pixels.</summary>
public sealed unsafe class GrassRendererTests : EngineTest {
    /// <summary>
    /// One unit of the world is one pixel, as a height of 4 is seen in 4 pixels. Places run from 0
    /// to 63, so 20 is column 4 of row 1.
    /// </summary>
    const int Wide = 16, High = 4;

    // Each shows its own colour, so that a wrong place in the texture is seen.
    const string Paint = """
        #shader Grass
        #cull off
        varying vec4 tint;
        #pass Forward
        #vertex
        uniform sampler2D _GrassDataTexture = black;
        uniform int _GrassVisibleOffset;
        uniform GrassVisibilityBuffer { ivec4 grassInView[1024]; };
        void main() {
            int entry = _GrassVisibleOffset + instanceNumber, slot = grassInView[entry / 4][entry % 4], across = textureSize(_GrassDataTexture, 0).x / 2;
            ivec2 at = ivec2(slot % across, slot / across) * 2;
            vec4 p = vec4(vertexPosition, 1);
            uvec4 rest = floatBitsToUint(texelFetch(_GrassDataTexture, at + 1, 0));
            tint = vec4(unpackHalf2x16(rest.x), unpackHalf2x16(rest.y));
            vec4 x = texelFetch(_GrassDataTexture, at, 0);
            vec4 y = texelFetch(_GrassDataTexture, at + ivec2(1, 0), 0);
            vec4 z = texelFetch(_GrassDataTexture, at + ivec2(0, 1), 0);
            gl_Position = toClip(vec3(dot(x, p), dot(y, p), dot(z, p)));
        }
        #fragment
        void main() { pixel = vec4(toLinear(tint.rgb), 1); }
        """;

    readonly GrassRenderer grass = new();
    readonly Camera eye;
    /// <summary>
    /// Layers stay open until Dispose, as the records given to the renderer were read from them.
    /// </summary>
    readonly List<DataLayer> layers = [];

    public GrassRendererTests() : base(new AppOptions { Mode = AppMode.OffScreen, Width = Wide, Height = High }) {
        eye = new SceneObject("eye").Add<Camera>();
        (eye.Orthographic, eye.HalfHeight, eye.Clear, eye.Background) = (true, High / 2f, CameraClear.Colour, Colour.Black);
        // Over the middle of the picture, so that the world's origin falls on its lower left
        // corner.
        eye.Transform.Position = new(Wide / 2f, High / 2f, -5);
        RenderPipeline.Current.Paths[0].Features.Add(new Vexmoor.CustomScene.Runtime.CustomGrassRenderFeature());
        var square = new Mesh { Positions = [new(0, 0, 0), new(0, 1, 0), new(1, 1, 0), new(1, 0, 0)], Indices = [0, 1, 2, 0, 2, 3] };
        // Entries 0 and 1 use the same square but count as different meshes. Entry 2 asks for
        // asset 7, which is not among the assets below.
        var config = Open(new GrassStreamingConfigData.Source {
            MeshDatas = [new() { MeshIndex = 0 }, new() { MeshIndex = 0 }, new() { MeshIndex = 7 }],
            MaterialDatas = [new() {
                ShaderAssetIndex = 1, RenderQueue = -1, VectorProperties = [], FloatProperties = new() { ["_GrassFar"] = 150 },
                TextureProperties = [], TextureScales = [], TextureOffsets = [], Keywords = [],
            }],
        }).GetRootObject<GrassStreamingConfigData>();
        // Paint reads each grass from 2 x 2 texels: three rows of its matrix, then its colour as
        // four halves. Its list of visible grass has 1024 x 4 = 4096 entries, so a draw can't show
        // more than that.
        grass.Initialize(config, new() { assets = [new() { index = 0, asset = square }, new() { index = 1, asset = Asset.Parse<Shader>(Paint) }] });
    }

    public override void Dispose() {
        // The renderer goes before the layers that its records came from.
        grass.Dispose();
        foreach (var layer in layers) layer.Dispose();
        base.Dispose();
    }

    /// <summary>
    /// Takes a record through the real file format: written to bytes, copied to native memory and
    /// opened from there.
    /// </summary>
    DataLayer Open(RecordSource record) {
        byte[] bytes = DataFileWriter.Write(record);
        var memory = NativeHeap.Allocate(bytes.Length, clear: false);
        bytes.CopyTo(new Span<byte>(memory, bytes.Length));
        using var file = DataFile.FromUnmanagedBuffer((nint)memory, bytes.Length, true);
        layers.Add(file.GetDataLayer(0));
        return layers[^1];
    }

    /// <summary>A chunk for each run of places; a place counts from the lower left pixel, row by row. The colour tells where it is.</summary>
    int Add(int mesh, params int[][] chunks) {
        // Place -1000 gives column -8 and row -62, far below the picture, so such grass fills room
        // without being seen.
        var items = chunks.SelectMany(static c => c).Select(static at => new GrassItemData.Source {
            Matrix = Matrix4.Pose(new(at % Wide, at / Wide, 0), Quaternion.Identity, Vector3.One), Color = ColourOf(at), Normal = Vector3.UnitY,
        }).ToList();
        var nodes = new List<BvhNodeData.Source>();
        int first = 0;
        var runs = new List<GrassChunkData.Source>();
        for (int i = 0; i < chunks.Length; i++) {
            // The tree is a chain. Node 2i spans everything and leads to the leaf of chunk i at 2i
            // + 1 and to the next link at 2i + 2, or to -1 after the last chunk. Two chunks give
            // link 0, leaf 1, link 2, leaf 3.
            nodes.Add(new() { Extents = new(1e6f), LeftNode = i * 2 + 1, RightNode = i + 1 < chunks.Length ? i * 2 + 2 : -1, DataIndex = -1 });
            // The box of a leaf covers only the first place of its chunk, so the whole chunk is
            // judged by that one.
            var centre = new Vector3(chunks[i][0] % Wide + 0.5f, chunks[i][0] / Wide + 0.5f, 0);
            nodes.Add(new() { Center = centre, Extents = new(0.5f), LeftNode = -1, RightNode = -1, DataIndex = i });
            runs.Add(new() { GrassOffset = first, GrassCount = chunks[i].Length });
            first += chunks[i].Length;
        }
        return grass.AddGrassData(Open(new GrassData.Source {
            Grasses = items, GrassChunkData = runs, BvhTreeData = [new() { Node = nodes }],
            GrassLayerData = [new() { MeshDataIndex = mesh, GrassCount = items.Count }]
        }).GetRootObject<GrassData>());
    }

    /// <summary>
    /// Blue is full, so grass can't be taken for the black background. Neighbours differ by 1/32,
    /// about 0.031, which is more than the 0.02 that Seen lets pass.
    /// </summary>
    static Colour ColourOf(int at) => new((at % Wide + 1) / 32f, (at / Wide + 1) / 32f, 1);

    /// <summary>The pixels that show the grass which belongs there.</summary>
    List<int> Seen() {
        App.RunFrames(1);
        var picture = Texture2D.CopyOf(RenderTexture.Screen);
        var seen = new List<int>();
        // Goes through the pixels in rising order, so the expected lists must be sorted.
        for (int at = 0; at < Wide * High; at++) {
            Colour is_ = picture.GetPixel(at % Wide, at / Wide), due = ColourOf(at);
            if (is_ == Colour.Black) continue;
            Assert.True(Math.Abs(is_.R - due.R) + Math.Abs(is_.G - due.G) < 0.02f, $"another grass at {at}: {is_}");
            seen.Add(at);
        }
        return seen;
    }

    [Fact]
    public void Pieces_come_and_go_and_share_their_draws() {
        int a = Add(0, [1, 2], [20]), b = Add(0, [5]), c = Add(1, [7, 8]);
        Assert.Equal((0, 1, 2), (a, b, c));
        Assert.Equal([1, 2, 5, 7, 8, 20], Seen());
        // Mesh entry 0 has 3 grasses of the first piece and 1 of the second in one draw; entry 1
        // has its 2 in another.
        Assert.Equal(["DrawMany 4", "DrawMany 2"], Draws());
        foreach (int piece in new[] { a, b, c }) grass.RemoveGrassProxy(piece);
        Assert.Empty(Seen());
        Assert.Equal(2, Add(1, [9]));                   // the number that was free last
        Assert.Equal([9], Seen());
        // An empty record gets no number, and removing a number that was never given out must do
        // no harm.
        Assert.Equal(-1, grass.AddGrassData(default));
        grass.RemoveGrassProxy(77);
        Add(2, [11]);                                   // its mesh is missing
        Assert.Equal([9], Seen());
        // 85 metres away, within the 150 of _GrassFar. The camera is orthographic, so the grass
        // stays on the same pixel.
        eye.Transform.Position -= new Vector3(0, 0, 80);
        Assert.Equal([9], Seen());
        eye.Transform.Position -= new Vector3(0, 0, 80);        // farther off than its material draws any
        Assert.Empty(Seen());
        // Back to a depth of 5 but 100 metres to the side: near enough to draw, yet out of view.
        eye.Transform.Position += new Vector3(100, 0, 160);
        Assert.Empty(Seen());
    }

    static IEnumerable<string> Draws() {
        // The trace is filled only while a list is set, so it is set for this one frame and taken
        // away again.
        CommandList.Trace = [];
        App.RunFrames(1);
        var lines = CommandList.Trace;
        CommandList.Trace = null;
        // Keeps the first two words of a line, the command and its number of instances.
        return lines.Where(static l => l.StartsWith("DrawMany", StringComparison.Ordinal)).Select(static l => string.Join(' ', l.Split(' ')[..2]));
    }

    /// <summary>More than a draw can list, and more than the texture holds at first.</summary>
    [Fact]
    public void None_is_lost_when_there_is_much_of_it() {
        Add(0, [3]);
        Assert.Equal([3], Seen());
        // With place 3 there are 9002 grasses to show, which takes at least three lists of 4096.
        // Place 17 comes last, so it is lost if the final, partly filled draw goes wrong.
        Add(0, [.. Enumerable.Repeat(0, 9000), 17], [.. Enumerable.Repeat(-1000, 70_000)]);
        Add(1, [.. Enumerable.Repeat(63, 5000), 40]);
        // Place 3 was added before the texture had to grow, so its data must outlive the change.
        Assert.Equal([0, 3, 17, 40, 63], Seen());
        Add(0, [50]);
        Assert.Equal([0, 3, 17, 40, 50, 63], Seen());
    }

    [Fact]
    public void Beyond_the_last_place_pieces_stay_bare_until_others_go() {
        // This piece takes 1,048,571 places and the next wants 21 more, which no longer fit.
        int huge = Add(0, [5, .. Enumerable.Repeat(-1000, 1_048_570)]);
        Add(0, [6, .. Enumerable.Repeat(-1000, 20)]);
        Assert.Equal([5], Seen());
        Assert.Contains("stay bare", TakeError());
        grass.RemoveGrassProxy(huge);
        // The piece that stayed bare is not added again: the renderer must have kept it and found
        // it room.
        Assert.Equal([6], Seen());
    }
}
