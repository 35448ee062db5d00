/*
 * Feeds up to 1200 draws of one cube to a BatchManager and checks how it groups them into batches,
 * cuts these into windows and updates the graphics buffer. SetCount registers the first so many
 * draws and runs UpdateBatches. Tests then read BatchInfo through the draws, or run frames and
 * read the command trace.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Native;
using Engine.Scenes;
using Engine.Tests;
using Vexmoor.CustomScene.Runtime.Rendering;

namespace Stage.Tests;

public sealed unsafe class BatchManagerTests : EngineTest {
    const int Most = 1200;

    readonly SubsceneRenderer renderer = new();
    readonly NativeArray<MeshRendererProxy> proxies = new(Most);
    readonly NativeArray<DrawInfo> draws = new(Most);
    int count;

    BatchManager Manager => renderer.BatchManager;
    BatchInfo* Batch => draws[0].BatchInfo;

    public BatchManagerTests() {
        uint mesh = Manager.RendererGroup.Register(Asset.BuiltIn<Mesh>("Cube")!);
        uint material = Manager.RendererGroup.Register(new Material(Shader.Find("Standard")));
        // Each draw keeps a raw pointer to its proxy. Tests can therefore change a proxy in place,
        // and both arrays must live as long as the draws are registered.
        for (int i = 0; i < Most; i++) {
            proxies[i] = new() { BatchMeshID = mesh, ObjectToWorld = new(Matrix4.Identity), LightingMode = CustomLightingMode.LightMap, VisibleIndex = i };
            draws[i] = new() { MeshRendererProxy = proxies.Pointer + i, BatchMaterialID = material, NumSubMeshes = 1 };
        }
    }

    /// <summary>
    /// The draws are taken out while their memory still exists, and then no visibility mask may be
    /// left in use.
    /// </summary>
    public override void Dispose() {
        SetCount(0);
        Assert.Equal(0ul, Manager.VisibilityMaskAllocator.OnePastHighestUsedAddress);
        renderer.Dispose();
        proxies.Dispose();
        draws.Dispose();
        CommandList.Trace = null;
        base.Dispose();
    }

    /// <summary>
    /// Adds or removes at the tail only, so the registered draws are those in [0, count). An equal
    /// count removes zero draws.
    /// </summary>
    void SetCount(int wanted) {
        if (wanted > count) Manager.AddDrawInfos(draws.Pointer + count, wanted - count);
        else Manager.RemoveDrawInfos(draws.Pointer + wanted, count - wanted);
        count = wanted;
        Manager.UpdateBatches();
    }

    /// <summary>
    /// With lightmaps a draw takes 112 bytes: 48, 48 and 16 in three arrays.
    /// </summary>
    string Windows() => string.Join(" ", Batch->HeapBlocks.Span.ToArray().Select(static b => b.Length / 112));

    [Fact]
    public void Batches_are_cut_into_windows_that_devices_can_read() {
        Manager.UseConstantBuffer(256, 65536);
        // 65536 / 112 = 585.1, so a window holds 585 draws: 1000 is 585 + 415, and 1200 is 585 +
        // 585 + 30. The full first window keeps its batch ID while others come and go behind it.
        SetCount(1000);
        Assert.Equal("585 415", Windows());
        uint full = Batch->BatchIDs[0];
        SetCount(1200);
        Assert.Equal(("585 585 30", full), (Windows(), Batch->BatchIDs[0]));
        SetCount(585);
        Assert.Equal(("585", full), (Windows(), Batch->BatchIDs[0]));
        SetCount(500);
        Assert.Equal("500", Windows());
    }

    // What came and went while nothing was drawn lay beyond the end of the buffer.
    [Fact]
    public void Windows_that_nobody_has_seen_may_have_lain_anywhere() {
        new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>();
        Manager.UseConstantBuffer(2 << 20, 65536);
        foreach (int wanted in (ReadOnlySpan<int>)[1200, 1190, 10]) SetCount(wanted);
        App.RunFrames(2);
        Assert.Equal("10", Windows());
    }

    [Fact]
    public void What_differs_in_more_than_its_place_is_drawn_by_itself() {
        // Draw 1 differs in shadows, 2 is mirrored, which flips its winding, and 3 has no submesh
        // and so gets no batch. That leaves 0 and 4 together.
        proxies[1].ReceiveShadows = true;
        proxies[2].ObjectToWorld = new(Matrix4.Pose(default, Quaternion.Identity, new(-1, 1, 1)));
        draws[3].NumSubMeshes = 0;
        SetCount(5);
        Assert.Equal("2", Windows());
        Assert.True(Batch == draws[4].BatchInfo && draws[3].BatchInfo == null && draws[2].BatchInfo->Key.FlipWinding && draws[1].BatchInfo != Batch);
        proxies[4].ReceiveShadows = true;
        // The proxy was changed in memory, so the manager has to be told; the next UpdateBatches
        // puts draw 4 behind draw 1.
        Manager.InvalidateDrawInfoRenderState(draws.Pointer + 4);
        Manager.UpdateBatches();
        Assert.True(draws[4].BatchInfo == draws[1].BatchInfo && draws[4].IndexInBatch == 1);
    }

    // Without a graphics card the data go by plain writes, which the trace shows.
    [Fact]
    public void Only_what_has_changed_is_sent() {
        new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>();
        var trace = CommandList.Trace = [];
        // Clears the trace first, so a later Traced("Copy") speaks of the same two frames.
        string Sent() {
            trace.Clear();
            App.RunFrames(2);
            return Traced("Write");
        }
        string Traced(string how) => string.Join(", ", trace
            .Where(line => line.StartsWith(how + " Scenery", StringComparison.Ordinal))
            .Select(line => line[$"{how} Scenery+".Length..].Replace("Scenery+", "to ")));
        SetCount(10);
        Assert.Equal("0 480, 480 480, 960 160", Sent());
        Assert.Equal("", Sent());
        Manager.InvalidateDrawInfoData(draws.Pointer + 3);
        Manager.InvalidateDrawInfoData(draws.Pointer + 4);
        // Offset and length of each write. Neighbours go as one: 3 * 48 = 144, 480 + 144 = 624,
        // 960 + 3 * 16 = 1008.
        Assert.Equal("144 96, 624 96, 1008 32", Sent());
        SetCount(12);                                   // the ten stay on the card: only their arrays lie elsewhere
        // The new block starts at 1120, behind the old one, with its arrays at 1120, 1696 and
        // 2272. Draws 10 and 11 lie 480, 480 and 160 bytes into them.
        Assert.Equal("1600 96, 2176 96, 2432 32", Sent());
        Assert.Equal("0 to 1120 480, 480 to 1696 480, 960 to 2272 160", Traced("Copy"));
        SetCount(10);
        Assert.Equal("", Sent());
        Assert.Equal("1120 to 0 480, 1696 to 480 480, 2272 to 960 160", Traced("Copy"));
        for (int i = 0; i < Most; i++) proxies[i].LightingMode = CustomLightingMode.SHLighting;
        // Taking all draws out and adding them again brings the new lighting mode into effect; its
        // third array has 128 bytes a draw.
        SetCount(0);
        SetCount(Most);
        Manager.UpdateBatches();
        Assert.Equal($"0 {Most * 48}, {Most * 48} {Most * 48}, {Most * 96} {Most * 128}", Sent());
    }
}
