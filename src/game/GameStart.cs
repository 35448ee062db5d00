/*
 * Ties the game to the other areas in one call to Join. It first fills static hooks, through which
 * other code reaches resource loading, animation and device data, and then registers named steps
 * and callbacks with AreaSteps. Nearly all of it is delegates, so singletons such as
 * ResolutionManager.Instance are looked up when a delegate runs, not while joining.
 */
using Client.Base;
using Client.Content;
using Client.Navigation;
using Client.Scripts;
using Client.Sdk;
using Client.Stage;
using Client.Tools;
using Engine.UI;
using UIAnimation;
using Vexmoor;
using ZkQS;
using DeviceTools = Zk.DeviceTools;

namespace Client.Game;

/// <summary>What the game itself does at the start, in each frame and at the end, but for what belongs to the start sequence.</summary>
public static class GameStart {
    const int AnimationReports = 1;

    public static void Join(AreaSteps steps) {
        ScriptTypes.Add(Exports.Types);
        LA_LuaManager.AddCalls = static state => new LA_CustomPInvokeCalls(state).OnDispose;
        // The pattern "is var" matches whatever comes; it only names the height, so that one
        // lookup serves both the test and the answer. A height that fails the test becomes null.
        SkillIndicatorCom.WalkHeight = static place =>
            TqSpace.GetNearlyWalkHeight(place, false) is var height && UT_Utils.IsValidHeight(height) ? height : null;

        WS_WorldStreamProxy.RunsOnEmulator = DeviceTools.IsRunOnEmulator;
        UIAnimationExternalDependency.TimePerFrame = static time => QorvSDKUtil.FloatLogValue(AnimationReports, "动效单帧耗时", time / 1000);
        UIAnimationExternalDependency.AverageTimePerFrame = static time => QorvSDKUtil.FloatLogValue(AnimationReports, "动效平均耗时", time / 1000);
        QorvSDKUtil.FrameRate = static () => QS_ProfilerRecord.Instance.fps;
        QorvSDKUtil.DownloadedSize = static () => UT_ResourceLoadManager.Instance.GetDownLoadBundleSize();

        // GameMain switches the same limit: open while the splash screen hides the game, closed
        // once it is shown.
        ToolHooks.LoadMaxLimit = static isOpen => { if (isOpen) UT_ResourceUtils.OpenLoadMaxLimit(); else UT_ResourceUtils.CloseLoadMaxLimit(); };
        ToolHooks.ResourceLoader = static () => UT_ResourceLoadManager.Instance;
        // Also registered as a step below, so loads are delivered from both places.
        ToolHooks.DeliverLoads = UT_ResourceLoadManager.AsyncLoadCallBackUpdate;
        (ToolHooks.InitAnimation, ToolHooks.UninitAnimation) = (DOTS_DotsAnimationProxy.Init, DOTS_DotsAnimationProxy.UnInit);
        ToolHooks.GraphicsTier = static () => PCGpuTierDetector.GetTierName(PCGpuTierDetector.DetectTier());

        // The names are plain strings: renaming a method leaves them as they are.
        steps.Add("ResolutionManager.Init", static () => ResolutionManager.Instance.Init());
        steps.Add("LC_WindowsHookManager.Init", static () => LC_WindowsHookManager.Instance.Init());
        steps.Add("RecoveryAndroidCreatorSceneScaffold.Register", RecoveryAndroidCreatorSceneScaffold.Register);

        steps.AtStart(UT_Utils.Init);
        steps.AtRestart(static () => {
            UT_PrefabPoolManager.Instance.ForgetScripts();
            UT_ResourceLoadManager.Instance.ForgetScripts();
            (AssetMetaMapper.QualityId, AssetMetaMapper.CustomQualityResolver, RD_Utils.UsePCResourceInEditor) = (0, null, false);
            // Sets the pace again by whether the splash screen is active; without a GameMain there
            // is nothing to set.
            GameMain.Instance?.SetPace();
        });
        steps.AtSceneEnd(static () => {
            UT_PrefabPoolManager.Instance.TakeBack();
            UT_ResourceLoadManager.Instance.TakeBack();
        });
        steps.Keep(static () => UT_Utils.m_bProfilerOpen, UT_Utils.SetProfilerOpen);
        // Both flags travel as one value, because OpenDotsAnimation sets them together and they
        // must not drift apart.
        steps.Keep(static () => (GameMain.Instance!.m_bEnableDOTS, DOTSPathResolver.EnableDOTS),
            static first => (GameMain.Instance!.m_bEnableDOTS, DOTSPathResolver.EnableDOTS) = first);
        // Written through the setters, which also pass the values on to StreamingLog; the fields
        // alone would not reach it. The level is clamped there, so 5 would become 2.
        steps.Keep(static () => (GameMain.Instance!.m_bEnableStreamLog, GameMain.Instance.StreamLogLevel), static first => {
            GameMain.Instance!.SetStreamLogEnable(first.m_bEnableStreamLog);
            GameMain.Instance.SetStreamLogLevel(first.StreamLogLevel);
        });
        steps.AtEnd(UT_Utils.UnInit);

        steps.Add("UT_NetworkLimitManager.OnUpdate", static () => UT_NetworkLimitManager.Instance.OnUpdate());
        steps.Add("UT_ResourceLoadManager.AsyncLoadCallBackUpdate", UT_ResourceLoadManager.AsyncLoadCallBackUpdate);
        steps.Add("ResolutionManager.Update", static () => ResolutionManager.Instance.Update());

        steps.Add("ResolutionManager.MinimizeWindow", static () => ResolutionManager.Instance.MinimizeWindow());
        steps.Add("ResolutionManager.Uninit", static () => ResolutionManager.Instance.Uninit());
        steps.Add("LC_WindowsHookManager.Uninit", static () => LC_WindowsHookManager.Instance.Uninit());
        steps.Add("DOTS_DotsAnimationProxy.UnInit", DOTS_DotsAnimationProxy.UnInit);
        // Static hooks would otherwise keep their delegates, and what those refer to, alive beyond
        // this step.
        steps.Add("RawImage.Forget", static () => (RawImage.LoadHook, RawImage.UnloadHook, RawImage.SetHook) = (null, null, null));
    }
}
