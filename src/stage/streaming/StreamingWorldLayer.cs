using System.Numerics;
using Engine.Graphics;
using Engine.Maths;
using Format;

namespace Client.Stage;

/// <summary>Things of about one size in a streamed world: its sectors are there as far as things of that size are seen.</summary>
public sealed class StreamingWorldLayer : IDisposable {
    readonly List<int> SectorsToUnload = [];
    readonly Action<BvhNodeData> onVisit;
    bool Initialized;

    public StreamingWorldLayer(StreamingWorld world, int layerIndex) {
        (StreamingWorld, LayerIndex) = (world, layerIndex);
        onVisit = OnVisitBvhNode;
    }

    /// <summary>Those that are there or on their way, by their index.</summary>
    public Dictionary<int, LevelStreamingSectorLoader> SectorLoaders { get; } = [];
    public StreamingWorld StreamingWorld { get; }
    public int LayerIndex { get; }
    public int DisposeFailures { get; private set; }

    public BvhTreeData GetBVHTree() => StreamingWorld.GetBvhTreeData(LayerIndex);

    public void EnterScene() {
        Initialized = true;
        Update();
    }

    public void Update() { if (Initialized) UpdateVisibility(); }

    /// <summary>Begins what has come into the range of a view, and ends what is out of all of them.</summary>
    public void UpdateVisibility() {
        foreach (var loader in SectorLoaders.Values) loader.InRange = false;
        var tree = GetBVHTree();
        foreach (var view in StreamingWorld.AllViews) {
            if (!view.IsLayerActive(LayerIndex)) continue;
            var place = view.GetViewPosition();
            BvhTreeUtility.Walk(tree, place, view.GetLayerViewRange(LayerIndex), onVisit);
            float unloadRange = view.GetLayerUnloadRange(LayerIndex);
            foreach (var loader in SectorLoaders.Values) if (!loader.InRange) loader.InRange = !SectorOutOfUnloadRange(loader, place, unloadRange);
        }
        foreach (var (index, loader) in SectorLoaders) if (!loader.InRange) SectorsToUnload.Add(index);
        for (int i = 0; i < SectorsToUnload.Count; i++)         // whoever hears of it may end the world
            if (SectorLoaders.Remove(SectorsToUnload[i], out var loader)) loader.Dispose();
        SectorsToUnload.Clear();
    }

    void OnVisitBvhNode(BvhNodeData node) {
        int sector = node.DataIndex;
        if (sector < 0) return;
        if (!SectorLoaders.TryGetValue(sector, out var loader)) {
            loader = new(this, sector, new Bounds(node.Center, node.Extents));
            loader.Load();
            SectorLoaders.Add(sector, loader);
        }
        loader.InRange = true;
    }

    static bool SectorOutOfUnloadRange(LevelStreamingSectorLoader loader, Vector3 viewPosition, float unloadRange) =>
        !StrategyUtility.SphereBoxOverlap(viewPosition, unloadRange, loader.SectorBounds);

    public void Dispose() {
        Initialized = false;
        int count = SectorLoaders.Count, failures = 0;
        foreach (var (index, loader) in SectorLoaders) {
            failures += WorldStreamTeardown.Step(loader.Dispose, $"layer={LayerIndex} sector={index}", "LevelStreamingSectorLoader.Dispose");
            failures += loader.LastDisposeFailures;
        }
        SectorLoaders.Clear();
        DisposeFailures = failures;
        if (failures > 0)
            StreamingLog.Log($"[WorldStream] layer {LayerIndex}: disposed {count} sector loader(s), {failures} teardown failure(s)", LogLevel.Error);
    }

    // ---- for whoever works on the world ----

    /// <summary>Adds its sectors, and what they have in their places, to the sums.</summary>
    public void DiagCount(ref int loaders, ref int loaded, ref int failed, ref int empty) {
        foreach (var loader in SectorLoaders.Values) loader.DiagCount(ref loaders, ref loaded, ref failed, ref empty);
    }

    /// <summary>The boxes of all sectors; those that are there stand out.</summary>
    public void OnDrawGizmos(bool showActive) {
        var nodes = GetBVHTree().Node;
        var colour = LevelStreamingDebugUtilities.DebugColors[LayerIndex % LevelStreamingDebugUtilities.DebugColors.Length];
        for (int i = 0; i < nodes.Count; i++) {
            var node = nodes[i];
            if (node.DataIndex < 0) continue;
            var box = new Bounds(node.Center, node.Extents);
            if (showActive && SectorLoaders.ContainsKey(node.DataIndex)) DebugDraw.Box(box, colour);
            DebugDraw.Box(box, colour with { A = 0.2f });
        }
    }
}
