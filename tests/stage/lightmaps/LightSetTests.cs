/*
 * Checks two ways of switching stored light. The first test builds a component with sets of light
 * that are chosen by key, and looks at what a switch does to renderers, a lamp and the scene's
 * environment. The second records the state of renderers under numbers, applies it again through a
 * manager and a stream member, and then removes a renderer.
 */
using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;

namespace Stage.Tests;

/// <summary>Stored light by the number or the name of its set.</summary>
public sealed class LightSetTests : EngineTest {
    [Fact]
    public void A_scene_changes_its_light_by_name() {
        var house = new SceneObject("house").Add<MeshRenderer>();
        var lamp = new SceneObject("lamp").Add<Light>();
        var shed = new SceneObject("shed").Add<MeshRenderer>();
        var picture = new Texture2D(1, 1);
        var scene = new SceneObject("lights").Add<SC_MultiLightmap>();
        // Builds a set whose values all follow from its index, so that each result shows which set
        // it came from. Index 1 gives renderers lightmap 1 and scale 1, a baked lamp, two
        // lightmaps and reflection mode 0.
        SC_MultiLightmap.LightingmapInfo Info(string key, int index, Colour fog) => new() {
            m_kKey = key, m_kRendererLightingmapInfos = [new() { m_kRenderer = house, m_iLightmapIndex = index, m_kScaleOffset = new(index) }],
            m_kLightInfos = [new() { m_kLight = lamp, m_kLightBakingOutput = new() { lightmapBakeType = BakeKind.Baked, isBaked = index > 0 } }],
            m_kLightmapDatas = [.. new SC_MultiLightmap.LightmapData[index + 1]],
            m_kEnvSetting = new() { m_kFogColor = fog, m_eDefaultReflectionMode = 1 - index, m_kCustomReflection = picture }
        };
        // The key "dusk" occurs twice. The first one must win, which gives index 1 and not 5.
        scene.m_kLightmapInfos = [Info("day", 0, Colour.White), Info("dusk", 1, Colour.Black), Info("dusk", 5, Colour.White)];
        scene.m_CurLightKeyForEditor = "day";
        // The shed is listed for the day only, so going to dusk has to take its light away.
        scene.m_kLightmapInfos[0].m_kRendererLightingmapInfos!.Add(new() { m_kRenderer = shed });
        shed.LightmapIndex = 0;
        SC_MultiLightmap.SetLightMap("dusk");
        Assert.Equal((1, new Vector4(1), true), (house.LightmapIndex, house.LightmapScaleOffset, lamp.Bake.IsBaked));
        var environment = SceneEnvironment.Current;
        // The reflection is null although the set names a picture, because its mode is 0.
        Assert.Equal((2, Colour.Black, null), (environment.Lightmaps.Count, environment.FogColour, environment.Reflection));
        Assert.Equal(-1, shed.LightmapIndex);           // it had that of the day, in which the scene was stored
        // As a slave the component still sets renderers and lights but leaves the environment
        // alone: the count stays at 2, where the day's own would be 1.
        scene.m_eSaveDataType = SC_MultiLightmap.SaveDataType.Slave;
        SC_MultiLightmap.SetLightMap("day");
        Assert.Equal((0, false, 2), (house.LightmapIndex, lamp.Bake.IsBaked, SceneEnvironment.Current.Lightmaps.Count));
        // An unknown key is reported, yet the light of the set before it is taken off first.
        SC_MultiLightmap.SetLightMap("noon");
        Assert.Equal(-1, house.LightmapIndex);          // that of the day is gone
        Assert.Contains("not find lightingmapdata noon 这个bug很严重", TakeError());
    }

    [Fact]
    public void Renderers_get_back_what_was_recorded() {
        // The root bears the name of the active scene, and the main light is later put below it.
        var root = new SceneObject(Scene.Active.Name);
        var manager = root.Add<VexaLightmapsManager>();
        var (house, post) = (new SceneObject("house").Add<MeshRenderer>(), new SceneObject("post").Add<MeshRenderer>());
        // Without a main light nothing can be recorded, so this comes before the light is made.
        Assert.Equal("Main light not found!", Assert.Throws<InvalidOperationException>(() => manager.RecordLightMapInfo(0)).Message);
        new SceneObject("Directional Light", root.Transform).Add<Light>();
        house.LightmapIndex = 3;
        manager.RecordLightMapInfo(1);
        house.LightmapIndex = 4;
        // Recording number 1 again replaces its values: index 4 comes back below, not 3.
        manager.RecordLightMapInfo(1);
        house.LightmapIndex = 5;
        manager.RecordLightMapInfo(2);
        Assert.Equal(3, manager.lightBakeInfos.Count);
        var member = new SceneObject("member").Add<StreamMemberInfo>();
        manager.AddDatas(member);
        // Sends the data through its stored form and back, so that the next call works on what
        // would be loaded from a file.
        member.childLightmapData.OnBeforeSerialize();
        member.childLightmapData.OnAfterDeserialize();
        member.ApplyLightmap(1);
        // The post never had a lightmap and keeps -1.
        Assert.Equal((4, -1), (house.LightmapIndex, post.LightmapIndex));
        manager.ApplyLightMapID(2);
        Assert.Equal(5, house.LightmapIndex);
        // A number that was not recorded changes nothing.
        manager.ApplyLightMapID(7);
        Assert.Equal(5, house.LightmapIndex);
        house.SceneObject.DestroyNow();
        // The data still names the destroyed house, and applying it must pass over that without
        // throwing.
        manager.ApplyLightMapID(1);
        member.ClearEmptyMeshRenderer();
        Assert.Empty(member.childLightmapData.All);
        manager.AddLightingData(new(), new());
        manager.ResetInstanceData(3);
        // The number given is how many textures each group gets; with 0 no group is left.
        Assert.Equal(3, Assert.Single(manager.instanceGroupLightmaps).textures.Length);
        manager.ResetInstanceData(0);
        Assert.Empty(manager.instanceGroupShadowMasks);
    }
}
