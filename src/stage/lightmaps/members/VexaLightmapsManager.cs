using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Records the lightmaps that renderers have in each set, and gives them back by the number of the set.</summary>
public sealed partial class VexaLightmapsManager : Component {
    const string WithoutLight = "_bakegrass";           // how scenes end whose renderers don't count

    [Stored] public List<SceneObject> lightings = [];
    /// <summary>One for each set.</summary>
    [Stored] public List<HLightmapData> mLightmapDatas = [];
    [Stored] public List<HAmbientData> mAmbientDatas = [];
    [Stored] public List<LightBakeInfo> lightBakeInfos = [];
    [Stored] public StreamMemberLightmapDataMap m_WorldMemberLightMapInfoDic = new();
    [Stored] TerrainLightmapWrapper m_TerrainLightmapWrapper = new();
    [Stored] public int instanceGroupCount;
    [Stored] public List<TextureArrayWrapper> instanceGroupLightmaps = [], instanceGroupShadowMasks = [];

    /// <summary>The set that was chosen last; -1 for none.</summary>
    public int lightMapID { get; private set; } = -1;
    public TerrainLightmapWrapper TerrainLightmapWrapper => m_TerrainLightmapWrapper;

    protected override void OnEnabled() => lightMapID = -1;

    public void ApplyLightMapID(int id) {
        if (id == lightMapID) return;
        lightMapID = id;
        UpdateLightMapInfo();
    }

    public void UpdateLightMapInfo() => m_WorldMemberLightMapInfoDic.Apply(lightMapID);

    public void ApplyLightBakeInfo(int lightmapSet) { if ((uint)lightmapSet < (uint)lightBakeInfos.Count) lightBakeInfos[lightmapSet].Apply(); }

    /// <summary>The object "Directional Light" below the one that is called like the scene.</summary>
    public Light? FindMainLight() => Scene.FindObject($"{Scene.Active.Name}/Directional Light")?.Get<Light>();

    /// <summary>Notes the light that everything has now as that of a set.</summary>
    public void RecordLightMapInfo(int id) {
        var bake = new LightBakeInfo();
        bake.SetFromLight(FindMainLight() ?? throw new InvalidOperationException("Main light not found!"));
        lightBakeInfos.Add(bake);
        foreach (var renderer in Scene.FindAll<MeshRenderer>()) {
            if (renderer.LightmapIndex < 0 || renderer.SceneObject.Scene?.Name.EndsWith(WithoutLight, StringComparison.Ordinal) != false) continue;
            if (!m_WorldMemberLightMapInfoDic.TryGetValue(renderer, out var data)) m_WorldMemberLightMapInfoDic.Add(renderer, data = new());
            data.Remove(id);
            data.Add(id, new() { lmIndex = renderer.LightmapIndex, lmST = renderer.LightmapScaleOffset });
        }
    }

    public void GetTerrainLightmapInfo(int lightmapSetID, MeshRenderer terrain, out string originalLightmap, out string originalShadowMask, out Vector4 lmst) {
        var set = mLightmapDatas[lightmapSetID];
        originalLightmap = set.lightmaps![terrain.LightmapIndex];
        originalShadowMask = set.shadowmasks![terrain.LightmapIndex];
        lmst = terrain.LightmapScaleOffset;
    }

    public void ResetData() {
        lightBakeInfos.Clear();
        mLightmapDatas.Clear();
        mAmbientDatas.Clear();
    }

    public void ResetLightmapData() {
        m_WorldMemberLightMapInfoDic = new();
        TerrainLightmapWrapper.ResetData();
    }

    /// <summary>Makes room for the textures of that many groups, in each set.</summary>
    public void ResetInstanceData(int instGroupCnt) {
        instanceGroupLightmaps.Clear();
        instanceGroupShadowMasks.Clear();
        instanceGroupCount = instGroupCnt;
        if (instGroupCnt < 1) return;
        foreach (var _ in mLightmapDatas) {
            instanceGroupLightmaps.Add(new(new Texture?[instGroupCnt]));
            instanceGroupShadowMasks.Add(new(new Texture?[instGroupCnt]));
        }
    }

    /// <summary>Gives a member of the world all that is recorded here.</summary>
    public void AddDatas(StreamMemberInfo? smInfo) {
        if (!smInfo.Alive()) return;
        smInfo.childLightmapData.Clear();
        foreach (var (renderer, data) in m_WorldMemberLightMapInfoDic.All) smInfo.childLightmapData.Add(renderer, data);
    }

    public void AddLightingData(HLightmapData lightmapData, HAmbientData ambient) {
        mLightmapDatas.Add(lightmapData);
        mAmbientDatas.Add(ambient);
    }
}
