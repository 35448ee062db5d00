using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Keeps a scene in several lights, each worked out when it was made, and changes between them by name. The level that streams goes along.</summary>
public sealed partial class SC_MultiLightmap : Component {
    /// <summary>Main: the lightmaps and the surroundings of the whole scene are its own, too.</summary>
    public enum SaveDataType { Main, Slave }

    /// <summary>One light by its name.</summary>
    [Stored]
    public partial struct LightingmapInfo {
        public string? m_kKey;
        public List<LightInfo>? m_kLightInfos;
        public List<RendererLightingmapInfo>? m_kRendererLightingmapInfos;
        public List<LightmapData>? m_kLightmapDatas;
        /// <summary>1: the lightmaps know from where light comes.</summary>
        public int m_eLightmapsMode;
        public EnvSetting m_kEnvSetting;
    }

    [Stored] public partial struct LightInfo { public Light? m_kLight; public LightBakingOutputCS m_kLightBakingOutput; }

    [Stored] public partial struct RendererLightingmapInfo { public MeshRenderer? m_kRenderer; public int m_iLightmapIndex; public Vector4 m_kScaleOffset; }

    [Stored] public partial struct LightmapData { public Texture? m_kLightmapColor, m_kLightmapDir, m_kShadowMask; }

    /// <summary>What lightmaps know of a light.</summary>
    [Stored]
    public partial struct LightBakingOutputCS {
        public int probeOcclusionLightIndex, occlusionMaskChannel;
        public BakeKind lightmapBakeType;
        public int mixedLightingMode;
        public bool isBaked;

        public void Read(LightBake bake) {
            probeOcclusionLightIndex = bake.Probe;
            occlusionMaskChannel = bake.Channel;
            lightmapBakeType = bake.Kind;
            mixedLightingMode = bake.MixedMode;
            isBaked = bake.IsBaked;
        }
        public readonly LightBake TransformToLightBakingOutput() => new() {
            Probe = probeOcclusionLightIndex,
            Channel = occlusionMaskChannel,
            Kind = lightmapBakeType,
            MixedMode = mixedLightingMode,
            IsBaked = isBaked,
        };
    }

    /// <summary>The light that it was stored in.</summary>
    [Stored] public string? m_CurLightKeyForEditor;
    [Stored] public SaveDataType m_eSaveDataType;
    [Stored] public List<LightingmapInfo> m_kLightmapInfos = [];
    string? m_kCurLightmapKey;

    static readonly List<SC_MultiLightmap> all = [];    // to look for them in all scenes would be felt in the frame

    /// <summary>Gives the level that streams the light of a name.</summary>
    internal static Action<string>? LevelLight { get; set; }

    protected override void OnCreated() => all.Add(this);
    protected override void OnDestroyed() => all.Remove(this);

    /// <summary>Changes all scenes that are there, and the level that streams, to the light of that name.</summary>
    public static void SetLightMap(string name) {
        for (int i = 0; i < all.Count; i++) if (all[i].SceneObject.ActiveInTree) all[i]._setLightMap(name);
        LevelLight.Tell(name);
    }

    public void _setLightMap(string key) {
        m_kCurLightmapKey ??= m_CurLightKeyForEditor;
        if (key != m_kCurLightmapKey && !string.IsNullOrEmpty(m_kCurLightmapKey))
            foreach (var before in m_kLightmapInfos) {
                if (before.m_kKey != m_kCurLightmapKey) continue;
                foreach (var lit in before.m_kRendererLightingmapInfos ?? [])
                    if (lit.m_kRenderer.Alive()) lit.m_kRenderer.LightmapIndex = -1;
            }
        m_kCurLightmapKey = key;
        int found = m_kLightmapInfos.FindIndex(i => i.m_kKey == key);
        if (found < 0) Log.Error($"not find lightingmapdata {key} 这个bug很严重", this);
        else Apply(m_kLightmapInfos[found]);
    }

    void Apply(in LightingmapInfo info) {
        foreach (var light in info.m_kLightInfos ?? [])
            if (light.m_kLight.Alive()) light.m_kLight.Bake = light.m_kLightBakingOutput.TransformToLightBakingOutput();
        if (m_eSaveDataType == SaveDataType.Main) {
            bool hasDirection = info.m_eLightmapsMode != 0;
            SceneEnvironment.Current.Lightmaps = (info.m_kLightmapDatas ?? []).ConvertAll(m => new Lightmap {
                Colour = m.m_kLightmapColor, Direction = hasDirection ? m.m_kLightmapDir : null, ShadowMask = m.m_kShadowMask,
            });
            info.m_kEnvSetting.Apply();
        }
        foreach (var lit in info.m_kRendererLightingmapInfos ?? []) {
            if (!lit.m_kRenderer.Alive()) continue;
            lit.m_kRenderer.LightmapIndex = lit.m_iLightmapIndex;
            lit.m_kRenderer.LightmapScaleOffset = lit.m_kScaleOffset;
        }
    }

    public void ChangeConfig1() => Change("cf1", true);
    public void ChangeConfig2() => Change("cf2", false);

    void Change(string key, bool isFirst) {
        SetLightMap(key);
        if (Transform.Find("Cube") is { } first) first.SceneObject.Active = isFirst;
        if (Transform.Find("Cube (1)") is { } second) second.SceneObject.Active = !isFirst;
    }
}
