/*
 * Gives scripts one place to call for raw files, downloads and optional packages. The calls are
 * mostly handed straight on: to NewResourceManager for files, to DownloadManager for the delivery
 * network, to DynamicResManager for packages. The state kept here is the growing list of callbacks
 * for finished packages, which RegisterActionCallBack extends and hands over again at each call.
 * Some members have an empty body or a fixed result.
 */
using Client.Base;
using Client.Content;
using Client.Sdk;
using Client.UI;
using Engine;
using Engine.Graphics;
using Engine.UI;
using ZkAsset;

namespace Client.Game;

// Files, packages and downloads.
public partial class UT_ResourceLoadManager {
    /// <summary>
    /// Gathers the callbacks for finished packages over all registrations, as far as Calls.Living
    /// keeps them, with the report as the last entry.
    /// </summary>
    Action<string>? m_callLuaDynamicResDownLoadFinishAction;

    // ---- raw files ----

    public byte[]? LoadUserData(string name) => Resources.LoadByteFromFile(name);

    public string LoadStringFromFile(string name, string ext) => Resources.LoadStringFromFile(name);

    public FilePtrInfo? OpenFileNew(string fileName) => Resources.OpenFile(fileName, 0);

    /// <summary>
    /// 0 means that no file was opened, so test for it before using the pointer; CloseFile takes
    /// the pointer or the name.
    /// </summary>
    public nint OpenFile(string fileName) => OpenFileNew(fileName)?.FilePtr ?? 0;

    public void CloseFile(string fileName) => Resources.CloseFile(fileName);

    public void CloseFile(nint filePtr) => Resources.CloseFile(filePtr);

    public bool IsFileExist(string fileName) => LauncherUtils.IsAssetExistInLocal(fileName);

    public bool IsAssetValid(string fileName) => LauncherUtils.IsAssetValid(fileName);

    // ---- single files from the delivery network ----

    public void OnLoadCdnFile(string fileName, Action<int>? onProgress, Action<string>? onComplete, string md5) =>
        DownloadManager.Instance.ReqDownCdnFiles(fileName, onProgress, onComplete);

    public void OnLoadCdnFileToPath(string fileName, string savePath, Action<int>? onProgress, Action<string>? onComplete, string md5) =>
        OnLoadCdnFile(fileName, onProgress, onComplete, md5);

    public void StartSilentDownload() => DownloadManager.Instance.StartBackgroundDownload();

    public void StopSilentDownload() => DownloadManager.Instance.StopBackgroundDownload();

    // ---- packages that are fetched when somebody needs them ----

    /// <summary>Callbacks for groups and packages. Those for finished packages add up; the report of each is sent once.</summary>
    public void RegisterActionCallBack(Action<int>? onDynamicResDownLoadFinishAction, Action<int, float>? onDynamicResDownLoadingAction,
        Action<string>? onDynamicResDownLoadCellFinishAction, Action<string, float>? onDynamicResDownCellLoadingAction,
        Action<int>? OnDownLoadDynamicResError) {
        m_callLuaDynamicResDownLoadFinishAction = Calls.Living(m_callLuaDynamicResDownLoadFinishAction);
        // Taking the report out and adding it again after the new callback keeps it single and
        // last. With the callbacks A and B the list is A, B, report; without this line it would be
        // A, report, B, report, and each package would be reported twice. Removing from an empty
        // list does nothing.
        m_callLuaDynamicResDownLoadFinishAction -= OnTriggerReportResDownLoadFinish;
        m_callLuaDynamicResDownLoadFinishAction += onDynamicResDownLoadCellFinishAction;
        m_callLuaDynamicResDownLoadFinishAction += OnTriggerReportResDownLoadFinish;
        // Only the callbacks for finished packages are gathered here; the other four go on as they
        // came, null included.
        DynamicResManager.Instance.RegisterActionCallBack(onDynamicResDownLoadFinishAction, onDynamicResDownLoadingAction,
            m_callLuaDynamicResDownLoadFinishAction, onDynamicResDownCellLoadingAction, OnDownLoadDynamicResError);
    }

    void OnTriggerReportResDownLoadFinish(string key) => QorvSDKUtil.ReportCustomEventData(1, "client_down_zip", 100206, "zipname", key);

    public int OnDownLoadDynamicRes(int groupID, string[]? dynamicKey, bool isHigh) =>
        DynamicResManager.Instance.StartDownloadDynamicGroup(groupID, dynamicKey, isHigh);

    public int OnDownLoadDynamicIdsRes(int groupID, ushort[]? dynamicKey, bool isHigh) =>
        DynamicResManager.Instance.StartDownloadDynamicGroup(groupID, dynamicKey, isHigh);

    public bool OnStopDownLoadDynamicRes(int groupID, string[]? dynamicKey) => DynamicResManager.Instance.StopDownloadDynamicRes(groupID, dynamicKey);

    public float GetDynamicResProcess(string dynamicKey) => DynamicResManager.Instance.GetDynamicResProcess(dynamicKey);

    public long GetAllResProcess(string[]? dynamicResKeys) => DynamicResManager.Instance.GetAllResProcess(dynamicResKeys);

    public long GetAllResTotalSize(string[]? dynamicResKeys) => DynamicResManager.Instance.GetAllResTotalSize(dynamicResKeys);

    public bool IsDynamicResGroupInstalled(string[]? dynamicKeys) => DynamicResManager.Instance.IsDynamicResGroupInstalled(dynamicKeys);

    /// <summary>Bytes that are still to come; 0 when it is installed or unknown.</summary>
    public uint IsDynamicResDownLoaded(string dynamicKey) => DynamicResManager.Instance.GetDynamicResDownloadSize(dynamicKey);

    // ---- quality, and calls that scripts make without an effect ----

    public void SetCurLoadLod(int lod) {
        // The mapper gets the level first, so that it is already in place for anything OnLodChange
        // may look up there.
        AssetMetaMapper.Instance.SetCurLoadLod(lod);
        UT_ImageSwapLOD.Instance.OnLodChange();
    }

    /// <summary>
    /// Has no effect: OpenLoadMaxLimit and CloseLoadMaxLimit in UT_ResourceUtils call it, but what
    /// they change is Asset.LoadBudget.
    /// </summary>
    public void SetMaxLoadAssetLimit(bool isLimit) { }
    public void SetMaxLoadAssetCount(int count) { }
    public void SetPrefabMaxInstance(int max) { }
    public long GetDownLoadBundleSize() => 0;
    /// <summary>Brings nothing, and never calls back: a WebRequest does.</summary>
    public int DownloadResBytesAsync(string downloadUrl, int retryTimes, int requestTimeOut, Action<string, byte[]>? callBack) => 0;
    /// <summary>
    /// DownloadResBytesAsync starts nothing and hands out only 0, so there is nothing to stop.
    /// </summary>
    public void StopDownloadResBytes(int guid) { }

    /// <summary>
    /// Goes by way of UT_ResourceUtils to VersionNoticeUtil, which does the parsing.
    /// </summary>
    public bool TryParseTextureBytes(byte[]? data, out Texture2D? texture) => UT_ResourceUtils.TryParseTextureBytes(data, out texture);

    public bool TryParseSpriteBytes(byte[]? data, out Sprite? sprite) => UT_ResourceUtils.TryParseSpriteBytes(data, out sprite);
}
