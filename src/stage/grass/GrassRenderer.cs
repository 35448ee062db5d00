/*
 * Keeps the grass of the loaded pieces and what it takes to draw it: meshes, materials, and
 * batches that join layers with the same two. Initialize has to come before pieces are added,
 * while light may come earlier and is held until then. AddGrassData makes a proxy, hangs its
 * layers into batches and marks it dirty, so that the next Culling gives it room in the texture;
 * RemoveGrassProxy takes all that back. Proxies and batches are in native memory that culling jobs
 * read, so changes to them first wait for those jobs.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Jobs;
using Engine.Maths;
using Engine.Native;
using Format;
using Vexmoor.CustomScene.Runtime.Rendering;
using Vexmoor.CustomScene.Runtime.Utility;

namespace Vexmoor.CustomScene.Runtime.Grass;

/// <summary>
/// Draws the grass of all pieces of a world. All of it lies in one texture; each camera gets a list of the places there that it sees.
/// Main thread only.
/// </summary>
public unsafe partial class GrassRenderer : IDisposable {
    /// <summary>
    /// At four pixels a grass, the highest count just fills a texture of 2048 by 2048, so the
    /// texture never grows beyond that.
    /// </summary>
    const int InitialBufferCount = 512, MaxGrassCount = 1048576;

    /// <summary>How far off grass is drawn, as a part of what its materials say.</summary>
    internal static float Reach => Gpu.SaveWork ? 0.6f : 1;

    /// <summary>Light that came before the grass.</summary>
    Texture? PendingLightmap, PendingShadowMask, PendingHighResLightmap, PendingHighResShadowMask;
    Vector4 PendingLightmapST, PendingHighResLightmapST, PendingHighResUVRect;

    /// <summary>
    /// Meshes, materials and values keep the order of the config, as layers name them by index. A
    /// mesh that is missing stays as null, so that the others don't move.
    /// </summary>
    Mesh?[] _meshes = [];
    Material[] _materials = [];
    ShaderValues[] _materialPropertyBlocks = [];
    readonly Dictionary<int, PointerWrap<GrassProxy>> _grassProxies = new(32);
    /// <summary>
    /// Holds the same pointers as _batches, for finding a batch by key. A batch has to enter and
    /// leave both together.
    /// </summary>
    readonly Dictionary<GrassBatchKey, PointerWrap<GrassBatch>> _batchDict = new(32);
    NativeList<PointerWrap<GrassBatch>> _batches;       // in the order in which they are drawn
    readonly IdAllocator _idAllocator = new();
    /// <summary>
    /// Pieces that wait for room or for their pixels to be written; the next Culling empties this.
    /// </summary>
    readonly HashSet<PointerWrap<GrassProxy>> _dirtyProxies = new(32);
    HeapAllocator _heapAllocator;
    Vector4 _terrainInfo;

    public bool Initialized { get; private set; }

    public void Initialize(GrassStreamingConfigData config, CustomAssets assets) {
        // Set before the end on purpose: the light updates below would otherwise only put their
        // textures aside again.
        Initialized = true;
        _terrainInfo = new(config.terrainPos.X, config.terrainPos.Z, config.terrainDataXZ.X, config.terrainDataXZ.Y);
        _batches = new(32);
        _heapAllocator = new(MaxGrassCount, 1);
        _meshes = [.. config.MeshDatas.Select(mesh => mesh.MeshIndex >= 0 ? assets.GetAsset<Mesh>(mesh.MeshIndex) : null)];
        _materials = [.. config.MaterialDatas.Select(material => CreateMaterial(material, assets))];
        _materialPropertyBlocks = [.. _materials.Select(static _ => new ShaderValues())];
        foreach (var values in _materialPropertyBlocks) values.SetVector(GrassShaderPropertyId.TerrainXY, _terrainInfo);
        CreateBuffers();
        GrassRendererManager.Instance.RegisterRenderer(this);
        // Light put aside is used only if both its textures are still alive.
        if (PendingLightmap.Alive() && PendingShadowMask.Alive()) UpdateLightmaps(PendingLightmap, PendingShadowMask, PendingLightmapST);
        if (PendingHighResLightmap.Alive() && PendingHighResShadowMask.Alive())
            UpdateHighResLightmaps(PendingHighResLightmap, PendingHighResShadowMask, PendingHighResLightmapST, PendingHighResUVRect);
        (PendingLightmap, PendingShadowMask, PendingHighResLightmap, PendingHighResShadowMask) = (null, null, null, null);
    }

    static Material CreateMaterial(MaterialData data, CustomAssets assets) {
        var shader = data.ShaderAssetIndex >= 0 ? assets.GetAsset<Shader>(data.ShaderAssetIndex) : null;
        if (!shader.Alive()) Log.Error("Grass shader missing");                         // it gets the one that nobody overlooks
        var material = new Material(shader) { Name = "Grass" };
        MaterialManager.SetUp(material, data, (index, _) => index >= 0 ? assets.GetAsset<Texture>(index) : null);
        material.SetKeyword("_CUSTOM_GRASS_ON", true);
        return material;
    }

    /// <summary>A number to take the grass away by; -1 for none.</summary>
    public int AddGrassData(GrassData data) {
        // Before Initialize there are no materials, and each layer would be left out.
        if (!data.IsValid || !data.GrassLayerData.IsValid || !data.BvhTreeData.IsValid) return -1;
        // Layers and trees belong together by index, so only those that have a partner are added:
        // with three layers and two trees, the first two.
        if (data.GrassLayerData.Count != data.BvhTreeData.Count) Log.Error("Invalid grass data");
        // Adding a layer may move the lists that running jobs read.
        _cullingJobHandle.Wait();
        // Native memory, because layers keep this pointer until the piece is removed. The grasses
        // aren't copied: proxy and layers point into the storage of data, which has to stay in
        // place until then.
        var proxy = (GrassProxy*)NativeHeap.Allocate(sizeof(GrassProxy));
        *proxy = new() { Grasses = (GrassItemData.Unmanaged*)data.Grasses.StorageBuffer, GrassCount = data.Grasses.Count, ProxyId = _idAllocator.Allocate() };
        _grassProxies.Add(proxy->ProxyId, proxy);
        for (int i = 0; i < Math.Min(data.GrassLayerData.Count, data.BvhTreeData.Count); i++) AddLayer(proxy, data, i);
        _dirtyProxies.Add(proxy);
        return proxy->ProxyId;
    }

    // One that can't be drawn is left out.
    void AddLayer(GrassProxy* proxy, GrassData data, int index) {
        var (layer, tree) = (data.GrassLayerData[index], data.BvhTreeData[index]);
        // As uint, a negative index becomes a huge number, so one comparison rules out both -1 and
        // an index past the end.
        bool hasLook = (uint)layer.MaterialDataIndex < (uint)_materials.Length
            && (uint)layer.MeshDataIndex < (uint)_meshes.Length && _meshes[layer.MeshDataIndex].Alive();
        if (!hasLook || !tree.IsValid || tree.Node.Count == 0) {
            Log.Warning($"A layer of grass has no mesh {layer.MeshDataIndex}, no material {layer.MaterialDataIndex}, or nothing that grows");
            return;
        }
        var key = new GrassBatchKey(layer.MeshDataIndex, layer.MaterialDataIndex);
        if (!_batchDict.TryGetValue(key, out var batch)) {
            var made = (GrassBatch*)NativeHeap.Allocate(sizeof(GrassBatch));
            *made = new() { MeshIndex = key.MeshIndex, MaterialIndex = key.MaterialIndex, Elements = new(64) };
            _batchDict.Add(key, batch = made);
            _batches.Add(batch);
        }
        // The place among all grass isn't known yet; Culling reads it from the proxy once that has
        // its block.
        batch.Ptr->Elements.Add(new() {
            Proxy = proxy, GrassLayerIndex = index, GrassOffset = layer.GrassOffset, GrassCount = layer.GrassCount,
            Nodes = (BvhNodeData.Unmanaged*)tree.Node.StorageBuffer, NodeCount = tree.Node.Count,
            Chunks = (GrassChunkData.Unmanaged*)data.GrassChunkData.StorageBuffer
        });
        // Counts also while the piece has no room, since Culling reserves list space by this
        // number.
        batch.Ptr->NumGrasses += layer.GrassCount;
    }

    public void RemoveGrassProxy(int proxyId) {
        // A number that no piece has, such as -1, changes nothing.
        if (!_grassProxies.Remove(proxyId, out var found)) return;
        _cullingJobHandle.Wait();
        var proxy = found.Ptr;
        // Otherwise the next Culling would read the proxy after it has been freed.
        _dirtyProxies.Remove(found);
        if (!proxy->HeapBlock.Empty) _heapAllocator.Release(proxy->HeapBlock);
        // The next piece added may get this same number, so the caller must forget it.
        _idAllocator.Free(proxyId);
        // Backwards, because an emptied batch is replaced by the last one, which has been looked
        // at by then. If B goes from A, B, C, then C moves to index 1, and 0 is next.
        for (int i = _batches.Count - 1; i >= 0; i--) RemoveLayers(proxy, i);
        NativeHeap.Free(proxy);
        // Such a piece is otherwise not dirty any more, and nothing else would ask for its room
        // again.
        foreach (var other in _grassProxies.Values) if (other.Ptr->HeapBlock.Empty) _dirtyProxies.Add(other);       // there may be room now
    }

    // The last batch takes the place of one that is empty.
    void RemoveLayers(GrassProxy* proxy, int index) {
        var batch = _batches[index].Ptr;
        // Backwards, so that removing one doesn't shift those still to be checked.
        for (int i = batch->Elements.Count - 1; i >= 0; i--) {
            if (batch->Elements[i].Proxy != proxy) continue;
            batch->NumGrasses -= batch->Elements[i].GrassCount;
            batch->Elements.RemoveAt(i);
        }
        if (batch->Elements.Count > 0) return;
        // If the key stayed, AddLayer would find the freed batch under it.
        _batchDict.Remove(new(batch->MeshIndex, batch->MaterialIndex));
        _batches[index] = _batches[_batches.Count - 1];
        _batches.RemoveAt(_batches.Count - 1);
        // The list has memory of its own, which freeing the batch alone would not give back.
        batch->Elements.Dispose();
        NativeHeap.Free(batch);
    }

    // ---- light that lies in textures ----

    public void UpdateLightmaps(Texture? lightmap, Texture? shadowMask, Vector4 scaleOffset) {
        // There are no materials to set yet. A later call replaces what was put aside, so the last
        // one counts.
        if (!Initialized) {
            (PendingLightmap, PendingShadowMask, PendingLightmapST) = (lightmap, shadowMask, scaleOffset);
            return;
        }
        foreach (var values in _materialPropertyBlocks) {
            values.SetTexture(GrassShaderPropertyId.Lightmap, lightmap);
            values.SetTexture(GrassShaderPropertyId.ShadowMask, shadowMask);
            values.SetVector(GrassShaderPropertyId.LightmapST, scaleOffset);
        }
        // The lightmap alone decides: without a living one, the light keywords go off for all
        // materials.
        EnableLightmaps(lightmap.Alive());
    }

    /// <summary>For the grass near the player.</summary>
    public void UpdateHighResLightmaps(Texture? lightmap, Texture? shadowMask, Vector4 scaleOffset, Vector4 uvRect) {
        if (!Initialized) {
            (PendingHighResLightmap, PendingHighResShadowMask, PendingHighResLightmapST, PendingHighResUVRect) = (lightmap, shadowMask, scaleOffset, uvRect);
            return;
        }
        foreach (var values in _materialPropertyBlocks) {
            values.SetTexture(GrassShaderPropertyId.HighResLightmap, lightmap);
            values.SetTexture(GrassShaderPropertyId.HighResShadowMask, shadowMask);
            values.SetVector(GrassShaderPropertyId.HighResLightmapST, scaleOffset);
            values.SetVector(GrassShaderPropertyId.HighResUVRect, uvRect);
        }
        // This only ever switches light on. Without a map the keywords stay as they are, since the
        // ordinary lightmap may still need them.
        if (lightmap.Alive()) EnableLightmaps(true);
    }

    void EnableLightmaps(bool isLit) {
        foreach (var material in _materials) {
            material.SetKeyword("LIGHTMAP_ON", isLit);
            material.SetKeyword("LIGHTMAP", isLit);     // as the engine's own light functions know it
        }
    }

    /// <summary>A box round each chunk.</summary>
    public void DrawGizmos() {
        if (!Initialized) return;
        // Only leaves have a DataIndex of 0 or more; inner nodes are passed over.
        foreach (var batch in _batches)
            foreach (var layer in batch.Ptr->Elements)
                for (int i = 0; i < layer.NodeCount; i++)
                    if (layer.Nodes[i] is { DataIndex: >= 0 } leaf) DebugDraw.Box(new(leaf.Center, leaf.Extents), new(1, 0, 1));
    }

    public virtual void Dispose() {
        if (!Initialized) return;
        // A copy of the keys, because each removal changes the dictionary. This also frees all
        // batches, since none has a layer left.
        foreach (int piece in _grassProxies.Keys.ToArray()) RemoveGrassProxy(piece);
        // With no piece to remove, nothing has waited yet, and the buffers are about to go.
        _cullingJobHandle.Wait();
        Initialized = false;
        GrassRendererManager.Instance.UnregisterRenderer(this);
        // Materials and values were made here, so they are destroyed here; the meshes came from
        // the assets and are left alone.
        foreach (var material in _materials) material.DestroyNow();
        foreach (var values in _materialPropertyBlocks) values.DestroyNow();
        DisposeBuffers();
        _batches.Dispose();
        _heapAllocator.Dispose();
    }
}
