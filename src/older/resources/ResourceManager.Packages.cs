using System.Text.Json;
using Client.Content;
using Engine;
using Engine.Graphics;
using Vexmoor.Base;

namespace Vexmoor.ZkAsset;

/// <summary>A package of content that players may fetch, as the network lists it.</summary>
public sealed class DynamicResData {
    public string resKey = "", zipPath = "", zipName = "", md5 = "";
    public uint zipSize;
}

public sealed class DynamicResDatas {
    public DynamicResData[] datas = [];
}

// Packages of content that come when somebody wants them, and the bytes behind any address.
public sealed partial class ResourceManager {
    readonly Dictionary<string, string> localDynamicResDic = [];                    // unpacked here, with their checksum
    readonly Dictionary<string, DynamicResData> DynamicResDatasDic = [];
    readonly Dictionary<string, DynamicResLoad> dynamicResLoadingDic = [];
    readonly Dictionary<int, (CoroutineHandler? Routine, Action<byte[]?> End)> downloadBytesAsyncGuids = [];
    readonly Dictionary<int, Action<int, float, int>> downloadProcessEventDic = [];
    Action<int>? OnDynamicResDownLoadFinishAction, OnDownLoadDynamicResError;
    Action<int, float>? OnDynamicResDownLoadingAction;
    Action<string>? OnDynamicResDownLoadCellFinishAction;
    Action<string, float>? OnDynamicResDownCellLoadingAction;
    double dynamicResTold;

    static string DynamicListPath => Path.Combine(AppConst.LocalABPath, AppConst.DynammicAssetInfoFileName);

    /// <summary>False also when the network has a newer one.</summary>
    public bool IsDynamicResDownLoaded(string key) =>
        localDynamicResDic.TryGetValue(key, out string? md5) && (!DynamicResDatasDic.TryGetValue(key, out var data) || data.md5 == md5);

    /// <summary>How much has to be fetched for a package; 0 when it is here or unknown.</summary>
    public uint IsDynamicResExistAndDownLoaded(string key) => IsDynamicResDownLoaded(key) ? 0 : DynamicResDatasDic.GetValueOrDefault(key)?.zipSize ?? 0;

    void OnLoadDynamicInfoFile() {
        localDynamicResDic.Clear();
        if (!File.Exists(DynamicListPath)) return;
        try {
            foreach (string line in File.ReadLines(DynamicListPath)) if (line.Split('|') is [var key, var md5, ..]) localDynamicResDic[key] = md5;
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            Log.Error($"Which packages are here can't be read, so they may be fetched again: {e.Message}");
        }
    }

    /// <summary>Asks the network which packages there are, one server after another.</summary>
    public void StartDownLoadDynamicInfo(Action? whenKnown = null) => Downloads.StartReqDynamicInfoFile(whenKnown);

    /// <summary>Where the list of packages is on the server in use.</summary>
    public static string GetDownDynamicInfoUrl() =>
        $"{CdnNetManager.Instance.GetMainVersionDownUrl()}/{AppConst.DynamicInfoDir}/"
            + $"{VersionManager.Instance.localAppVersion.GetCurVersion()}/{AppConst.DynamicInfoFile}";

    /// <summary>Takes the list of packages. What is damaged changes nothing.</summary>
    public void OnLoadDynamicInfoFinish(string json) {
        try {
            var datas = Json.Read<DynamicResDatas>(json, AppConst.DynamicInfoFile).datas;
            if (datas == null || datas.Any(static data => data == null || FileNames.Check(data.zipName).Length == 0))
                throw new InvalidDataException("a package has no file");
            DynamicResDatasDic.Clear();
            foreach (var data in datas) DynamicResDatasDic.TryAdd(data.resKey, data);
        } catch (Exception e) when (e is JsonException or InvalidDataException) { GS_Debug.LogError("OnLoadDynamicInfoFinish = FromJson {0}", e.Message); }
    }

    // ---- fetching packages ----

    /// <summary>Fetches a package and unpacks it; tells whether it is here then.</summary>
    public void DownLoadDynamicRes(string key, Action<bool>? whenEnded) => Fetch(key, null, whenEnded);

    /// <summary>
    /// Who fetches packages as a group hears when all are here, of their bytes once a second, the same for each package, and when one doesn't come.
    /// </summary>
    public void RegisterActionCallBack(
        Action<int>? groupFinish, Action<int, float>? groupLoading, Action<string>? packageFinish, Action<string, float>? packageLoading,
        Action<int>? groupError) {
        OnDynamicResDownLoadFinishAction = groupFinish;
        OnDynamicResDownLoadingAction = groupLoading;
        OnDynamicResDownLoadCellFinishAction = packageFinish;
        OnDynamicResDownCellLoadingAction = packageLoading;
        OnDownLoadDynamicResError = groupError;
    }

    /// <summary>Fetches packages as a group.</summary>
    public void DownLoadDynamicRes(int groupID, string[] keys) {
        int left = keys.Length;
        if (left == 0) OnDynamicResDownLoadFinishAction.Answer(groupID);
        foreach (string key in keys)
            Fetch(key, groupID, isHere => {
                if (isHere) OnDynamicResDownLoadCellFinishAction.Tell(key); else OnDownLoadDynamicResError.Tell(groupID);
                if (isHere && --left == 0) OnDynamicResDownLoadFinishAction.Tell(groupID);
            });
    }

    void Fetch(string key, int? group, Action<bool>? whenEnded) {
        if (IsDynamicResDownLoaded(key) || !DynamicResDatasDic.TryGetValue(key, out var data)) {
            whenEnded.Answer(IsDynamicResDownLoaded(key));
            return;
        }
        if (dynamicResLoadingDic.TryGetValue(key, out var load)) {              // it is on its way
            load.WhenEnded += whenEnded;
            load.Group ??= group;
            return;
        }
        load = new(data, new() { name = data.zipName, longName = data.zipName, md5 = data.md5, len = data.zipSize }) { Group = group, WhenEnded = whenEnded };
        dynamicResLoadingDic.Add(key, load);
        Downloads.DownLoad(load.Archive, AppConst.DynamicAsset, true, archive => {
            if (archive.loaded) Unpack(key, load, archive.GetLocalPersistentPath()); else End(key, load, false);
        });
    }

    // An archive that can't be unpacked stays unknown, and is fetched again.
    void Unpack(string key, DynamicResLoad load, string path) {
        var work = RS_JobWorkerResource.UnZipFile(path, AppConst.ABPath, key, localDynamicResDic.ContainsKey(key));
        MuliThreadJobWork.MuliThreadJobWork.Instance.AddJob(work, job => {
            bool isHere = ((RS_JobWorkerResource)job).m_kResult is true;
            // The manager has ended meanwhile, and somebody has asked anew: that one needs the archive, too.
            if (dynamicResLoadingDic.TryGetValue(key, out var present) && present != load) return;
            try {
                if (isHere && localDynamicResDic.GetValueOrDefault(key) != load.Data.md5) {
                    localDynamicResDic[key] = load.Data.md5;
                    Directory.CreateDirectory(AppConst.LocalABPath);
                    File.AppendAllText(DynamicListPath, $"{key}|{load.Data.md5}\n");
                }
                File.Delete(path);
            } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
                Log.Error($"The package {key} may be fetched again at the next start: {e.Message}");
            }
            End(key, load, isHere);
        }, false);
    }

    void End(string key, DynamicResLoad load, bool isHere) {
        if (dynamicResLoadingDic.Remove(key)) load.WhenEnded.Tell(isHere);
    }

    // Once a second.
    void UpdateDynamicResActions() {
        if (dynamicResLoadingDic.Count == 0 || Time.Real - dynamicResTold < 1) return;
        dynamicResTold = Time.Real;
        foreach (var group in dynamicResLoadingDic.Where(static load => load.Value.Group != null).GroupBy(static load => load.Value.Group!.Value).ToArray()) {
            float sum = 0;
            foreach (var (key, load) in group) {
                float part = load.Archive.GetDynamicResProcess(), bytes = part * load.Data.zipSize;
                OnDynamicResDownCellLoadingAction.Tell(key, bytes);
                VersionManager.Instance.UpdateResDownloadPercentEvent(key, (long)(part * 100), (long)bytes);
                sum += bytes;
            }
            OnDynamicResDownLoadingAction.Tell(group.Key, sum);
        }
    }

    sealed class DynamicResLoad(DynamicResData data, FileMeta archive) {
        public readonly DynamicResData Data = data;
        public readonly FileMeta Archive = archive;
        public int? Group;
        public Action<bool>? WhenEnded;
    }

    // ---- for earlier callers, who took packages for a part of the game: all are here, none is fetched ----

    public static float GetDynamicResLoadProcess(string key) => 1;
    public static float GetDynamicResProcess(string key) => 1;
    public static float GetAllResProcess(string[] keys) => 1;
    public static bool OnStopDownLoadDynamicRes(int groupID, string[] keys) => true;
    public static bool OnDownLoadDynamicRes(int groupID, string[] keys, bool isHigh) => false;
    public static void ClearDynamicResData() { }

    // ---- the progress of single jobs ----

    /// <summary>Hears of a job: its number, how much of the file has come, 0 to 1, and the bytes since the last call. It takes the place of another.</summary>
    public void RegisterDownloadProcessEvent(int id, Action<int, float, int> callback) => downloadProcessEventDic[id] = callback;

    public void UnRegisterDownloadProcessEvent(int id) => downloadProcessEventDic.Remove(id);

    internal void OnDownLoadingProcess(int jobId, float process, int bytes) {
        downloadManager?.OnDownLoadingProcess(jobId, process);
        downloadProcessEventDic.GetValueOrDefault(jobId).Tell(jobId, process, bytes);
    }

    // ---- the bytes behind an address ----

    /// <summary>The callback gets none when they don't come, or are stopped. Answers a number by which they can be.</summary>
    public int DownloadResBytesAsync(string url, int retryTimes, int requestTimeOut, Action<string, byte[]?> callBack) {
        int id = 0;
        while (downloadBytesAsyncGuids.ContainsKey(id)) id++;
        downloadBytesAsyncGuids.Add(id, (null, data => callBack(url, data)));
        var steps = Tq5WebRequest.DownloadBytesCoroutine([url.Trim()], (_, data) => EndBytes(id, data), requestTimeOut * 1000, retryTimes, pause: 1);
        var routine = Start(steps);
        // Else it has ended within the call.
        if (downloadBytesAsyncGuids.TryGetValue(id, out var download)) downloadBytesAsyncGuids[id] = download with { Routine = routine };
        return id;
    }

    /// <summary>Nobody wants the bytes any more.</summary>
    public void StopDownloadResBytes(int id) {
        if (downloadBytesAsyncGuids.TryGetValue(id, out var download) && download.Routine is { } routine) routines!.StopCoroutine(routine);
        EndBytes(id, null);
    }

    void EndBytes(int id, byte[]? data) { if (downloadBytesAsyncGuids.Remove(id, out var download)) download.End.Tell(data); }

    // ---- single files ----

    /// <summary>
    /// Fetches a file of the network by name into the folder of the films. Progress is told in percent, the end with the path, or an empty one.
    /// </summary>
    public void OnLoadCdnFile(string fileName, Action<int>? progress, Action<string>? callback, string? md5) =>
        OnLoadCdnFileToPath(fileName, null, progress, callback, md5);

    public void OnLoadCdnFileToPath(string fileName, string? savePath, Action<int>? progress, Action<string>? callback, string? md5) =>
        Downloads.ReqDownCdnFilesToPath(fileName, savePath, progress, callback, md5);

    // ---- pictures ----

    /// <summary>A picture out of the bytes of its file.</summary>
    public static bool TryParseTextureBytes(byte[]? data, out Texture2D? texture) {
        texture = data is { Length: > 0 } ? new Texture2D(2, 2) : null;
        if (texture == null || texture.Load(data!)) return texture != null;
        texture.Destroy();
        texture = null;
        return false;
    }

    public static bool TryParseSpriteBytes(byte[]? data, out Sprite? sprite) {
        sprite = TryParseTextureBytes(data, out var texture) ? new Sprite(texture!) : null;
        return sprite != null;
    }
}
