/*
 * Holds the version of the content that is here, compares it with a server's version and reports
 * the progress of downloads. ParseServerVersion only fills the new... fields and appUrl; the
 * NeedUpdate... methods compare the version they are given with localAppVersion.
 * SetLocalManifestVersion changes that in memory, and DoSaveVersion writes it to the settings. For
 * downloads, StartResDownloadPercentEvent has to come before the updates of the same package,
 * since it makes the entry that they are measured against.
 */
using System.Globalization;
using System.Text.Json;
using Engine;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Content;

/// <summary>Steps of an update, for reports.</summary>
public enum HotUpdateEventStage {
    Null, ReqPackageData, AnalyzeUpdateInfo, GetVersionUpdateList, ReqManifestPatchInfo, ReqVersionPackageData, ApplyVersion, ReqFallbackCndFile
}

/// <summary>Why a step of an update failed, for reports.</summary>
public enum HotUpdateEventError {
    /// <summary>
    /// Members without a number count on from the one before, so ReqVersionJsonError is 10002. A
    /// new member in the middle of a row would shift the reported numbers of those after it.
    /// </summary>
    Success = 0,
    ReqVersionReqFailed = 10001, ReqVersionJsonError, ReqVersionServerInfoError, ReqVersionDataNull, ReqVersionCdnEmpty, ReqVersionResponseNull,
    AnalyzeListDataNull = 20001, AnalyzeListReqFailed, AnalyzeListDataError, AnalyzeListListEmpty,
    GetListJsonError = 30001, GetListEmpty,
    ReqPatchListEmpty = 40001, ReqPatchNumError,
    ReqPkgListEmpty = 50001, ReqPkgResError,
    ApplyVersionNull = 60001,
    FallBackReqFailed = 70001, FallBackJsonError, FallBackResponseNull
}

/// <summary>The version of the content that is here, what a server's version asks for, and reports about downloads.</summary>
public class VersionManager : Singleton<VersionManager> {
    const string SaveKey = "VersionManager_AppVersion", ResDownloadEvent = "client_resource_download_percent";
    const int ResDownloadEventId = 100204;

    /// <summary>Where reports go: name, number, record as JSON.</summary>
    public Action<string, int, string>? ReportCustomEvent;

    public AppVersion ServerAppVersion, localAppVersion;
    public string? appUrl;
    public string newFullVersion = "";
    /// <summary>
    /// The first five pieces of newFullVersion in order: "1.2.3.4.5" gives A 1, B 2, D 3, E 4 and F
    /// 5.
    /// </summary>
    public int newAVersion, newBVersion, newDVersion, newEVersion, newFVersion;
    public ulong oldEVersion;

    /// <summary>
    /// By package. An entry stays after the last report, until the same package is started again
    /// and replaces it.
    /// </summary>
    readonly Dictionary<string, Download> downloads = [];

    static long Now => DateTimeOffset.UtcNow.ToUnixTimeMilliseconds();

    // ---- the version that is here ----

    /// <summary>Only a greater one counts.</summary>
    public void SetLocalManifestVersion(AppVersion version) { if (version > localAppVersion) localAppVersion = version; }

    public AppVersion GetLocalManifestVersion() => localAppVersion;
    public string GetResVersion() => localAppVersion.GetShowVersion();
    public string GetLocalVersions() => localAppVersion.ToString();
    public void SetLocalBuildVersion(ulong version) => oldEVersion = version;

    /// <summary>
    /// Takes the version as it is, even a lower one, unlike SetLocalManifestVersion, and stores it
    /// at once.
    /// </summary>
    public void SavaCurrentVersion(string version) {
        localAppVersion = new(version);
        DoSaveVersion();
    }

    public void DoSaveVersion() {
        Settings.SetText(SaveKey, localAppVersion.ToString());
        Settings.Save();
    }

    // ---- what a server's version asks for ----

    /// <summary>A new program.</summary>
    public bool NeedUpdateApp(AppVersion serverAppVer) =>
        !AppConst.UseResources && (serverAppVer.CurCode > localAppVersion.CurCode || serverAppVer.MajorVersion > localAppVersion.MajorVersion);

    /// <summary>New content.</summary>
    public bool NeedUpdateRes(AppVersion serverAppVer) => !AppConst.UseResources && serverAppVer.PatchVersion > localAppVersion.PatchVersion;

    /// <summary>A patch of the scripts.</summary>
    public bool NeedUpdateResPack(AppVersion serverAppVer) => serverAppVer.LuaHotfixVer > localAppVersion.LuaHotfixVer;

    /// <summary>
    /// The server's number comes first, then the one that is here: from 5 to 7 the name is "7_5".
    /// </summary>
    public string GetUpdateResPackName(AppVersion serverAppVer) => $"{serverAppVer.LuaHotfixVer}_{localAppVersion.LuaHotfixVer}";

    /// <summary>Takes over what the server says. Throws when that is no version.</summary>
    public void ParseServerVersion(JsonElement? versionJson) {
        if (versionJson is not { ValueKind: JsonValueKind.Object } json) throw new ArgumentException("versionJson is null");
        // A FullVersion that is absent or a JSON null ends in the same exception.
        newFullVersion = json.TryGetProperty("FullVersion", out var full) && full.GetString() is { } text ? text
            : throw new ArgumentException("version is null");
        string[] pieces = newFullVersion.Split('.');
        if (pieces.Length < 5) throw new FormatException($"\"{newFullVersion}\" has fewer than five numbers");
        // The tuple parses all five pieces before it assigns one, so a piece that is no number
        // throws and leaves the former five untouched. Pieces after the fifth are ignored.
        int Number(int piece) => int.Parse(pieces[piece], CultureInfo.InvariantCulture);
        (newAVersion, newBVersion, newDVersion, newEVersion, newFVersion) = (Number(0), Number(1), Number(2), Number(3), Number(4));
        // Without AppUrl the former address stays; a JSON null clears it.
        if (json.TryGetProperty("AppUrl", out var url)) appUrl = url.GetString();
    }

    /// <summary>Opens the page that the program is downloaded from.</summary>
    public void UpdateApp() {
        if (string.IsNullOrEmpty(appUrl)) GS_Debug.LogError("No AppUrl provided for updating app!");
        else App.OpenAddress(appUrl);
    }

    public long[] GetRemoteVersion() => [];
    public void DoGetVersion() { }
    public void DumpVersion() { }

    // ---- reports ----

    public void StartResDownloadPercentEvent(string package) {
        var download = downloads[package] = new() { Start = Now, ReportedAt = Now };
        Report(package, download, 0, 0);
    }

    /// <summary>Reports every tenth part; of a package that was not started, nothing.</summary>
    public void UpdateResDownloadPercentEvent(string package, long percent, long downSize) {
        // Whole division finds the tenth: after 10, a 19 is silent (1 against 1) and 20 is
        // reported. A jump from 5 to 47 makes a single report, and a percentage that falls makes
        // none.
        if (!downloads.TryGetValue(package, out var download) || percent / 10 <= download.Percent / 10) return;
        // downSize is the total so far, so the difference is what came since the last report. This
        // must run before the entry is updated, because Report measures the time from the old
        // ReportedAt.
        Report(package, download, percent, downSize - download.Bytes);
        (download.ReportedAt, download.Percent, download.Bytes) = (Now, percent, downSize);
    }

    void Report(string package, Download download, long percent, long bytes) {
        long passed = Now - download.ReportedAt;
        // Bytes per second since the last report: 500000 bytes in 250 ms give 2000000. When no
        // whole millisecond has passed, or the clock was set back, there is nothing to divide by;
        // then -1 says that bytes came, and 0 that none did.
        long speed = passed < 1 ? bytes > 0 ? -1 : 0 : (long)((float)bytes / passed * 1000);
        // The duration counts from the start of the download, while the speed covers only the time
        // since the last report.
        string told = Json.Write(new ResDownloadPercentEventData(package, Now - download.Start, percent, speed));
        ReportCustomEvent.Tell(ResDownloadEvent, ResDownloadEventId, told);
    }

    // The steps of an update are told, and nobody wants to know.

    public void SetCurVersionReport(string version) { }
    public void SetTargetVersionReport(string version) { }
    public void StartHotDownloadPercentEvent() { }
    public void UpdateHotDownloadPercentEvent(long percent) { }
    public void StartHotUpdateReport(HotUpdateEventStage stageId, string extraData = "") { }
    public void EndHotUpdateReport(HotUpdateEventStage stageId, string extraData = "") { }
    public void ErrorHotUpdateReport(HotUpdateEventStage stageId, HotUpdateEventError errorCode, string extraData = "") { }

    /// <summary>
    /// A class, so that an update changes the entry in the dictionary and not a copy of it.
    /// </summary>
    sealed class Download { public long Start, ReportedAt, Percent, Bytes; }

    sealed record ResDownloadPercentEventData(string package, long duration, long percent, long download_speed);
}
