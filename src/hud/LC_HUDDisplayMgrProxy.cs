using Client.Base;
using Client.Content;
using Client.Stage;
using Engine;
using Engine.Scenes;
using Engine.UI;
using Vexmoor.Base;

namespace Client.Hud;

/// <summary>Runs what hovers over the world: starts and stops it, loads for it, and calls its steps in each frame.</summary>
public sealed class LC_HUDDisplayMgrProxy : SingletonBehaviour<LC_HUDDisplayMgrProxy>, HUD_IResLoader {
    const float SinOf10Degrees = 0.17364818f;

    static HUD_DisplayMgr Display => HUD_DisplayMgr.singleton;

    /// <summary>The frame of the last first step.</summary>
    public int curFrameCount { get; private set; }

    public override void Init() {
        var world = LC_WorldManager.Instance;
        Display.SetUIHUDNode(world.m_kUIHUDNode as UIRect);
        Display.SetCameras(world.m_kMainCamera, world.m_kUICamera);
        Display.SetResLoader(this);
        HUD_DisplayMgr.onHUDInit -= StartMaps;
        HUD_DisplayMgr.onHUDInit += StartMaps;
        Display.Init();
        FrameLoop.Remove(FrameStage.BeforeRender, OnRenderBefore);
        FrameLoop.Add(FrameStage.BeforeRender, OnRenderBefore);
        base.Init();
    }

    public override void Uninit() {
        FrameLoop.Remove(FrameStage.BeforeRender, OnRenderBefore);
        HUD_DisplayMgr.onHUDInit = HUD_DisplayMgr.onHUDUninit = null;
        Display.Uninit();
        MapObjMgr.singleton.ForgetResources();
    }

    protected override void OnDestroyed() {
        base.OnDestroyed();
        Uninit();
        MapObjMgr.singleton.Uninit();                   // maps outlive a new start of the HUD, but not the game
    }

    static void StartMaps() {
        var data = Display.GetDataAssembly()!;
        MapObjMgr.singleton.InitResources(data.m_kMapConfigData as MapConfigData, data.m_kMapSpriteMeshMaterial, data.m_kMapBgMeshMaterial);
        MapObjMgr.singleton.Init();
    }

    // ---- loads ----

    public HUD_IResHandle Load(string dataLocation, Action<EngineObject?>? callback) {
        var handle = new UI_HUDResHandle { m_kDataLocation = dataLocation, LoadCallback = callback, m_iRefCount = 1 };
        if (RodavadEzovEditorCompatibility.TryLoad<EngineObject>(dataLocation, out var source)) {
            (handle.resId, handle.m_kObject, handle.m_kIsLoaded) = (-1, source, true);
            handle.LoadCallback.Tell(source);
            return handle;
        }
        // It goes with whoever has asked.
        handle.resId = CoreSetting.m_kResourceLoader!.LoadUObjectAsync(KnownAs(dataLocation), Calls.For<EngineObject?>(callback, loaded => {
            if (handle.m_iRefCount <= 0) { GiveBack(handle); return; }
            (handle.m_kObject, handle.m_kIsLoaded) = (loaded, loaded != null);
            handle.LoadCallback.Tell(loaded);
        }));
        return handle;
    }

    public void UnLoad(HUD_IResHandle handle) {
        var own = (UI_HUDResHandle)handle;
        own.DecRefCount();
        if (own.m_iRefCount < 0) MDebug.singleton.AddErrorLog("没有成对调用load unload");
        if (own.m_iRefCount <= 0) GiveBack(own);
    }

    // A picture that lies in an atlas has no texture of its own: the game knows it as a sprite.
    static string KnownAs(string picture) {
        if (!picture.EndsWith(".png", StringComparison.Ordinal) || LauncherUtils.IsAssetValid(picture)) return picture;
        string sprite = picture[..^4] + ".sprite";
        return LauncherUtils.IsAssetValid(sprite) ? sprite : picture;
    }

    static void GiveBack(UI_HUDResHandle handle) {
        if (handle.resId >= 1) CoreSetting.m_kResourceLoader?.UnLoadUObjectByID(handle.resId);
        handle.resId = -1;
    }

    // ---- each frame ----

    /// <summary>Late in the frame, when everything has moved: jobs begin to draw.</summary>
    public void HudCalcStep1() {
        curFrameCount = Time.Frame;
        RefreshHUDGlobalScale();
        JumpWordStartCalcHUDMeshData();
        HUD_Helper.HUDLateUpdate();
        StartCalcHUDMeshData();
    }

    /// <summary>Before the picture: what the jobs have drawn is shown.</summary>
    public void HudCalcStep2() {
        JumpWordFinishCalcHUDMeshData();
        FinishCalcHUDMeshData();
        HUD_Helper.HUDPostLateUpdate();
    }

    public void StartCalcHUDMeshData() => Display.StartCalcHUDMeshData();
    public void FinishCalcHUDMeshData() => Display.FinishCalcHUDMeshData();
    public void JumpWordStartCalcHUDMeshData() => Display.JumpWordStartCalcHUDMeshData();
    public void JumpWordFinishCalcHUDMeshData() => Display.JumpWordFinishCalcHUDMeshData();

    /// <summary>The farther the player, the smaller the HUD, as the picture has it.</summary>
    public void RefreshHUDGlobalScale() {
        var world = LC_WorldManager.Instance;
        if (world.m_kMainCamera is not { } eye || world.GetPlayer() is not { } player) return;
        float distance = (eye.Transform.Position - player.Position).Length();
        if (distance > 0) Display.SetHUDGlobalScale(1 / distance * (SinOf10Degrees / MathF.Sin(eye.FieldOfView * 0.5f * 0.017453292f)), distance);
    }

    void OnRenderBefore() => HudCalcStep2();
}
