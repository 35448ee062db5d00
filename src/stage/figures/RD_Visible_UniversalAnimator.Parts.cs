/*
 * Takes parts from a request to being worn, and off again. LoadPart asks the pool, OnModel files
 * what arrives, and Tick_CheckLoaded puts all waiting models on together once IsLoaded agrees;
 * effects skip that wait and are worn on arrival. A model's handle moves through three
 * dictionaries, requested, arrived and worn, and whoever takes it out of the last two must give it
 * back to the pool. A replaced part may stay in sight as outworn until DropOutworn. Unload and
 * _unloadLoadingPart undo the worn and the arrived stage.
 */
using System.Collections;
using Client.Base;
using Client.Content;
using Engine;
using Engine.Scenes;
using Vexmoor.Base;
using Vexmoor;
using PrefabType = Client.Content.UT_PrefabPoolManager.PrefabType;

namespace Client.Stage;

// How parts come, are put on all together, and go.
public sealed partial class RD_Visible_UniversalAnimator {
    /// <summary>What a name stands for.</summary>
    public enum LoadPrefabType { None, Model, Gfx }

    /// <summary>
    /// The name tells whether the same part is asked for again, the id gives it back, and IsGfx
    /// decides which way a request is cancelled.
    /// </summary>
    readonly record struct PartHandle(long Id, string Name, LODLevels Level, bool IsGfx = false);

    /// <summary>
    /// A level that isn't listed gets GfxLevel.Low where the table is read.
    /// </summary>
    static readonly Dictionary<LODLevels, GfxLevel> m_kLODLevelToGfxLevel = new() {
        [LODLevels.LODX] = GfxLevel.High,
        [LODLevels.LOD1] = GfxLevel.High,
        [LODLevels.LOD2] = GfxLevel.Medium,
    };

    // Asked for; arrived, but not worn yet; worn.
    readonly Dictionary<RoleModelPartType, PartHandle> m_kLoadingPartPrefabs = new(byPart), m_kNewPartPrefabs = new(byPart), m_kPartPrefabs = new(byPart);
    /// <summary>
    /// What has arrived stands in one of these two, beside its handle in m_kNewPartPrefabs. Receive
    /// uses Add, which throws on a second entry, so an arrived part must be dropped before another
    /// of its type is asked for.
    /// </summary>
    readonly Dictionary<RoleModelPartType, RD_Visible_UniversalAnimator> m_kLoadingPartVisibles = new(byPart);
    readonly Dictionary<RoleModelPartType, RD_Renderer> m_kLoadingPartRenderers = new(byPart);

    static UT_PrefabPoolManager Pool => UT_PrefabPoolManager.Instance;

    // ---- asking for parts ----

    /// <summary>Asks for a part. It is put on, together with all others, once everything is there and somebody has registered for that.</summary>
    public void LoadPart(int intPartType, string? prefabName, int LODLevel, int intLoadPrefabType) {
        if (!m_bIsNotInPool) return;                    // somebody still thinks that he has it
        var (type, level) = ((RoleModelPartType)intPartType, (LODLevels)LODLevel);
        m_kLODLevel = level;
        // The body isn't a prefab to fetch: its renderer belongs to the figure, so only its assets
        // change with the level and the name is ignored.
        if (type == RoleModelPartType.Body) {
            m_kRenderer!.LoadLODAssets(level, null);
            return;
        }
        if (string.IsNullOrEmpty(prefabName)) {
            FigureLog.Error($"part type: {type} 's prefabName is null or empty");
            return;
        }
        if (CoreSetting.m_kResourceLoader?.IsAssetValid(prefabName) != true) {
            Log.Error($"[RodavadEzovPartSkipped] {prefabName} part {type}: no people/*.part.json has it in that colour");
            return;
        }
        // The stages are asked from the newest to the oldest, and the order matters. If A is worn,
        // B is on its way and A is asked for again, B is cancelled here and the check for worn
        // parts then returns. Were worn parts checked first, B would still come and replace A.
        if (m_kLoadingPartPrefabs.TryGetValue(type, out var loading)) {
            if (loading.Name == prefabName) return;
            CancelRequest(type);
        }
        if (m_kNewPartPrefabs.TryGetValue(type, out var arrived)) {
            if (arrived.Name == prefabName) return;
            _unloadLoadingPart(type);
        }
        // A worn part with another name stays on until its successor is put on, so the figure
        // isn't bare meanwhile.
        if (m_kPartPrefabs.TryGetValue(type, out var worn) && worn.Name == prefabName) return;

        // For these two types the name of the resource decides, and the caller's load type is
        // ignored.
        bool isGfx = type is RoleModelPartType.BodyFx or RoleModelPartType.StepFx
            ? RD_Utils.CheckIsGfxResName(prefabName)
            : intLoadPrefabType == (int)LoadPrefabType.Gfx;
        if (isGfx) RequestGfx(type, prefabName, level);
        else RequestModel(type, prefabName, level);
    }

    /// <summary>
    /// A mount hangs beside the figure, not below it, since the figure will later hang below the
    /// mount. Types that aren't listed use the bone that bears their own name.
    /// </summary>
    Transform? ParentOf(RoleModelPartType type) => type switch {
        RoleModelPartType.Head or RoleModelPartType.Hair => Transform,
        RoleModelPartType.HeadAccs or RoleModelPartType.FaceAccs or RoleModelPartType.MouthAccs => GetBoneTrans(DHeadPoint),
        RoleModelPartType.BackAccs => GetBoneTrans(DBack),
        RoleModelPartType.BodyFx => GetBoneTrans(DBodyFixed),
        RoleModelPartType.StepFx => GetBoneTrans(DRoot),
        RoleModelPartType.WeaponL => GetBoneTrans(DGripL),
        RoleModelPartType.WeaponR => GetBoneTrans(DGripR),
        RoleModelPartType.Mount => (m_kCachedMount ?? (RD_VisibleBase)this).Transform.Parent,
        _ => GetBoneTrans(type.ToString())
    };

    void RequestModel(RoleModelPartType type, string name, LODLevels level) {
        string resolved = DOTSPathResolver.ResolvePath(name, m_bUseDOTS)!;
        long id = Pool.AllocAsyncToID(PrefabType.PT_MODEL, resolved, done => OnModel(type, name, done), ParentOf(type), false);
        // Keeps the name as it was asked for, not the resolved one, because LoadPart compares with
        // the former.
        m_kLoadingPartPrefabs[type] = new(id, name, level);
    }

    void RequestGfx(RoleModelPartType type, string name, LODLevels level) {
        // The callback may run before AllocGfx returns. An entry written after that would never be
        // removed by it, and IsLoaded would go on waiting.
        bool isDone = false;
        var (parent, isOwn) = (ParentOf(type), m_bCanShearMatrix || m_bPreviewMode);
        long id = RD_Utils.AllocGfx(name, (gfx, _) => {
            isDone = true;
            m_kLoadingPartPrefabs.Remove(type);
            if (gfx.Alive()) PutOn(type, gfx, parent, isOwn);
        }, (int)m_kLODLevelToGfxLevel.GetValueOrDefault(level, GfxLevel.Low));
        if (!isDone) m_kLoadingPartPrefabs[type] = new(id, name, level, true);
    }

    void CancelRequest(RoleModelPartType type) {
        // Taking the entry out is also what makes OnModel ignore a model that still arrives.
        if (!m_kLoadingPartPrefabs.Remove(type, out var request)) return;
        if (request.IsGfx) RD_Utils.DeallocGfxHandle(request.Id);
        else Pool.DeallocByID(PrefabType.PT_MODEL, request.Id, false);
    }

    // ---- what arrives ----

    void OnModel(RoleModelPartType type, string name, long id) {
        // The entry is removed before the id is looked at, so a failed part doesn't hold up
        // IsLoaded for the others. Without an entry the request was called off.
        if (!m_kLoadingPartPrefabs.Remove(type, out var request) || id < 0) {
            if (id < 0) FigureLog.Error($"{Name}: the part {name} can't be loaded");
            return;
        }
        var instance = CoreSetting.m_kResourceLoader?.GetIDObject(id) as SceneObject;
        instance?.Transform.ResetLocal();
        // A prefab with an animator of its own is taken as a whole; otherwise the first renderer
        // found below it is the part.
        if (instance?.Get<RD_Visible_UniversalAnimator>() is { } visual) Receive(type, visual, request.Level);
        else if (instance?.GetBelow<RD_Renderer>(true) is { } part) Receive(type, part, request.Level, instance.Transform);
        else {
            FigureLog.Error($"prefab: {name} has no visible or renderer");
            Pool.DeallocByID(PrefabType.PT_MODEL, id, false);
            return;
        }
        // From here on the handle carries the id that was delivered, which is the one to give
        // back.
        m_kNewPartPrefabs[type] = request with { Id = id };
        // The controller is changed on arrival, not when the mount is put on, so
        // _unloadLoadingPart has to change it back if the mount is dropped before that.
        if (type == RoleModelPartType.Mount) TakeRideController(name);
    }

    void Receive(RoleModelPartType type, RD_Visible_UniversalAnimator visual, LODLevels level) {
        if (!m_bPreviewMode) visual.SetUuid(m_lUuid);
        visual.LoadController();
        visual.LoadLODAssets(level);
        visual.RegisterAllAssetsLoadedCallback(_ => visual.Init());
        visual.SetParent(this);
        visual.SetRenderLayer(UT_Layer.ID_PRERENDER);
        m_kLoadingPartVisibles.Add(type, visual);
    }

    void Receive(RoleModelPartType type, RD_Renderer part, LODLevels level, Transform model) {
        // Once false it stays false for later parts, as nothing here sets it again.
        isSplitFrame &= !m_bPreviewMode;
        if (part.Transform != model) part.OnGetFromPool();              // the pool only tells the root
        part.PreparePartAnimation(isSplitFrame, animationChoice);
        part.UpdateBoneMap(m_kBoneTransMap);
        part.LinkRootAnimator(m_rootDOTS, true);
        if (part.DOTSAnimator != null) model.SetParent(Transform, false);       // its bones by jobs are seen from the figure, not from the bone where it hangs
        part.LoadLODAssets(level, null);
        part.SetRenderLayer(UT_Layer.ID_PRERENDER);
        m_kLoadingPartRenderers.Add(type, part);
    }

    // Effects are worn at once.
    void PutOn(RoleModelPartType type, RD_Gfx gfx, Transform? parent, bool isOwn) {
        // Only one effect is worn for each type, so the former goes first.
        TakeOffGfx(type);
        // The bone was chosen at the time of the request and may be gone by now; then the figure
        // itself carries the effect.
        gfx.SetParent(parent.Alive() ? parent : Transform, false);
        gfx.ResetTransform();
        gfx.Active();
        gfx.SetVisible(IsPartShown(type), GetDefaultLayer());
        gfx.ChangeColor(ColourOf(type));
        gfx.SetCasterTag(isOwn ? GfxCasterTag.Self : GfxCasterTag.Scene);
        // The number is kept beside the effect because the object may be used again under another
        // one. DropLostGfxs compares the two.
        m_kPartGfxs[type] = (gfx, gfx.gfxHandleId);
        // Holds one entry for each type, so an effect hides a model of the same type here until
        // DropGfx puts that back.
        m_kAllParts[type] = gfx;
    }

    // ---- putting them on ----

    public override bool IsLoaded() {
        if (m_kLoadingPartPrefabs.Count > 0) return false;
        foreach (var part in m_kLoadingPartVisibles.Values) if (!part.IsLoaded()) return false;
        foreach (var part in m_kLoadingPartRenderers.Values) if (part.IsLoading()) return false;
        return base.IsLoaded();
    }

    public override void Tick_CheckLoaded() {
        if (!m_bLoading) return;
        // Parts that are still waiting are asked from here, and their own loading must end before
        // IsLoaded can be true.
        foreach (var part in m_kLoadingPartVisibles.Values) part.Tick_CheckLoaded();
        if (!IsLoaded()) return;
        // All in one call, so that new clothes never appear one by one. PutOn changes both
        // dictionaries, which is why the loop runs over the types instead of over them.
        for (var type = RoleModelPartType.Head; type < RoleModelPartType.Count; type++)
            if (m_kLoadingPartVisibles.ContainsKey(type) || m_kLoadingPartRenderers.ContainsKey(type)) PutOn(type);
        base._onLODLoaded();
        lastRootPos = default;
        BeginPlaying();
    }

    void PutOn(RoleModelPartType type) {
        // If the old part can't be kept in sight, it goes at once. The true says that a successor
        // is there, so Unload leaves requests, the outworn part and the arrived mount alone.
        if (!Outwear(type)) Unload(type, true);
        // Only after Unload, which gives back the handle stored under this type. Written earlier,
        // the new part's handle would be given back instead.
        if (m_kNewPartPrefabs.Remove(type, out var handle)) m_kPartPrefabs[type] = handle;
        IDisplayPart part;
        if (m_kLoadingPartVisibles.Remove(type, out var visual)) {
            m_kPartVisibles.Add(type, visual);
            m_kPartVisibleList.Add(visual);
            if (type == RoleModelPartType.Mount) m_kCachedMount = visual;
            part = visual;
        } else {
            m_kLoadingPartRenderers.Remove(type, out var renderer);
            m_kPartRenderers.Add(type, renderer!);
            m_kPartRenderList.Add(renderer!);
            part = renderer!;
        }
        m_kAllParts[type] = part;
        // An entry here marks a part that nobody has seen yet; Outwear reads it.
        m_kWaitingAnimTickPreFlags[type] = 0;
        part.ChangeVisible(IsPartShown(type));
        part.SetPartColor(ColourOf(type));
        JoinIn(type, visual?.Renderer ?? part as RD_Renderer);
        visual?.Renderer?.SetDark(false);               // a dark rider's mount isn't
    }

    // Whoever is stone, or half gone, is so in new clothes too.
    void JoinIn(RoleModelPartType type, RD_Renderer? part) {
        if (!part.Alive() || m_kRenderer is not { } body || !body.Alive() || part == body) return;
        // The body's state comes first, then the open rim, then the streams in their order. It
        // does nothing without a living body to copy from.
        part.TakeStateOf(body);
        if (m_bFresnelOpen) part.ApplyFresnel(m_iFresnelID, (int)m_eFresnelType);
        foreach (var s in streams) if (Has(s.Parts, type)) part.OpenStreamEffect(s.Texture, s.Intensity, s.X, s.Y, s.Colour);
    }

    public override void AllDataLoadedInvoke() {
        int use = Uses;
        base.AllDataLoadedInvoke();
        // The callbacks run by the base may release the figure or put it to another use. Uses has
        // then changed, and the bones must not be moved for the old one.
        if (use != Uses || !m_bIsNotInPool || !HasFixedBones) return;
        var unit = RD_Utils.GetUnitInfo(m_lUuid).kTransform;
        // Fixed bones hang from the unit. Without a living one they go where the mount hangs, or
        // without a mount, where the figure does.
        m_kUnitRootTransform = unit.Alive() ? unit : m_kCachedMount?.Transform.Parent ?? Transform.Parent;
        _reparentFixedBonesToRoot();
        m_bFixedOffsetDirty = true;
    }

    // ---- taking them off ----

    /// <summary>Takes a part off at once, or calls it off.</summary>
    public void UnloadPart(int intPartType) => Unload((RoleModelPartType)intPartType, false);

    void Unload(RoleModelPartType type, bool changePart) {
        if (type == RoleModelPartType.Body) return;
        if (!changePart) DropOutworn(type);
        if (m_kPartRenderers.Remove(type, out var part)) {
            m_kAllParts.Remove(type);
            // The id is read here because the handle is only taken out further down.
            Leave(part, m_kPartPrefabs.GetValueOrDefault(type).Id);
        }
        if (m_kPartVisibles.TryGetValue(type, out var visual)) {
            // The figure hangs below the seat, so it has to get off while the mount is still in
            // place and its parent can be read.
            if (type == RoleModelPartType.Mount) LeaveMount(visual, changePart);
            m_kPartVisibles.Remove(type);
            m_kAllParts.Remove(type);
            Leave(visual);
        }
        TakeOffGfx(type);
        if (!changePart) CancelRequest(type);
        if (m_kPartPrefabs.Remove(type, out var handle)) GiveBack(handle.Id);
        m_kWaitingAnimTickPreFlags.Remove(type);
        // The worn handle is gone by now, so _unloadLoadingPart finds no mount to return to and
        // takes the figure's own controller.
        if (type == RoleModelPartType.Mount && !changePart) _unloadLoadingPart(type);
    }

    // Keeps what is seen of it. On a mount somebody sits, and what nobody has seen yet needn't stay.
    bool Outwear(RoleModelPartType type) {
        if (type == RoleModelPartType.Mount || m_kWaitingAnimTickPreFlags.ContainsKey(type)) return false;
        // Leaves the dictionaries but not the render or visible list, so the old part still
        // follows changes of layer and the like. If A is outworn, B still unseen and C comes, B is
        // refused above and unloaded, and A stays in sight.
        IDisplayPart? part = m_kPartRenderers.Remove(type, out var renderer) ? renderer : m_kPartVisibles.Remove(type, out var visual) ? visual : null;
        if (part == null) return false;
        TakeOffGfx(type);
        m_kAllParts.Remove(type);
        m_kPartPrefabs.Remove(type, out var handle);
        outworn.Add(type, (part, handle.Id));
        return true;
    }

    void DropOutworn(RoleModelPartType type) {
        if (!outworn.Remove(type, out var old)) return;
        if (old.Part is RD_Visible_Animator visual) Leave(visual);
        else if (old.Part is RD_Renderer part) Leave(part, old.Id);
        // Last, as the part must have let go of the figure before the pool has it back.
        GiveBack(old.Id);
    }

    void Leave(RD_Renderer part, long id) {
        m_kPartRenderList.Remove(part);
        Detach(part, id);
    }

    void Leave(RD_Visible_Animator visual) {
        m_kPartVisibleList.Remove(visual);
        visual.Release();
        visual.SetParent(null);
    }

    void Detach(RD_Renderer part, long id) {
        if (!part.Alive() || IsEnding) return;
        part.Release();
        part.LinkRootAnimator(m_rootDOTS, false);
        // The counterpart of Receive: when the renderer isn't the root object that the pool knows
        // by this id, it has to be told here.
        if (CoreSetting.m_kResourceLoader?.GetIDObject(id) != part.SceneObject) part.OnReleaseToPool();
    }

    Dictionary<RoleModelPartType, (RD_Gfx Gfx, long Handle)> OwnGfxs {
        get {
            DropLostGfxs();
            return m_kPartGfxs;
        }
    }

    // One that was ended by its number may serve somebody else by now.
    void DropLostGfxs() {
        // DropGfx removes from the dictionary being walked, which .NET allows for Remove but not
        // for Add.
        foreach (var (type, worn) in m_kPartGfxs) if (!worn.Gfx.Alive() || worn.Gfx.gfxHandleId != worn.Handle) DropGfx(type, worn.Gfx);
    }

    // The model part of the same type is still there.
    void DropGfx(RoleModelPartType type, RD_Gfx gfx) {
        m_kPartGfxs.Remove(type);
        // If the entry names something else, it is left as it is.
        if (m_kAllParts.GetValueOrDefault(type) != (IDisplayPart)gfx) return;
        if (m_kPartRenderers.TryGetValue(type, out var part)) m_kAllParts[type] = part;
        else if (m_kPartVisibles.TryGetValue(type, out var visual)) m_kAllParts[type] = visual;
        else m_kAllParts.Remove(type);
    }

    void TakeOffGfx(RoleModelPartType type) {
        if (!m_kPartGfxs.TryGetValue(type, out var worn)) return;
        DropGfx(type, worn.Gfx);
        // Ended by its number only while that number is still the one stored; otherwise this would
        // end an effect that somebody else uses.
        if (worn.Gfx.Alive() && worn.Gfx.gfxHandleId == worn.Handle) RD_GfxManager.Instance.UnRegisterGfx(worn.Handle, !isLeaving);
    }

    /// <summary>Drops a part that has arrived and isn't worn yet.</summary>
    public void _unloadLoadingPart(RoleModelPartType partType) {
        if (partType == RoleModelPartType.Body || !m_kNewPartPrefabs.Remove(partType, out var handle)) return;
        if (m_kLoadingPartRenderers.Remove(partType, out var part)) Detach(part, handle.Id);
        if (m_kLoadingPartVisibles.Remove(partType, out var visual)) {
            visual.Release();
            visual.SetParent(null);
        }
        GiveBack(handle.Id);
        if (partType != RoleModelPartType.Mount) return;
        // If A is worn and B is dropped on arrival, the controller for A comes back; with no mount
        // worn, the figure's own does.
        if (m_kPartPrefabs.TryGetValue(partType, out var worn)) TakeRideController(worn.Name);
        else TakeOwnController();
    }

    // A figure that is destroyed takes its parts along. They can only be counted off when they are gone.
    void GiveBack(long id) {
        // The routine runs on the pool, since the figure is about to be gone and couldn't finish
        // it.
        if (IsEnding) Pool.StartRoutine(GiveBackLater(id));
        else Pool.DeallocByID(PrefabType.PT_MODEL, id, false);
    }

    static IEnumerator GiveBackLater(long id) {
        yield return null;
        // The last argument is true when the object no longer lives, and also when there is no
        // loader to ask.
        Pool.DeallocByID(PrefabType.PT_MODEL, id, !CoreSetting.m_kResourceLoader?.GetIDObject(id).Alive() ?? true);
    }
}
