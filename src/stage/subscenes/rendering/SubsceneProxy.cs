using System.Numerics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Jobs;
using Engine.Maths;
using Engine.Native;
using Format;
using Vexmoor.CustomScene.Runtime.Jobs;
using Vexmoor.CustomScene.Runtime.ResourceManagement;

namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>What is drawn of one piece of a world: built when it is added to the renderer, and gone when it is removed.</summary>
public sealed unsafe partial class SubsceneProxy(Subscene subscene) {
    const int MostAtOnce = 200;                         // draw infos: more hold up a frame, on their way to the card above all
    const int ManyRenderers = 400;                      // beyond that, waking a worker takes less time than giving their memory back

    HeapBlock block;                                    // its bits among those that views set
    int _grassProxyId = -1;
    int shown;                                          // of the draw infos: the others are still to come
    readonly List<(int Draw, bool IsNear)> givingWay = [];          // those that fade before whom the camera follows

    public Subscene Subscene { get; } = subscene;

    /// <summary>None while it is not added.</summary>
    public SubsceneRenderer? Renderer { get; private set; }

    /// <summary>The layers that its renderers are on.</summary>
    public uint LayerCullingMask { get; private set; }

    /// <summary>One for each renderer of the file, also for those that are not drawn.</summary>
    public NativeList<MeshRendererProxy> MeshRendererProxies { get; private set; }

    /// <summary>One for each part of a mesh, renderer by renderer.</summary>
    public NativeList<DrawInfo> DrawInfos { get; private set; }

    /// <summary>Those of the draw infos, in the same order.</summary>
    public List<Material?> Materials { get; } = [];

    /// <summary>Where views look what they see of it.</summary>
    internal CullingInput CullingInput { get; private set; }

    /// <summary>A large piece comes into sight within some updates, beginning with the next one; else all of it at once.</summary>
    internal bool ComesInParts { get; set; }

    BatchManager Batches => Renderer!.BatchManager;
    SubsceneData Data => Subscene.SubsceneData;

    public void OnAdd(SubsceneRenderer renderer) {
        Renderer = renderer;
        try {
            CreateMeshRendererProxies();
            CreateSimpleMotionProxies();
            CreateGrassProxies();
        } catch {
            OnRemove(renderer);                         // nothing stays half built
            throw;
        }
    }

    public void OnRemove(SubsceneRenderer renderer) {
        if (Renderer == null) return;
        DestroyMeshRendererProxies();
        DestroySimpleMotionProxies();
        DestroyGrassProxies();
        Renderer = null;
    }

    /// <summary>Builds everything anew at another quality, also when that failed at the last one.</summary>
    public void ApplyQualityResources(int quality, SubsceneResourceGroup group) {
        var renderer = Subscene.SubsceneManager!.Renderer!;
        ComesInParts = false;                           // it is in sight already
        OnRemove(renderer);
        OnAdd(renderer);
    }

    /// <summary>Two numbers of 16 bits in one.</summary>
    public static int Pack(int a, int b) => a << 16 | b & 0xFFFF;

    /// <summary>An asset that the records name; none when it isn't there, or is of another kind.</summary>
    public T? GetCustomAsset<T>(int index) where T : EngineObject =>
        index >= 0 && index < Subscene.Assets.Count && Subscene.Assets[index] is T asset && asset.Alive() ? asset : null;

    /// <summary>
    /// Begins to work out beside the frames where the renderers of a piece stand. There can be thousands, and their memory
    /// alone would hold up a frame.
    /// </summary>
    internal static JobHandle BeginPlacing(SubsceneData data, out NativeList<MeshRendererProxy> proxies) {
        var records = data.MeshRenderers;
        proxies = new(records.Count);
        proxies.SetCount(records.Count, clear: false);
        if (records.Count == 0) return default;
        var job = new InitMeshRendererJob {
            MeshRendererDataArray = new(records.Offset), ByteBuffer = records.Offset.Buffer, MeshRendererProxies = proxies.Pointer,
        };
        return Job.Each(job, records.Count, 32);
    }

    void CreateMeshRendererProxies() {
        var records = Data.MeshRenderers;
        (MeshRendererProxies, DrawInfos) = (Subscene.TakePlaced(), new());
        if (records.Count == 0) return;
        block = Batches.VisibilityMaskAllocator.Allocate((ulong)records.Count);
        if (block.Empty) throw new InvalidOperationException("The world has more renderers than views can tell apart");

        uint layers = 0, qualities = SubsceneUtility.GetQualityMask(Subscene.Quality);
        int draws = 0, place = 0;
        foreach (var record in records) {
            ref var proxy = ref MeshRendererProxies[place];
            (proxy.DrawInfoOffset, proxy.VisibleIndex) = (draws, (int)block.begin + place++);
            var mesh = (qualities >> (int)(record.Quality & 31) & 1) != 0 && record.MeshData.IsValid ? GetCustomAsset<Mesh>(record.MeshData.MeshIndex) : null;
            if (mesh == null) {
                proxy.State = MeshRendererProxyState.NotCreated;
                continue;
            }
            Describe(ref proxy, record, mesh);
            layers |= 1u << proxy.Layer;
            draws += proxy.DrawInfoCount;
        }

        DrawInfos.EnsureCapacity(draws);                // from here on they keep their places
        for (int i = 0; i < records.Count; i++) CreateDrawInfos(records[i], MeshRendererProxies.Pointer + i);
        if (Subscene.QualityResourceGroup is { } group) ApplyLight(group, false);
        for (int i = 0; i < draws; i++) if (Materials[i] is { } material) DrawInfos[i].BatchMaterialID = Batches.RendererGroup.Register(material);
        if (!ComesInParts || draws <= MostAtOnce) Show(draws);
        LayerCullingMask = layers;
        CullingInput = new() {
            BvhNodeData = Data.Bvh.IsValid ? new(Data.Bvh.Node.Offset) : default, ByteBuffer = records.Offset.Buffer,
            MeshRenderers = MeshRendererProxies.Pointer, NumMeshRenderers = records.Count, FirstVisibleIndex = (int)block.begin, LayerMask = layers
        };
    }

    /// <summary>Once in each late update.</summary>
    internal void ShowMore() {
        if (!DrawInfos.IsCreated || shown >= DrawInfos.Count) return;
        int left = DrawInfos.Count - shown;
        Show(Math.Min(left, Math.Max(MostAtOnce, left / 4)));
    }

    void Show(int more) {
        Batches.AddDrawInfos(DrawInfos.Pointer + shown, more);
        shown += more;
    }

    void Describe(ref MeshRendererProxy proxy, MeshRendererData record, Mesh mesh) {
        proxy.BatchMeshID = Batches.RendererGroup.Register(mesh);
        proxy.LightingMode =
            record.LightmapSTIndex >= 0 ? CustomLightingMode.LightMap
            : record.SHCoefficientsIndex >= 0 ? CustomLightingMode.SHLighting
            : CustomLightingMode.NoLighting;
        proxy.ShadowCastingMode = proxy.LightingMode == CustomLightingMode.LightMap ? 0 : record.ShadowCastingMode;         // its shadow lies in the lightmaps
        (proxy.ReceiveShadows, proxy.Layer, proxy.RenderingLayerMask) = (record.ReceiveShadows, (byte)(record.Layer & 31), record.RenderingLayerMask);
        proxy.DrawInfoCount = Math.Min(record.Materials.Count, mesh.PartCount);
    }

    void CreateDrawInfos(MeshRendererData record, MeshRendererProxy* proxy) {
        for (int part = 0; part < proxy->DrawInfoCount; part++) {
            var data = record.Materials[part];
            var material = Renderer!.MaterialManager.CreateOrRetrieveMaterial(data, proxy->LightingMode, LightmapKey(record), Subscene.Assets);
            if (material == null) Log.Warning("Can't create material for " + record.Key);
            DrawInfos.Add(material == null
                ? new() { MeshRendererProxy = proxy }
                : new() { MeshRendererProxy = proxy, MaterialID = (ulong)data.MaterialID, SubMeshIndex = part, NumSubMeshes = 1 });
            if (material != null && Renderer.MaterialManager.FadingOf(material) != null) givingWay.Add((Materials.Count, false));
            Materials.Add(material);
        }
    }

    // Renderers with the same lightmap share their materials, and so their draws: those of an instance group, those of one
    // lightmap of this piece, and all without any.
    int LightmapKey(MeshRendererData record) =>
        record.InstanceGroupID >= 0 ? Pack(1, record.InstanceGroupID)
        : record.SubsceneLightmapID >= 0 ? Pack(Subscene.RuntimeId + 2, record.SubsceneLightmapID)
        : 0;

    /// <summary>Gives everything the stored light that was loaded with a group. Until then it keeps what it has.</summary>
    internal void ApplyLight(SubsceneResourceGroup group, bool invalidate = true) {
        if (group.LightmapSet < 0) return;
        UpdateLightmapSTOrSHCofficients(group.LightmapSet, invalidate);
        UpdateMaterialLightMaps(group.LightmapSet, group);
    }

    /// <summary>Reads where the light of each renderer lies in a lightmap, or what was measured at its place.</summary>
    public void UpdateLightmapSTOrSHCofficients(int lightmapSet, bool invalidate) {
        int sets = Data.NumLightmapSet;
        if (sets <= 0 || Renderer == null) return;
        if (lightmapSet < 0) {
            Log.Warning("Inalvidate lightmap set");
            return;
        }
        int set = Math.Min(lightmapSet, sets - 1), i = 0;
        var (places, coefficients) = (Data.LightmapScaleOffset, Data.SHCoefficients);
        foreach (var record in Data.MeshRenderers) {
            ref var proxy = ref MeshRendererProxies[i];
            var (mode, light) = (CustomLightingMode.NoLighting, new MeshRendererLightingInfo());
            if (record.LightmapSTIndex is >= 0 and var place) (mode, light.LightMapST) = (CustomLightingMode.LightMap, places[place * sets + set]);
            else if (record.SHCoefficientsIndex is >= 0 and var measured)
                (mode, light) = (CustomLightingMode.SHLighting, Measured(coefficients, measured * sets + set));
            bool isOther = mode != proxy.LightingMode, isChanged = isOther || !Bytes(light).SequenceEqual(Bytes(proxy.LightingData));
            (proxy.LightingMode, proxy.LightingData) = (mode, light);
            if (invalidate && isOther) InvalidateRenderState(i);
            else if (invalidate && isChanged) InvalidateTransform(i);         // far from lamps most look alike by day and by night
            i++;
        }

        static ReadOnlySpan<byte> Bytes(in MeshRendererLightingInfo light) => MemoryMarshal.AsBytes(new ReadOnlySpan<MeshRendererLightingInfo>(in light));
    }

    // It lies in the file as it is needed.
    static MeshRendererLightingInfo Measured(in TVexaArray<Vector4, Engine_Vector4_TypeInfo> coefficients, int index) =>
        index * 8L + 8 <= coefficients.Count
            ? Unsafe.ReadUnaligned<MeshRendererLightingInfo>(coefficients.StorageBuffer + index * (long)sizeof(MeshRendererLightingInfo))
            : throw new IndexOutOfRangeException($"A renderer has measured light number {index} of {coefficients.Count / 8}");

    /// <summary>Gives the materials the lightmaps of a set.</summary>
    public void UpdateMaterialLightMaps(int lightmapSet, SubsceneResourceGroup resourceGroup) {
        int set = Math.Min(lightmapSet, Data.NumLightmapSet - 1), i = 0;
        if (set < 0) return;
        var lit = new HashSet<Material>();              // renderers with the same lightmap share theirs
        Material? latest = null;
        foreach (var record in Data.MeshRenderers) {
            ref readonly var proxy = ref MeshRendererProxies[i++];
            if (proxy.State == MeshRendererProxyState.NotCreated) continue;
            for (int draw = 0; draw < proxy.DrawInfoCount; draw++) {
                if (Materials[proxy.DrawInfoOffset + draw] is not { } material || material == latest || !lit.Add(latest = material)) continue;
                var names = LightmapNames(record, set);
                var (light, shadow) = (Lightmap(resourceGroup, names.Light, "lightmap"), Lightmap(resourceGroup, names.Shadow, "shadowMap"));
                MaterialManager.SetLight(material, light, shadow);
                if (Renderer!.MaterialManager.FadingOf(material) is { } fading) MaterialManager.SetLight(fading, light, shadow);
            }
        }
    }

    (string Light, string Shadow) LightmapNames(MeshRendererData record, int set) {
        if (record.InstanceGroupID is >= 0 and var group) {
            var manager = Subscene.SubsceneManager!;
            return (manager.GetInstanceLightMapPath(group, set), manager.GetInstanceShadowMapPath(group, set));
        }
        if (set >= Data.LightmapSets.Count || record.SubsceneLightmapID < 0) return ("", "");
        var lightmaps = Data.LightmapSets[set];
        return (At(lightmaps.LightMaps), At(lightmaps.ShadowMaps));

        string At(TVexaArray<StringOffset, StringOffsetTypeInfo> names) => record.SubsceneLightmapID < names.Count ? names[record.SubsceneLightmapID] : "";
    }

    static Texture2D? Lightmap(SubsceneResourceGroup from, string name, string kind) {
        if (name.Length == 0) return Asset.BuiltIn<Texture2D>("White");
        var found = from.GetResource(name) as Texture2D;
        if (found == null) Log.Warning($"Cannot find {kind}: {name}");
        return found;
    }

    /// <summary>Moves a renderer.</summary>
    public void SetMeshRendererTransform(int index, Vector3 position, Quaternion rotation, Vector3 scale) =>
        SetMeshRendererTransform(index, Matrix4.Pose(position, rotation, scale));

    public void SetMeshRendererTransform(int index, Matrix4 matrix) {
        if (!MeshRendererProxies.IsCreated || (uint)index >= (uint)MeshRendererProxies.Count) return;
        ref var proxy = ref MeshRendererProxies[index];
        (proxy.ObjectToWorld, proxy.WorldToObject) = (new(matrix), new(matrix.Inverse));
        InvalidateTransform(index);
    }

    /// <summary>The data of a renderer have changed.</summary>
    public void InvalidateTransform(int index) {
        foreach (ref var drawInfo in DrawInfosOf(index)) Batches.InvalidateDrawInfoData((DrawInfo*)Unsafe.AsPointer(ref drawInfo));
    }

    /// <summary>Something has changed by which a renderer is joined with others.</summary>
    public void InvalidateRenderState(int index) {
        foreach (ref var drawInfo in DrawInfosOf(index)) Batches.InvalidateDrawInfoRenderState((DrawInfo*)Unsafe.AsPointer(ref drawInfo));
    }

    Span<DrawInfo> DrawInfosOf(int index) {
        if (Renderer == null || (uint)index >= (uint)MeshRendererProxies.Count) return default;
        var proxy = MeshRendererProxies.Pointer + index;
        return DrawInfos.Span.Slice(proxy->DrawInfoOffset, proxy->DrawInfoCount);
    }

    /// <summary>Gives those so near to a place the material that can fade, and takes it from the others.</summary>
    internal void GiveWay(Vector3 place, float near) {
        foreach (ref var one in CollectionsMarshal.AsSpan(givingWay)) {
            var draw = DrawInfos.Pointer + one.Draw;
            bool isNear = Vector3.DistanceSquared(draw->MeshRendererProxy->ObjectToWorld.c3, place) < near * near;
            if (isNear == one.IsNear || Materials[one.Draw] is not { } material) continue;
            one.IsNear = isNear;
            uint next = Batches.RendererGroup.Register(isNear ? Renderer!.MaterialManager.FadingOf(material)! : material);
            Batches.RendererGroup.UnregisterMaterial(draw->BatchMaterialID);
            draw->BatchMaterialID = next;
            Batches.InvalidateDrawInfoRenderState(draw);
        }
    }

    void DestroyMeshRendererProxies() {
        givingWay.Clear();
        if (!MeshRendererProxies.IsCreated) return;
        Batches.RemoveDrawInfos(DrawInfos.Pointer, DrawInfos.Count);
        foreach (var proxy in MeshRendererProxies) if (proxy.BatchMeshID != 0) Batches.RendererGroup.UnregisterMesh(proxy.BatchMeshID);
        foreach (var drawInfo in DrawInfos) if (drawInfo.BatchMaterialID != 0) Batches.RendererGroup.UnregisterMaterial(drawInfo.BatchMaterialID);
        if (MeshRendererProxies.Count < ManyRenderers) MeshRendererProxies.Dispose();
        else MeshRendererProxies.DisposeAfter(default); // so much memory takes its time also when it goes
        DrawInfos.Dispose();
        shown = 0;
        (MeshRendererProxies, DrawInfos, CullingInput, LayerCullingMask) = (default, default, default, 0);
        if (!block.Empty) Batches.VisibilityMaskAllocator.Release(block);
        block = default;
        foreach (var material in Materials) if (material != null) Renderer!.MaterialManager.ReleaseMaterial(material);
        Materials.Clear();
    }

    void CreateGrassProxies() {
        if (Data.Grass.IsValid && Subscene.SubsceneManager?.GrassRenderer is { Initialized: true } grass) _grassProxyId = grass.AddGrassData(Data.Grass);
    }

    void DestroyGrassProxies() {
        if (_grassProxyId >= 0) Subscene.SubsceneManager?.GrassRenderer?.RemoveGrassProxy(_grassProxyId);
        _grassProxyId = -1;
    }
}
