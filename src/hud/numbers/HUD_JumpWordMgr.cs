using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Client.Hud;

/// <summary>Combat words: damage numbers and other floating text over whoever it is about. It also knows the styles of all texts of the HUD.</summary>
public sealed class HUD_JumpWordMgr : MSingleton<HUD_JumpWordMgr> {
    const int MostParts = 5000, Depth = -8;

    static bool m_bEnableScaleRange;

    DataAssembly? m_kDataAssembly;
    MMeshGraphic? m_kMeshGraphic;
    UIRect? m_kHUDTransform;
    float m_fAccuDeltaTime;

    /// <summary>Words neither shrink nor grow out of what can be read.</summary>
    public static bool EnableScaleRange => m_bEnableScaleRange;
    public static void SetJumpWordScaleRangeState(bool bEnable) => m_bEnableScaleRange = bEnable;

    public JumpWordHelper? m_kJumpWordHelper { get; private set; }
    public bool m_bIsInitCompelete { get; private set; }
    public DataAssembly? GetDataAssembly() => m_kDataAssembly;
    /// <summary>Each style of texts under its name and ".asset".</summary>
    public readonly Dictionary<string, MTextConfigData> m_kTextConfig = [];
    /// <summary>The node that shows them.</summary>
    public Transform? m_kTransform { get; private set; }

    public bool Init(Camera worldCamera, Camera? uiCamera, UIRect hudNodeTransform, DataAssembly? dataAssembly) {
        m_kHUDTransform = hudNodeTransform;
        if (dataAssembly == null) {
            MDebug.singleton.AddErrorLog("_dataAssembly don't exist");
            return false;
        }
        m_kDataAssembly = dataAssembly;
        foreach (var config in dataAssembly.m_kHUDTextConfigAssembly?.mTextConfigDatas ?? [])
            if (config.Alive() && !m_kTextConfig.TryAdd(config.Name + ".asset", config))
                Log.Error($"Two styles of texts have the name {config.Name}: the first one counts");
        InitMesh();
        m_kJumpWordHelper = new();
        m_kJumpWordHelper.Init(m_kMeshGraphic!, MostParts, worldCamera, uiCamera, hudNodeTransform);
        (m_fAccuDeltaTime, m_bIsInitCompelete) = (0, true);
        return Init();
    }

    public override void Uninit() {
        if (!IsInited) return;
        m_kJumpWordHelper?.UnInit();
        m_kJumpWordHelper = null;
        ReleaseMesh();
        (m_bIsInitCompelete, m_fAccuDeltaTime, m_kDataAssembly) = (false, 0, null);
        m_kTextConfig.Clear();
        base.Uninit();
    }

    /// <summary>The first step of a frame; jobs go on with the work.</summary>
    public void StartCalcHUDMeshData() {
        if (!m_bIsInitCompelete) return;
        m_fAccuDeltaTime += Time.Delta;
        m_kJumpWordHelper!.OnDraw(m_fAccuDeltaTime);
        m_fAccuDeltaTime = 0;
    }

    /// <summary>The second step, before the picture.</summary>
    public void FinishCalcHUDMeshData() { if (m_bIsInitCompelete) m_kJumpWordHelper?.FinishDraw(); }

    /// <summary>Sends a word on its way.</summary>
    public bool AddDraw(AddDrawData drawData) => m_kJumpWordHelper != null && m_kJumpWordHelper.AddDrawData(m_kDataAssembly!, drawData);

    public DataCell? GetDataByType(int styleId) => m_kDataAssembly?.GetDataByType(styleId);

    /// <summary>How the text or the picture of a style moves.</summary>
    public MotionPath? GetMotionPath(int hudType, int styleId, bool isLetter) =>
        GetDataByType(styleId) is { } style ? isLetter ? style.letter.motionPath : style.sprite.motionPath : null;

    public void InitMesh() {
        var material = m_kDataAssembly!.mat?.Copy();
        if (m_kDataAssembly.sprite?.Texture is { } atlas) material?.SetTexture("_MainTex", atlas);
        else Log.Error("跳字图集是空的");
        m_kMeshGraphic = new(m_kHUDTransform!, "JumpWord", material, Depth, m_kHUDTransform!.SceneObject.Layer);
        m_kTransform = m_kMeshGraphic.gameObj!.Transform;
    }

    public void ReleaseMesh() {
        m_kMeshGraphic?.meshRenderer?.Material.Destroy();           // a copy of its own
        m_kMeshGraphic?.OnRelease();
        (m_kMeshGraphic, m_kTransform) = (null, null);
    }
}
