using System.Numerics;
using Client.Base;
using Client.Content;
using Engine;
using Engine.Scenes;
using Vexmoor;
using Vexmoor.Base;
using ZkQS.Render;

namespace Client.Stage;

/// <summary>What the manager knows of an effect.</summary>
public sealed partial class RD_GFXRegisterData : IRenewed {
    public RD_Gfx? m_kGfx;
    /// <summary>It ends when its lifetime is over.</summary>
    public bool m_bAutoDestory;
    /// <summary>Seconds that are left.</summary>
    public float m_fLifeTime;
    public float m_fPlaySpeed;

    public partial void Renew();
    public void Reuse() => Renew();
}

/// <summary>
/// All effects that are active, by numbers that never come again: it moves them on, ends them in time and keeps their particles within
/// what the machine can do.
/// </summary>
public sealed class RD_GfxManager : Singleton<RD_GfxManager> {
    const int KindOfEffects = (int)UT_PrefabPoolManager.PrefabType.PT_GFX;
    const float Interval = 0.03f;

    static int m_iGfxID;

    readonly Dictionary<long, RD_GFXRegisterData> m_kGfxRegisterDataMap = new(128);
    readonly UT_MemoryPool<RD_GFXRegisterData> m_kGfxRegisterDataPool = new();
    readonly List<long> m_kDestoryGfxIDList = [];
    readonly Queue<RD_Gfx> m_kUpdateQueue = new();
    readonly List<long> lost = [];                      // numbers of the pool, of effects that nobody would give back
    readonly Dictionary<string, int> m_kGfxRefCount = [];
    readonly Dictionary<int, int> postEffectUsers = [];
    double m_fLastUpdateTime;

    /// <summary>With which cutscenes load their effects.</summary>
    public GfxLevel m_eGfxLevel = GfxLevel.High;

    public RD_GfxManager() => m_kGfxRegisterDataPool.Init(static () => new(), null, 64, 10);

    /// <summary>Effects need a clock; when no scene has brought one, it makes one.</summary>
    public override bool Init() {
        if (IsInited) return true;
        if (UT_TimeManager.Instance == null) new SceneObject("Clock of effects") { Scene = Scene.Persistent }.Add<UT_TimeManager>();
        RD_GfxLodManager.Instance.Init();
        m_fLastUpdateTime = Time.Game;                  // else the first step takes the whole run so far from every lifetime
        return base.Init();
    }

    /// <summary>Ends all effects, and gives them back.</summary>
    public override void Uninit() {
        if (!IsInited) return;
        UnRegisterAllGfxData();
        lost.Clear();
        RD_GfxLodManager.Instance.Uninit();
        base.Uninit();
    }

    // ---- coming and going ----

    /// <summary>Gives an effect a number, or changes how one ends that has a number already. Without a lifetime it has its own length.</summary>
    public int RegisterGfx(RD_Gfx kGfx, bool bAutoDestroy, float fLifeTime, float fPlaySpeed) {
        RD_GfxLodManager.Instance.Register(kGfx);
        if (!IsRegistered(kGfx)) {
            kGfx.gfxHandleId = ++m_iGfxID;
            m_kGfxRegisterDataMap.Add(m_iGfxID, m_kGfxRegisterDataPool.Alloc()!);
        }
        var data = m_kGfxRegisterDataMap[kGfx.gfxHandleId];
        if (!(fLifeTime > 0)) fLifeTime = bAutoDestroy ? kGfx.GetDuration() : 0;
        (data.m_kGfx, data.m_bAutoDestory, data.m_fLifeTime) = (kGfx, bAutoDestroy, fLifeTime);
        kGfx.LiveFor(fLifeTime);
        if (!(MathF.Abs(data.m_fPlaySpeed - fPlaySpeed) <= 1e-4f) && float.IsFinite(fPlaySpeed)) {
            kGfx.SetSimulateSpeed(fPlaySpeed);
            data.m_fPlaySpeed = fPlaySpeed;
        }
        return kGfx.gfxHandleId;
    }

    /// <summary>Ends an effect, and gives it back to its pool. One that ends in two steps gets another number for the second, unless it may not wait.</summary>
    public void UnRegisterGfx(long iGfxID, bool mayDelay = true) {
        if (!m_kGfxRegisterDataMap.Remove(iGfxID, out var data)) return;
        var (gfx, speed) = (data.m_kGfx, data.m_fPlaySpeed);
        m_kGfxRegisterDataPool.Dealloc(data);
        if (gfx == null) return;
        gfx.gfxHandleId = -1;
        try {
            if (!gfx.Alive()) RD_GfxLodManager.Instance.UnRegister(gfx);
            else if (mayDelay && gfx.m_bDelayDeactive && !gfx.m_bHasDelay) {
                gfx.m_bHasDelay = true;
                gfx.ActiveNormalLayer(false);
                gfx.ShowDeactiveGfx();
                RegisterGfx(gfx, true, gfx.m_fDelayDuration, speed > 0 ? speed : 1);          // one that was frozen ends all the same
            } else End(gfx);
        } catch (Exception e) { Log.Exception(e, gfx); }
    }

    static void End(RD_Gfx gfx) {
        RD_GfxLodManager.Instance.UnRegister(gfx);
        gfx.Deactive();
        long pooled = gfx.m_kResHandle;
        gfx.m_kResHandle = 0;
        if (pooled > 0) RD_RenderSetting.DeallocByID.Tell(KindOfEffects, pooled, false);
    }

    /// <summary>
    /// Somebody goes back to a pool: effects in their second step, whose number nobody knows any more, would go on with whoever gets the object next.
    /// </summary>
    internal void EndLeftBelow(SceneObject o) {
        var below = ListPool<RD_Gfx>.Pop();
        foreach (var gfx in o.GetAllBelow(true, below)) if (gfx.m_bHasDelay && IsRegistered(gfx)) UnRegisterGfx(gfx.gfxHandleId, false);
        ListPool<RD_Gfx>.Push(below);
    }

    /// <summary>It was destroyed with what it hung on. Whoever has its number needn't give it back, but may.</summary>
    internal void Lose(RD_Gfx gfx) {
        if (gfx.m_kResHandle > 0) lost.Add(gfx.m_kResHandle);
        Forget(gfx);
    }

    /// <summary>Its pool has taken it back, or it is gone: nothing of it stays here.</summary>
    internal void Forget(RD_Gfx gfx) {
        RD_GfxLodManager.Instance.UnRegister(gfx);
        if (IsRegistered(gfx) && m_kGfxRegisterDataMap.Remove(gfx.gfxHandleId, out var data)) m_kGfxRegisterDataPool.Dealloc(data);
        gfx.gfxHandleId = -1;
    }

    // ---- changes of the whole picture ----

    internal void CountPostEffect(PostEffectType type, bool isWanted) =>
        postEffectUsers[(int)type] = postEffectUsers.GetValueOrDefault((int)type) + (isWanted ? 1 : -1);

    /// <summary>Does what an effect has asked for. It stays as long as another one wants it.</summary>
    public void SwitchPostEffect(int type, bool isActive) {
        if (isActive || postEffectUsers.GetValueOrDefault(type) == 0) RD_RenderEffectController.Instance?.PostEffectTypeSwitch(type, isActive);
    }

    /// <summary>Somebody will end it; till then it stays.</summary>
    internal bool Lasts(RD_Gfx gfx) => FindGfxRegisterData(gfx.gfxHandleId) is { m_bAutoDestory: false };

    /// <summary>A number from before a restart counts as none.</summary>
    internal bool IsRegistered(RD_Gfx gfx) => gfx.gfxHandleId >= 1 && m_kGfxRegisterDataMap.TryGetValue(gfx.gfxHandleId, out var data) && data.m_kGfx == gfx;

    /// <summary>Ends all that would end by themselves. Those that end in two steps begin the first one.</summary>
    public void ClearAllAutoGfx() => EndAll(static data => data.m_bAutoDestory, true);

    /// <summary>Ends all. Nothing follows them: their pool is about to go.</summary>
    public void UnRegisterAllGfxData() {
        foreach (var data in m_kGfxRegisterDataMap.Values) data.m_kGfx?.m_bHasPlayedEndEff = true;
        EndAll(static _ => true, false);
    }

    void EndAll(Func<RD_GFXRegisterData, bool> which, bool mayDelay) {
        var ids = ListPool<long>.Pop();
        foreach (var (id, data) in m_kGfxRegisterDataMap) if (which(data)) ids.Add(id);
        foreach (long id in ids) UnRegisterGfx(id, mayDelay);
        ListPool<long>.Push(ids);
    }

    // ---- by number ----

    /// <summary>The effect begins anew.</summary>
    public void ReStart(long iGfxID) { if (FindGfxRegisterEntity(iGfxID) is { } gfx) try { gfx.Refresh(); } catch (Exception e) { Log.Exception(e, gfx); } }

    /// <summary>Hides an effect or shows it again. Its lifetime goes on.</summary>
    public void HideGfx(int iGfxID, bool state) {
        if (FindGfxRegisterEntity(iGfxID) is { } gfx) try { gfx.HideForUser(state); } catch (Exception e) { Log.Exception(e, gfx); }
    }

    public RD_GFXRegisterData? FindGfxRegisterData(long iGfxID) => m_kGfxRegisterDataMap.GetValueOrDefault(iGfxID);

    /// <summary>An effect by its number; none when it is gone, or never was.</summary>
    public RD_Gfx? FindGfxRegisterEntity(long iGfxID) => FindGfxRegisterData(iGfxID)?.m_kGfx is { } gfx && gfx.Alive() ? gfx : null;

    public int GetGfxCount() => m_kGfxRegisterDataMap.Count;

    public int GetGfxRefCount(int iGfxMapping) => m_kGfxRefCount.GetValueOrDefault(RD_Utils.NameOf(RD_Utils.m_kGfxIndexMappingName, iGfxMapping));

    public void ClearGfxRefCount() => m_kGfxRefCount.Clear();

    // ---- frames ----

    /// <summary>Every second frame: ends what is over, and looks whether there are too many.</summary>
    public void Update() {
        double now = Time.Game;
        if (now < m_fLastUpdateTime) m_fLastUpdateTime = now;           // the clock of a new run
        if (now < m_fLastUpdateTime + Interval) return;
        float delta = (float)(now - m_fLastUpdateTime);
        m_fLastUpdateTime = now;
        m_kDestoryGfxIDList.Clear();
        foreach (var (id, data) in m_kGfxRegisterDataMap)
            if (!data.m_kGfx.Alive() || data.m_bAutoDestory && (data.m_fLifeTime -= data.m_fPlaySpeed * delta) < 0) m_kDestoryGfxIDList.Add(id);
        foreach (long id in m_kDestoryGfxIDList) UnRegisterGfx(id);
        foreach (long id in lost) RD_RenderSetting.DeallocByID.Tell(KindOfEffects, id, true);
        lost.Clear();
        BillboardJobSystem.Current?.UpdateObjects();
        RD_GfxLodManager.Instance.Update();
    }

    public void LateUpdate() { if (UT_TimeManager.Instance is { } clock) OnLateUpdate(clock.m_fProcessTime); }

    /// <summary>Effects may come and go meanwhile.</summary>
    public void OnLateUpdate(float fCurrentTime) {
        foreach (var data in m_kGfxRegisterDataMap.Values)
            if (data.m_kGfx.Alive() && data.m_kGfx.State == RD_Gfx.GfxState.GS_ACTIVE)
                m_kUpdateQueue.Enqueue(data.m_kGfx);
        while (m_kUpdateQueue.TryDequeue(out var gfx))
            if (gfx.Alive()) try { gfx.OnLateUpdate(fCurrentTime); } catch (Exception e) { Log.Exception(e, gfx); }
    }

    // ---- effects that nobody looks after ----

    /// <summary>Plays an effect once at a place, by the number that scripts have for its name.</summary>
    public void CreateOneShotGfx(int iGfxMappingID, float fPosX, float fPosY, float fPosZ, int eGfxLevel) => RD_Utils.AllocGfx(iGfxMappingID, (gfx, _) => {
        if (gfx == null) return;
        gfx.Transform.SetPose(new(fPosX, fPosY, fPosZ), Quaternion.Identity);
        gfx.Transform.LocalScale = Vector3.One;
        gfx.Active();
        RegisterGfx(gfx, true, 0, 1);
    }, eGfxLevel);

    /// <summary>Plays an effect once below a parent.</summary>
    public void CreateOneShotGfxAttachTo(int iGfxMappingID, Transform? kParent, int eGfxLevel) {
        if (!kParent.Alive()) {
            Log.Error("CreateOneShotGfxAttachTo: kParent is null");
            return;
        }
        RD_Utils.AllocGfx(iGfxMappingID, (gfx, _) => {
            if (gfx == null) return;
            if (kParent.Alive()) {                      // else it plays where it is, and ends as it would have
                gfx.Transform.SetParent(kParent, false);
                gfx.ResetTransform();
            }
            gfx.Active();
            RegisterGfx(gfx, true, 0, 1);
        }, eGfxLevel);
    }
}
