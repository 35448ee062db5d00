using System.Text.Json;
using Client.Base;
using Client.Net;
using Client.Scripts;
using Engine.Scenes;
using Version;
using Zk;

namespace Client.Sdk;

/// <summary>What the platform's services do at the start, in each frame and at the end.</summary>
public static class SdkStart {
    public static void Join(AreaSteps steps) {
        ScriptTypes.Add(Exports.Types);
        LanguageMain.Changed = static () => {
            Env.LangCode = LangCode.Of(LanguageMain.GetCurrentLanguage());
            QorvSDKUtil.UpdateLanguage();
        };
        (WorldTicket.SignedIn, WorldTicket.Installation, PracticeOrigins.FoundLate) = (AccountDesk.Ticket, DeviceTools.GetDeviceId, Begin);
        steps.AtRestart(ForgetScripts);
        steps.Add("Loom.Initialize", Loom.Initialize);
        steps.Add("VersionNoticeUtil.Init", static () => {
            GMTManager.Instance.Init();
            VersionNoticeUtil.Init(GMTManager.Instance.GetGMTResource, GMTManager.Instance.Get);
        });
        steps.Add("ZkSDKAnalytics.Init", StartAnalytics);
        steps.AtStart(AccountDesk.Start);
        steps.Add("VersionNoticeUtil.OnUpdate", VersionNoticeUtil.OnUpdate);
        steps.Add("QorvSDKUtil.LoomOnRegisterUpdate", static () => QorvSDKUtil.Instance.LoomOnRegisterUpdate());
        steps.Add("QorvSDKUtil.Uninit", static () => QorvSDKUtil.Instance.Uninit());
        steps.Add("GMTManager.Uninit", static () => GMTManager.Instance.Uninit());
    }

    // What they have begun ends with them. The next ones would take its result for that of their own.
    static void ForgetScripts() {
        ZkSDKLogin.Cancel();
        VersionNoticeUtil.Clear();
        QorvSDKUtil.UnRegisterBatteryStateCallback();
        NW_ApkUpdateManager.ForgetScripts();
        AccountDesk.AskToAgree();                       // the answer comes when the next ones are there
    }

    // Those who were there from the start had it then.
    static void Begin() {
        MappingServerManager.Instance.MappingList = MappingConfig.MappingList;
        MappingServerManager.Instance.ReqMappingData();
        AccountDesk.Start();
    }

    /// <summary>
    /// Where somebody collects events, the game sends its own, whether players have accounts or not. While the town is away they wait on the disk.
    /// </summary>
    static void StartAnalytics() {
        if (!Router.HasAnalytics) return;
        try { if (Env.config == null) Env.InitSDKConfig((string?)null); } catch (JsonException e) {
            Engine.Log.Error($"No events are collected: {e.Message}");
            return;
        }
        NetworkService.Begin();
        QorvSDKUtil.ReportSink = static (_, name, number, values) => {
            try { ZkSDKAnalytics.ReportCustomizeEvent(name, number, values); }
            catch (JsonException e) { Engine.Log.Warning($"The event \"{name}\" is not collected: {e.Message}"); }
        };
        QorvSDKUtil.Instance.InitializeReportTasks();
        ZkSDKAnalytics.Init();
        ZkSDKAnalytics.ReportEnterGameEvent(null);
    }
}
