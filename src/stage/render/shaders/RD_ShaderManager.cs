using Client.Content;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.UI;
using Vexmoor;
using Vexmoor.Base;
using ZkAsset;

namespace Client.Stage;

/// <summary>Gives the images of the interface their shader, and has shaders made before a scene or a module needs them.</summary>
public sealed class RD_ShaderManager : SingletonBehaviour<RD_ShaderManager> {
    const string UI_DEFAULT_EX_MATERIAL_PATH = "uidefaultexshadermat.mat", COMMON_WARMUP_PATH = "Shader/WarmUp";

    Material? m_kUIDefaultMaterial;
    Shader? m_kUIDefaultShader;
    bool m_bMaterialLoaded, m_bIsInited;
    HashSet<string>? m_kLoadedVariants;
    Dictionary<string, List<string>>? m_kSceneVariants, m_kModuleVariants;
    ResHandle? handle;

    public Material? UIDefaultMaterial => m_kUIDefaultMaterial;
    public Shader? UIDefaultShader => m_kUIDefaultShader;

    /// <summary>The material is there, and its shader with it.</summary>
    public bool IsMaterialLoaded => m_bMaterialLoaded;

    public override void Init() {
        (m_kLoadedVariants, m_kSceneVariants, m_kModuleVariants) = ([], [], []);
        m_bIsInited = true;
        GS_Debug.Log("RD_ShaderManager: 开始异步加载UI材质球...");
        handle = NewResourceManager.Instance.AsyncLoadAsset(UI_DEFAULT_EX_MATERIAL_PATH, LoadType.Material, TakeMaterial, LoadGroupTag.Top);
    }

    public override void Uninit() {
        (m_kLoadedVariants, m_kSceneVariants, m_kModuleVariants) = (null, null, null);
        if (m_kUIDefaultShader != null) Graphic.UIDefaultExShader = null;
        (m_kUIDefaultMaterial, m_kUIDefaultShader, m_bMaterialLoaded, m_bIsInited) = (null, null, false, false);
        handle?.Dispose();
        handle = null;
    }

    /// <summary>Has the shaders of a scene made beside the frames.</summary>
    public void WarmupVariantsForScene(string? kSceneName) => WarmUp(m_kSceneVariants, kSceneName, "RD_ShaderManager: 场景[{0}]预热完成");

    /// <summary>Has the shaders of a module made beside the frames.</summary>
    public void WarmupVariantsForModule(string? kModuleName) => WarmUp(m_kModuleVariants, kModuleName, "RD_ShaderManager: 模块[{0}]预热完成");

    // The last that is done says so, or this call when all were there.
    void WarmUp(Dictionary<string, List<string>>? lists, string? name, string done) {
        if (!m_bIsInited || string.IsNullOrEmpty(name)) return;
        int left = 1;
        void CountDown() { if (--left == 0) GS_Debug.Log(done, name); }
        foreach (string path in lists!.GetValueOrDefault(name) ?? [COMMON_WARMUP_PATH]) {
            if (Begin(path) is not { } work) continue;
            left++;
            work.Completed += CountDown;
        }
        CountDown();
    }

    Operation? Begin(string path) {
        if (!m_kLoadedVariants!.Add(path)) return null;
        var work = ShaderVariants.PrepareAtLeisure(path);
        work.Completed += () => {
            if (work.Result != null) GS_Debug.Log("RD_ShaderManager: 预热shader变体完成: {0}", path);
            else m_kLoadedVariants?.Remove(path);       // it may come with other content
            if (work.Error is { } fault) GS_Debug.LogError("RD_ShaderManager: 预热shader变体失败 [" + path + "]: " + fault);
        };
        return work;
    }

    void TakeMaterial(ResHandle loaded) {
        if (!m_bIsInited) return;                       // the game has ended meanwhile
        m_kUIDefaultMaterial = loaded.Asset as Material;
        if (!m_kUIDefaultMaterial.Alive()) { GS_Debug.LogError("RD_ShaderManager: UI材质球加载失败"); return; }
        if (!m_kUIDefaultMaterial.HasShader) { GS_Debug.LogError("RD_ShaderManager: 材质球shader为空"); return; }
        Graphic.UIDefaultExShader = m_kUIDefaultShader = m_kUIDefaultMaterial.Shader;
        m_bMaterialLoaded = true;
    }
}
