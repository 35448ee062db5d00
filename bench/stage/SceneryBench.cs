/*
 * Measures a streamed world of 100,000 small cubes: culling, updates, moving, coming and going,
 * and whole pictures beside bare OpenGL. Files stands behind ResMgr and hands out the world's data
 * from memory at once, so it has to be set before the manager is initialized. PlaceOf and ColourOf
 * depend on nothing but their arguments, which lets the data, the plain loop and the bare drawing
 * rebuild the same world separately. Cull and Loop count what a view sees in two ways, and Frame
 * is the one step that most other measurements repeat.
 */
using System.Globalization;
using System.Numerics;
using System.Runtime.InteropServices;
using Bench.Graphics;
using Builder;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Jobs;
using Engine.Maths;
using Engine.Native;
using Engine.Scenes;
using Format;
using Vexmoor;
using Vexmoor.Base;
using Vexmoor.CustomScene.Runtime;
using Colour = Engine.Maths.Colour;

namespace Bench.Stage;

public static unsafe class SceneryBench {
    /// <summary>
    /// A thing's mesh is (piece + i) % 50 and its material i * 7 % 10. Within a piece both repeat
    /// after 50 things, which makes 50 pairs; over the pieces each mesh meets all 10 materials,
    /// which makes the 500 batches.
    /// </summary>
    const int Side = 20, Pieces = Side * Side, InPiece = 250, Meshes = 50, Materials = 10;
    const float Piece = 50;

    [Bench("stage/scenery", "100,000 static things in 400 pieces of a world, joined into 500 batches")]
    public static void Run(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.OffScreen, Width = 640, Height = 360 });
        ResMgr.Instance.Init(new Files());
        var quality = new QualityManager();
        quality.ChangeQuality(0);
        var manager = new SubsceneManager("world", quality, false);
        var bounds = new NativeArray<AABB>(Pieces * InPiece);
        try {
            manager.Initialize("world_core.zksf", "world_resources.asset", null, null);
            for (int i = 0; i < Pieces; i++) manager.LoadSubscene(i, "piece", "world", i, null, null);
            // The same places as in the data, in the order piece * InPiece + thing, so the first
            // 250 are those of piece 0.
            for (int i = 0; i < bounds.Length; i++) bounds[i] = new(PlaceOf(i / InPiece, i % InPiece), new(0.5f));
            manager.Update();
            var eye = new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>();
            eye.Far = 400;
            eye.Transform.SetPose(new(0, 12, -200), Quaternion.Euler(8, 20, 0));
            App.RunFrames(5);

            var planes = new Vector4[6];
            eye.GetPlanes(planes);
            var seen = new List<BatchRenderer.Seen>();
            report.Compare("culling with lists of draws", () => Cull(planes, seen), "a plain loop over all bounds on all cores", () => Loop(planes, bounds));
            // The numbers are from the frames run above, as culling alone draws nothing.
            report.Line($"{Gpu.LastFrame.Draws} draws, {Gpu.LastFrame.Triangles} triangles");
            report.Time("the late update", manager.Update);
            report.Time("a frame in which nothing moves", () => Frame(manager));
            var proxy = manager.Renderer!.GetSubsceneProxies()[0];
            float turn = 0;
            // The angle grows with each call, so no call sets a transform that is there already.
            // Piece 0 lies at x and z from -500 to -450, behind the eye: this measures the moving
            // and not the drawing of what moved.
            void Move() {
                turn += 0.1f;
                for (int i = 0; i < InPiece; i++) proxy.SetMeshRendererTransform(i, bounds[i].Center, Quaternion.Euler(0, turn, 0), Vector3.One);
                Frame(manager);
            }
            report.Time("a frame in which 250 move", Move);
            report.Allocated("that frame", Move, 20);
            Subscene? more = null;
            // Loads a second copy of piece 0 and unloads it on the next call, so the state
            // alternates however often it is run.
            void ComeOrGo() {
                if (more == null) more = manager.LoadSubscene(0, "piece", "world", 0, null, null);
                else {
                    manager.UnloadSubscene(more);
                    more = null;
                }
                Frame(manager);
            }
            report.Time("a frame in which a piece of 250 comes or goes", ComeOrGo);
            // ComeOrGo is sent twice to get one of each. Which comes first depends on how many
            // calls the measurement above made.
            report.Line($"to the graphics card go {Sent(() => Frame(manager))} bytes when nothing moves, {Sent(Move)} when 250 move, "
                + $"{Sent(ComeOrGo)} and {Sent(ComeOrGo)} when 250 come and go");
        } finally {
            // What uses goes before what it uses: the manager was given the quality and loads
            // through ResMgr, and the engine stops last.
            manager.Dispose();
            quality.Dispose();
            bounds.Dispose();
            ResMgr.Instance.Init(null);
            App.Stop();
        }
    }

    [Bench("stage/pictures", "pictures of the same world, beside bare OpenGL that draws what is seen of it in one call", NeedsPictures = true)]
    public static void Pictures(BenchReport report) {
        const int width = 1280, height = 720;
        App.Start(new AppOptions { Mode = AppMode.OffScreen, Width = width, Height = height });
        ResMgr.Instance.Init(new Files());
        var quality = new QualityManager();
        quality.ChangeQuality(0);
        var manager = new SubsceneManager("world", quality, false);
        try {
            manager.Initialize("world_core.zksf", "world_resources.asset", null, null);
            for (int i = 0; i < Pieces; i++) manager.LoadSubscene(i, "piece", "world", i, null, null);
            var eye = new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>();
            (eye.Far, eye.Clear, eye.Background) = (400, CameraClear.Colour, Colour.Black);
            eye.Transform.SetPose(new(0, 12, -200), Quaternion.Euler(8, 20, 0));
            for (int i = 0; i < 10; i++) Frame(manager);

            var planes = new Vector4[6];
            eye.GetPlanes(planes);
            using var view = new NativeArray<Vector4>(planes.Length);
            planes.CopyTo(view.Span);
            // Picks the things by the same planes and the same half size of 0.5 as the world's own
            // boxes, so the bare drawing gets what the eye can see and nothing else.
            var seen = Enumerable.Range(0, Pieces * InPiece)
                .Where(i => FrustumPlanes.Intersect(view, new(PlaceOf(i / InPiece, i % InPiece), new(0.5f))) != FrustumPlanes.IntersectResult.Out)
                .ToArray();
            // The colour repeats the rule by which Files deals out materials. If one of them
            // changes, the pictures no longer match.
            using var bare = new BareLoop([.. seen.Select(static i => Matrix4.Pose(PlaceOf(i / InPiece, i % InPiece), Quaternion.Identity, Vector3.One))],
                [.. seen.Select(static i => ColourOf(i % InPiece * 7 % Materials))], eye);
            report.Line($"{bare.Difference():0.00%} of the picture differs");
            report.Compare("a picture", () => {
                Frame(manager);
                return Gpu.LastFrame.Triangles;
            }, "bare OpenGL", bare.Frame);
            report.Line($"{Gpu.LastFrame.Draws} draws, {Gpu.LastFrame.Triangles} triangles, {seen.Length} things");
        } finally {
            manager.Dispose();
            quality.Dispose();
            ResMgr.Instance.Init(null);
            App.Stop();
        }
    }

    /// <summary>
    /// Ten different colours for 0 to 9: material 7 gives 0.3 + 2 * 0.15 = 0.6 for red and 0.3 + 1
    /// * 0.3 = 0.6 for green.
    /// </summary>
    static Colour ColourOf(int material) => new(0.3f + material % 5 * 0.15f, 0.3f + material / 5 * 0.3f, 0.6f);

    static void Frame(SubsceneManager manager) {
        manager.Update();
        App.RunFrames(1);
    }

    // What is written there anew; the rest is moved within its buffer.
    static int Sent(Action frame) {
        var trace = CommandList.Trace = [];
        frame();
        CommandList.Trace = null;
        return trace
            .Where(static line => line.StartsWith("Write Upload data+", StringComparison.Ordinal))
            .Sum(static line => int.Parse(line.Split(' ')[^1], CultureInfo.InvariantCulture));
    }

    static int Cull(Vector4[] planes, List<BatchRenderer.Seen> seen) {
        // The change stays in the caller's array and adds up, 1 after 1,000 calls; Loop reads the
        // same array.
        planes[5].W += 0.001f;                          // a view that stays the same isn't worked out again
        BatchRenderer.Cull(planes, -1, false, seen);
        // The output is written by the job and can't be read before it is done.
        seen[0].Job.Wait();
        var output = *seen[0].Output;
        int count = 0;
        for (int i = 0; i < output.DrawCount; i++) count += output.Draws[i].VisibleCount;
        seen.Clear();
        // No engine frame runs here, so the frame's memory is ended by hand, after the last read
        // from it.
        NativeHeap.EndFrame();
        return count;
    }

    static int Loop(Vector4[] planes, NativeArray<AABB> bounds) {
        var view = new NativeArray<Vector4>(planes.Length, Lifetime.Frame);
        planes.CopyTo(view.Span);
        // Visible needn't be cleared, since in each part only as many entries count as Counts
        // says.
        var job = new LoopJob {
            Planes = view, Bounds = bounds,
            Visible = new(bounds.Length, Lifetime.Frame, clear: false), Counts = new(bounds.Length / LoopJob.Part, Lifetime.Frame),
        };
        Job.Each(job, job.Counts.Length, 1).Wait();
        int count = 0;
        foreach (int part in job.Counts) count += part;
        NativeHeap.EndFrame();
        return count;
    }

    struct LoopJob : IItemJob {
        /// <summary>
        /// The bounds have to be a multiple of this, or the rest would be left out: 100,000 make
        /// 100 parts.
        /// </summary>
        public const int Part = 1000;
        public NativeArray<Vector4> Planes;
        public NativeArray<AABB> Bounds;
        public NativeArray<int> Visible, Counts;

        public void Run(int index) {
            int count = 0;
            // Part 3 reads and writes 3000 to 3999 only, so the parts need no lock. What is seen
            // is packed at the start of its part.
            for (int i = index * Part; i < (index + 1) * Part; i++)
                if (FrustumPlanes.Intersect(Planes, Bounds[i]) != FrustumPlanes.IntersectResult.Out) Visible[index * Part + count++] = i;
            Counts[index] = count;
        }
    }

    static Vector3 PlaceOf(int piece, int thing) {
        // A seed for each thing, from 1 to 100,000, gives the same place on every call. Piece 399
        // has column and row 19, so its things lie from 450 to 500 in x and z.
        var random = new RandomSource((uint)(piece * InPiece + thing + 1));
        return new((piece % Side - Side / 2 + random.Range(0f, 1f)) * Piece, random.Range(0f, 4f), (piece / Side - Side / 2 + random.Range(0f, 1f)) * Piece);
    }

    /// <summary>Everything that the pieces are made of, there at once.</summary>
    sealed class Files : IVexaResManagerImpl {
        readonly byte[] core = DataFileWriter.Write(new LevelStreamingData.Source {
            TerrainNames = [], Qualities = ["all"], InstanceLightmaps = [], InstanceShadowmasks = [],
        });
        readonly byte[] pieces;
        readonly CustomAssets assets = new();

        public Files() {
            var materials = Enumerable.Range(1, Materials).Select(static id => new MaterialData.Source {
                MaterialID = id, ShaderName = "Unlit/Colour", RenderQueue = -1, VectorProperties = new() { ["_Color"] = ColourOf(id - 1) }
            }).ToArray();
            // One file for all 400 pieces, in the order of the numbers that LoadSubscene is called
            // with.
            pieces = DataFileWriter.Write([.. Enumerable.Range(0, Pieces).Select(piece => {
                var renderers = Enumerable.Range(0, InPiece).Select(i => new MeshRendererData.Source {
                    Position = PlaceOf(piece, i), Scale = Vector3.One,
                    MeshData = new() { MeshIndex = 1 + (piece + i) % Meshes }, Materials = [materials[i * 7 % Materials]],
                    ShadowCastingMode = 1, RenderingLayerMask = 1, SubsceneLightmapID = -1, InstanceGroupID = -1, LightmapSTIndex = -1, SHCoefficientsIndex = -1
                }).ToList();
                // Built from the renderers in their own order, with boxes that reach 0.5 to each
                // side of the position.
                var bvh = BoxTree.Over(renderers.ConvertAll(static r => new Bounds(r.Position, new(0.5f))));
                return new SubsceneData.Source { AssetQualityMask = 1, MeshRenderers = renderers, Bvh = bvh };
            })]);
            var cube = Asset.BuiltIn<Mesh>("Cube")!;
            // The shader keeps the default index and the meshes take 1 to 50, as MeshIndex counts.
            // Each is a Mesh object of its own although all have the shape of one cube; a single
            // shared one would leave only 10 batches.
            assets.assets = [
                new() { asset = Shader.Find("Unlit/Colour") },
                .. Enumerable.Range(1, Meshes).Select(i => new CustomAsset {
                    index = i, asset = new Mesh { Positions = cube.Positions, Normals = cube.Normals, Indices = cube.Indices },
                }),
            ];
        }

        /// <summary>
        /// Path and type are ignored: there is one set of assets. The callback has run by the time
        /// the handle is returned.
        /// </summary>
        public IVexaResHandle CreateAssetAsync(string path, Action<IVexaResHandle>? callback, EVexaResType type) => Give(assets, callback);

        /// <summary>
        /// Without a callback the argument isn't evaluated either, so no native block is allocated
        /// that nobody would free.
        /// </summary>
        public IVexaResHandle CreateUnmanagedDataViewAsync(string name, Action<UnmanagedDataView>? callback) =>
            Give(null, _ => callback?.Invoke(CreateUnmanagedDataView(name)));

        static Handle Give(object? what, Action<IVexaResHandle>? callback) {
            var handle = new Handle(what);
            callback?.Invoke(handle);
            return handle;
        }

        /// <summary>
        /// Each call allocates a block of its own, which the receiver has to give back through
        /// DestroyUnmanagedDataView.
        /// </summary>
        public UnmanagedDataView CreateUnmanagedDataView(string name) {
            byte[] bytes = name.EndsWith(".zksf", StringComparison.Ordinal) ? core : pieces;
            nint block = (nint)NativeMemory.Alloc((nuint)bytes.Length);
            Marshal.Copy(bytes, 0, block, bytes.Length);
            return new(block, bytes.Length);
        }

        public void DestroyUnmanagedDataView(ref UnmanagedDataView view) => NativeMemory.Free((void*)view.pointer);
        public IVexaResLoader CreateLoader(string name) => throw new NotSupportedException();

        /// <summary>
        /// Complete from the start and never cancelled, so handlers of OnCancel are dropped.
        /// Dispose frees nothing, as the assets belong to Files and are handed out again.
        /// </summary>
        sealed class Handle(object? what) : IVexaResHandle {
            public event Action<IVexaResHandle>? OnCancel { add { } remove { } }
            public bool IsFailed => false;
            public bool IsComplete => true;
            public long GetHandleID() => 1;
            public object? GetObject() => what;
            public T? GetObject<T>() where T : class => what as T;
            public MMapPtr GetMMapPtr() => default;
            public void Dispose() { }
        }
    }
}
