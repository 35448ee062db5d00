using System.Collections;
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
    readonly Dictionary<int, CoroutineHandler> downloadBytesAsyncGuids = [];

    static string DynamicListPath => Path.Combine(AppConst.LocalABPath, AppConst.DynammicAssetInfoFileName);

    public bool IsDynamicResDownLoaded(string key) => localDynamicResDic.ContainsKey(key);

    /// <summary>How much has to be fetched for a package; 0 when it is here or unknown.</summary>
    public uint IsDynamicResExistAndDownLoaded(string key) => IsDynamicResDownLoaded(key) ? 0 : DynamicResDatasDic.GetValueOrDefault(key)?.zipSize ?? 0;

    void OnLoadDynamicInfoFile() {
        localDynamicResDic.Clear();
        if (!File.Exists(DynamicListPath)) return;
        foreach (string line in File.ReadLines(DynamicListPath)) if (line.Split('|') is [var key, var md5, ..]) localDynamicResDic.TryAdd(key, md5);
    }

    /// <summary>Asks the network which packages there are.</summary>
    public void StartDownLoadDynamicInfo(Action? whenKnown = null) {
        var version = VersionManager.Instance.localAppVersion;
        string url = $"{CdnNetManager.Instance.GetMainVersionDownUrl()}/{AppConst.DynamicInfoDir}/{version.GetCurVersion()}/{AppConst.DynamicInfoFile}";
        CoroutineManager.Instance.StartCoroutineRequestInternal(HttpRequestUtils.DownloadTextCoroutine([url], (_, text) => {
            if (text == null) CdnNetManager.Instance.OnNetUnReachable(); else OnLoadDynamicInfoFinish(text);
            whenKnown?.Invoke();
        }, 30_000, 10), false);
    }

    /// <summary>Takes the list of packages. What is damaged changes nothing.</summary>
    public void OnLoadDynamicInfoFinish(string json) {
        try {
            var datas = Json.Read<DynamicResDatas>(json, AppConst.DynamicInfoFile).datas;
            foreach (var data in datas) FileNames.Check(data.zipName);
            DynamicResDatasDic.Clear();
            foreach (var data in datas) DynamicResDatasDic.TryAdd(data.resKey, data);
        } catch (Exception e) when (e is JsonException or InvalidDataException) { GS_Debug.LogError("OnLoadDynamicInfoFinish = FromJson {0}", e.Message); }
    }

    /// <summary>Fetches a package and unpacks it; tells whether it is here then.</summary>
    public void DownLoadDynamicRes(string key, Action<bool>? whenEnded) {
        if (IsDynamicResDownLoaded(key) || !DynamicResDatasDic.TryGetValue(key, out var data)) {
            whenEnded?.Invoke(IsDynamicResDownLoaded(key));
            return;
        }
        Downloads.DownLoad(new() { name = data.zipName, longName = data.zipName, md5 = data.md5, len = data.zipSize }, AppConst.DynamicAsset, true, archive => {
            if (!archive.loaded) {
                whenEnded?.Invoke(false);
                return;
            }
            string path = archive.GetLocalPersistentPath();
            MuliThreadJobWork.MuliThreadJobWork.Instance.AddJob(RS_JobWorkerResource.UnZipFile(path, AppConst.ABPath, key), job => {
                bool isHere = ((RS_JobWorkerResource)job).m_kResult is true;            // an archive that can't be unpacked stays unknown, and is fetched again
                if (isHere && localDynamicResDic.TryAdd(key, data.md5)) File.AppendAllText(DynamicListPath, $"{key}|{data.md5}\n");
                File.Delete(path);
                whenEnded?.Invoke(isHere);
            }, false);
        });
    }

    // ---- the bytes behind an address ----

    /// <summary>The callback gets none when they don't come. Answers a number by which it can be stopped.</summary>
    public int DownloadResBytesAsync(string url, int retryTimes, int requestTimeOut, Action<string, byte[]?> callBack) {
        int id = 0;
        while (downloadBytesAsyncGuids.ContainsKey(id)) id++;
        downloadBytesAsyncGuids.Add(id, null!);         // it may end within the next call
        var routine = CoroutineManager.Instance.StartCoroutineRequestInternal(Tq5WebRequest.DownloadBytesCoroutine([url.Trim()], (_, data) => {
            downloadBytesAsyncGuids.Remove(id);
            callBack(url, data);
        }, requestTimeOut * 1000, retryTimes), false);
        if (downloadBytesAsyncGuids.ContainsKey(id)) downloadBytesAsyncGuids[id] = routine;
        return id;
    }

    /// <summary>Nobody wants the bytes any more, and nobody is called.</summary>
    public void StopDownloadResBytes(int id) { if (downloadBytesAsyncGuids.Remove(id, out var routine)) CoroutineManager.Instance.KillCoroutine(routine.id); }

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
