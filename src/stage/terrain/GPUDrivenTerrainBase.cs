/*
 * Works out the grid of a terrain from its asset, passes sizes, settings and stored light to the
 * material, and keeps track of the camera. The constructor derives the sizes before the asset is
 * checked; checkAssetVaild is a separate call that a derived class makes afterwards. ApplySettings
 * has to come before nodes are chosen, since it supplies renderParams. FollowCamera compares the
 * camera with cameraCache, and a change of settings, transform or finest level empties that cache
 * so that nodes are chosen anew.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>One terrain as it is drawn. Those who choose its nodes and patches, on the graphics card or with jobs, derive from it.</summary>
public partial class GPUDrivenTerrainBase : IDisposable {
    /// <summary>
    /// FaultOf refuses an asset beyond these limits. A shift by 30 keeps 1 &lt;&lt; 30 within an
    /// int, but 255 &lt;&lt; 30 is not, which is why patch sizes are shifted as long.
    /// </summary>
    const int MostPatchQuads = 255, MostLevels = 30;    // quads: a side
    static readonly ValueName
        terrainHoleMap = "_TerrainHoleMap", lightmap = "_CustomLightmap", shadowMask = "_CustomShadowMask",
        shadowSDFMap = "_ShadowSDFMap", terrainLightmapST = "_TerrainLightmapST",
        highResShadowmask = "_HighResShadowmask", highResLightmap = "_HighResLightmap",
        highResLightmapST = "_HighResLightmapST", highResUVRect = "_HighResUVRect",
        evaluationFactorName = "_EvaluationFactor", splatCount = "_SplatCount";

    protected internal bool enable;
    protected internal GPUComputeMode computeMode;
    protected internal GPUDrivenTerrainRenderParams? renderParams;
    protected internal Vector4 nodeEvaluation = new(1, 0, 0, 0);
    protected internal Material? terrainMaterial;
    protected internal Mesh? patchMesh;
    protected internal GPUDrivenTerrainAsset terrainAsset;
    protected internal int maxLOD;
    protected internal Vector4 worldLodParams;          // sides of a patch and of a node at the coarsest level, nodes along x and z
    protected internal float patchSize, nodeSize;
    protected internal uint nodeCountX, nodeCountY;
    protected internal int maxNodeCount;
    protected internal readonly Vector4[] cameraFrustumPlanesV4 = new Vector4[6];
    protected internal readonly ShaderValues renderMPB = new(), bakeMPB = new();
    protected internal uint forceLodBias;
    protected internal int maxLodBias;
    protected internal float evaluationFactor;
    protected internal int bakeIndex;
    protected internal Mesh? bakeMesh;
    protected internal Matrix4 downViewMatrix;
    protected internal float terrainPlaneY;
    protected internal bool m_CachedOrthographic;
    protected internal float m_CachedkC, m_CachedSqrSplatDistance;
    CameraCache? cameraCache;

    public GPUDrivenTerrainBase(GPUDrivenTerrainAsset asset, GPUComputeMode inComputeMode) {
        (terrainAsset, enable, computeMode, terrainMaterial) = (asset, true, inComputeMode, asset.terrainMaterial);
        if (terrainMaterial.Alive()) {
            string bake = terrainMaterial.GetInt(splatCount) < 9 ? "Bake" : "16LayersBake";
            for (int i = 0; i < terrainMaterial.Shader.PassCount; i++) if (terrainMaterial.Shader.PassName(i) == bake) bakeIndex = i;
            evaluationFactor = terrainMaterial.GetFloat(evaluationFactorName);
        }
        // The asset has not been checked yet, so the number is clamped: even 0 or 1000 quads give
        // a mesh, and checkAssetVaild refuses the asset later.
        patchMesh = MeshUtility.CreatePlaneMesh(Math.Clamp(asset.patchQuadNum, 1, MostPatchQuads));
        // Leaves level 1 at least, if the asset has one: with maxLOD 5 a bias of 9 becomes 4. With
        // maxLOD 0 the inner result is -1, which the outer Max turns into 0.
        maxLodBias = Math.Max(0, Math.Min(asset.maxLOD - 1, MaxLodBias.Ask(0)));
        maxLOD = asset.maxLOD - maxLodBias;
        // With quads of 1, 8 quads a patch, 4 patches a node and maxLOD 3, the coarsest patch is 8
        // << 3 = 64 wide and its node 256. A terrain 1000 wide takes 4 such nodes, as 3.9 is
        // rounded up, and the last reaches past the edge.
        patchSize = asset.QuadAccuracy * ((long)asset.patchQuadNum << maxLOD);
        nodeSize = asset.nodePatchNum * patchSize;
        (nodeCountX, nodeCountY) = ((uint)MathF.Ceiling(asset.terrainSize.X / nodeSize), (uint)MathF.Ceiling(asset.terrainSize.Z / nodeSize));
        worldLodParams = new(patchSize, nodeSize, nodeCountX, nodeCountY);
        // Counts as if a square with the longer side were split down to level 0: 4 << 3 = 32 nodes
        // a side, 1024 in all. A coarser node covers the place of four finer ones, so a mixed
        // choice needs fewer.
        int side = (int)Math.Max(nodeCountX, nodeCountY) << maxLOD;
        maxNodeCount = side * side;
        bakeMesh = MeshUtility.CreateQuad();
        downViewMatrix = CalcViewMatrix(new(0, 100, 0), -Vector3.UnitY, Vector3.UnitZ);
    }

    public GPUDrivenTerrainRenderParams? RenderParams => renderParams;
    public GPUDrivenTerrainAsset TerrainAsset => terrainAsset;

    /// <summary>The finest level that is chosen; 0 unless set.</summary>
    public virtual uint ForceLodBias { get => forceLodBias; set => (forceLodBias, cameraCache) = (value, null); }

    /// <summary>Says what is wrong with an asset that can't be drawn.</summary>
    public virtual bool checkAssetVaild(GPUDrivenTerrainAsset asset) {
        // Has to come first, because FaultOf goes on to read the first height level without a null
        // test of its own.
        if (!asset.CheckValidMinMaxHeightMap()) return false;
        string? fault = FaultOf(asset);
        if (fault != null) Log.Error($"{fault} Terrain \"{asset.terrainName}\"");
        return fault == null;
    }

    public virtual void Bind(GPUDrivenTerrainAsset asset) { }

    /// <summary>Begins to choose nodes, when that is for jobs to do.</summary>
    public virtual void ScheduleBuildLODJob(RenderView view) { }

    /// <summary>Begins to choose patches, when that is for jobs to do.</summary>
    public virtual void ScheduleBuildPatchJob() { }

    /// <summary>Draws the terrain. Here: takes over the camera, and tells whether it has changed so that nodes must be chosen anew.</summary>
    public virtual bool Render(RenderView view, CommandList commands) => FollowCamera(view.Camera);

    public virtual void Dispose() {
        enable = false;
        GPUDrivenTerrainManager.SafeDestoryObject(patchMesh);
        GPUDrivenTerrainManager.SafeDestoryObject(bakeMesh);
        GPUDrivenTerrainManager.SafeDestoryObject(horizonBakeTexture);
        DisposeClipmapVTs();
        renderMPB.Clear();
        GC.SuppressFinalize(this);
    }

    public virtual bool UpdateTerrainTransform(Matrix4 localToWorld) {
        if (renderParams == null) return false;
        // Compared before the new transform is stored. Emptying cameraCache below makes the next
        // FollowCamera report a change even if the camera stands still.
        if (!renderParams.localToWorldTransform.Equals(localToWorld)) wholeBake?.Refresh();        // how steep it is shows in what is baked
        (renderParams.localToWorldTransform, cameraCache) = (localToWorld, null);
        if (terrainMaterial.Alive()) terrainMaterial.SetMatrix(ShaderConstants.ObjectToWorldMatrix, localToWorld);
        return true;
    }

    public virtual void ApplySettings(GPUDrivenTerrainRenderParams renderParams) {
        (this.renderParams, cameraCache) = (renderParams, null);
        // The settings object is kept, not copied, so FollowCamera and UpdateTerrainTransform
        // write their matrices into the owner's renderParams.
        if (!terrainMaterial.Alive()) return;
        terrainMaterial.SetKeyword("ENABLE_MIP_DEBUG", renderParams.mipDebug);
        terrainMaterial.SetKeyword("ENABLE_PATCH_DEBUG", renderParams.patchDebug);
        terrainMaterial.SetKeyword("ENABLE_NODE_DEBUG", renderParams.nodeDebug);
        terrainMaterial.SetKeyword("_SSBO_SUPPORTED", computeMode == GPUComputeMode.GPU);
        terrainMaterial.SetKeyword("_ALPHATEST_ON", HasHoles);
        var scale = renderParams.localToWorldTransform.Scale;
        // The greater horizontal scale counts: 2 along x and 3 along z with a factor of 1.5 give
        // 4.5.
        nodeEvaluation.X = Math.Max(scale.X, scale.Z) * terrainMaterial.GetFloat(evaluationFactorName);
        terrainMaterial.SetMatrix(ShaderConstants.ObjectToWorldMatrix, renderParams.localToWorldTransform);
        InitRenderParams();
    }

    private protected bool HasHoles => terrainMaterial.Alive() && terrainMaterial.GetTexture(terrainHoleMap) != null;

    public virtual void InitRenderParams() {
        if (!terrainMaterial.Alive()) return;
        terrainMaterial.SetInt(ShaderConstants.MaxLOD, maxLOD);
        terrainMaterial.SetInt(ShaderConstants.PatchQuadNum, terrainAsset.patchQuadNum);
        terrainMaterial.SetFloat(ShaderConstants.QuadSize, terrainAsset.QuadAccuracy);
        terrainMaterial.SetVector(ShaderConstants.WorldLodParams, worldLodParams);
        terrainMaterial.SetVector(ShaderConstants.SquareTerrainSize, new(terrainAsset.terrainSize, 0));
        // The inverse of a scaling by the terrain's size brings positions to the range 0 to 1: 250
        // along a side of 1000 becomes 0.25.
        terrainMaterial.SetMatrix(ShaderConstants.WorldToNormalMapMatrix, Matrix4.Pose(default, Quaternion.Identity, terrainAsset.terrainSize).Inverse);
    }

    /// <summary>Sets the values that each draw brings: light that was worked out before.</summary>
    public virtual void InitRenderMPB() {
        // Cleared first, because GiveLight passes over textures that the asset lacks, and an old
        // one would stay.
        renderMPB.Clear();
        if (!terrainMaterial.Alive()) return;
        bool isLit = terrainAsset.terrainLightmap.Alive(), hasShadows = terrainAsset.terrainShadowSDF.Alive();
        terrainMaterial.SetKeyword("LIGHTMAP_ON", isLit);
        terrainMaterial.SetKeyword("LIGHTMAP", isLit);  // as the engine's own light functions know it
        if (!isLit) return;
        terrainMaterial.SetKeyword("_VEXA_SHADOWMASK_COMBINED", !hasShadows);
        GiveLight(renderMPB);
    }

    /// <summary>Which textures of stored light there are.</summary>
    private protected (bool, bool, bool, bool) KindsOfLight => (
        terrainAsset.terrainLightmap.Alive(), terrainAsset.terrainShadowSDF.Alive(),
        terrainAsset.highResShadowTex.Alive(), terrainAsset.highResLightMap.Alive());

    /// <summary>
    /// The caller must know that the lightmap is alive, as it is set without a test. A block
    /// already in use may be passed while KindsOfLight is unchanged; otherwise a texture that is
    /// gone would remain in it.
    /// </summary>
    private protected void GiveLight(ShaderValues to) {
        to.SetTexture(lightmap, terrainAsset.terrainLightmap);
        if (terrainAsset.terrainShadowSDF.Alive()) {
            to.SetTexture(shadowMask, terrainAsset.terrainShadowSDF);
            to.SetTexture(shadowSDFMap, terrainAsset.terrainShadowSDF);
        }
        to.SetVector(terrainLightmapST, terrainAsset.terrainLightmapST);
        if (terrainAsset.highResShadowTex.Alive()) to.SetTexture(highResShadowmask, terrainAsset.highResShadowTex);
        if (terrainAsset.highResLightMap.Alive()) to.SetTexture(highResLightmap, terrainAsset.highResLightMap);
        to.SetVector(highResLightmapST, terrainAsset.highResLightmapST);
        to.SetVector(highResUVRect, terrainAsset.highResLightmapRect);
    }

    public virtual void EnsureTerrainMaterial() => InitRenderMPB();

    public virtual void UpdateCameraFrustumPlanes(Camera camera) => camera.GetPlanes(cameraFrustumPlanesV4);

    /// <summary>None without a material, and when the name is not that of a flat texture.</summary>
    public Texture2D? GetTextureFromMaterial(string name) => terrainMaterial.Alive() ? terrainMaterial.GetTexture(name) as Texture2D : null;

    /// <summary>A view from a place along a direction.</summary>
    public static Matrix4 CalcViewMatrix(Vector3 position, Vector3 forward, Vector3 up) {
        // What lies ahead gets a negative z. For downViewMatrix, right comes out as +X and above
        // as +Z, so the point (3, 0, 5) seen from (0, 100, 0) lands at (3, 5, -100). A direction
        // parallel to up has no right vector and can't be used.
        Vector3 right = Vector3.Cross(up, forward).Normalized(), above = Vector3.Cross(forward, right);
        return new Matrix4(
            new(right, -Vector3.Dot(right, position)),
            new(above, -Vector3.Dot(above, position)),
            new(-forward, Vector3.Dot(forward, position)),
            Vector4.UnitW).Transposed;
    }

    /// <summary>How far away an error may be seen: the error times m_CachedkC.</summary>
    public void UpdateCachedCullingParameters(LODParameters parameters, float near, float screenHeight, float tau) {
        m_CachedOrthographic = parameters.isOrthographic;
        // In perspective near cancels out, leaving screenHeight / (2 * tau * tan(fov / 2)), but it
        // must not be 0. At 90 degrees, 1080 pixels and a tau of 5 this is 108, so an error of 2
        // counts up to a distance of 216. Without perspective, distance has no say and tau itself
        // is kept.
        m_CachedkC = m_CachedOrthographic ? tau
            : near / MathF.Abs(MathF.Tan(float.DegreesToRadians(parameters.fieldOfView) / 2) * near) / (2 * tau / screenHeight);
        // Despite the name this holds pixels per unit of length: 1080 pixels over a half height of
        // 10 give 54.
        m_CachedSqrSplatDistance = m_CachedOrthographic ? screenHeight / (2 * parameters.orthoSize) : 0;
    }

    public void BuildLODParams(Camera camera) =>
        UpdateCachedCullingParameters(
            new(camera.Orthographic, camera.Orthographic ? camera.HalfHeight : 0, camera.FieldOfView),
            camera.Near, CameraCache.PictureHeight(camera), terrainAsset.heightmapPixelError);

    private protected bool FollowCamera(Camera camera) {
        var now = new CameraCache(camera);
        // A change is reported once: a second call with the same camera returns false, so whoever
        // gets true has to start the new choice.
        if (cameraCache is { } before && before.Equals(now)) return false;
        cameraCache = now;
        if (renderParams != null) (renderParams.worldToViewMatrix, renderParams.viewToProjectionMatrix) = (camera.WorldToView, camera.Projection);
        BuildLODParams(camera);
        return true;
    }

    static string? FaultOf(GPUDrivenTerrainAsset asset) {
        // A given text, for the terrain's own material.
        if (!asset.terrainMaterial.Alive()) return "No terrain material found in MinMaxHeightMipmap array.";
        var (size, quads, nodes) = (asset.terrainSize, asset.patchQuadNum, asset.nodePatchNum);
        // Comparisons with NaN are false, so such a size fails here too; IsFinite stops the
        // infinite ones.
        bool hasSize = size.X > 0 && size.Z > 0 && float.IsFinite(size.Length());
        // These ranges are tested before MissingHeights because it shifts by maxLOD and takes the
        // logarithm of nodePatchNum. IsPow2 is false for 0 and negative numbers as well.
        if (hasSize && asset.maxLOD is >= 0 and <= MostLevels && quads is >= 1 and <= MostPatchQuads && BitOperations.IsPow2(nodes))
            return MissingHeights(asset);
        return $"maxLOD {asset.maxLOD}, patchQuadNum {quads}, nodePatchNum {nodes} and terrainSize {size} make no terrain.";
    }

    // Jobs and kernels read the heights unasked: there must be one for each patch and each node of every level.
    static string? MissingHeights(GPUDrivenTerrainAsset asset) {
        // Levels up to maxLOD hold patches, and further ones are needed until one pixel covers a
        // whole coarsest node: maxLOD 3 and 4 patches a node take 3 + 2 + 1 = 6.
        int levels = asset.maxLOD + BitOperations.Log2((uint)asset.nodePatchNum) + 1, width = asset.minMaxHeightMipmap![0]!.Width;
        float node = asset.QuadAccuracy * asset.nodePatchNum * ((long)asset.patchQuadNum << asset.maxLOD);
        // One pixel for each finest patch along the longer side: 4 nodes * 4 patches << 3 = 128.
        // The asset's own maxLOD is used; a bias halves the node but at most doubles their number,
        // so the need doesn't grow.
        long needed = (long)MathF.Ceiling(Math.Max(asset.terrainSize.X, asset.terrainSize.Z) / node) * asset.nodePatchNum << asset.maxLOD;
        if (asset.minMaxHeightMipmap.Length < levels || width < needed)
            return $"MinMaxHeightMipmap has {asset.minMaxHeightMipmap.Length} levels from {width} pixels on; {levels} from {needed} on are needed.";
        for (int i = 0; i < levels; i++) {
            // Each level is square and half as wide as the one before: 128, 64, 32 and so on.
            // After the test of the width above, the shift can't reach 0 here.
            bool isThere = asset.minMaxHeightMipmap[i] is { } level && level.Alive() && level.Width == width >> i && level.Height == width >> i;
            if (!isThere) return $"MinMaxHeightMipmap {i} is missing or not {width >> i} pixels a side.";
        }
        return null;
    }
}
