/*
 * Loads the mesh and the main textures of the materials in the detail that is asked for, and gives
 * back what they replace. LoadLODAssets picks a level whose assets exist, swaps the materials if
 * need be and sends the requests; OnMesh and OnTexture take what arrives, and FinishLoad counts
 * down until the caller is told. The number in loads marks the current wish, so that arrivals of
 * an older one are ignored. Parts with a skeleton for it also get an animator by jobs, for which
 * PreparePartAnimation and UpdateBoneMap keep the settings.
 */
using Client.Base;
using Engine;
using Engine.Graphics;
using Engine.Motion;
using Engine.Scenes;
using Vexmoor.Base;
using Vexmoor.DOTSAnimation;
using ZkAsset;
using LODLevels = Client.Stage.RD_VisibleBase.LODLevels;

namespace Client.Stage;

// How its mesh and textures come, for as much detail as is wanted.
public sealed partial class RD_Renderer {
    const long None = -1;

    // The main texture of one material: on its way, and in use.
    sealed class TextureLoad { public long Loading = None, Loaded = None; }

    [Kept("one for each material")] readonly List<TextureLoad> textures = [];
    [Kept("it says which materials there are")] LODLevels m_kMaterailLODLevel = LODLevels.None;
    LODLevels m_kLODLevel = LODLevels.None, m_iLODMeshLevel = LODLevels.None;
    long m_iMeshLoadingID = None, m_iMeshLoadedID = None;
    int m_iLoadingCount;
    [Kept("it counts them")] int loads;
    Action? loaded;

    /// <summary>How much detail it has, or will have when it is loaded.</summary>
    public LODLevels LODLevel => m_kLODLevel;

    public bool IsLoading() => m_iLoadingCount != 0;

    /// <summary>
    /// Loads its mesh and textures. Where it has none of that detail it takes coarser ones;
    /// with the mesh that it has already nothing is loaded, and nobody is called.
    /// </summary>
    public void LoadLODAssets(LODLevels level, Action? callback) {
        if (m_kData is not { meshLODPath.Count: > 0 } data || !data.Alive()) {
            FigureLog.Error("RD_RoleRenderer's m_kData is null");
            return;
        }
        if (level is < LODLevels.LODX or > LODLevels.LOD2WithoutParts) {
            FigureLog.Error($"RD_RoleRenderer's LODLevel {level} is invalid in {Name}");
            return;
        }
        int path = _getAvailableLODIndex(level, out var actual);
        if (path < 0) FigureLog.Error($"RD_Renderer: No valid LOD resources available for {Name}");
        path = path < 0 ? data.meshLODPath.Count - 1 : Math.Min(path, data.meshLODPath.Count - 1);
        m_kLODLevel = actual;
        ChooseMaterials(actual == LODLevels.LODX ? LODLevels.LODX : LODLevels.None);
        if (GetRenderer() is { } shown) shown.SceneObject.Active = true;
        // The mesh level is noted when a load begins, not when it ends, so a second wish for the
        // same level returns here even while the first is under way.
        if (actual == m_iLODMeshLevel) return;

        m_iLODMeshLevel = actual;
        // Ids still on their way are given back first; then the new number makes their late
        // callbacks return at once. The callback of the wish that is overtaken is replaced, not
        // called.
        CancelLoads();
        int load = ++loads;
        loaded = callback;
        // Three materials give 4, with one for the mesh. It has to be set before the requests, as
        // those that load nothing call FinishLoad at once; a material without a texture counts
        // down like the others.
        m_iLoadingCount = m_kMaterials.Count + 1;
        if (DOTSPathResolver.EnableDOTS) {
            TryGetCurrentLODDotsSkeletonName(path, out m_kDOTSSkeletonBytes);
            TryLoadDOTSSkeleton(m_bIsSplitFrame, m_iAnimationChoice);
        }
        // Passes on the wanted level, not the actual one: LOD2WithoutParts becomes LOD2 in the
        // search, and OnMesh has to tell them apart.
        m_iMeshLoadingID = CoreSetting.m_kResourceLoader!.LoadUObjectAsync(data.meshLODPath[path], mesh => OnMesh(mesh as Mesh, load, level));
        if (m_iMeshLoadingID == None) FinishLoad();
        for (int i = 0; i < m_kMaterials.Count; i++) {
            // A copy for the callback, which would otherwise see i as it is after the loop.
            int slot = i;
            string? name = TexturesOf(i) is { needMainTexture: true } textures && path < textures.textureLODPath.Count ? textures.textureLODPath[path] : null;
            if (!string.IsNullOrEmpty(name)) TellHair("Request", i, name);
            this.textures[i].Loading = string.IsNullOrEmpty(name) ? None
                : CoreSetting.m_kResourceLoader.LoadUObjectToID(name, (int)LoadType.Texture, id => OnTexture(slot, id, load));
            if (this.textures[i].Loading == None) FinishLoad();
        }
    }

    /// <summary>
    /// Materials past the last set share it: with 2 sets, material 2 uses set 1.
    /// </summary>
    RD_RendererDataTexture? TexturesOf(int material) => m_kData is { texturePartPath: { Count: > 0 } sets } ? sets[Math.Min(material, sets.Count - 1)] : null;

    /// <summary>The place of a level in the lists of its data.</summary>
    static int _getLODIndex(LODLevels level) => level == LODLevels.LODX ? 0 : (int)level + 1;

    // The first level from the wanted one on that is whole; at worst the coarsest mesh that there is. -1 for none.
    int _getAvailableLODIndex(LODLevels wanted, out LODLevels actual) {
        actual = LODLevels.None;
        var loader = CoreSetting.m_kResourceLoader!;
        var meshes = m_kData!.meshLODPath;
        bool IsThere(List<string> names, int at) => at < names.Count && names[at].Length > 0 && loader.IsAssetValid(names[at]);
        // LOD2WithoutParts is looked for among the files of LOD2. From the wanted level on, the
        // search goes up to LOD2 and not back to earlier levels.
        for (var level = wanted == LODLevels.LOD2WithoutParts ? LODLevels.LOD2 : wanted; level <= LODLevels.LOD2; level++) {
            int path = _getLODIndex(level);
            if (!IsThere(meshes, path)) continue;
            bool isWhole = true;
            foreach (var part in m_kData.texturePartPath) isWhole &= !part.needMainTexture || IsThere(part.textureLODPath, path);
            if (!isWhole) continue;
            actual = level;
            return path;
        }
        // Here textures are not asked for any more. The level is called LOD2 whatever place is
        // found: with a mesh only at place 0, path is 0 and the level LOD2.
        for (int path = meshes.Count - 1; path >= 0; path--) {
            if (!IsThere(meshes, path)) continue;
            actual = LODLevels.LOD2;
            return path;
        }
        FigureLog.Error($"RD_Renderer: No available LOD resources found for {m_kData.Name}, requested LOD {wanted}");
        return -1;
    }

    // What was done to the materials before is done to the others too, and they show what there is until more has come.
    void ChooseMaterials(LODLevels set) {
        var before = Sources;
        m_kMaterailLODLevel = set;
        if (Sources == before) return;
        // Before the old materials are destroyed, as it copies the first of them.
        var look = TakeLook();
        _destroyMaterials();
        _createMaterials();
        // Textures of materials that no longer exist are given back; the others are put onto the
        // new ones from their ids.
        for (int i = 0; i < textures.Count; i++)
            if (i >= m_kMaterials.Count) TryUnload(ref textures[i].Loaded);
            else if (textures[i].Loaded > 0) m_kMaterials[i].SetTexture(baseMap, CoreSetting.m_kResourceLoader!.GetIDObject(textures[i].Loaded) as Texture);
        GiveLook(look);
    }

    // ---- what arrives ----

    void OnMesh(Mesh? mesh, int load, LODLevels level) {
        // It belongs to an older wish, or to the time before UnloadAll, so nothing is counted down
        // for it.
        if (load != loads) return;
        if (!this.Alive()) {
            FigureLog.Error("RD_Renderer: sceneNode is null when mesh loaded");
            return;
        }
        if (mesh == null) {
            KeepWhatIsThere(ref m_iMeshLoadingID);
            return;
        }
        if (GetRenderer() is SkinnedRenderer skinned) {
            skinned.BonesPerVertex = level == LODLevels.LOD2WithoutParts ? 1 : 4;
            TellMissingBones(mesh);
        } else if (GetMeshFilter() == null) FigureLog.Error($"{Name}'s m_kMeshFilter is null");
        SetMesh(mesh);
        // The old mesh goes only after the new one is in place, so the renderer isn't left with
        // one that has been unloaded.
        TryUnload(ref m_iMeshLoadedID);
        (m_iMeshLoadedID, m_iMeshLoadingID) = (m_iMeshLoadingID, None);
        FinishLoad();
    }

    void OnTexture(int slot, long id, int load) {
        if (load != loads) return;
        if (!this.Alive()) {
            FigureLog.Error("RD_Renderer: sceneNode is null when texture loaded");
            return;
        }
        var texture = CoreSetting.m_kResourceLoader!.GetIDObject(id) as Texture;
        TellHair("Loaded", slot, texture?.Name, texture as Texture2D);
        if (texture == null) {
            KeepWhatIsThere(ref textures[slot].Loading);
            return;
        }
        if (slot < m_kMaterials.Count) {
            m_kMaterials[slot].SetTexture(baseMap, texture);
            TellHair("Assigned", slot, m_kMaterials[slot].GetTexture(baseMap)?.Name);
        } else FigureLog.Error($"{Name} RD_Renderer: invalid index {slot}, {m_kMaterials.Count}");
        TryUnload(ref textures[slot].Loaded);
        (textures[slot].Loaded, textures[slot].Loading) = (id, None);
        FinishLoad();
    }

    // Something can't come now, as while a connection is lost: nobody vanishes for that, and it is tried again with the next wish.
    void KeepWhatIsThere(ref long missing) {
        TryUnload(ref missing);
        // With both levels at None the next LoadLODAssets doesn't take the level for loaded, and
        // asks again.
        m_kLODLevel = m_iLODMeshLevel = LODLevels.None;
        // The failure counts down like a success, so the caller doesn't wait for ever.
        FinishLoad();
    }

    // Hair is where a missing texture is noticed last: the log follows it.
    void TellHair(string step, int slot, string? path, Texture2D? texture = null) {
        if (!Is(RoleModelPartType.Hair) || slot >= m_kMaterials.Count) return;
        string size = texture == null ? "" : $" size={texture.Width}x{texture.Height}";
        string place = $"lod={m_kLODLevel} materialIndex={slot} material={m_kMaterials[slot].Name}";
        Log.Info($"[RecoveryHairTexture][{step}] {Name} {place} path={path ?? "<null>"}{size}");
    }

    void FinishLoad() {
        if (--m_iLoadingCount > 0) return;
        var done = loaded;
        // Cleared before the call, since the callback may begin another load, whose own callback
        // would be lost if this came after.
        loaded = null;
        done.Tell();
    }

    void SetMesh(Mesh? mesh) {
        if (GetRenderer() is SkinnedRenderer skinned) skinned.Mesh = mesh;
        else if (GetMeshFilter() is { } filter) filter.Mesh = mesh;
    }

    void CancelLoads() {
        if (m_iLoadingCount == 0) return;
        TryUnload(ref m_iMeshLoadingID);
        foreach (var texture in textures) TryUnload(ref texture.Loading);
    }

    void UnloadAll() {
        // The new number silences callbacks that still come, and a waiting caller is forgotten
        // without being told.
        loads++;
        (m_iLoadingCount, loaded) = (0, null);
        TryUnload(ref m_iMeshLoadingID);
        TryUnload(ref m_iMeshLoadedID);
        UnloadDOTSSkeleton();
        foreach (var texture in textures) {
            TryUnload(ref texture.Loading);
            TryUnload(ref texture.Loaded);
        }
    }

    static void TryUnload(ref long id) {
        // Ids of 0 and below stand for nothing to unload. As the id is None afterwards, a second
        // call gives nothing back twice.
        if (id <= 0) return;
        CoreSetting.m_kResourceLoader?.UnLoadUObjectByID(id);
        id = None;
    }

    // ---- bones, and animation by jobs ----

    string m_kDOTSSkeletonBytes = "";
    bool m_bIsSplitFrame;
    int m_iAnimationChoice;
    Dictionary<string, Transform>? m_boneMap;
    DOTSAnimator? m_kDOTSAnimator;

    // Such vertices follow the root: it looks wrong, but nobody is without a head.
    void TellMissingBones(Mesh? mesh) {
        // Without a bone map there is nothing to compare with. Only the first missing bone is
        // reported.
        if (m_boneMap is not { Count: > 0 } known || !mesh.Alive() || mesh.Skin is not { } skin) return;
        foreach (string bone in skin.Bones)
            if (!known.ContainsKey(bone)) {
                FigureLog.Error($"RD_Renderer: \"{mesh.Name}\" bends with the bone \"{bone}\", which the figure of {Name} doesn't have");
                return;
            }
    }

    /// <summary>
    /// Only remembers both values for the next skeleton load; an animator that runs already doesn't
    /// get them here.
    /// </summary>
    public DOTSAnimator? PreparePartAnimation(bool isSplitFrame, int animationChoice) {
        (m_bIsSplitFrame, m_iAnimationChoice) = (isSplitFrame, animationChoice);
        return DOTSAnimator;
    }

    public DOTSAnimator? UpdateBoneMap(Dictionary<string, Transform> boneMap) {
        m_boneMap = boneMap;
        return DOTSAnimator;
    }

    /// <summary>It plays what the root plays, or no longer.</summary>
    public void LinkRootAnimator(DOTSAnimator? root, bool link) {
        if (root == null || DOTSAnimator is not { } own) return;
        if (link) root.AddChildAnimator(own);
        else root.RemoveChildAnimator(own);
    }

    /// <summary>Its own animator by jobs, for parts that have a skeleton for it.</summary>
    public DOTSAnimator? DOTSAnimator => m_kDOTSAnimator ??= NewAnimator();

    /// <summary>
    /// A null is not remembered by DOTSAnimator: it tries again with each access until the setting,
    /// the data and the renderer allow one.
    /// </summary>
    DOTSAnimator? NewAnimator() {
        bool hasSkeleton = DOTSAnimationManagerSettings.Instance.EnableCustom3 && m_kData is { IsHasSkeletonBytes: true };
        return hasSkeleton && GetRenderer() is MeshRenderer renderer ? new(renderer, Name) : null;
    }

    public bool TryGetCurrentLODDotsSkeletonName(int path, out string name) {
        // Negative places fail too, as unsigned they are huge.
        bool isThere = m_kData != null && (uint)path < (uint)m_kData.DOTSSkeletonBytes.Count;
        name = isThere ? m_kData!.DOTSSkeletonBytes[path] : "";
        return isThere;
    }

    public void TryLoadDOTSSkeleton(bool isSplitFrame, int animationChoice) {
        if (m_kDOTSSkeletonBytes.Length == 0 || DOTSAnimator is not { } animator) return;
        animator.InitAnimatorAsync(m_kDOTSSkeletonBytes, isThere => {
            if (!isThere) return;
            // The map is read when the skeleton has arrived, so one set by UpdateBoneMap in the
            // meantime is used.
            if (m_boneMap != null) animator.SetBoneMap(m_boneMap);
            animator.SetProxyUpdateFrequency(isSplitFrame ? 2 : 1, animationChoice, true);
        });
    }

    public void UnloadDOTSSkeleton() => m_kDOTSAnimator?.Dispose();
}
