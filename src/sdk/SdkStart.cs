using Client.Base;
using Client.Net;
using Client.Scripts;

namespace Client.Sdk;

/// <summary>What the platform's services do at the start, in each frame and at the end.</summary>
public static class SdkStart {
    public static void Join(AreaSteps steps) {
        ScriptTypes.Add(Exports.Types);
        LanguageMain.Changed = QorvSDKUtil.UpdateLanguage;
        steps.Add("Loom.Initialize", Loom.Initialize);
        steps.Add("VersionNoticeUtil.Init", static () => {
            GMTManager.Instance.Init();
            VersionNoticeUtil.Init(GMTManager.Instance.GetGMTResource, GMTManager.Instance.Get);
        });
        steps.Add("AccountDesk.Start", AccountDesk.Start);
        steps.Add("VersionNoticeUtil.OnUpdate", VersionNoticeUtil.OnUpdate);
        steps.Add("QorvSDKUtil.LoomOnRegisterUpdate", static () => QorvSDKUtil.Instance.LoomOnRegisterUpdate());
        steps.Add("QorvSDKUtil.Uninit", static () => QorvSDKUtil.Instance.Uninit());
        steps.Add("GMTManager.Uninit", static () => GMTManager.Instance.Uninit());
    }
}
