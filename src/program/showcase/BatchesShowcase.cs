/*
 * Draws a town with one draw per kind of thing while the camera flies a closed loop above it.
 * OnCreated makes the renderer, the arrays and the material, and then Build, which needs them,
 * fills the arrays kind after kind, so that each kind owns one unbroken run. Cull is handed to the
 * renderer and answers for a view: it sets aside memory and starts one Look job per kind, which
 * writes the numbers of the things in view. Those numbers index the kind's own matrix buffer, so
 * places and buffers must keep the same order.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Jobs;
using Engine.Maths;
using Engine.Native;
using Engine.Scenes;
using Engine.UI;

namespace Client.Showcase;

/// <summary>A flight over a town of 50,000 things of 20 kinds. Jobs find what is in view; each kind that is seen is one draw.</summary>
public sealed unsafe class BatchesShowcase : Component {
    /// <summary>
    /// The grid has 224 * 224 = 50,176 cells, just enough for all things; the last row is only
    /// partly filled.
    /// </summary>
    const int Kinds = 20, Things = 50_000, Side = 224;
    const float Gap = 10.5f;

    /// <summary>
    /// First and Count mark the kind's run in places and in the visible list. Batch and Mesh are
    /// what the renderer gave back on registering.
    /// </summary>
    struct Kind { public int First, Count; public uint Batch, Mesh; public float Radius; }

    /// <summary>One kind of thing: writes the numbers of those in view to its own part of the list.</summary>
    struct Look : IItemJob {
        public NativeArray<Vector3> Places;
        /// <summary>
        /// Inside this struct the name means this array and hides the constant Kinds.
        /// </summary>
        public NativeArray<Kind> Kinds;
        public NativeArray<Vector4> Planes;
        public BatchOutput* Output;
        public uint Material;

        /// <summary>
        /// Writes only to its own run of Visible and to Draws[index], so the kinds can run side by
        /// side without a lock.
        /// </summary>
        public void Run(int index) {
            ref var kind = ref Kinds[index];
            // The run has room for Count numbers, so even with everything in view it can't reach
            // into the next kind's.
            int* seen = Output->Visible + kind.First;
            int count = 0;
            for (int i = 0; i < kind.Count; i++) {
                var place = Places[kind.First + i];
                bool isIn = true;
                for (int p = 0; p < Planes.Length && isIn; p++) {
                    var plane = Planes[p];
                    // Keeps a thing until its whole sphere is behind a plane. With a radius of 5,
                    // a distance of -4 still counts as in and -6 doesn't. The first plane that
                    // fails ends the loop.
                    isIn = plane.X * place.X + plane.Y * place.Y + plane.Z * place.Z + plane.W > -kind.Radius;
                }
                // The number counts within the kind, not within Places, because the kind's matrix
                // buffer also starts at 0.
                if (isIn) seen[count++] = i;
            }
            // Written even when count is 0, since the range set up in Cull spans the draws of all
            // kinds.
            Output->Draws[index] = new() { Batch = kind.Batch, Mesh = kind.Mesh, Material = Material, FirstVisible = kind.First, VisibleCount = count };
        }
    }

    /// <summary>
    /// What this component has made and must destroy itself; filled through Kept.
    /// </summary>
    readonly List<Asset> own = [];
    BatchRenderer renderer = null!;
    NativeArray<Vector3> places;
    NativeArray<Kind> kinds;
    Label counts = null!;
    uint material;

    protected override void OnCreated() {
        renderer = new(Cull);
        (places, kinds) = (new(Things), new(Kinds));
        var surface = Kept(new Material(Shader.Find("Standard")));
        surface.SetTexture("_MainTex", Window());
        material = renderer.Register(surface);
        Build();
        var panel = Pieces.Plate(Pieces.Screen().Transform, Pieces.Panel, "Panel");
        panel.Rect.At(32, 32, 420, 112);
        Pieces.Text(panel.Transform, "50,000 things, 20 kinds", 28).Rect.At(24, 12, 380, 44);
        counts = Pieces.Text(panel.Transform, "", 20, Pieces.Accent);
        counts.Rect.At(24, 60, 380, 32);
    }

    protected override void OnUpdate() {
        // One lap takes 2π / 0.05, about 126 seconds. The height swings at 2.3 times the pace, so
        // it differs from lap to lap.
        float t = (float)Time.SinceSceneLoad * 0.05f + 0.6f;
        var eye = Camera.Main!.Transform;
        var place = new Vector3(MathF.Sin(t) * 520, 34 + 14 * MathF.Sin(t * 2.3f), MathF.Sin(t * 2) * 380);
        // The slope of place by t, so the eye looks along its path: 520 sin t gives 520 cos t, and
        // 380 sin 2t gives 760 cos 2t. The fixed -90 tilts it down and keeps the vector from ever
        // being zero.
        var ahead = new Vector3(MathF.Cos(t) * 520, -90, MathF.Cos(t * 2) * 760);
        eye.SetPose(place, Quaternion.Look(ahead, Vector3.UnitY));
        var frame = Gpu.LastFrame;
        if (Time.Frame % 15 == 0) counts.Text = $"{frame.Draws} draws, {frame.Triangles / 1000} thousand triangles";
    }

    protected override void OnDestroyed() {
        // The renderer goes first, because its Cull reads the two arrays and its batches use the
        // assets in own.
        renderer.Dispose();
        places.Dispose();
        kinds.Dispose();
        foreach (var asset in own) asset.DestroyNow();
    }

    /// <summary>
    /// Returns before the jobs are done; they go on writing through output, so what it points to
    /// has to outlive this call.
    /// </summary>
    JobHandle Cull(BatchView view, BatchOutput* output) {
        // Sized for the worst case, everything in view. It needn't be cleared, as VisibleCount
        // says how much of each run was written.
        output->Visible = (int*)NativeHeap.Allocate(Things * sizeof(int), Lifetime.Frame, clear: false);
        output->Draws = (BatchDraw*)NativeHeap.Allocate(Kinds * sizeof(BatchDraw), Lifetime.Frame);
        output->Ranges = (BatchRange*)NativeHeap.Allocate(sizeof(BatchRange), Lifetime.Frame);
        output->Ranges[0] = new() { DrawCount = Kinds, RenderLayers = 1, Shadows = ShadowMode.On, TakesShadows = true };
        (output->RangeCount, output->DrawCount, output->VisibleCount) = (1, Kinds, Things);
        return Job.Each(new Look { Places = places, Kinds = kinds, Planes = view.Planes, Output = output, Material = material }, Kinds, 1);
    }

    // Streets in both directions, squares, and more trees towards the edge.
    void Build() {
        // With a fixed seed the town comes out the same each time. Adding or moving a call to
        // random changes all that follows it.
        var random = new RandomSource(7);
        // Sorted by kind first, since where a run starts is known only once the kinds before it
        // are counted.
        var spots = new List<(Vector3 Place, float Turn, float Size)>[Kinds];
        for (int k = 0; k < Kinds; k++) spots[k] = [];
        for (int i = 0; i < Things; i++) {
            int x = i % Side, z = i / Side;
            // 0 in the middle, 1 at the middle of an edge and about 1.41 in a corner.
            float far = Vector2.Distance(new(x, z), new(Side / 2f)) / (Side / 2f);
            // The chance of a tree is 0.25 in the middle and 0.95 at the middle of an edge; in the
            // corners it passes 1, so only trees stand there.
            bool isTree = random.Range(0f, 1f) < 0.25f + far * far * 0.7f;
            // Houses are kinds 0 to 11 and trees 12 to 19. The loop that makes the meshes relies
            // on the same split.
            int kind = isTree ? 12 + random.Range(0, 8) : random.Range(0, 12);
            // The whole-number divisions open the streets: x / 8 * 5 adds 5 after every eighth
            // column, so columns 7 and 8 are 15.5 apart instead of 10.5, before the random shift.
            // Rows get 6 more after every sixth.
            var place = new Vector3(
                (x - Side / 2) * Gap + x / 8 * 5 + random.Range(-1f, 1f),
                0,
                (z - Side / 2) * Gap + z / 6 * 6 + random.Range(-1f, 1f));
            spots[kind].Add((place, isTree ? random.Range(0f, 360f) : 90 * random.Range(0, 4) + random.Range(-4f, 4f), random.Range(0.85f, 1.1f)));
        }
        int first = 0;
        for (int k = 0; k < Kinds; k++) {
            var all = spots[k];
            // Twelve numbers for a thing: the upper three rows of its matrix, column after column.
            // The bottom row is the same for every pose and is left out. Row 1 of column 3 of
            // thing 2 lands at 2 * 12 + 3 * 3 + 1 = 34.
            var numbers = new float[all.Count * 12];
            for (int i = 0; i < all.Count; i++) {
                places[first + i] = all[i].Place;
                var m = Matrix4.Pose(all[i].Place, Quaternion.Euler(0, all[i].Turn, 0), new(all[i].Size));
                for (int column = 0; column < 4; column++) for (int row = 0; row < 3; row++) numbers[i * 12 + column * 3 + row] = m[row, column];
            }
            var data = Kept(new GpuBuffer(numbers.Length, sizeof(float), "Places"));
            CommandList.Now.Write<float>(data, numbers);
            var mesh = Kept(k < 12 ? House(k) : Tree(k - 12));
            // Radius is measured from the foot of the thing, where its place is, hence the length
            // of the centre on top. The factor 1.3 makes room for the largest size, 1.1: with 4
            // for both lengths it gives 9.2, where 8.8 is needed.
            kinds[k] = new() {
                First = first, Count = all.Count,
                Mesh = renderer.Register(mesh),
                Batch = renderer.Add([new(Shader.IdOf("engine_ObjectToWorld"), 0)], data),
                Radius = mesh.Bounds.Extents.Length() * 1.3f + mesh.Bounds.Centre.Length()
            };
            first += all.Count;
        }
    }

    T Kept<T>(T asset) where T : Asset { own.Add(asset); return asset; }

    // What isn't a wall takes its colour from the corner, which is white.
    Texture2D Window() {
        const int side = 64;
        var picture = Kept(new Texture2D(side, side, mips: true) { Filter = TextureFilter.Trilinear });
        var (white, pane) = (Colour.White, Colour.Parse("#4B4A5E"));
        // Pixel 1500 is column 28 of row 23 and so belongs to the pane.
        picture.SetPixels([.. Enumerable.Range(0, side * side).Select(i => i % side is >= 22 and < 42 && i / side is >= 22 and < 48 ? pane : white)]);
        picture.Upload();
        return picture;
    }

    /// <summary>
    /// As 3 and 4 share no factor, the twelve kinds all differ in their pair of width and depth.
    /// Kind 7 is 5.4 wide, 5.8 deep and 5.2 high, with two storeys.
    /// </summary>
    static Mesh House(int kind) {
        string[] walls = ["#F4E3C8", "#EFD8BC", "#E9E0D2"], roofs = ["#C8563C", "#B5503A", "#D4644A", "#8D6A5A"];
        float width = 4.4f + kind % 3, depth = 4 + kind % 4 * 0.6f, height = 3 + kind % 2 * 2.2f;
        var shape = new Shape();
        shape.Block(new(width, height, depth), 1 + kind % 2, Colour.Parse(walls[kind % 3]));
        shape.Roof(width + 0.8f, depth + 0.8f, height, height + 2, Colour.Parse(roofs[kind % 4]));
        return shape.ToMesh();
    }

    /// <summary>
    /// Even kinds are slim and as tall as height says, odd ones wide and half as tall. The trunk
    /// ends at 3, below the lowest crown tip, 3.3 for kind 1, so its point stays hidden.
    /// </summary>
    static Mesh Tree(int kind) {
        string[] greens = ["#2F4F46", "#5C7F5B", "#9DB35A", "#7E9A55"];
        var shape = new Shape();
        float height = 4 + kind, width = kind % 2 == 0 ? 1 : 2.2f;
        shape.Cone(0.3f, 0, 3, 3, Colour.Parse("#6E4630"));
        shape.Cone(width, 0.8f, 0.8f + height * (kind % 2 == 0 ? 1 : 0.5f), 6, Colour.Parse(greens[kind % 4]));
        return shape.ToMesh();
    }

    /// <summary>Few triangles with a normal each.</summary>
    sealed class Shape {
        /// <summary>
        /// The three lists grow in step, one entry per corner.
        /// </summary>
        readonly List<Vector3> positions = [];
        readonly List<Colour> colours = [];
        readonly List<Vector2> windows = [];

        /// <summary>On each storey two windows to the front and the back, and one to each side.</summary>
        public void Block(Vector3 size, int storeys, Colour colour) {
            var (x, y, z) = (size.X / 2, size.Y, size.Z / 2);
            // Four walls and nothing else: the roof hides the open top.
            Face(new(-x, 0, -z), new(-x, y, -z), new(x, y, -z), new(x, 0, -z), colour, new(2, storeys));
            Face(new(x, 0, -z), new(x, y, -z), new(x, y, z), new(x, 0, z), colour, new(1, storeys));
            Face(new(x, 0, z), new(x, y, z), new(-x, y, z), new(-x, 0, z), colour, new(2, storeys));
            Face(new(-x, 0, z), new(-x, y, z), new(-x, y, -z), new(-x, 0, -z), colour, new(1, storeys));
        }

        /// <summary>
        /// The ridge runs along x over the middle of the depth; two slopes lean on it and two
        /// triangles close the ends.
        /// </summary>
        public void Roof(float width, float depth, float low, float high, Colour colour) {
            var (x, z) = (width / 2, depth / 2);
            Face(new(-x, low, -z), new(-x, high, 0), new(x, high, 0), new(x, low, -z), colour);
            Face(new(x, low, z), new(x, high, 0), new(-x, high, 0), new(-x, low, z), colour);
            Add(new(x, low, -z), new(x, high, 0), new(x, low, z), Colour.Parse("#EAD5B6"));
            Add(new(-x, low, z), new(-x, high, 0), new(-x, low, -z), Colour.Parse("#EAD5B6"));
        }

        public void Cone(float radius, float low, float high, int sides, Colour colour) {
            for (int i = 0; i < sides; i++) {
                var (a, b) = (MathF.SinCos(i * MathF.Tau / sides), MathF.SinCos((i + 1) * MathF.Tau / sides));
                Add(new(b.Sin * radius, low, b.Cos * radius), new(0, high, 0), new(a.Sin * radius, low, a.Cos * radius), colour);
            }
        }

        public Mesh ToMesh() {
            // No corner is shared between triangles, so ComputeNormals can give each one a flat
            // normal of its own.
            var mesh = new Mesh { Positions = [.. positions], Colours = [.. colours], Uv = [.. windows], Indices = [.. Enumerable.Range(0, positions.Count)] };
            mesh.ComputeNormals();
            return mesh;
        }

        void Face(Vector3 a, Vector3 b, Vector3 c, Vector3 d, Colour colour, Vector2 count = default) {
            Add(a, b, c, colour);
            Add(a, c, d, colour);
            // Takes back the six zeros that the two calls of Add have just put in. Without a count
            // the new ones are zero as well, which is the white corner.
            windows.RemoveRange(windows.Count - 6, 6);
            windows.AddRange([default, new(0, count.Y), count, default, count, new(count.X, 0)]);
        }

        void Add(Vector3 a, Vector3 b, Vector3 c, Colour colour) {
            positions.AddRange([a, b, c]);
            colours.AddRange([colour, colour, colour]);
            windows.AddRange([default, default, default]);
        }
    }
}
