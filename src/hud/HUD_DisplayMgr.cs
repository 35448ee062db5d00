using System.Numerics;
using Client.Base;
using Engine;
using Engine.Graphics;
using Engine.Jobs;
using Engine.Scenes;
using Engine.UI;

namespace Client.Hud;

/// <summary>What hovers over the world. The driver gives it its canvas, cameras and loader, then calls its two steps in each frame.</summary>
public sealed partial class HUD_DisplayMgr : MSingleton<HUD_DisplayMgr> {
    const int Batch = 16;

    DataAssembly? m_kDataAssembly;
    UIRect? m_kHUDTransform;
    Camera? m_kWorldCamera, m_kUICamera;
    HUD_IResLoader? m_kResLoader;
    HUD_IResHandle? m_kDataAssemblyHandle;
    DrawCellParallelHub m_kSpriteHub;
    DrawWordParallelHub m_kWordHub;
    JobHandle m_kSpriteHubJobHandle, m_kWordHubJobHandle;
    internal readonly PlateRoom Room = new();
    internal readonly KeptPlaces Kept = new();
    bool m_bIsInited;                                   // its data have come

    /// <summary>The object that has all data of the HUD.</summary>
    public string m_kDataLocation { get; set; } = "hudresassembly.prefab";

    public void SetUIHUDNode(UIRect? t) => m_kHUDTransform = t;
    public UIRect? GetUIHUDNode() => m_kHUDTransform;
    public void SetCameras(Camera? worldCam, Camera? uiCam) => (m_kWorldCamera, m_kUICamera) = (worldCam, uiCam);
    public Camera? GetWorldCamera() => m_kWorldCamera;
    public Camera? GetUICamera() => m_kUICamera;
    public void SetResLoader(HUD_IResLoader? loader) => m_kResLoader = loader;
    public HUD_IResLoader? GetResLoader() => m_kResLoader;
    public DataAssembly? GetDataAssembly() => m_kDataAssembly;
    public HUDConfigScriptObject? m_kHUDConfig => m_kDataAssembly?.m_kHUDConfig;
    public int m_iHUDLayerId => m_kHUDTransform!.SceneObject.Layer;

    /// <summary>Sees what plates hover over; that of the scene when the given one has gone with another scene.</summary>
    internal Camera? Eye => m_kWorldCamera.Alive() ? m_kWorldCamera : Camera.Main;

    /// <summary>Fetches the data; combat words and <see cref="onHUDInit"/> begin with their arrival.</summary>
    public override bool Init() {
        if (IsInited) return true;
        if (m_kResLoader == null) throw new InvalidOperationException("Please Set ResLoader");
        if (!m_kHUDTransform.Alive()) throw new InvalidOperationException("Please Set UIHUDNode");
        bool inited = base.Init();                      // the data may arrive inside the call
        m_kDataAssemblyHandle = m_kResLoader.Load(m_kDataLocation, OnDataAssembly);
        return inited;
    }

    public override void Uninit() {
        if (!IsInited) return;
        m_bIsInited = false;
        m_kWordHubJobHandle.Wait();
        m_kSpriteHubJobHandle.Wait();
        _releaseHUDMesh();
        m_kWordHub.Dispose();
        m_kSpriteHub.Dispose();
        Room.Dispose();
        HUD_JumpWordMgr.singleton.Uninit();
        onHUDUninit.Tell();
        if (m_kDataAssemblyHandle != null) m_kResLoader!.UnLoad(m_kDataAssemblyHandle);
        m_kDataAssemblyHandle = null;
        base.Uninit();
    }

    // ---- each frame ----

    /// <summary>Jobs begin to draw all plates.</summary>
    public void StartCalcHUDMeshData() {
        if (!m_bIsInited) return;
        if (Eye is not { } eye) {
            foreach (var helper in Helpers) helper.DrawNothing();
            return;
        }
        var view = DrawView.Of(eye, m_kHUDTransform!.Size);
        Kept.Update(m_kHUDTransform.Size);
        Room.Update(view, eye, Kept);
        m_kSpriteHubJobHandle.Wait();                   // long done, unless no picture has been drawn
        m_kWordHubJobHandle.Wait();
        m_kSpriteHub.Init(7);
        m_kWordHub.Init(6);
        m_kStallTextHelper.OnDraw(ref m_kWordHub, view);
        m_kEmojiHelper.OnDraw(ref m_kSpriteHub, view);
        m_kTextHelper.OnDraw(ref m_kWordHub, view);
        m_kBarHelper.OnDraw(ref m_kSpriteHub, view);
        m_kGuildIconHelper.OnDraw(ref m_kSpriteHub, view);
        m_kTitleTextHelper.OnDraw(ref m_kWordHub, view);
        m_kRoleIconHelper.OnDraw(ref m_kSpriteHub, view);
        m_kSkillBgHelper.OnDraw(ref m_kSpriteHub, view);
        m_kSkillTextHelper.OnDraw(ref m_kWordHub, view);
        m_kStallBgHelper.OnDraw(ref m_kSpriteHub, view);
        m_kBubbleTextHelper.OnDraw(ref m_kWordHub, view);
        m_kNpcShopTextHelper.OnDraw(ref m_kWordHub, view);
        m_kNpcShopBgHelper.OnDraw(ref m_kSpriteHub, view);
        m_kSpriteHubJobHandle = Job.Each(m_kSpriteHub, m_kSpriteHub.m_iExecuteCount, Batch);
        m_kWordHubJobHandle = Job.Each(m_kWordHub, m_kWordHub.m_iExecuteCount, Batch);
        foreach (var helper in Helpers) helper.DrawnBy(helper is HUDSpriteHelper ? m_kSpriteHubJobHandle : m_kWordHubJobHandle);
    }

    /// <summary>What the jobs have drawn is shown.</summary>
    public void FinishCalcHUDMeshData() {
        if (!m_bIsInited) return;
        foreach (var helper in Helpers) helper.FinishDraw();
    }

    public void JumpWordStartCalcHUDMeshData() => HUD_JumpWordMgr.singleton.StartCalcHUDMeshData();
    public void JumpWordFinishCalcHUDMeshData() => HUD_JumpWordMgr.singleton.FinishCalcHUDMeshData();

    /// <summary>How many elements of each kind there are.</summary>
    public string DebugInfo() =>
        $"{nameof(HUD_DisplayMgr)}\nemojiHelper : {m_kEmojiHelper} \nwordHelper : {m_kTextHelper} \nbarHelper : {m_kBarHelper}\n"
        + $"guildIconHelper : {m_kGuildIconHelper}\ntitleWordHelper : {m_kTitleTextHelper}\nroleIconHelper : {m_kRoleIconHelper}\n"
        + $"skillBgHelper : {m_kSkillBgHelper}\nskillWordHelper : {m_kSkillTextHelper}\nbubbleTextHelper : {m_kBubbleTextHelper}\n"
        + $"jumpwordhelper:{HUD_JumpWordMgr.singleton.m_kJumpWordHelper}\n";

    /// <summary>For all that is drawn from now on.</summary>
    public void SetHUDGlobalScale(float scale, float playerDistance) =>
        (HUDBaseHelper.m_fGlobalScale, HUDBaseHelper.m_fPlayerDistance) = (scale, playerDistance);

    /// <summary>The point before the UI's camera that lies at the same place of the picture.</summary>
    public Vector3 TransMainCameraToUICamera(Vector3 pos) => Trans(pos, Eye, m_kUICamera);
    public Vector3 TransUICameraToMainCamera(Vector3 pos) => Trans(pos, m_kUICamera, Eye);

    static Vector3 Trans(Vector3 pos, Camera? from, Camera? to) => from.Alive() && to.Alive() ? to.ViewportToWorld(from.WorldToViewport(pos)) : pos;

    void OnDataAssembly(EngineObject? loaded) {
        if ((loaded as SceneObject)?.Get<DataAssembly>() is not { } data) {
            Log.Error($"\"{m_kDataLocation}\" has no data of the HUD: nothing will hover over the world");
            return;
        }
        (m_kDataAssembly, HUDBaseHelper.m_kHUDConfig) = (data, data.m_kHUDConfig);
        HUD_JumpWordMgr.singleton.Init(m_kWorldCamera!, m_kUICamera, m_kHUDTransform!, data);
        _createHUDMesh();
        m_bIsInited = true;
        HUD_Helper.LayOutAll();
        onHUDInit.Tell();
    }
}
