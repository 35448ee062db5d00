using System.Collections;
using System.Text.Json;
using Client.Content;
using Engine;
using Engine.Graphics;
using Engine.Net;
using Engine.Scenes;
using Engine.UI;
using Version;
using Vexmoor;
using Zk;
using Log = Engine.Log;

namespace Client.Sdk;

/// <summary>Brings the publisher's notices: a list, then for each that is shown its text and its pictures. Main thread.</summary>
public static class VersionNoticeUtil {
    /// <summary>Asks for a file, with headers, values for the address and a key if there are any.</summary>
    public delegate void GetGmtResDelegate(string url, Action<bool, byte[]?> callback,
        Dictionary<string, string>? headers, Dictionary<string, string>? query, string? callbackKey);

    /// <summary>The same for a text.</summary>
    public delegate void GmtGetDelegate(string path, Action<bool, string?> callback,
        Dictionary<string, string>? headers, Dictionary<string, string>? query, string? callbackKey);

    const int SuccessCode = 200, DirectAttempts = 3, DirectSeconds = 10, RetrySeconds = 2;
    const string m_noticeListPath = "/notice-list", m_noticeDetailPath = "/notice-detail", Failed = ", Failed to invoke callback, error:";

    /// <summary>A notice on its way. Answers that come when it is no longer open are too late.</summary>
    internal sealed class Handle(VersionNotice notice, Action<VersionNotice>? allDone) {
        public readonly VersionNotice Notice = notice;
        public readonly Action<VersionNotice>? AllDone = allDone;
        public int Missing = 1;                         // files, and the text
    }

    /// <summary>A file of a notice, and who is told when it is there.</summary>
    public readonly record struct ResInfo(VersionNotice notice, int usage, string? resUrl, Action<VersionNotice, int>? callback) {
        internal Handle? Handle { get; init; }
    }

    static readonly List<Handle> open = [];
    static List<ResInfo> resWaitList = [], starting = [];
    static readonly Dictionary<(VersionNotice, int), WebRequest> resRequest = [];      // fetched directly
    static string m_sZone = "seaTest";
    static readonly PerRun<string> m_noticeUrl = new(static () => "");
    static readonly PerRun<GetGmtResDelegate?> _getGmtResFunc = new();
    static readonly PerRun<GmtGetDelegate?> _gmtGetFunc = new();
    static bool hasSaidNone;

    /// <summary>Takes the ways to ask. Where the service is comes with the addresses of this zone.</summary>
    public static void Init(GetGmtResDelegate getGmtResFunc, GmtGetDelegate gmtGetFunc) {
        (_getGmtResFunc.Value, _gmtGetFunc.Value, m_sZone) = (getGmtResFunc, gmtGetFunc, LauncherConfig.ZoneName);
        MappingServerManager.Instance.OnMappingData -= TakeOrigin;
        MappingServerManager.Instance.OnMappingData += TakeOrigin;
        TakeOrigin(MappingServerManager.Instance.GetServerMappingData());
    }

    static void TakeOrigin(MappingDataJson? data) { if (data?.notice_url is { Length: > 0 } origin) m_noticeUrl.Value = origin; }

    /// <summary>In every frame: begins to fetch what is missing, and tells whose notice is whole.</summary>
    public static void OnUpdate() {
        (resWaitList, starting) = (starting, resWaitList);
        while (starting.Count > 0) {                    // an answer may come at once, and its callback clear everything
            var wanted = starting[^1];
            starting.RemoveAt(starting.Count - 1);
            GetRes(wanted);
        }
        // Whoever is told may open others, or clear all.
        if (open.Count > 0) foreach (var whole in open.FindAll(static handle => handle.Missing <= 0)) if (open.Contains(whole)) Finish(whole);
    }

    // ---- for scripts

    /// <summary>It is known who has notices, which may take until the town answers.</summary>
    public static bool HasService => m_noticeUrl.Value.Length > 0;

    /// <summary>Calls back with the notices of a type in a language; with none when there are none, or no service.</summary>
    public static void ShowNoticeList(string? language, string? noticeType, Action<List<VersionNotice>?>? callback) {
        if (_gmtGetFunc.Value is not { } get || m_noticeUrl.Value.Length == 0) {
            if (!hasSaidNone) Log.Info("No notices: this game has no service for them");
            hasSaidNone = true;
            Calls.Answer(() => callback.Tell(null, "ShowNoticeList" + Failed));
            return;
        }
        string url = FormFields.WithQuery(m_noticeUrl.Value + m_noticeListPath, ("notice_type", noticeType), ("language", language), ("channel_code", m_sZone));
        get(url, (isOk, text) => {
            List<VersionNotice>? notices = null;
            if (isOk) TryParseListStr(text, out notices);
            callback.Tell(notices, "ShowNoticeList" + Failed);
        }, null, null, null);
    }

    /// <summary>Fetches text and pictures. Each callback is told when its part is there; the last one in any case, also when nothing has come.</summary>
    public static void ShowNoticeContent(VersionNotice notice, Action<VersionNotice>? contentCallback,
        Action<VersionNotice, int>? resCallback, Action<VersionNotice>? allDoneCallback) {
        var handle = new Handle(notice, allDoneCallback);
        open.Add(handle);
        if (_gmtGetFunc.Value is not { } get) { Fail(handle, "there is no service"); return; }
        string id = FormattableString.Invariant($"{notice.GetNoticeID()}");
        string url = FormFields.WithQuery(m_noticeUrl.Value + m_noticeDetailPath, ("id", id), ("language", notice.GetLanguage()));
        get(url, (isOk, text) => {
            if (!open.Contains(handle)) return;         // cleared meanwhile
            if (!isOk || string.IsNullOrEmpty(text)) { Fail(handle, "no answer"); return; }
            if (ReadText(text, out string fault) is not { } data) { Fail(handle, fault); return; }
            notice.SetNoticeData(data);
            contentCallback.Tell(notice, "ShowNoticeContent" + Failed);
            if (!open.Contains(handle)) return;
            foreach (var (usage, res) in notice.GetResMap()) Join(handle, usage, res, resCallback);
            handle.Missing--;
        }, null, null, null);
    }

    /// <summary>Fetches one picture of a notice once more.</summary>
    public static void GetNoticeRes(VersionNotice notice, int usage, Action<VersionNotice, int>? resCallback) {
        if (!notice.GetRes(usage, out var res)) return;
        var handle = new Handle(notice, null);
        open.Add(handle);
        Join(handle, usage, res, resCallback);
        handle.Missing--;
    }

    /// <summary>Forgets all that is on its way.</summary>
    public static void Clear() {
        resWaitList.Clear();
        starting.Clear();
        open.Clear();
        foreach (var request in resRequest.Values) request.Dispose();
        resRequest.Clear();
    }

    /// <summary>A picture out of bytes. False when they are none.</summary>
    public static bool TryParseTexture(byte[]? data, out Texture2D? texture) {
        texture = null;
        if (data is not { Length: > 0 }) return false;
        var made = new Texture2D(2, 2);
        if (made.Load(data)) { texture = made; return true; }
        made.DestroyNow();
        return false;
    }

    /// <summary>A picture for the interface out of the bytes of its file; false when they are none.</summary>
    public static bool TryParseSprite(byte[]? data, out Sprite? sprite) {
        sprite = TryParseTexture(data, out var texture) ? new Sprite(texture!, new(0, 0, texture!.Width, texture.Height), new(0.5f, 0.5f)) : null;
        return sprite != null;
    }

    /// <summary>Shows a picture out of bytes, or nothing.</summary>
    public static void ChangeImageSprite(Image image, byte[]? data) {
        TryParseSprite(data, out var sprite);
        image.Sprite = sprite;
    }

    // ---- answers

    /// <summary>The notices of an answer. False when it is none, says no, or has no notices.</summary>
    public static bool TryParseListStr(string? listStr, out List<VersionNotice>? noticeList) {
        noticeList = null;
        if (string.IsNullOrEmpty(listStr)) return false;
        try {
            var answer = SdkJson.Read<NoticeList>(listStr);
            if (answer?.code != SuccessCode) {
                Log.Warning($"Request noticeList Failed {answer?.code} {answer?.message}");
                return false;
            }
            if (answer.data?.notice_list is not { Count: > 0 } notices) return false;
            noticeList = new(notices.Count);
            foreach (var content in notices) {
                var notice = new VersionNotice();
                notice.SetNoticeBaseContent(content ?? throw new JsonException("a notice is null"));
                noticeList.Add(notice);
            }
            return true;
        } catch (JsonException e) {
            Log.Warning($"TryParseListStr, Failed to parse listStr ({listStr.Length} letters), error:{e.Message}");
            noticeList = null;
            return false;
        }
    }

    static NoticeData? ReadText(string text, out string fault) {
        fault = "it has no data";
        try {
            var answer = SdkJson.Read<Notice>(text);
            if (answer?.code == SuccessCode) return answer.data;
            fault = $"the code is {answer?.code}";
        } catch (JsonException e) { fault = e.Message; }
        return null;
    }

    // ---- files

    static void Join(Handle handle, int usage, ResData res, Action<VersionNotice, int>? callback) {
        handle.Missing++;
        resWaitList.Add(new(handle.Notice, usage, res.download_url, callback) { Handle = handle });
    }

    static void GetRes(ResInfo wanted) {
        if (_getGmtResFunc.Value is { } get) get(wanted.resUrl ?? "", Take, null, null, null);
        else Take(false, null);

        void Take(bool isOk, byte[]? bytes) {
            if (!isOk) Log.Warning($"Failed to get res, noticeId: {wanted.notice.GetNoticeID()}");
            TakeRes(wanted, isOk ? bytes : null);
        }
    }

    static void TakeRes(ResInfo wanted, byte[]? bytes) {
        wanted.notice.SetResContent(wanted.usage, bytes);
        if (wanted.Handle is { } handle) handle.Missing--;
        wanted.callback.Tell(wanted.notice, wanted.usage, "GetRes" + Failed);
    }

    /// <summary>
    /// Fetches a file without the publisher's service, for whoever runs this routine. After three attempts in vain the callback isn't told.
    /// </summary>
    public static IEnumerator GetResAsync(ResInfo resInfo) {
        var key = (resInfo.notice, resInfo.usage);
        if (resInfo.resUrl?.Trim() is not { Length: > 0 } url) {
            TakeRes(resInfo, null);
            yield break;
        }
        for (int attempt = 1; ; attempt++) {
            if (!resRequest.TryGetValue(key, out var request)) {
                resRequest[key] = request = new(url) { TimeoutSeconds = DirectSeconds };
                request.Send();
            }
            while (!request.IsDone) yield return null;
            if (resRequest.GetValueOrDefault(key) == request) resRequest.Remove(key);
            if (request is { Succeeded: true, Bytes.Length: > 0 }) {
                TakeRes(resInfo, request.Bytes);
                yield break;
            }
            if (attempt == DirectAttempts) {
                Log.Error(request.Succeeded ? "Download image error, image data is null " : $"Error downloading images: {request.Error} ");
                if (resInfo.Handle is { } handle) handle.Missing--;
                yield break;
            }
            yield return WaitRetryAsync();
        }
    }

    /// <summary>The time between two attempts.</summary>
    public static IEnumerator WaitRetryAsync() {
        yield return Wait.Seconds(RetrySeconds);
    }

    /// <summary>Keeps a file for later runs.</summary>
    public static void SaveRes2Local(byte[] resContent, string fileName) {
        if (FileTools.PathInside(AppConst.NoticeDataDir, fileName) is not { } path) { Log.Warning($"{fileName} is no name for a file of notices"); return; }
        try {
            Directory.CreateDirectory(Path.GetDirectoryName(path)!);
            File.WriteAllBytes(path, resContent);
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { Log.Warning($"{fileName} can't be kept: {e.Message}"); }
    }

    /// <summary>A file that was kept.</summary>
    public static bool TryGetResFromLocal(string fileName, out byte[]? resContent) {
        string? path = FileTools.PathInside(AppConst.NoticeDataDir, fileName);
        resContent = File.Exists(path) ? File.ReadAllBytes(path) : null;
        return resContent != null;
    }

    // ---- the end of a notice

    static void Fail(Handle handle, string why) {
        Log.Warning($"Failed to get notice: id:{handle.Notice.GetNoticeID()}, {why}");
        Calls.Answer(() => { if (open.Contains(handle)) Finish(handle); });
    }

    // It is gone before its callback runs, which may clear everything or open the next one.
    static void Finish(Handle handle) {
        open.Remove(handle);
        handle.AllDone.Tell(handle.Notice, "FinishAllDoneCallback" + Failed);
    }
}
