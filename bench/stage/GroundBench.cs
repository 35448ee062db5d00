/*
 * Measures two things that follow a viewer: grass that is culled by a tree of boxes, and ground
 * colliders that are baked round a player. For the grass, Field and Renderer build records, Open
 * turns them into data layers in native memory, and Look culls and records the commands for one
 * view. The list of layers is shared by all of these and has to outlive the renderers. The ground
 * part needs no data layer: it makes a height map and moves the point that the collider manager
 * asks for.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using Engine;
using Engine.Assets;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Maths;
using Engine.Native;
using Engine.Scenes;
using Format;
using Vexmoor;
using Vexmoor.CustomScene.Runtime.Grass;
using Vexmoor.TerrainColliderBake;

namespace Bench.Stage;

public static unsafe class GroundBench {
    const int Piece = 4096, Chunk = 64;

    [Bench("stage/grass", "a million grasses in 250 pieces, of which 4,096 are in view, beside those 4,096 alone")]
    public static void Grass(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.OffScreen, Width = 320, Height = 180 });
        var layers = new List<DataLayer>();
        using var all = Renderer(layers);
        using var few = Renderer(layers);
        try {
            // The eye looks straight down on the 64 x 64 metres round (32, 32), which is just the
            // field at left = 0. The next field starts at x = 100, so the other 249 cost only
            // their culling.
            var eye = new SceneObject("eye").Add<Camera>();
            (eye.Orthographic, eye.HalfHeight, eye.Aspect, eye.Far) = (true, 32, 1, 100);
            eye.Transform.SetPose(new(32, 50, 32), Quaternion.Euler(90, 0, 0));
            for (int i = 0; i < 250; i++) all.AddGrassData(Field(layers, i * 100));
            few.AddGrassData(Field(layers, 0));
            report.Compare("what a view sees of a million", () => Look(all, eye), "of 4,096", () => Look(few, eye));
            report.Allocated("that view", () => Look(all, eye), 20);
            var more = Field(layers, 5000);
            // Pieces 0 to 249 are there already, so the one that is added gets number 250, and
            // removing that number leaves the same state for the next run. A change to the count
            // in the loop above has to be made here too.
            report.Time("the same, and a piece of 4,096 has come or gone", () => {
                all.RemoveGrassProxy(all.AddGrassData(more));
                all.AddGrassData(more);
                Look(all, eye);
                all.RemoveGrassProxy(250);
            });
        } finally {
            // The using declarations act only at the end of the method, after App.Stop. The
            // renderers are therefore disposed here, before the layers that they were given and
            // before the engine stops; Dispose is called on them a second time later.
            all.Dispose();
            few.Dispose();
            foreach (var layer in layers) layer.Dispose();
            App.Stop();
        }
    }

    static int Look(GrassRenderer grass, Camera eye) {
        using var commands = CommandList.Take();
        grass.Culling(eye);
        grass.GenerateCommandBuffer(commands);
        return 0;
    }

    static GrassRenderer Renderer(List<DataLayer> layers) {
        var grass = new GrassRenderer();
        // The indices tie the two lists together: mesh 0 is the quad and shader 1 the one that the
        // material names.
        grass.Initialize(Open(layers, new GrassStreamingConfigData.Source {
            MeshDatas = [new() { MeshIndex = 0 }],
            MaterialDatas = [new() {
                ShaderAssetIndex = 1, RenderQueue = -1, VectorProperties = [], FloatProperties = [],
                TextureProperties = [], TextureScales = [], TextureOffsets = [], Keywords = [],
            }],
        }).GetRootObject<GrassStreamingConfigData>(), new() {
            assets = [new() { index = 0, asset = Asset.BuiltIn<Mesh>("Quad")! }, new() { index = 1, asset = Shader.Find("Unlit/Colour")! }],
        });
        return grass;
    }

    /// <summary>
    /// Writes a record, copies it to native memory and opens it from there. The file is disposed on
    /// return while its first layer lives on in the list, which makes the caller its owner.
    /// </summary>
    static DataLayer Open(List<DataLayer> layers, RecordSource record) {
        byte[] bytes = DataFileWriter.Write(record);
        var memory = NativeHeap.Allocate(bytes.Length, clear: false);
        bytes.CopyTo(new Span<byte>(memory, bytes.Length));
        using var file = DataFile.FromUnmanagedBuffer((nint)memory, bytes.Length, true);
        layers.Add(file.GetDataLayer(0));
        return layers[^1];
    }

    // 64 x 64 metres with a grass on each, in chunks of a row.
    static GrassData Field(List<DataLayer> layers, int left) {
        // The tree is a chain. Row i has its leaf at 2i + 1, and the node at 2i + 2 holds all
        // later rows, so row 0 is node 1 and the rest hang from node 2 with children 3 and 4.
        var nodes = new List<BvhNodeData.Source> { new() { Center = new(left + 32, 0, 32), Extents = new(32), LeftNode = 1, RightNode = 2, DataIndex = -1 } };
        for (int i = 0; i < Piece / Chunk; i++) {       // a row, and the rest of them
            nodes.Add(new() { Center = new(left + 32, 0, i + 0.5f), Extents = new(32, 1, 0.5f), LeftNode = -1, RightNode = -1, DataIndex = i });
            // Count is read before Add puts the node in, so Count + 1 is the place after it. The
            // last two rows, 62 and 63, are both children of node 124, at 125 and 126, and need no
            // node between them.
            if (i + 2 < Piece / Chunk)
                nodes.Add(new() { Center = new(left + 32, 0, 32), Extents = new(32), LeftNode = nodes.Count + 1, RightNode = nodes.Count + 2, DataIndex = -1 });
        }
        return Open(layers, new GrassData.Source {
            Grasses = [.. Enumerable.Range(0, Piece).Select(i => new GrassItemData.Source {
                Matrix = Matrix4.Pose(new(left + i % Chunk, 0, i / Chunk), Quaternion.Identity, Vector3.One),
                Color = Colour.White, Normal = Vector3.UnitY,
            })],
            GrassChunkData = [.. Enumerable.Range(0, Piece / Chunk).Select(static i => new GrassChunkData.Source {
                GrassOffset = i * Chunk, GrassCount = Chunk,
            })],
            BvhTreeData = [new() { Node = nodes }], GrassLayerData = [new() { GrassCount = Piece }]
        }).GetRootObject<GrassData>();
    }

    [Bench("stage/ground", "the ground round a player who jumps across 4 kilometres, with a height for each metre")]
    public static void Ground(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.OffScreen, Width = 64, Height = 64 });
        try {
            // 4,096 metres with a height at each end of every metre make 4,097 samples.
            const int side = 4097;
            var map = new Texture2D(side, side, TextureFormat.R16, linear: true);
            var heights = MemoryMarshal.Cast<byte, ushort>(map.Pixels.Span);
            // The waves stay between 11,000 and 29,000, which fits a ushort.
            for (int i = 0; i < heights.Length; i++) heights[i] = (ushort)(MathF.Sin(i % side * 0.05f) * MathF.Cos(i / side * 0.03f) * 9000 + 20000);
            Vector3 player = new(2000, 0, 2000);
            // The lambda captures the variable and not its value, so the manager sees a jump as
            // soon as player.X is set.
            var context = new ColliderBakeContext {
                TerrainSize = new(4096), TerrainHeight = 360, PatchSize = 5, HeightMapWidth = side, HeightMapHeight = side,
                GridPixelSizeX = 17, GridPixelSizeZ = 17, OnGetCenterPosition = () => player,
            };
            using var manager = new TerrainColliderManager(context);
            manager.SetHeightMap(map);
            report.Time("a jump until she stands", () => {
                // She goes to 3000 first and then to and fro between 1000 and 3000. A ray from
                // 500, above the highest ground of 360, tells when there is a collider under her.
                player.X = player.X > 2000 ? 1000 : 3000;
                do manager.Update(); while (!Physics.RayCast(new(player with { Y = 500 }, -Vector3.UnitY), out _));
            });
            // Lets the work that the last jump left behind run out before the update at rest is
            // measured.
            for (int i = 0; i < 200; i++) {
                manager.Update();
                App.RunFrames(1);
            }
            report.Time("an update when she stays", manager.Update);
            report.Allocated("that update", manager.Update);
        } finally { App.Stop(); }
    }
}
