/*
 * Draws a terrain whose visible nodes and patches are chosen by compute kernels. The constructor
 * checks the asset, makes the buffers and binds them to a private copy of the program;
 * InitRenderParams and ApplySettings fill in its values. Render calls Dispatch when FollowCamera
 * asks for a new choice and otherwise draws the last one again. Dispatch hands counts from kernel
 * to kernel through the counters buffer, copying them into the argument buffers that size the next
 * dispatch or the draw.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Format;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>A terrain whose nodes and patches the graphics card chooses, and draws without telling how many there are.</summary>
public sealed class GPUDrivenTerrain : GPUDrivenTerrainBase {
    /// <summary>
    /// Counts is the number of four-byte counters; the other three are byte offsets, which must
    /// agree with the order in which the kernels keep their counts.
    /// </summary>
    const int Counts = 4, Nodes = 0, Finals = 4, Patches = 8;       // bytes from the start of the counters
    static readonly ValueName patchList = "PatchList", countersName = "Counters", splatDistance = "_CachedSqrSplatDistance", boundsOfNodes = "_BoundsOfNodes";

    readonly int lodMapWidth, lodMapHeight;
    readonly ComputeProgram? terrainBuildCS;
    readonly GpuBuffer? counters, patchIndirectArgs, culledPatchBuffer, maxLODNodeList, nodeListA, nodeListB, finalNodeListBuffer, indirectArgsBuffer;
    readonly RenderTexture? lodMap;
    readonly Texture2D? minmaxHeightMap;
    readonly int boundsIndex;
    readonly ShaderValues boundsMPB = new();
    /// <summary>
    /// patchBoundsList begins with 4 entries, and MakeBounds swaps it for one of full size. A null
    /// boundsIndirectArgs is the sign that this hasn't happened; once made, both stay until
    /// Dispose.
    /// </summary>
    GpuBuffer? patchBoundsList, boundsIndirectArgs;     // the second while boxes are shown
    bool nodeBoundsDebugOn, patchBoundsDebugOn, blendDebugOn;
    EvaluateNodeMode _evaluateNodeMode;
    readonly int kernelOfTraverseQuadTree = -1, kernelOfBuildPatches = -1,
        kernelOfResetLodMap = -1, kernelOfEnforceLodTransitions = -1, kernelOfRebuildLodNodes = -1;

    public GPUDrivenTerrain(GPUDrivenTerrainAsset asset, GPUComputeMode inComputeMode) : base(asset, inComputeMode) {
        // When the asset is refused, the buffers and the program stay null and the kernels stay
        // -1, which is why the setters test for a program. The check also covers the manager and
        // its program, so neither is tested again below.
        if (!checkAssetVaild(asset)) {
            Log.Info("Dispose the Terrain On Construct");
            Dispose();
            return;
        }
        minmaxHeightMap = asset.CreateMinMaxHeightMap();
        // Buffers, keywords and numbers are set on this copy, so Dispose can destroy it and leave
        // the manager's program alone.
        terrainBuildCS = GPUDrivenTerrainManager.Instance!.TerrainBuildCS!.Copy();
        var roots = new uint[nodeCountX * nodeCountY * 2];
        // Two words a node, x first since the assignment runs from left to right. With 2 by 2
        // nodes the list is (0,0), (0,1), (1,0), (1,1): 8 words, which Filled turns into 4 entries
        // of 8 bytes.
        for (uint x = 0, i = 0; x < nodeCountX; x++) for (uint y = 0; y < nodeCountY; y++) (roots[i++], roots[i++]) = (x, y);
        maxLODNodeList = Filled("maxLODNodeList", roots, 8);
        // The second word is the number of instances. It starts at 0, so a draw before any
        // Dispatch shows nothing.
        patchIndirectArgs = Filled("patchIndirectArgs", [(uint)patchMesh!.IndexCount(0), 0, 0, 0, 0], 4);
        // Thread groups in x, y and z. Dispatch rewrites only the first, so the other two must be
        // 1 from here on.
        indirectArgsBuffer = Filled("indirectArgsBuffer", [1, 1, 1], 4);
        counters = new(Counts, 4, "terrainCounters");
        (nodeListA, nodeListB) = (new(maxNodeCount, 8, "nodeListA"), new(maxNodeCount, 8, "nodeListB"));
        finalNodeListBuffer = new(maxNodeCount, 16, "finalNodeListBuffer");
        // Room for the case that each node yields all its patches: 200 nodes of 8 by 8 patches
        // need 12800 entries.
        culledPatchBuffer = new(maxNodeCount * asset.nodePatchNum * asset.nodePatchNum, RenderPatch.Size(), "culledPatchBuffer");
        (lodMapWidth, lodMapHeight) = ((int)nodeCountX << maxLOD, (int)nodeCountY << maxLOD);
        // The side doubles with each level below the root: 5 root nodes and a maxLOD of 5 make 5
        // << 5 = 160 texels. Point filtering keeps neighbouring levels from being blended into
        // numbers between them.
        lodMap = new(lodMapWidth, lodMapHeight, TextureFormat.R32Float, linear: true) { Name = "GPUDrivenTerrainLodMap", Filter = TextureFilter.Point };
        kernelOfTraverseQuadTree = terrainBuildCS.FindKernel("TraverseQuadTree");
        kernelOfBuildPatches = terrainBuildCS.FindKernel("BuildPatches");
        kernelOfResetLodMap = terrainBuildCS.FindKernel("ResetLodMap");
        kernelOfEnforceLodTransitions = terrainBuildCS.FindKernel("EnforceLodTransitions");
        kernelOfRebuildLodNodes = terrainBuildCS.FindKernel("RebuildLodNodes");
        terrainBuildCS.SetBuffer(countersName, counters);
        terrainBuildCS.SetBuffer(ShaderConstants.AppendFinalNodeList, finalNodeListBuffer);
        terrainBuildCS.SetBuffer(ShaderConstants.CulledPatchList, culledPatchBuffer);
        patchBoundsList = new(4, 16, "patchBoundsList");
        terrainBuildCS.SetBuffer(ShaderConstants.PatchBoundsList, patchBoundsList);
        // No match leaves 0, which Render reads as no such pass; of several matches the last one
        // counts.
        for (int i = 0; i < terrainMaterial!.Shader.PassCount; i++) if (terrainMaterial.Shader.PassName(i) == "Bounds") boundsIndex = i;
        BoundsHeightRedundance = 5;
        terrainBuildCS.SetTexture(ShaderConstants.LodMap, lodMap);
        terrainBuildCS.SetTexture(ShaderConstants.MinMaxHeightTexture, minmaxHeightMap);

        static GpuBuffer Filled(string name, uint[] words, int stride) {
            var buffer = new GpuBuffer(words.Length * 4 / stride, stride, name);
            CommandList.Now.Write<uint>(buffer, words);
            return buffer;
        }
    }

    /// <summary>
    /// The program keeps its own number beside the field that bounds the loop in Dispatch, so both
    /// are set together.
    /// </summary>
    public override uint ForceLodBias {
        get => base.ForceLodBias;
        set {
            base.ForceLodBias = value;
            terrainBuildCS?.SetInt(ShaderConstants.ForceLodBias, (int)value);
        }
    }

    /// <summary>The patches of the last choice, as the buffer has them; for tests.</summary>
    internal (Operation<byte[]> Counts, Operation<byte[]> Patches) ReadPatches() => (counters!.ReadAsync(), culledPatchBuffer!.ReadAsync());

    /// <summary>
    /// A missing manager counts as a missing program, and the constructor relies on that when it
    /// uses both.
    /// </summary>
    public override bool checkAssetVaild(GPUDrivenTerrainAsset asset) {
        if (!base.checkAssetVaild(asset)) return false;
        if (GPUDrivenTerrainManager.Instance?.TerrainBuildCS != null) return true;
        Log.Error("TerrainBuildCS is null!");
        return false;
    }

    public override void InitRenderParams() {
        base.InitRenderParams();
        if (terrainBuildCS == null) return;
        terrainBuildCS.SetInt(ShaderConstants.MaxLOD, maxLOD);
        terrainBuildCS.SetInt(ShaderConstants.NodePatchNum, terrainAsset.nodePatchNum);
        // The patches along a node's side as a power of two: 8 gives 3. Log2 rounds down, so 6
        // would give 2 and disagree with NodePatchNum; the asset's number has to be a power of
        // two.
        terrainBuildCS.SetInt(ShaderConstants.PowerOfTwoNode_Patch_Num, BitOperations.Log2((uint)terrainAsset.nodePatchNum));
        terrainBuildCS.SetVector(ShaderConstants.WorldLodParams, worldLodParams);
        terrainBuildCS.SetVector(ShaderConstants.SquareTerrainSize, new(terrainAsset.terrainSize, 0));
        terrainBuildCS.SetInt(ShaderConstants.LodMapWidth, lodMapWidth);
        terrainBuildCS.SetInt(ShaderConstants.LodMapHeight, lodMapHeight);
        terrainBuildCS.SetVector(ShaderConstants.NodeEvaluation, nodeEvaluation);
        terrainBuildCS.SetInt(ShaderConstants.ForceLodBias, (int)forceLodBias);
        terrainBuildCS.SetMatrix(ShaderConstants.ObjectToWorldMatrix, renderParams!.localToWorldTransform);
        EnsureTerrainMaterial();
    }

    public override void ApplySettings(GPUDrivenTerrainRenderParams renderParams) {
        base.ApplySettings(renderParams);
        if (terrainBuildCS == null) return;
        (BlendDebug, NodeBoundsDebug, PatchBoundsDebug) = (renderParams.blendDebug, renderParams.nodeBoundsDebug, renderParams.patchBoundsDebug);
        (BoundsHeightRedundance, EvaluateNodeMode) = (renderParams.boundsHeightRedundance, renderParams.evaluateNodeMode);
    }

    /// <summary>Metres that the boxes for developers are taller than the ground in them.</summary>
    public int BoundsHeightRedundance { set => terrainBuildCS?.SetInt(ShaderConstants.BoundsHeightRedundance, value); }

    /// <summary>Shows the boxes of the nodes that are drawn.</summary>
    public bool NodeBoundsDebug { set => terrainBuildCS?.SetKeyword("NODE_BOUNDS_DEBUG", nodeBoundsDebugOn = value); }

    /// <summary>Shows the boxes of the patches that are drawn.</summary>
    public bool PatchBoundsDebug { set => terrainBuildCS?.SetKeyword("PATCH_BOUNDS_DEBUG", patchBoundsDebugOn = value); }

    /// <summary>Only kept, for whoever asks.</summary>
    public bool BlendDebug { get => blendDebugOn; set => blendDebugOn = value; }

    /// <summary>
    /// A defined mode leaves at most one of the two keywords on. A value outside the enum is
    /// stored, but the keywords stay as they were. To decide about balancing, Dispatch looks at the
    /// mode in renderParams, not at this one.
    /// </summary>
    public EvaluateNodeMode EvaluateNodeMode {
        get => _evaluateNodeMode;
        set {
            _evaluateNodeMode = value;
            if (!Enum.IsDefined(value)) return;
            terrainBuildCS?.SetKeyword("Evaluate_DistanceToCamera", value == EvaluateNodeMode.DistanceToCamera);
            terrainBuildCS?.SetKeyword("Evaluate_ScreenPercentage", value == EvaluateNodeMode.ScreenPercentage);
        }
    }

    public override void EnsureTerrainMaterial() {
        base.EnsureTerrainMaterial();
        terrainMaterial!.SetBuffer(patchList, culledPatchBuffer);
        terrainMaterial.SetFloat(ShaderConstants.IsInstanceIndirect, 1);
    }

    public override bool UpdateTerrainTransform(Matrix4 localToWorld) {
        if (!base.UpdateTerrainTransform(localToWorld)) return false;
        terrainBuildCS?.SetMatrix(ShaderConstants.ObjectToWorldMatrix, localToWorld);
        return true;
    }

    public override bool Render(RenderView view, CommandList commands) {
        // Without a new choice, the draw below reuses the patches and counts that the last
        // Dispatch left in the buffers.
        if (FollowCamera(view.Camera)) Dispatch(view.Camera, commands);
        commands.DrawMany(patchMesh!, patchIndirectArgs!, 0, terrainMaterial!, values: renderMPB);
        // The arguments are made in Dispatch, so boxes that are switched on for the first time
        // wait for the next choice.
        if (boundsIndirectArgs != null && boundsIndex > 0) {
            if (patchBoundsDebugOn) DrawBounds(commands, 0);
            if (nodeBoundsDebugOn) DrawBounds(commands, 1);
        }
        return true;
    }

    void DrawBounds(CommandList commands, int ofNodes) {
        boundsMPB.SetInt(boundsOfNodes, ofNodes);
        commands.DrawMany(Asset.BuiltIn<Mesh>("Cube")!, boundsIndirectArgs!, 0, terrainMaterial!, pass: boundsIndex, values: boundsMPB);
    }

    // There is room for boxes from the first time on that somebody wants to see them.
    void MakeBounds(CommandList commands) {
        GPUDrivenTerrainManager.SafeDestoryObject(patchBoundsList);
        // Four entries for each patch there can be, so 12800 patches take 51200. The old buffer is
        // gone, so the program and the material must both be given the new one.
        patchBoundsList = new(culledPatchBuffer!.Count * 4, 16, "patchBoundsList");
        terrainBuildCS!.SetBuffer(ShaderConstants.PatchBoundsList, patchBoundsList);
        terrainMaterial!.SetBuffer(ShaderConstants.PatchBoundsList, patchBoundsList);
        boundsIndirectArgs = new(5, 4, "boundsIndirectArgs");
        commands.Write<uint>(boundsIndirectArgs, [(uint)Asset.BuiltIn<Mesh>("Cube")!.IndexCount(0), 0, 0, 0, 0]);
    }

    /// <summary>Chooses anew: a pass for each level from the coarsest on, then neighbours are balanced, then patches.</summary>
    public void Dispatch(Camera camera, CommandList commands) {
        var program = terrainBuildCS!;
        if ((nodeBoundsDebugOn || patchBoundsDebugOn) && boundsIndirectArgs == null) MakeBounds(commands);
        UpdateCameraFrustumPlanes(camera);
        program.SetFloat(ShaderConstants.CachedkC, m_CachedkC);
        program.SetFloat(splatDistance, m_CachedSqrSplatDistance);
        program.SetVectors(ShaderConstants.CameraFrustumPlanes, cameraFrustumPlanesV4);
        program.SetVector(ShaderConstants.CameraPositionWS, new(camera.Transform.Position, 0));
        // Groups of 8 by 8 texels, rounded up so that the edge is covered: 160 texels take 20
        // groups, 161 take 21.
        int across = (lodMapWidth + 7) / 8, up = (lodMapHeight + 7) / 8;
        commands.Write<uint>(counters!, [0, 0, 0, 0]);
        commands.Write<uint>(indirectArgsBuffer!, [nodeCountX * nodeCountY]);
        commands.Dispatch(program, kernelOfResetLodMap, across, up);
        var (consume, append) = (maxLODNodeList!, nodeListB!);
        // The first pass reads the root list and fills B, then B feeds A, A feeds B and so on.
        // With maxLOD 5 and a bias of 3 that is root to B, B to A, A to B. The root list is never
        // bound for appending, so it serves the next Dispatch unchanged.
        for (int lod = maxLOD; lod >= forceLodBias; lod--) {
            program.SetInt(ShaderConstants.PassLOD, lod);
            program.SetBuffer(ShaderConstants.ConsumeNodeList, consume);
            program.SetBuffer(ShaderConstants.AppendNodeList, append);
            commands.Dispatch(program, kernelOfTraverseQuadTree, indirectArgsBuffer!);
            // The nodes that this pass appended become the group count of the next, one group a
            // node. The counter is then cleared, or the next pass would add to the old number.
            commands.Copy(counters!, Nodes, indirectArgsBuffer!, 0, 4);
            commands.Write<uint>(counters!, [0], Nodes);
            (consume, append) = (append, lod == maxLOD ? nodeListA! : consume);
        }
        // Only a choice by distance down to level 0 is balanced. The count of final nodes is
        // cleared before the rebuild, which would otherwise add to the first result.
        if (forceLodBias == 0 && renderParams!.evaluateNodeMode == EvaluateNodeMode.DistanceToCamera) {
            commands.Dispatch(program, kernelOfEnforceLodTransitions, 1);
            commands.Write<uint>(counters!, [0], Finals);
            commands.Dispatch(program, kernelOfRebuildLodNodes, across, up);
        }
        // Balanced or not, the final nodes now size BuildPatches, and its count of patches becomes
        // the instance count at byte 4 of the draw's arguments.
        commands.Copy(counters!, Finals, indirectArgsBuffer!, 0, 4);
        commands.Dispatch(program, kernelOfBuildPatches, indirectArgsBuffer!);
        commands.Copy(counters!, Patches, patchIndirectArgs!, 4, 4);
        if (boundsIndirectArgs != null) commands.Copy(counters!, Patches, boundsIndirectArgs, 4, 4);
    }

    /// <summary>
    /// Also runs from the constructor when the asset is refused, before anything in the list has
    /// been made.
    /// </summary>
    public override void Dispose() {
        base.Dispose();
        foreach (var own in (ReadOnlySpan<EngineObject?>)[
            finalNodeListBuffer, maxLODNodeList, nodeListA, nodeListB, indirectArgsBuffer, counters, patchIndirectArgs,
            culledPatchBuffer, patchBoundsList, boundsIndirectArgs, terrainBuildCS, lodMap, minmaxHeightMap,
        ])
            GPUDrivenTerrainManager.SafeDestoryObject(own);
    }
}
