/*
 * Measures the terrain in two halves. First GPUDrivenTerrainCPUMock chooses patches for a turning
 * camera, beside Walk, a bare descent of the quadtree over the same heights, planes and LOD
 * distances. Then whole frames are drawn through the controller and the render feature, to find
 * what baking the ground, a baked horizon and a cliff add. The local functions share camera, turn,
 * counted, place, look and way, so the order of the measurements matters. The static hooks of the
 * terrain are cleared at the end.
 */
using System.Numerics;
using Builder;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Native;
using Engine.Scenes;
using Vexmoor.GPUDrivenTerrain;

namespace Bench.Stage;

public static class TerrainBench {
    /// <summary>
    /// These fit together: a node of LOD 0 is Quads * NodePatches = 16 metres wide, and 16 &lt;&lt;
    /// Top = 4096 is the whole ground, so one root at Top covers it.
    /// </summary>
    const int Levels = 4, Top = 8, Side = 512, Quads = 8, NodePatches = 2;
    static readonly string[] layers = ["sand", "grass", "meadow", "scrub", "earth", "rock", "fields", "path"];

    [Bench("stage/terrain", "what is drawn of 4,096 metres of coast, chosen while the camera moves", NeedsPictures = true)]
    public static void Run(BenchReport report) {
        App.Start(new AppOptions {
            Mode = AppMode.OffScreen, Width = 1280, Height = 720, PersistentFolder = Directory.CreateTempSubdirectory("bench").FullName,
        });
        try {
            var ground = new Ground(ContentNode.Read("coast.ground.json", File.ReadAllBytes("content/coast/coast.ground.json")));
            // The names are joined into a JSON list, ["sand","grass",...], because ToField takes a
            // list of content nodes. Their order is the order of the layers.
            var field = ground.ToField(ContentNode.Read("layers", System.Text.Encoding.UTF8.GetBytes($"[\"{string.Join("\",\"", layers)}\"]")).List);
            var size = ground.Box.Size;
            // One entry for each level of detail, the finest first; its place in the list gives
            // the size of its texture below, 512, 256, 128 and so on.
            var chain = new HeightMaps(field, size.X, size.Z, Side, Quads, NodePatches).All().ToList();
            var controller = new GPUDrivenTerrainController { ForceCPUMode = true };
            controller.terrainAsset = new() {
                terrainName = "coast", maxLOD = Levels, terrainSize = size, heightmapPixelError = 2, terrainMaterial = Surface(field, size),
                minMaxHeightMipmap = [.. chain
                    .Select(static (pixels, level) => Filled(new(Side >> level, Side >> level, TextureFormat.Rgba16Float, linear: true), pixels))]
            };
            controller.renderParams.localToWorldTransform = Matrix4.Pose(ground.Box.Min, Quaternion.Identity, Vector3.One);
            var camera = new SceneObject("Eye") { Tag = "MainCamera" }.Add<Camera>();
            camera.Far = 6000;
            float turn = 0;

            using (var terrain = new GPUDrivenTerrainCPUMock(controller.terrainAsset, GPUComputeMode.CPUInstance)) {
                terrain.ApplySettings(controller.renderParams);
                var heights = MinMaxHeights.Read(controller.terrainAsset, out _);
                using var planes = new NativeArray<Vector4>(6);
                var six = new Vector4[6];
                int counted = 0;
                // Turns the camera by another 0.37 at each call, so that no two runs in a row
                // choose for the same view.
                void Move() => camera.Transform.SetPose(new(60, 90, 250), Quaternion.Euler(6, turn += 0.37f, 0));
                void Choose() {
                    Move();
                    // The order counts: the LOD values and the nodes belong to the camera as Move
                    // left it, and BuildPatchs comes after both. VisiblePatches is read last.
                    terrain.BuildLODParams(camera);
                    terrain.Dispatch(camera);
                    terrain.BuildPatchs();
                    counted = terrain.VisiblePatches.Length;
                }
                void Walk() {
                    Move();
                    // The planes go through an ordinary array into the native one that FrustumCull
                    // takes. Walk doesn't call BuildLODParams; Count uses the m_CachedkC that
                    // terrain already holds.
                    camera.GetPlanes(six);
                    six.CopyTo(planes.Span);
                    counted = Count(0, 0, Top);
                }
                // From one root down, each box plane by plane, all in numbers at hand. It knows nothing of neighbours, tests no patch and writes none.
                int Count(int x, int z, int lod) {
                    // The shift comes after the product: 16 metres at LOD 0, 32 at LOD 1, 4096 at
                    // LOD 8.
                    float side = Quads * NodePatches << lod;
                    // Level lod + 1 of the height chain has one texel for each node: 512 >> 1 =
                    // 256 in a row at LOD 0, and a single one at LOD 8. X and Y are the lowest and
                    // highest height as a share of size.Y.
                    var height = heights[GPUDrivenCPUMockUtil.GetHeightsOffset(Side, lod + 1) + z * (Side >> lod + 1) + x];
                    var box = GPUDrivenCPUMockUtil.GetBounds(controller.renderParams.localToWorldTransform, new((x + 0.5f) * side, (z + 0.5f) * side),
                        side / 2, height.X * size.Y, height.Y * size.Y);
                    uint inside = 1;
                    if (GPUDrivenCPUMockUtil.FrustumCull(box, planes, ref inside)) return 0;
                    // The way from the camera to the nearest point of the box, axis by axis. 100
                    // from the centre with an extent of 30 leaves 70; within the box it is 0.
                    var away = Vector3.Max(Vector3.Abs(camera.Transform.Position - box.Center) - box.Extent, default);
                    float far = terrain.m_CachedkC * height.Z * size.Y;
                    // && binds before ||. Nodes of LOD 5 to 8 are split whatever their distance,
                    // those of 1 to 4 are taken when far enough away, and LOD 0 ends the descent.
                    // A node taken counts as 2 x 2 patches.
                    if (lod == 0 || lod <= Levels && away.LengthSquared() >= far * far) return NodePatches * NodePatches;
                    return Count(x * 2, z * 2, lod - 1) + Count(x * 2 + 1, z * 2, lod - 1)
                        + Count(x * 2, z * 2 + 1, lod - 1) + Count(x * 2 + 1, z * 2 + 1, lod - 1);
                }
                Figure ours = report.Time(Choose), plain = report.Time(Walk);
                Choose();
                // Walk writes to counted as well, so the number from Choose is kept first. The two
                // views differ by a single turn of 0.37.
                int patches = counted;
                Walk();
                report.Line($"choosing and writing {patches} patches whose neighbours fit: {ours}; a plain walk down the quadtree that only counts {counted}, "
                    + $"without fitting neighbours: {plain}, {ours.Best / plain.Best:0.00} times as long");
                var planesAlone = report.Time(() => { Move(); terrain.BuildLODParams(camera); terrain.UpdateCameraFrustumPlanes(camera); });
                // Holds the camera's work too, but stops before BuildPatchs; what the full choice
                // takes beyond this is the patches.
                var nodes = report.Time(() => { Move(); terrain.BuildLODParams(camera); terrain.Dispatch(camera); terrain.WaitForNodes(); });
                report.Line($"of that, the camera: {planesAlone}; with the nodes: {nodes}");
                report.Allocated("choosing", Choose);
                // Count reads these heights, so they may go only after the last Walk.
                heights.Dispose();
            }

            RenderPipeline.Current = new() { Paths = [new() { Features = [new GPUDrivenTerrainRenderFeature()] }] };
            float way = 0;
            Vector3 place = new(0, 70, 250);
            var look = Quaternion.Euler(12, 20, 0);
            // Reads place at each call and so follows when place is changed below. It leaves out
            // way: the centre stands still while the camera drifts by 0.1 a frame.
            GPUDrivenTerrainBase.CenterPositionDel = () => place with { Y = 0 };
            void Frame() {
                camera.Transform.SetPose(place + new Vector3(way += 0.1f, 0, 0), look);
                controller.Update(null);
                App.RunFrames(1);
            }
            for (int i = 0; i < 20; i++) Frame();
            // A window has 16 pieces. One who runs at 6 m/s needs a new one each second, and no frame bakes more than one.
            double still = report.Time(Frame), whole = report.Time(() => { GPUDrivenTerrainManager.Instance!.RefreshBakeOnce(); Frame(); });
            // RefreshBakeOnce renews the whole window, so the extra time is shared among its 16
            // pieces: 12 ms against 4 ms would be 0.5 ms a piece. Max keeps noise from giving a
            // negative time.
            double piece = Math.Max(0, whole - still) / 16;
            report.Line($"a picture takes {BenchReport.Text(still)}; baking a piece of the ground that comes near: {BenchReport.Text(piece)}, "
                + $"{piece / still * 100:0.0} % of that, about once a second while one runs");

            double Settled() {
                // Lets the work that a change sets off pass before the clock runs.
                for (int i = 0; i < 20; i++) Frame();
                return report.Time(Frame);
            }
            way = 0;
            double near = Settled();
            GPUDrivenTerrainBase.EnableHorizonViewRVT = static () => true;
            double far = Settled();
            // Cleared before the cliff is timed, so that its ratio to near holds the change of
            // place and view, not the horizon as well.
            GPUDrivenTerrainBase.EnableHorizonViewRVT = null;
            (place, look, way) = (new(-468, 30, -22), Quaternion.Euler(0, 20, 0), 0);
            report.Line($"with all ground baked up to the horizon it takes {far / near:0.00} times as long; "
                + $"before a cliff, whose stones are laid on from the side, {Settled() / near:0.00} times");
        } finally {
            // These hooks are static and would outlive the run; the first also holds on to this
            // method's variables.
            GPUDrivenTerrainBase.CenterPositionDel = null;
            GPUDrivenTerrainBase.EnableHorizonViewRVT = null;
            GPUDrivenTerrainManager.DestroyInstance();
            App.Stop();
        }
    }

    static Texture2D Filled(Texture2D texture, byte[] pixels) {
        texture.SetBytes(pixels);
        texture.Upload();
        return texture;
    }

    static Material Surface(GroundField field, Vector3 size) {
        string include = File.ReadAllText("content/materials/terrain-layers.glsl");
        // Parse gets a single text, so both includes are put in by hand. Replace changes nothing
        // when the spelling differs: the strings must match the shader's include lines exactly.
        string text = File.ReadAllText("content/game/terrain/ground.glsl").Replace("#include materials/terrain-layers.glsl", include)
            .Replace("#include \"sun-depth.glsl\"", File.ReadAllText("engine/builtin/shaders/sun-depth.glsl"));
        var material = new Material(Asset.Parse<Shader>(text));
        var pictures = new GroundPictures(field, size);
        // Takes the memory of the heights as it lies, without converting; the elements have to be
        // 16 bits wide to fit R16.
        var heights = System.Runtime.InteropServices.MemoryMarshal.AsBytes(field.Heights.AsSpan()).ToArray();
        Set("_HeightMap", new() { Width = field.Side, Height = field.Side, Format = TextureFormat.R16, Pixels = heights });
        Set("_SlopeMap", pictures.Slopes(2048));
        Set("_SplatMap0", pictures.Cover(0, 1024));
        Set("_SplatMap1", pictures.Cover(4, 1024));
        // The count follows layers, but the two Cover calls above are fixed at 0 and 4. Look at
        // both when the list grows.
        material.SetInt("_SplatCount", layers.Length);
        material.SetVector("_TerrainDataSize", new(size, 0));
        // One vector for each layer: 4096 metres give a tiling of 4096 / 8 = 512, with no offset.
        material.SetVectors("_tilingOffset", [.. layers.Select(_ => new Vector4(size.X / 8, size.Z / 8, 0, 0))]);
        return material;

        // Linear, because heights, slopes and weights are numbers and must not be converted like
        // colours.
        void Set(string name, TextureFile file) =>
            material.SetTexture(name, Filled(new(file.Width, file.Height, file.Format, linear: true), file.Pixels.ToArray()));
    }
}
