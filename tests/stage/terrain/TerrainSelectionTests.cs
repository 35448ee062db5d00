/*
 * Compares the patches chosen by the CPU jobs and by the compute kernels with those of Plainly, a
 * slow reference that works on a full map of levels. The constructor makes random heights with
 * their min-max mips and gives the same values to the reference as arrays and to the terrain as
 * textures. Each view then runs all three selections with one camera and compares sorted lists,
 * including the level steps towards neighbours. A further test renders the terrain and asks the
 * view's horizon what the ground hides.
 */
using System.Numerics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Native;
using Engine.Scenes;
using Engine.Tests;
using Vexmoor.GPUDrivenTerrain;

namespace Client.Stage;

/// <summary>What is drawn of a terrain: jobs and kernels must come to the same patches as the plainest way to find them.</summary>
public sealed class TerrainSelectionTests : EngineTest {
    /// <summary>
    /// MapSide is 8 &lt;&lt; 3 = 64 finest nodes of 16 m, and Side is 128 finest patches of 8 m;
    /// both make the 1024 m of size.X. Changing one constant means changing the size too.
    /// </summary>
    const int Levels = 3, Roots = 8, MapSide = Roots << Levels, Side = MapSide * 2;
    static readonly Vector3 size = new(1024, 120, 700);           // ends within nodes
    static readonly Matrix4 place = Matrix4.Pose(new(-300, -20, 50), Quaternion.Identity, Vector3.One);

    readonly Vector4[][] heights;
    readonly GPUDrivenTerrainAsset asset;
    readonly Camera camera;

    public TerrainSelectionTests() : base(new AppOptions { Mode = AppMode.OffScreen, Width = 320, Height = 240 }) {
        camera = new SceneObject("Eye").Add<Camera>();
        var random = new RandomSource(5);
        // Rough spots here and there, so that very fine ground lies beside coarse.
        heights = new Vector4[BitOperations.Log2(Side) + 1][];
        // X and Y are the lowest and highest height as fractions of size.Y, Z is the error. The
        // ninth power keeps most errors near zero: 0.5 gives about 0.00004, or 5 mm of 120 m,
        // while the largest come close to 2.4 m.
        heights[0] = [.. Enumerable.Range(0, Side * Side).Select(_ =>
            new Vector4(random.Range(0.1f, 0.3f), random.Range(0.3f, 0.6f), MathF.Pow(random.Range(0f, 1f), 9) * 0.02f, 0))];
        for (int mip = 1; mip < heights.Length; mip++) {
            var (below, side) = (heights[mip - 1], Side >> mip);
            heights[mip] = [.. Enumerable.Range(0, side * side).Select(i => {
                // The first of the four pixels below, in a level twice as wide. With side 64, i =
                // 65 is row 1, column 1, so at = 1 * 2 * 128 + 2 = 258, which is row 2, column 2.
                int at = i / side * 2 * side * 2 + i % side * 2;
                Vector4 a = below[at], b = below[at + 1], c = below[at + side * 2], d = below[at + side * 2 + 1];
                var most = Vector4.Max(Vector4.Max(a, b), Vector4.Max(c, d));
                // A parent spans the heights of its children, and its error is 1.3 times their
                // largest, so a coarser node is split from farther away.
                return most with { X = Vector4.Min(Vector4.Min(a, b), Vector4.Min(c, d)).X, Z = most.Z * 1.3f };
            })];
        }
        // The textures hold halves, so the arrays are rounded the same way; otherwise a node close
        // to a threshold could be split in one selection and not in another.
        for (int mip = 0; mip < heights.Length; mip++) for (int i = 0; i < heights[mip].Length; i++) heights[mip][i] = Rounded(heights[mip][i]);
        asset = new() {
            terrainName = "test", maxLOD = Levels, terrainSize = size, heightmapPixelError = 2, terrainMaterial = new(Shader.Find("Standard")),
            minMaxHeightMipmap = [.. heights.Select(static level => {
                int side = (int)MathF.Sqrt(level.Length);
                var texture = new Texture2D(side, side, TextureFormat.Rgba16Float, linear: true);
                var halves = level.SelectMany(static h => new[] { (Half)h.X, (Half)h.Y, (Half)h.Z, (Half)h.W }).ToArray();
                texture.SetBytes(MemoryMarshal.AsBytes(halves.AsSpan()).ToArray());
                texture.Upload();
                return texture;
            })]
        };
        static Vector4 Rounded(Vector4 h) => new((float)(Half)h.X, (float)(Half)h.Y, (float)(Half)h.Z, 0);
    }

    // The last but one sees thousands of nodes, which are shared among threads.
    public static TheoryData<float, float, float, float, float, float> Views => new() {
        { 0, 60, 100, 20, 40, 2 }, { 200, 12, 300, 0, 200, 2 }, { 200, -300, 300, -10, 0, 2 },
        { 210, 40, 400, 89, 0, 2 }, { -2000, 300, -2000, 10, 45, 2 },
        { 210, 1500, 400, 89, 0, 0.001f }, { 50_000, 100, 0, 0, 90, 2 }
    };

    [Theory]
    [MemberData(nameof(Views))]
    public void Jobs_and_kernels_choose_the_same_patches(float x, float y, float z, float down, float turn, float pixelError) {
        asset.heightmapPixelError = pixelError;
        camera.Transform.SetPose(new(x, y, z), Quaternion.Euler(down, turn, 0));
        camera.Far = 3000;
        // The reference is worked out before the loop below turns the camera, and the loop ends
        // with i = 0, which is this same pose again.
        var expected = Plainly();
        var settings = new GPUDrivenTerrainRenderParams { localToWorldTransform = place };

        using var jobs = new GPUDrivenTerrainCPUMock(asset, GPUComputeMode.CPUInstance);
        jobs.ApplySettings(settings);
        jobs.BuildLODParams(camera);
        for (int i = 99; i >= 0; i--) {                 // what earlier views have left must not count
            camera.Transform.SetPose(new(x, y, z), Quaternion.Euler(down, turn + i * 7, 0));
            jobs.Dispatch(camera);
            jobs.BuildPatchs();
        }
        Assert.Equal(expected, Sorted(jobs.VisiblePatches.ToArray()));

        string program = File.ReadAllText(Path.Combine(Project(), "content/game/terrain/select.glsl"));
        // The program is set before the GPU terrain is constructed.
        GPUDrivenTerrainManager.Instance!.TerrainBuildCS = Asset.Parse<ComputeProgram>(program);
        using var kernels = new GPUDrivenTerrain(asset, GPUComputeMode.GPU);
        kernels.ApplySettings(settings);
        kernels.BuildLODParams(camera);
        kernels.Dispatch(camera, CommandList.Now);
        var (counts, patches) = kernels.ReadPatches();
        counts.Finish();
        patches.Finish();
        // The third number is the count of patches. The buffer may be longer, so only that many
        // entries are compared.
        int count = (int)MemoryMarshal.Cast<byte, uint>(counts.Result)[2];
        Assert.Equal(expected, Sorted(MemoryMarshal.Cast<byte, RenderPatch>(patches.Result)[..count].ToArray()));
        // Guards the test itself: a view with fewer than the four levels 0 to 3 would say little
        // about the seams between them.
        if (x == 0) Assert.True(expected.Select(static p => p.lod).Distinct().Count() == Levels + 1, "the picture has all levels");
    }

    sealed class Drawing(GPUDrivenTerrainBase terrain) : RenderFeature {
        public Horizon Horizon;

        protected override void Draw(RenderView view, CommandList commands) {
            Horizon = view.Horizon;
            terrain.Render(view, commands);
        }
    }

    /// <summary>Its heights go on beyond its edge, where nothing is drawn, and holes let one see through it.</summary>
    [Fact]
    public void Only_ground_that_is_drawn_hides_what_lies_behind() {
        using var terrain = new GPUDrivenTerrainCPUMock(asset, GPUComputeMode.CPUInstance);
        terrain.ApplySettings(new() { localToWorldTransform = place });
        terrain.Dispatch(camera);
        terrain.BuildPatchs();
        var drawing = new Drawing(terrain);
        RenderPipeline.Current = new() { Paths = [new() { Features = [drawing] }] };
        camera.SceneObject.Tag = "MainCamera";
        // The camera stands at z = 748, 2 m inside the edge at 50 + 700 = 750. Turned by 180
        // degrees it looks across the ground, turned by 0 out over the edge. The points at y = -60
        // are below the lowest ground, about -20 + 0.1 * 120 = -8.
        bool Hides(float turn, Vector3 what) {
            camera.Transform.SetPose(new(200, 25, 748), Quaternion.Euler(0, turn, 0));
            App.RunFrames(3);
            return drawing.Horizon.Hides(what, new(2));
        }
        Assert.True(Hides(180, new(200, -60, 150)));
        // This point lies 300 m beyond the edge, yet the height textures reach to 50 + 1024 =
        // 1074. Heights that are not drawn must hide nothing.
        Assert.False(Hides(0, new(200, -60, 1050)));
        // The material is changed in place, and the terrain has to notice without new settings.
        asset.terrainMaterial!.SetTexture("_TerrainHoleMap", new Texture2D(1, 1));
        Assert.False(Hides(180, new(200, -60, 150)));
    }

    /// <summary>
    /// The compiler fills in the path of the calling file, so a caller must lie three folders below
    /// the root as this one does, and the sources must be there when the tests run.
    /// </summary>
    internal static string Project([CallerFilePath] string file = "") => Path.GetFullPath(Path.Combine(Path.GetDirectoryName(file)!, "../../.."));

    /// <summary>
    /// Jobs and kernels may give patches in any order. Position and level together tell patches
    /// apart, so the order is settled.
    /// </summary>
    static List<RenderPatch> Sorted(RenderPatch[] patches) =>
        [.. patches.OrderBy(static p => p.position.X).ThenBy(static p => p.position.Y).ThenBy(static p => p.lod)];

    // ---- the plainest way ----

    List<RenderPatch> Plainly() {
        var planes = new Vector4[6];
        camera.GetPlanes(planes);
        using var native = new NativeArray<Vector4>(6);
        planes.CopyTo(native.Span);
        // The distance at which one metre covers heightmapPixelError pixels on a picture 240
        // pixels high. At 60 degrees and an error of 2 it is 240 / (4 * 0.577), about 104 m, so a
        // node that is wrong by 0.5 m is split within 52 m.
        float far = 240 / (2 * asset.heightmapPixelError * MathF.Tan(float.DegreesToRadians(camera.FieldOfView) / 2));
        // Holds for each 16 m cell the level of the node that covers it, or -1 where no node was
        // chosen because it is off the terrain or out of view.
        var map = new int[MapSide, MapSide];
        for (int i = 0; i < MapSide * MapSide; i++) map[i % MapSide, i / MapSide] = -1;
        for (int x = 0; x < Roots; x++) for (int z = 0; z < Roots; z++) Choose(x, z, Levels);

        // The whole map again and again, until no two neighbours differ by more than a level.
        for (bool changed = true; changed;) {
            changed = false;
            for (int x = 0; x < MapSide; x++)
                for (int z = 0; z < MapSide; z++)
                    foreach (var (dx, dz) in new[] { (1, 0), (-1, 0), (0, 1), (0, -1) }) {
                        int other = x + dx is >= 0 and < MapSide && z + dz is >= 0 and < MapSide ? map[x + dx, z + dz] : -1;
                        // Cells without a node force no split, and -1 as a neighbour is never too
                        // coarse. A level 3 beside a 0 becomes 2 here and 1 in a later turn.
                        // Levels only fall, so the loop ends.
                        if (map[x, z] < 0 || other <= map[x, z] + 1) continue;
                        Split(x + dx, z + dz, other);
                        changed = true;
                    }
        }

        var found = new List<RenderPatch>();
        for (int x = 0; x < MapSide; x++)
            for (int z = 0; z < MapSide; z++) {
                int lod = map[x, z], span = 1 << Math.Max(0, lod);
                // A node fills span * span cells and is taken once, at its lowest corner. Max
                // above keeps -1 from being used as a shift.
                if (lod < 0 || x % span != 0 || z % span != 0) continue;
                for (int i = 0; i < 4; i++) Patch(x >> lod, z >> lod, lod, i % 2, i / 2);
            }
        return Sorted([.. found]);

        void Split(int x, int z, int lod) {
            int span = 1 << lod;
            // Lowers the whole node around the cell, not just the cell: x = 13 at level 2 has span
            // 4 and changes cells 12 to 15.
            for (int i = 0; i < span * span; i++) map[x / span * span + i % span, z / span * span + i / span] = lod - 1;
        }

        void Choose(int x, int z, int lod) {
            float side = 16 << lod;
            if (x * side >= size.X || z * side >= size.Z) return;
            // Level 0 of the heights has one pixel for each patch, and a node is two patches wide,
            // hence lod + 1. The shift binds weaker than the sum.
            var height = heights[lod + 1][z * (Side >> lod + 1) + x];
            var box = GPUDrivenCPUMockUtil.GetBounds(place, new((x + 0.5f) * side, (z + 0.5f) * side), side / 2, height.X * size.Y, height.Y * size.Y);
            uint inside = 1;
            if (GPUDrivenCPUMockUtil.FrustumCull(box, native, ref inside)) return;
            // The way from the camera to the nearest point of the box; inside the box it is zero,
            // so a node with any error is split there.
            var away = Vector3.Max(Vector3.Abs(camera.Transform.Position - box.Center) - box.Extent, default);
            // Level 0 cannot be split further. A node that is kept writes its level into all its
            // 4^lod cells, 64 of them at level 3.
            if (lod > 0 && away.Length() < far * height.Z * size.Y) for (int i = 0; i < 4; i++) Choose(x * 2 + i % 2, z * 2 + i / 2, lod - 1);
            else for (int i = 0; i < 1 << 2 * lod; i++) map[(x << lod) + i % (1 << lod), (z << lod) + i / (1 << lod)] = lod;
        }

        void Patch(int x, int z, int lod, int ox, int oz) {
            float side = 8 << lod;
            var middle = new Vector2((x * 2 + ox + 0.5f) * side, (z * 2 + oz + 0.5f) * side);
            // Only patches that begin beyond the edge are dropped: along z, the one from 696 m
            // stays and the one from 704 m goes, as the terrain ends at 700.
            if (middle.X - side / 2 >= size.X || middle.Y - side / 2 >= size.Z) return;
            var height = heights[lod][(z * 2 + oz) * (Side >> lod) + x * 2 + ox];
            uint inside = 0;
            // The full side is passed where Choose passes half, with 0.1 m more height either way.
            // These margins must agree with the jobs and kernels, or patches at the rim of the
            // view would differ.
            var box = GPUDrivenCPUMockUtil.GetBounds(place, middle, side, height.X * size.Y - 0.1f, height.Y * size.Y + 0.1f);
            if (GPUDrivenCPUMockUtil.FrustumCull(box, native, ref inside)) return;
            int left = x << lod, low = z << lod, right = left + (1 << lod), top = low + (1 << lod);
            // The four steps are for the sides towards -x, -z, +x and +z. A side inside the node
            // borders on a patch of the same level and gets 0.
            found.Add(new() {
                position = middle, lod = (uint)lod,
                lodTrans = new(
                    ox == 0 ? Coarser(left - 1, low) : 0, oz == 0 ? Coarser(left, low - 1) : 0,
                    ox == 1 ? Coarser(right, low) : 0, oz == 1 ? Coarser(left, top) : 0),
            });

            // One cell is enough to ask, since a coarser neighbour covers the whole side. Finer,
            // missing and outside neighbours give 0, and after the levelling above a coarser one
            // gives 1.
            uint Coarser(int nx, int nz) => nx is >= 0 and < MapSide && nz is >= 0 and < MapSide ? (uint)Math.Max(0, map[nx, nz] - lod) : 0;
        }
    }
}
