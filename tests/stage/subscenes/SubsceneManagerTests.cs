/*
 * Follows scenery from its data file to the pixels on the screen. A test describes blocks with
 * Block and Paint, joins them into a piece with its search tree through Piece, stores the written
 * bytes and the asset packages in files, and calls Load. Nothing arrives before files.Deliver, and
 * nothing is attached before the manager's Update, which Picture calls ahead of drawing a frame
 * and turning it into eight letters. The constructor leaves a level loaded at quality 0, and
 * Dispose demands that all files have been given back.
 */
using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Native;
using Engine.Scenes;
using Engine.Tests;
using Format;
using Vexmoor;
using Vexmoor.CustomScene.Runtime;
using Vexmoor.CustomScene.Runtime.Rendering;

namespace Stage.Tests;

/// <summary>Cubes of one metre in pieces, before a camera that sees 8 x 2 metres in 64 x 16 pixels.</summary>
public sealed class SubsceneManagerTests : EngineTest {
    /// <summary>
    /// The indices under which the packages hold these assets, and by which blocks and materials
    /// refer to them.
    /// </summary>
    const int Shader = 0, Cube = 1;

    readonly LevelFiles files = new("bay", 1);
    readonly QualityManager quality = new();
    readonly SubsceneManager manager;
    readonly List<string> loaded = [];
    readonly Camera eye;

    /// <summary>
    /// The camera shows x from -4 to 4 at 8 pixels a metre, so a block at x = -3.5 + i becomes
    /// letter i of the picture. The quality is set before the manager exists, and the level itself
    /// is delivered here, so tests begin with a loaded level that has no pieces.
    /// </summary>
    public SubsceneManagerTests() : base(new AppOptions { Mode = AppMode.OffScreen, Width = 64, Height = 16 }) {
        ResMgr.Instance.Init(files);
        eye = new SceneObject("eye").Add<Camera>();
        (eye.Orthographic, eye.HalfHeight, eye.Clear, eye.Background) = (true, 1, CameraClear.Colour, Colour.Black);
        eye.Transform.Position = new(0, 0, -5);
        files.Assets["bay_a_low_resources.asset"] = Package((Shader, Engine.Graphics.Shader.Find("Unlit/Colour")!), (Cube, Asset.BuiltIn<Mesh>("Cube")!));
        quality.ChangeQuality(0);
        manager = new("bay", quality, false);
        manager.Initialize("bay_core.zksf", "bay_resources.asset", static (success, _) => Assert.True(success), null);
        files.Deliver();
        Assert.Equal(ELoadingState.Loaded, manager.LoadingState);
    }

    /// <summary>
    /// The manager lets go of pieces and level, then the quality manager of its groups. Only after
    /// both can the files be empty, even if a test stopped halfway through a load.
    /// </summary>
    public override void Dispose() {
        RD_RenderSetting.GetPlayerTr = null;
        manager.Dispose();
        quality.Dispose();
        Assert.True(files.IsEmpty);
        ResMgr.Instance.Init(null);
        base.Dispose();
    }

    static CustomAssets Package(params (int Index, EngineObject Asset)[] assets) =>
        new() { assets = [.. assets.Select(static a => new CustomAsset { index = a.Index, asset = a.Asset })] };

    static MaterialData.Source Paint(int id, Vector4 colour) =>
        new() { MaterialID = id, ShaderName = "Unlit/Colour", RenderQueue = -1, VectorProperties = new() { ["_Color"] = colour } };
    static readonly MaterialData.Source red = Paint(1, new(1, 0, 0, 1)), green = Paint(2, new(0, 1, 0, 1));

    /// <summary>
    /// The quality given is the lowest one that shows the block. The indices of -1 leave it without
    /// lightmap and measured light until a test sets them.
    /// </summary>
    static MeshRendererData.Source Block(float x, MaterialData.Source material, uint quality = 0, int shader = Shader) {
        material.ShaderAssetIndex = shader;
        return new() {
            Key = "block", Position = new(x, 0, 0), Scale = Vector3.One, MeshData = new() { MeshIndex = Cube }, Materials = [material], Quality = quality,
            ShadowCastingMode = 1, RenderingLayerMask = 1, SubsceneLightmapID = -1, InstanceGroupID = -1, LightmapSTIndex = -1, SHCoefficientsIndex = -1
        };
    }

    /// <summary>
    /// The tree is a chain with two nodes for each block: node 2i has leaf 2i + 1 on its left and
    /// node 2i + 2 on its right, or -1 after the last block. With two blocks, node 0 leads to 1 and
    /// 2, and node 2 to 3 alone. A leaf copies the position and names its renderer by index, so
    /// blocks must be placed before this call, and a test that reorders the renderers has to set
    /// DataIndex again.
    /// </summary>
    static SubsceneData.Source Piece(params MeshRendererData.Source[] blocks) {
        var nodes = new List<BvhNodeData.Source>();
        for (int i = 0; i < blocks.Length; i++) {       // one to the left of each, the others to its right
            nodes.Add(new() { Extents = new(100), LeftNode = i * 2 + 1, RightNode = i + 1 < blocks.Length ? i * 2 + 2 : -1, DataIndex = -1 });
            nodes.Add(new() { Center = blocks[i].Position, Extents = new(0.5f), LeftNode = -1, RightNode = -1, DataIndex = i });
        }
        return new() { AssetQualityMask = 1, MeshRenderers = [.. blocks], Bvh = new() { Node = nodes } };
    }

    /// <summary>
    /// The layer picks the piece within the file, and the name picks its packages, such as
    /// bay_a_low_resources.asset. The outcome is noted when it is known, as "bay_a True" or "bay_a
    /// False".
    /// </summary>
    Subscene Load(string name, int layer = 0, string file = "bay") =>
        manager.LoadSubscene(0, name, file, layer, (piece, success, _) => loaded.Add($"{piece.SubsceneName} {success}"), null);

    /// <summary>A letter for each metre from the left.</summary>
    string Picture() {
        // The update goes first, so the frame already shows what it attached. One pixel is read in
        // the middle of each metre: columns 4, 12 and so on up to 60, in row 8.
        manager.Update();
        App.RunFrames(1);
        var picture = Texture2D.CopyOf(RenderTexture.Screen);
        return string.Concat(Enumerable.Range(0, 8).Select(i => Letter(picture.GetPixel(i * 8 + 4, 8))));

        // Red is tested first, so white would read as r as well; a dim colour gives a question
        // mark.
        static char Letter(Colour c) => c == Colour.Black ? '.' : c.R > 0.9f ? 'r' : c.G > 0.9f ? 'g' : c.B > 0.9f ? 'b' : '?';
    }

    [Fact]
    public void A_file_that_could_not_come_is_asked_for_with_the_next_piece() {
        // The file isn't there yet. That failure must not be remembered: the second load, under
        // the same name, has to ask for the file again.
        var lost = Load("bay_a");
        files.Deliver();
        Assert.Contains("not Loaded", TakeError());
        files["bay.vsf"] = DataFileWriter.Write(Piece(Block(-3.5f, red)));
        var next = Load("bay_a");
        files.Deliver();
        Assert.Equal(["bay_a False", "bay_a True"], loaded);
        manager.UnloadSubscene(lost);
        manager.UnloadSubscene(next);
    }

    [Fact]
    public void Pieces_of_one_file_come_and_go_by_themselves() {
        files["bay.vsf"] = DataFileWriter.Write(Piece(Block(-3.5f, red), Block(-1.5f, green)), Piece(Block(0.5f, red)));
        files.Assets["bay_b_low_resources.asset"] = files.Assets["bay_a_low_resources.asset"];
        var (a, b) = (Load("bay_a"), Load("bay_b", 1));
        Assert.Equal("........", Picture());
        files.Deliver();
        Assert.Equal("r.g.r...", Picture());
        Assert.Single(files.Asked, "bay.vsf");
        manager.UnloadSubscene(a);
        Assert.Equal("....r...", Picture());            // its materials were made for the other piece
        manager.UnloadSubscene(b);
        // Unloading a piece a second time must change nothing.
        manager.UnloadSubscene(b);
        Assert.Equal("........", Picture());
        Assert.Equal((0, 0ul), (manager.Subscenes.Count, manager.Renderer!.BatchManager.VisibilityMaskAllocator.OnePastHighestUsedAddress));
        Assert.Equal(["bay_a True", "bay_b True"], loaded);
        Load("bay_a");
        files.Deliver();
        Assert.Equal("r.g.....", Picture());
        // Once the piece is attached, a further update must cost no allocation.
        Assert.Equal(0, LeastAllocated(() => manager.Update()));
    }

    /// <summary>Some builders leave out empty ones.</summary>
    [Fact]
    public unsafe void A_material_needs_none_of_its_maps() {
        using var file = DataFile.FromBytes(DataFileWriter.Write(Paint(1, new(1, 0, 0, 1))));
        using var layer = file.GetDataLayer(0);
        var data = layer.GetRootObject<MaterialData>();
        var material = new Material(Engine.Graphics.Shader.Find("Unlit/Colour"));
        // The slots are emptied from the last to the first and stay empty, so each round lacks one
        // map more. The same material is set up again each time: a missing map must leave its
        // colour alone, and at the end the data have no vector properties at all.
        foreach (int map in new[] { 4, 3, 2, 1, 0 }) {
            ((int*)data.Offset.Ptr)[4 + map] = 0;       // behind four numbers
            MaterialManager.SetUp(material, data, static (_, _) => null);
            Assert.Equal(new(1, 0, 0, 1), material.GetVector("_Color"));
        }
        Assert.False(data.HasVectorProperties);
    }

    [Fact]
    public void A_piece_that_lacks_an_asset_keeps_its_material_for_itself() {
        var paint = Paint(1, new(1, 0, 0, 1));
        paint.ShaderAssetIndex = Shader;
        using var file = DataFile.FromBytes(DataFileWriter.Write(paint));
        using var layer = file.GetDataLayer(0);
        var data = layer.GetRootObject<MaterialData>();
        using var materials = new MaterialManager();
        List<EngineObject?> poor = [null], whole = [Engine.Graphics.Shader.Find("Unlit/Colour")];
        // The first two calls find no shader and share a makeshift material. The third has the
        // shader and must get a proper one. The fourth lacks it again, but by then the proper
        // material exists and is handed out.
        Material?[] made = [.. new[] { poor, poor, whole, poor, whole }.Select(assets =>
            materials.CreateOrRetrieveMaterial(data, CustomLightingMode.NoLighting, 0, assets))];
        Assert.Contains("Cant't find shader", TakeError());
        Assert.Same(made[0], made[1]);
        Assert.NotSame(made[0], made[2]);
        Assert.Equal([made[2], made[2]], made[3..]);
        // One release for each call, two for the first material and three for the second; after
        // that neither may survive the next frame.
        foreach (var material in made) materials.ReleaseMaterial(material!);
        App.RunFrames(1);
        Assert.False(made[0].Alive() || made[2].Alive());
    }

    [Fact]
    public void Diagnostics_follow_every_upload_to_its_end() {
        RawBufferUploader.DiagnosticsEnabled = true;
        var told = new List<string>();
        void Note(string text, string stack, LogKind kind) { if (text.StartsWith("[DOTSBuffer]", StringComparison.Ordinal)) told.Add(text); }
        Log.Written += Note;
        try {
            // Nine blocks need 9 * 48 = 432 bytes for an array of matrices, which is 27 float4s.
            // The ninth stands at x = 4.5, outside the picture.
            files["bay.vsf"] = DataFileWriter.Write(Piece([.. Enumerable.Range(0, 9).Select(static i => Block(i - 3.5f, red))]));
            Load("bay_a");
            files.Deliver();
            Assert.Equal("rrrrrrrr", Picture());
            Assert.Contains("[DOTSBuffer] all 4 orders have arrived", told);       // each 27 float4s, in two pieces
            new SubsceneRenderer().Dispose();
            Assert.Contains("Init Diagnostics", Errors[0]);
            Assert.Contains("Limit Validation", told[^1]);
            Errors.Clear();                             // the report is one on purpose, and small buffers are named as a fault
        } finally {
            // The flag and the event are static and would otherwise reach into later tests.
            Log.Written -= Note;
            RawBufferUploader.DiagnosticsEnabled = false;
        }
    }

    [Fact]
    public void Each_quality_adds_its_own_and_leaves_no_hole() {
        const int better = 2;
        // The shader of the green block has index 2, which only the high package contains, and the
        // block asks for quality 1 or more.
        var piece = Piece(Block(-3.5f, red), Block(-1.5f, green, 1, better));
        piece.AssetQualityMask = 0b111;                 // the level has only two
        files["bay.vsf"] = DataFileWriter.Write(piece);
        files.Assets["bay_a_high_resources.asset"] = Package((better, Engine.Graphics.Shader.Find("Unlit/Colour")!));
        var a = Load("bay_a");
        files.Deliver();
        Assert.Equal("r.......", Picture());
        quality.ChangeQuality(1);
        // The better package is on its way, and the old picture has to last until it is there.
        Assert.Equal("r.......", Picture());
        files.Deliver();
        Assert.Equal("r.g.....", Picture());
        Assert.NotNull(a.Assets[better]);
        quality.ChangeQuality(2);
        files.Deliver();
        Assert.Equal("r.g.....", Picture());
        quality.ChangeQuality(0);
        files.Deliver();
        Assert.Equal("r.......", Picture());
        // Going down also lets go of the asset that only the better quality had brought.
        Assert.Null(a.Assets[better]);
    }

    [Fact]
    public void A_piece_whose_better_package_is_missing_stays_as_it_was() {
        // The mesh of the green detail is in the high packages alone, and the one of bay_a is
        // missing. At quality 1 the first piece keeps its red block without the detail, while the
        // second gains its green one at 0.5 + 2 = 2.5, letter 6.
        const int fine = 2;
        SubsceneData.Source At(float x) {
            var detail = Block(x + 2, green, 1);
            detail.MeshData = new() { MeshIndex = fine };
            var piece = Piece(Block(x, red), detail);
            piece.AssetQualityMask = 0b11;
            return piece;
        }
        files["bay.vsf"] = DataFileWriter.Write(At(-3.5f), At(0.5f));
        files.Assets["bay_b_low_resources.asset"] = files.Assets["bay_a_low_resources.asset"];
        files.Missing.Add("bay_a_high_resources.asset");
        files.Assets["bay_b_high_resources.asset"] = Package((fine, Asset.BuiltIn<Mesh>("Cube")!));
        Load("bay_a");
        Load("bay_b", 1);
        files.Deliver();
        Assert.Equal("r...r...", Picture());
        quality.ChangeQuality(1);
        files.Deliver();
        Assert.Equal("r...r.g.", Picture());
        quality.ChangeQuality(0);
        files.Deliver();
        Assert.Equal("r...r...", Picture());
    }

    [Fact]
    public void What_turns_and_moves_takes_its_renderers_along() {
        // Both blocks are written at -3.5, but the motion's matrix puts the green one at -1.5. The
        // infinite tangents make the curve a step, 0 before half of the duration and 2 from there
        // on. Index 7 names no renderer and must be passed over.
        var piece = Piece(Block(-3.5f, red), Block(-3.5f, green));
        AnimationCurveData.Source Step(float to) => new() {
            Keys = [
                new() { OutTangent = float.PositiveInfinity },
                new() { Time = 0.5f, Value = to, InTangent = float.PositiveInfinity },
                new() { Time = 1, Value = to },
            ],
        };
        piece.SimpleMotions = [new() {
            LocalToWorldMatrix = Matrix4.Pose(new(-1.5f, 0, 0), Quaternion.Identity, new(2)),
            EnableMotion = true, MotionDuration = 1, MotionCurveX = Step(2), RenderIndices = [1, 7]
        }];
        files["bay.vsf"] = DataFileWriter.Write(piece);
        Load("bay_a");
        files.Deliver();
        // Stops the clock, so the frames that Picture runs don't move the block; the time is given
        // by hand below.
        Time.Scale = 0;
        Assert.Equal("r.g.....", Picture());
        var proxy = manager.Renderer!.GetSubsceneProxies()[0];
        // At 0.6 the step has been taken: 2 * 2 = 4 metres from -1.5 leads to 2.5, letter 6.
        // Refreshing works out the motion, and applying it afterwards brings it to the renderers.
        proxy.RefreshSimpleMotions(0.6f);
        proxy.ApplySimpleMotions();
        Assert.Equal("r.....g.", Picture());            // by two in a space that is twice as large
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Light_comes_from_lightmaps_or_from_what_was_measured(bool byQuality) {
        // The first block takes its light from a lightmap and the second from coefficients. Both
        // are white, so the letters show the light alone.
        var (lit, measured) = (Block(-3.5f, Paint(1, Vector4.One), 0, 2), Block(-1.5f, Paint(2, Vector4.One), 0, 2));
        (lit.LightmapSTIndex, lit.SubsceneLightmapID, measured.SHCoefficientsIndex) = (0, 0, 0);
        lit.Materials![0].Keywords = ["_OCCLUDE_FADEHALF_ON"];         // also what could hide the player
        new SceneObject("Look").Add<RD_RenderEffectController>().enableModelFade = true;
        var player = new SceneObject("Player").Transform;
        RD_RenderSetting.GetPlayerTr = () => player;
        // There are two sets of light, each with eight coefficients for the second block. Entry 1
        // makes the first set green, and entry 10, the third of the second eight, makes the other
        // one blue, to match the red and blue lightmaps.
        var piece = Piece(lit, measured);
        (piece.NumLightmapSet, piece.LightmapScaleOffset) = (2, [Vector4.Zero, Vector4.Zero]);
        piece.LightmapSets = [new() { LightMaps = ["sun.png"], ShadowMaps = [] }, new() { LightMaps = ["moon.png"], ShadowMaps = [] }];
        // Green, then blue from all sides.
        piece.SHCoefficients = [.. Enumerable.Range(0, 16).Select(static i => i switch { 1 or 10 => Vector4.UnitW, _ => default })];
        files["bay.vsf"] = DataFileWriter.Write(piece);
        files.Assets["bay_a_low_resources.asset"] = Package((Cube, Asset.BuiltIn<Mesh>("Cube")!), (2, Engine.Graphics.Shader.Find("Standard")!));
        foreach (var (name, colour) in ((string, Colour)[])[("sun.png", new(1, 0, 0)), ("moon.png", new(0, 0, 1))]) {
            var map = new Texture2D(1, 1, TextureFormat.Rgba8, false);
            map.SetPixel(0, 0, colour);
            map.Upload();
            files.Assets[name] = map;
        }
        Load("bay_a");
        files.Deliver();
        // Some frames in which the block with the fade keyword could fade; it must still be there,
        // since it doesn't hide the player.
        for (int i = 0; i < 8; i++) Picture();
        Assert.Equal("r.g.....", Picture());
        var late = Piece(Block(0.5f, Paint(1, Vector4.One), 0, 2));
        (late.MeshRenderers![0].LightmapSTIndex, late.MeshRenderers[0].SubsceneLightmapID) = (0, 0);
        (late.NumLightmapSet, late.LightmapScaleOffset, late.LightmapSets) = (2, piece.LightmapScaleOffset, piece.LightmapSets);
        files["late.vsf"] = DataFileWriter.Write(late);
        files.Assets["bay_late_low_resources.asset"] = files.Assets["bay_a_low_resources.asset"];
        Load("bay_late", 0, "late");
        files.Deliver();                                // it has its light, and is attached after the wish for another
        // Set 1 is chosen either through the quality, whose level 1 selects it, or directly, and
        // then the quality stays at 0.
        if (byQuality) quality.ChangeQuality(1);
        else manager.ChangeLightmapSet(1);
        Assert.Equal("r.g.r...", Picture());            // until all of the new light is there
        files.Deliver();
        Assert.Equal("b.b.b...", Picture());
        Assert.Equal(byQuality ? 1 : 0, quality.Quality);
    }

    [Fact]
    public void A_large_piece_comes_within_some_updates_and_then_stays_in_sight() {
        // The tree is made for three blocks, and then the renderers are stretched to 1 + 198 + 1 +
        // 50 + 1 = 251. The copies have no leaf and are not seen. The second and third block move
        // to 199 and 250, so their leaves, nodes 3 and 5, are pointed there.
        var piece = Piece(Block(-3.5f, red), Block(0.5f, green), Block(2.5f, red));
        var seen = piece.MeshRenderers!;
        piece.MeshRenderers = [seen[0], .. Enumerable.Repeat(seen[0], 198), seen[1], .. Enumerable.Repeat(seen[0], 50), seen[2]];
        (piece.Bvh!.Node![3].DataIndex, piece.Bvh.Node[5].DataIndex) = (199, 250);
        files["bay.vsf"] = DataFileWriter.Write([piece]);
        Load("bay_a");
        files.Deliver();
        // The first update shows nothing yet, the second has reached index 199 but not 250, and
        // the third has them all.
        foreach (string sight in (string[])["........", "r...g...", "r...g.r."]) Assert.Equal(sight, Picture());
        quality.ChangeQuality(1);
        files.Deliver();
        Assert.Equal("r...g.r.", Picture());            // built anew, and never away
    }

    // What a view saw is kept while it stays where it is.
    [Fact]
    public void A_view_that_stands_still_follows_what_changes() {
        // The block at x = 300 is never in sight. It takes the middle index, so that changing it
        // disturbs the order of the two that are seen.
        files["bay.vsf"] = DataFileWriter.Write([Piece(Block(0.5f, red), Block(300, red), Block(2.5f, red))]);
        var piece = Load("bay_a");
        files.Deliver();
        string first = Picture();
        Assert.Equal((2, first), (first.Count(static c => c == 'r'), Picture()));
        var proxy = manager.Renderer!.GetSubsceneProxies()[0];
        proxy.InvalidateRenderState(1);                 // just as many as before, in another order
        Assert.Equal(first, Picture());
        // Layers is a mask: 2 leaves out layer 0, where the blocks are, and 1 brings it back. The
        // camera doesn't move, so what was kept for it must be dropped for this reason alone.
        eye.Layers = 2;
        Assert.Equal("........", Picture());
        eye.Layers = 1;
        Assert.Equal(first, Picture());
        // What was kept must not outlive the piece either.
        manager.UnloadSubscene(piece);
        Assert.Equal("........", Picture());
    }

    [Fact]
    public void A_crown_before_the_player_fades_and_comes_back() {
        // The colour is black and the glow green, so a tree shows as g while it stands and as a
        // dot once it has faded.
        MeshRendererData.Source Tree(float x) {
            var leaves = Paint(1, new(0, 0, 0, 1));
            (leaves.VectorProperties!["_Glow"], leaves.VectorProperties["_Crown"]) = (new(0, 1, 0, 1), new(0.5f, -0.5f, 9, 0));
            leaves.Keywords = ["_OCCLUDE_FADEHALF_ON"];
            return Block(x, leaves);
        }
        files.Assets["bay_a_low_resources.asset"] = Package((Shader, Engine.Graphics.Shader.Find("Standard")!), (Cube, Asset.BuiltIn<Mesh>("Cube")!));
        files["bay.vsf"] = DataFileWriter.Write([Piece(Tree(-0.5f), Tree(2.5f), Tree(40))]);
        new SceneObject("Look").Add<RD_RenderEffectController>().enableModelFade = true;
        var player = new SceneObject("Player").Transform;
        RD_RenderSetting.GetPlayerTr = () => player;
        var piece = Load("bay_a");
        files.Deliver();
        // Moves the player and lets eight frames pass, so that the fading has ended when the ninth
        // picture is taken.
        string Seen(float x, float z) {
            player.Position = new(x, -1.3f, z);
            for (int i = 0; i < 8; i++) Picture();
            return Picture();
        }
        Assert.Equal("...g..g.", Seen(-0.5f, -3));          // she stands before it
        // The eye is at z = -5 and the trees at z = 0. From behind, at z = 3, the first tree is in
        // the way.
        Assert.Equal("......g.", Seen(-0.5f, 3));
        // The line from the eye to (5, 5) crosses z = 0 at x = 2.5, where the second tree stands,
        // so this time that one fades and the first is back.
        Assert.Equal("...g....", Seen(5, 5));
        Assert.Equal("...g..g.", Seen(500, 0));
        Seen(-0.5f, 3);
        manager.UnloadSubscene(piece);                      // while one of them fades
        Assert.Equal("........", Picture());
    }

    [Fact]
    public void Every_view_sees_what_lies_in_it_and_on_its_layers() {
        // Compares the tree search with a plain count over 300 blocks for 30 random views. The
        // seed is fixed, so a failing view comes back in the next run.
        var random = new Random(5);
        float Far() => random.NextSingle() * 60 - 30;
        var pieces = Enumerable.Range(0, 5).Select(_ => Piece([.. Enumerable.Range(0, 60).Select(_ => {
            // Position and layer are set before Piece runs, because the leaves of the tree copy
            // the position.
            var block = Block(0, red);
            (block.Position, block.Layer) = (new(Far(), Far(), Far()), random.Next(3));
            return block;
        })])).ToArray();
        files["bay.vsf"] = DataFileWriter.Write(pieces);
        for (int i = 0; i < pieces.Length; i++) Load("bay_a", i);
        files.Deliver();
        eye.Orthographic = false;
        var planes = new NativeArray<Vector4>(6);
        for (int view = 0; view < 30; view++) {
            // Values from 1 to 7 are the possible masks for the three layers, without the empty
            // one.
            eye.Layers = random.Next(1, 8);
            eye.Transform.SetPose(new(Far(), Far(), Far()), Quaternion.Euler(random.Next(360), random.Next(360), 0));
            FrustumPlanes.FromCamera(eye, planes);
            // Counts the boxes that are not wholly outside the planes and whose layer is in the
            // mask. Blocks hidden behind others count as well.
            int seen = pieces.SelectMany(static p => p.MeshRenderers!).Count(b =>
                (eye.Layers.Bits >> b.Layer & 1) != 0
                && FrustumPlanes.Intersect(planes, new AABB(b.Position, new(0.5f))) != FrustumPlanes.IntersectResult.Out);
            Picture();
            // A cube has 12 triangles, so the number drawn in the last frame tells how many blocks
            // were drawn, wherever they appear in the picture.
            Assert.Equal(seen * 12, Gpu.LastFrame.Triangles);
        }
        planes.Dispose();
    }

    [Theory]
    [InlineData("missing")]
    [InlineData("cut")]
    [InlineData("kind")]
    [InlineData("layer")]
    [InlineData("tree")]
    public void A_piece_that_cannot_be_read_leaves_the_others_alone(string fault) {
        byte[] whole = DataFileWriter.Write(Piece(Block(-3.5f, red)));
        files["bay.vsf"] = whole;
        var broken = Piece(Block(-1.5f, green));
        // Node 1 is the only leaf. Pointing it back at the root makes a loop, on which a search
        // without a check would never end.
        if (fault == "tree") broken.Bvh!.Node![1].LeftNode = 0;
        byte[] bytes = DataFileWriter.Write(broken);
        // The other faults are no file at all, half of the bytes, and a wrong beginning. For
        // "layer" the file is whole, but piece 1 is asked for where only piece 0 exists.
        files["bad.vsf"] = fault switch { "missing" => null, "cut" => bytes[..(bytes.Length / 2)], "kind" => [.. "PK"u8, .. bytes[2..]], _ => bytes };
        Load("bay_a");
        var bad = Load("bay_bad", fault == "layer" ? 1 : 0, "bad");
        files.Deliver();
        Assert.Equal("r.......", Picture());
        // Sorted, since the order in which the two outcomes arrive is not part of the rule.
        Assert.Equal(["bay_a True", "bay_bad False"], loaded.Order());
        Assert.Contains("SubsceneData:bay_bad not Loaded", Errors);
        // When the file itself or its layer is at fault, the first message has to name the file.
        Assert.True(fault is "tree" or "missing" || Errors[0].StartsWith("bad.vsf ", StringComparison.Ordinal));
        Errors.Clear();
        // A piece that failed can be unloaded like any other, and this must not touch the good
        // one.
        manager.UnloadSubscene(bad);
        Assert.Equal("r.......", Picture());
        Assert.Equal(2, files.Views);                   // the level, and the good one
    }

    [Fact]
    public void Damage_that_shows_only_while_a_piece_is_built_leaves_the_others_alone() {
        // The index 9 points into coefficients that the piece doesn't have. Reading the file
        // doesn't show that; it comes out when the renderers are built.
        var broken = Block(-1.5f, green);
        (broken.SHCoefficientsIndex, broken.MeshData) = (9, new() { MeshIndex = Cube });
        var piece = Piece(Block(0.5f, red), broken);
        piece.NumLightmapSet = 1;
        files["bay.vsf"] = DataFileWriter.Write(piece, Piece(Block(-3.5f, red)));
        files.Assets["bay_b_low_resources.asset"] = files.Assets["bay_a_low_resources.asset"];
        Load("bay_a");
        Load("bay_b", 1);
        files.Deliver();
        // The sound red block at 0.5 is missing too, because a piece is shown whole or not at all.
        // The second picture makes sure that later updates leave it so.
        Assert.Equal("r.......", Picture());
        Assert.Equal("r.......", Picture());
        Assert.Equal("bay_a can't be drawn", Errors[0]);
        Errors.Clear();
    }

    [Fact]
    public void A_piece_that_fails_at_one_quality_is_back_at_the_next() {
        var block = Block(-3.5f, red);
        block.SHCoefficientsIndex = 0;
        // Two sets of light are announced, but eight coefficients serve only the first. Quality 0
        // uses that one and works; quality 1 turns to the second and reads past the end.
        var piece = Piece(block);
        (piece.NumLightmapSet, piece.SHCoefficients) = (2, [.. new Vector4[8]]);       // only enough for the first
        files["bay.vsf"] = DataFileWriter.Write(piece);
        Load("bay_a");
        files.Deliver();
        Assert.Equal("r.......", Picture());
        quality.ChangeQuality(1);
        files.Deliver();
        Assert.Contains("IndexOutOfRange", TakeError());
        Assert.Equal("........", Picture());
        // Returns to the set that has its coefficients, and with quality 0 the piece is built
        // again. The failure must not have marked it for good.
        manager.ChangeLightmapSet(0);
        quality.ChangeQuality(0);
        files.Deliver();
        Assert.Equal("r.......", Picture());
    }

    [Fact]
    public void Unloaded_while_it_loads_a_piece_never_comes() {
        files["bay.vsf"] = DataFileWriter.Write(Piece(Block(-3.5f, red)));
        // Unloaded before anything has arrived. After the update, what was asked for on its behalf
        // must be gone.
        var early = Load("bay_a");
        manager.UnloadSubscene(early);
        manager.Update();
        Assert.Equal(2, files.Handles + files.Views);   // the level and what it shares
        var late = Load("bay_a");
        files.Deliver(1);                               // its data, but not its package
        manager.UnloadSubscene(late);
        // The package arrives for a piece that is already unloaded. It must be neither attached
        // nor reported, so loaded stays empty.
        files.Deliver();                                // after the unload, and before the update
        Assert.Equal("........", Picture());
        Assert.Empty(loaded);
        // Left half loaded on purpose: Dispose then checks that the manager gives back data that
        // have come as well as requests that are still open.
        Load("bay_a");
        files.Deliver(1);                               // the manager goes with all that is on the way
    }
}
