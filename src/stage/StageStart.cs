/*
 * Ties the world, its drawing, effects and quality settings to the course of the program. Join
 * sets a few delegates at once, then hands AreaSteps named steps, actions for a restart and for
 * the end of a scene, and pairs that read and write a setting. The bodies of the steps look up
 * their managers when they run, not when Join does. LoadBudget serves the step that gives
 * RD_GfxLodManager its two tables.
 */
using Client.Audio;
using Client.Base;
using Client.Content;
using Client.Scripts;
using Client.Video;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using OffScreenParticle;
using Vexmoor.Base;
using Vexmoor;
using ZkAsset;
using ZkQS.Render;
using ZkQS;

namespace Client.Stage;

/// <summary>What the world and its drawing do at the start, in each frame and at the end.</summary>
public static class StageStart {
    public static void Join(AreaSteps steps) {
        ScriptTypes.Add(Exports.Types);
        // QS_QualitySystem.Instance is read right here, while Join runs; the lambdas below look up
        // their instance at each call.
        AD_WwiseManager.DeviceGrade = QS_QualitySystem.Instance.GetDriverDetialLevel;
        // Asks for the camera at each call, so that a main camera which is set or replaced after
        // Join is found too.
        VD_VideoPlayer.WorldCamera = static () => LC_WorldManager.Instance.m_kMainCamera;
        QS_RenderLevel_PostEffect.MainCamera = static () => URP_RenderFeatureControl.Instance;
        QS_RenderLevel_PostEffect.PresentLook = static () => RD_RenderEffectController.Instance;
        SC_MultiLightmap.LevelLight = static name => WorldStreamFacade.Instance.ChangeLight(name);
        WS_WorldStreamProxy.CameraBrain = static () => LC_WorldManager.Instance.m_kCameraBrain;
        // This one copies the camera: AudioManager keeps what was there when the step ran, and a
        // later change of m_kMainCamera doesn't reach it.
        steps.Add("AudioManager._kCamera", static () => AudioManager._kCamera = LC_WorldManager.Instance.m_kMainCamera);
        steps.Add("RD_ShaderManager.Init", static () => {
            RD_ShaderManager.Instance.Init();
            RD_ShaderManager.Instance.WarmupVariantsForScene("start");
        });
        steps.Add("LC_WorldManager.Init", static () => LC_WorldManager.Instance.Init());
        steps.Add("LC_WorldManager.UpdateLogic", static () => LC_WorldManager.Instance.UpdateLogic());
        // Searches the scene instead of using Instance, and does nothing when there is no world
        // manager.
        steps.AtRestart(static () => Scene.Find<LC_WorldManager>(true)?.ForgetScripts());
        steps.Add("LC_WorldManager.CameraBrain", static () => LC_WorldManager.Instance.m_kCameraBrain?.Step());
        // One action, run from top to bottom: an exception in one call skips those after it. The
        // quality system's UnInit is called here and has no step of its own below, unlike that of
        // most managers.
        steps.AtRestart(static () => {
            TL_Manager.Instance.ForgetScripts();
            CA_TrackManager.Instance.UnLoad();
            Scene.Find<CA_VirtualCameraNode>(true)?.ForgetScripts();
            RD_Utils.ForgetExtraRenders();
            RD_Utils.ForgetScripts();
            AutoSmoothPositionManager.Instance.ForgetScripts();
            QS_QualitySystem.Instance.UnInit();
            WS_WorldStreamProxy.ForgetScripts();
            SceneStaticModelManager.Instance.ForgetScripts();
            LC_CamOcclusionManager.Instance.ForgetScripts();
            LC_TerritoryBuildingCollider.ClearAllCallbacks();
            LC_TerritoryCellCollider.ClearAllCallbacks();
            UT_ShapeManager.Clear();
            RD_GfxLodManager.Instance.ForgetScripts();
        });
        steps.AtSceneEnd(RD_Utils.CallOffEnded);
        steps.AtSceneEnd(WS_WorldStreamProxy.DropEnded);
        steps.Keep(RD_Utils.GetOutlines, RD_Utils.SetOutlines);
        // Both values travel as one tuple, so they are read together and written back together.
        steps.Keep(static () => (RD_Utils.PitchStartAngle, RD_Utils.PitchFollowRate), static first =>
            (RD_Utils.PitchStartAngle, RD_Utils.PitchFollowRate) = first);
        // The names of the tuple's elements come from the three fields, and the setter uses them;
        // renaming a field means changing both lambdas. Writing goes through SetGhostMaxCount, not
        // to the fields.
        steps.Keep(static () => (RD_GhostCom.MAX_GHOST_COUNT_LOCAL_PLAYER, RD_GhostCom.MAX_GHOST_COUNT_BOSS, RD_GhostCom.MAX_GHOST_COUNT),
            static most => RD_Utils.SetGhostMaxCount(most.MAX_GHOST_COUNT_LOCAL_PLAYER, most.MAX_GHOST_COUNT_BOSS, most.MAX_GHOST_COUNT));
        steps.Keep(
            static () => OSPUtils.GetOSPRenderFeature() is { } particles ? (particles.Active, particles.setting.scalingLevel) : default,
            static first => {
                // Without the render feature the getter yields the default, whose scalingLevel is
                // 0. The check for more than 0 keeps that placeholder from being written to a
                // feature that turns up later; Active is then left alone as well.
                if (OSPUtils.GetOSPRenderFeature() is { } particles && first.scalingLevel > 0) (particles.Active, particles.setting.scalingLevel) = first;
            });
        steps.Add("LC_PostEffectEventBridge.Init", static () => {
            // Set before Init, so that the handler is there while Init runs. Plain assignment
            // replaces an earlier handler, so running the step again doesn't add a second one.
            LC_PostEffectEventBridge.Instance.OnPostEffectRequestEvent = RD_GfxManager.Instance.SwitchPostEffect;
            LC_PostEffectEventBridge.Instance.Init();
        });
        steps.Add("LC_PostEffectEventBridge.Uninit", static () => LC_PostEffectEventBridge.Instance.Uninit());
        steps.Add("SceneStaticModelManager.Init", static () => SceneStaticModelManager.Instance.Init());
        steps.Add("SceneStaticModelManager.LateUpdate", static () => SceneStaticModelManager.Instance.LateUpdate());
        steps.Add("SceneStaticModelManager.Uninit", static () => SceneStaticModelManager.Instance.Uninit());
        steps.Add("SC_SceneStreamingParticleSystemController.Init", static () => SC_SceneStreamingParticleSystemController.Instance.Init());
        steps.Add("SC_SceneStreamingParticleSystemController.Update", static () => SC_SceneStreamingParticleSystemController.Instance.Update());
        steps.Add("LC_CamOcclusionManager.LateUpdate", static () => LC_CamOcclusionManager.Instance.LateUpdate());
        steps.AddLateAlsoAlone("AutoSmoothPositionManager.LateUpdate", static () => AutoSmoothPositionManager.Instance.LateUpdate());
        steps.Add("RD_AnimationControllerDataPool.Update", static () => RD_AnimationControllerDataPool.Instance.Update(false));
        steps.Add("RD_AnimationStateAdditionalDataPool.Update", static () => RD_AnimationStateAdditionalDataPool.Instance.Update(false));
        steps.Add("RD_AnimationClipPool.Update", static () => RD_AnimationClipPool.Instance.Update(false));
        steps.Add("RD_Utils.TickAnimators", static () => RD_Utils.TickAnimators(Time.Delta));
        steps.Add("RD_Utils.LateUpdate", RD_Utils.LateUpdate);
        steps.Add("RD_Utils.PostTickAnimators", static () => RD_Utils.PostTickAnimators(Time.Delta));
        steps.Add("RD_Utils.UnInit", RD_Utils.UnInit);
        // Init is called from the callback of the load, so the end of this step doesn't mean that
        // the blur is ready. Without a resource loader nothing happens; a null or an asset that
        // isn't a Material is logged, and Init is left out.
        steps.Add("CaptureBlurManager.Init", static () => CoreSetting.m_kResourceLoader?.LoadUObjectAsync("dualkawaseblur.mat", static asset => {
            if (asset is Material material) CaptureBlurManager.Instance.Init(material);
            else GS_Debug.LogError("[Tq5StartupProcess] 加载 dualkawaseblur.mat 失败: handle.Asset 为 null");
        }));
        steps.Add("CaptureBlurManager.UnInit", static () => Scene.Find<CaptureBlurManager>(true)?.UnInit());
        steps.Add("QS_QualitySystem.Update", static () => QS_QualitySystem.Instance.Update());
        steps.Add("QS_ProfilerRecord.Update", static () => QS_ProfilerRecord.Instance.Update());
        steps.Add("OSPUtils.CloseOSPScale", static () => { if (OSPUtils.GetOSPRenderFeature() is { } feature) OSPUtils.CloseOSPScale(feature, false); });
        steps.Add("RD_GfxManager.Init", static () => RD_GfxManager.Instance.Init());
        steps.Add("RD_GfxManager.Update", static () => RD_GfxManager.Instance.Update());
        steps.Add("RD_GfxManager.LateUpdate", static () => RD_GfxManager.Instance.LateUpdate());
        steps.Add("RD_GfxManager.Uninit", static () => {
            // Has to stay ahead of Uninit, which then runs with DeallocByID already null. While a
            // pool manager is found, DeallocByID is kept.
            if (Scene.Find<UT_PrefabPoolManager>() == null) RD_RenderSetting.DeallocByID = null;      // the program ends, and their pool went first
            RD_GfxManager.Instance.Uninit();
        });
        // The two loads don't depend on each other: either may arrive first, and when one fails
        // the other is still assigned.
        steps.Add("RD_GfxLodManager", static () => {
            LoadBudget<RD_GfxLodConfig>("gfxlodconfig.asset", static config => RD_GfxLodManager.Instance.config = config);
            LoadBudget<RD_GfxLodOverrideTable>("gfxlodoverridetable.asset", static table => RD_GfxLodManager.Instance.overrideTable = table);
        });
        steps.Add("RD_ShaderManager.Uninit", static () => Scene.Find<RD_ShaderManager>(true)?.Uninit());
        steps.Add("WS_WorldStreamProxy.Uninit", WS_WorldStreamProxy.Uninit);
        steps.Add("LC_WorldManager.UnInit", static () => Scene.Find<LC_WorldManager>(true)?.UnInit());
    }

    // What the content has counts over what the program carries.
    static void LoadBudget<T>(string name, Action<T> take) where T : Asset {
        // The carried copy is taken only if the content has no valid asset of this name, and take
        // is then called before LoadBudget returns. If neither has it, the loader is still asked,
        // so that the failure ends up in the log.
        if (!LauncherUtils.IsAssetValid(name) && RodavadEzovEditorCompatibility.TryLoad(name, out T? carried)) {
            take(carried);
            return;
        }
        // On this path the loader has to be set already; the blur step above skips its load
        // without one.
        CoreSetting.m_kResourceLoader!.LoadUObjectAsync(name, loaded => {
            // An asset of another type counts as a failure, like null: take isn't called, and the
            // manager keeps the value it had. The message cuts the six characters of ".asset", so
            // "gfxlodconfig.asset" is reported as "gfxlodconfig"; names passed in need that
            // ending.
            if (loaded is T asset) take(asset);
            else Log.Error($"[Tq5StartupProcess] Failed to load {name[..^6]} Asset: {name}");
        });
    }
}
