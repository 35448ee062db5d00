using System.Globalization;
using System.Numerics;
using Client.Content;
using Client.Net;
using Engine;
using Vexmoor;
using Vexmoor.Runtime.Resource.JobManagerSystem;
using Zk;

namespace Client.Sdk;

// What the game tells its makers. Without a ReportSink nothing leaves the program.
public sealed partial class QorvSDKUtil {
    public enum ReportType { UWA = 1, VexaSDK = 2, DATA = 4 }
    public enum ReportTarget { TLOG = 1, GPM = 2 }

    const int PING_REPORT_INTERVAL = 2, DOWNSPEED_REPORT_INTERVAL = 3, CBBRTT_REPORT_INTERVAL = 4, DOWNSIZE_REPORT_INTERVAL = 5;      // minutes
    const double REPORT_INTERVAL = 60;

    static readonly SDK_Report_UWA _sdkReportUWA = new();
    static readonly List<string> _pingHash = [];
    static int _userExtraJobId, _userExtraGender, _userExtraMapId;

    long _downSizeData;
    double _timer;                                      // when the last minute began
    int _reportIndex;
    List<ReportTask>? _reportTasks;

    /// <summary>Takes every report: its target, name, number and values as JSON.</summary>
    public static Action<ReportTarget, string, int, string>? ReportSink { get; set; }

    // What rooms above this one know.
    internal static Func<int> FrameRate = static () => 0;
    internal static Func<long> DownloadedSize = static () => 0;

    /// <summary>A report that is due every few minutes.</summary>
    sealed class ReportTask(int minutes, Action action) {
        readonly int intervalMinutes = minutes;
        int _nextTriggerMinute = minutes;

        public void RunIfDue(int currentMinute) {
            if (currentMinute < _nextTriggerMinute) return;
            _nextTriggerMinute = currentMinute + intervalMinutes;
            action();
        }
    }

    // ---- every few minutes

    public void InitializeReportTasks() {
        _timer = Time.Game;
        _reportTasks = [
            new(PING_REPORT_INTERVAL, ReportPingAndFps),
            new(DOWNSPEED_REPORT_INTERVAL, ReportDownSpeed),
            new(CBBRTT_REPORT_INTERVAL, ReportVuvRttAndPing),
            new(DOWNSIZE_REPORT_INTERVAL, ReportDownSize)
        ];
    }

    /// <summary>Counts the minutes, however seldom it is called, and sends what is due.</summary>
    public void LoomOnRegisterUpdate() {
        if (Time.Game - _timer < REPORT_INTERVAL) return;
        _timer += REPORT_INTERVAL;
        OnMinuteUpdate(++_reportIndex);
    }

    /// <summary>Sends what is due in that minute.</summary>
    public void OnMinuteUpdate(int reportCount) {
        foreach (var task in _reportTasks ?? []) task.RunIfDue(reportCount);
    }

    public void ReportPingAndFps() {
        float ping = NW_VUVNetworkManager.Instance.m_iHeartTime;
        if (ping > 0)
            ReportCustomEventData((int)ReportTarget.TLOG, "client_ping", 100201, new Dictionary<string, string> {
                ["ping"] = Text(ping), ["job_id"] = Text(_userExtraJobId), ["gender"] = Text(_userExtraGender), ["map_id"] = Text(_userExtraMapId)
            });
        ReportCustomEventData((int)ReportTarget.TLOG, "client_fps", 100202, "fps_avg", Text(FrameRate()));
    }

    public void ReportDownSpeed() {
        if (JobDefine.DownSpeed > 0) ReportCustomEventData((int)ReportTarget.TLOG, "client_downspeed", 100206, "downspeed", Text(JobDefine.DownSpeed));
    }

    public void ReportVuvRttAndPing() {
        var net = NW_VUVNetworkManager.Instance;
        if (net.m_iDownRtt > 0) ReportCustomEventData((int)ReportTarget.TLOG, "client_cbbrtt", 100205, "msgpendingcount", Text(net.GetMessagePendingCount()));
        ReportPingData();
    }

    /// <summary>Notes the hosts of the game servers.</summary>
    public void ReportPingData() {
        if (_pingHash.Count == 0)
            _pingHash.AddRange((NW_VUVNetworkManager.Instance.GetGameServerAddress() ?? []).Select(static address => address.Split(':')[0]));
    }

    public void ReportDownSize() {
        long size = DownloadedSize();
        if (size <= 0 || size == _downSizeData) return;
        _downSizeData = size;
        ReportCustomEventData((int)ReportTarget.TLOG, "client_downsize", 100203, "downsize", Text(size));
    }

    static string Text(IFormattable value) => value.ToString(null, CultureInfo.InvariantCulture);

    // ---- events

    /// <summary>An event with one value.</summary>
    public static void ReportCustomEventData(int reportTarget, string name, int id, string? key, string? value) {
        if (key != null && value != null) ReportCustomEventData(reportTarget, name, id, new Dictionary<string, string> { [key] = value });
    }

    /// <summary>An event with several values.</summary>
    public static void ReportCustomEventData(int reportTarget, string name, int id, Dictionary<string, string>? kv) {
        if (kv is { Count: > 0 }) ReportCustomEvent(reportTarget, name, id, SdkJson.Write(kv));
    }

    /// <summary>An event with its values as JSON, for one of the <see cref="ReportTarget"/>s.</summary>
    public static void ReportCustomEvent(int reportTarget, string name, int value, string data) {
        if ((ReportTarget)reportTarget is ReportTarget.TLOG or ReportTarget.GPM) ReportSink.Tell((ReportTarget)reportTarget, name, value, data);
    }

    /// <summary>A step of an update, or what went wrong there.</summary>
    public static void ReportHotUpdateData(string step, Dictionary<string, object>? values) {
        if (!Router.HasAnalytics) return;
        ZkSDKAnalytics.ReportCustomizeEvent(step, (values ?? []).ToDictionary(static one => one.Key, static one => (object?)one.Value));
    }

    /// <summary>For the reports about the connection.</summary>
    public static void SetUserExtraInfo(int jobId, int gender, int mapId) => (_userExtraJobId, _userExtraGender, _userExtraMapId) = (jobId, gender, mapId);

    // Scripts report these, and nobody collects them here.
    public static void ReportCustomEventTlog(string name, int value, string data) { }
    public static void ReportCustomEventGPM(string name, int value, string data) { }
    public static void ReportRoleCreate(string roleId) { }
    public static void ReportRoleInfo(string serverId, string serverName, string roleId, string roleName, int roleLv) { }
    public static void ReportRoleLevelUp(int lv) { }
    public static void OpenCustomService() { }
    public static void OpenQuestionnaire(string url, string questId, string language) { }

    // ---- figures of the game's speed, for type 1

    public static void LuaAndWwise(int type, int iLuaMemory, int iWwiseMemory) { if (IsUwa(type)) _sdkReportUWA.UWALuaAndWwise(iLuaMemory, iWwiseMemory); }
    public static void FloatLogValue(int type, string valueName, float value) { if (IsUwa(type)) _sdkReportUWA.UWAFloatLogValue(valueName, value); }
    public static void IntLogValue(int type, string valueName, int value) { if (IsUwa(type)) _sdkReportUWA.UWAIntLogValue(valueName, value); }
    public static void BoolLogValue(int type, string valueName, bool value) { if (IsUwa(type)) _sdkReportUWA.UWABoolLogValue(valueName, value); }
    public static void VectorLogValue(int type, string valueName, Vector3 value) { if (IsUwa(type)) _sdkReportUWA.UWAVectorLogValue(valueName, value); }

    static bool IsUwa(int type) => type == (int)ReportType.UWA;

    /// <summary>What every line of the operators' event log begins with, as JSON.</summary>
    public static string GetSDKTlog() {
        var record = QorvSDKTlog.GetBaseTlog();
        record.env.package_game_region = Version.MappingServerManager.Instance.ZoneCode;
        record.env.game_version = record.env.game_version_name = $"{App.Options.Version}_{GameVersionProxy.LocalVersion()}";
        return SdkJson.Write(record);
    }
}
