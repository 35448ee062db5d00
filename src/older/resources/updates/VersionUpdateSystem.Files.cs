using System.Collections;
using System.Globalization;
using System.Text.Json;
using Client.Content;
using Engine;
using Engine.Net;
using Tq5.Security;
using Vexmoor.ZkAsset;
using ZkAsset;

namespace Vexmoor;

// What is new comes beside what is there. The manifests take their place last, so a run that breaks off leaves the old version whole.
public sealed partial class VersionUpdateSystem {
    const string Signature = ".sig";
    const long AskFrom = 1 << 20;

    bool status;                                        // the download may begin

    IEnumerator Update() {
        List<VersionInfo>? chain = null;
        yield return AnalyzeUpdateInfo(list => chain = list);
        if (chain is not { Count: > 0 }) {              // no good list, or one that has nothing newer
            Finish();
            yield break;
        }
        Dictionary<string, List<VersionData>>? content = null;
        yield return ReqManifestPatchInfo(chain, lists => content = lists);
        List<VersionUpdateInfo.DownloadRange>? plan = null;
        long total = 0;
        if (content != null)
            try { plan = VersionUpdateInfo.MergeDownLoadData(chain, content, out total); } catch (InvalidDataException e) {
                Fail(UpdateState.ReqManifestInfo, e.Message);
            }
        if (plan is { Count: 0 }) Fail(UpdateState.WaitForDown, $"the lists of version {waitUpdateVersion.GetShowVersion()} have no files");
        if (plan is not { Count: > 0 }) {
            Finish();
            yield break;
        }
        Announce(UpdateState.WaitForDown);
        if (total >= AskFrom) yield return Ask(total);
        yield return ReqVersionPackageData(plan, total);
        if (ErrorState == UpdateState.None) ApplyVersion(plan);
        Finish();
    }

    // The signed list of versions, from the first server that has a good one.
    IEnumerator AnalyzeUpdateInfo(Action<List<VersionInfo>> found) {
        while (true) {
            string url = $"{CdnNetManager.Instance.GetPlatformCdnUrl()}/{waitUpdateVersion.GetShowVersion()}/{AppConst.PatchTree}";
            Announce(UpdateState.ReqVersionTree);
            using var list = new WebRequest(url) { TimeoutSeconds = TimeOut };
            using var signature = new WebRequest(url + Signature) { TimeoutSeconds = TimeOut };
            list.Send();
            signature.Send();
            yield return list;
            yield return signature;
            string fault = list.Error ?? signature.Error ?? "";
            if (fault.Length == 0)
                try {
                    if (!RsaPkcs1Sha256.Verify(PatchKey.Get(), list.Bytes, signature.Bytes)) throw new InvalidDataException("it is not signed by us");
                    Announce(UpdateState.AnalyzeInfo);
                    found(VersionUpdateInfo.AnalyzeVersionInfo(list.Text!, VersionManager.Instance.localAppVersion, waitUpdateVersion));
                    yield break;
                } catch (Exception e) when (e is InvalidDataException or JsonException) { fault = e.Message; }
            GS_Debug.LogError("{0} On Error: {1}", url, fault);
            if (!CdnNetManager.Instance.OnNetUnReachable()) continue;
            Fail(UpdateState.ReqVersionTree, "no server has a good " + AppConst.PatchTree);
            yield break;
        }
    }

    // The lists of files of all versions on the way. Their checksums stand in the signed list.
    IEnumerator ReqManifestPatchInfo(List<VersionInfo> chain, Action<Dictionary<string, List<VersionData>>> found) {
        Announce(UpdateState.ReqManifestInfo);
        var content = new Dictionary<string, List<VersionData>>();
        int left = chain.Sum(static version => version.patch.Length);
        string fault = "";
        foreach (var version in chain) {
            content[version.version] = [];
            foreach (var patch in version.patch) {
                var list = new FileMeta {
                    name = patch.md5 + ".list", longName = patch.md5, md5 = patch.md5, len = (uint)patch.offset, version = version.version
                };
                list.SetLocalPathPrefix(Path.Combine(AppConst.ExternalDataPath, "ResUpdate"));
                string url = $"{CdnNetManager.Instance.GetPlatformCdnUrl()}/{FileNames.Check(version.version)}/{patch.md5}";
                Add(RS_JobWorkerResource.DownLoad(list, new() { url = url }, OnDownLoadVersionInfo));
            }
        }
        while (left > 0) yield return null;
        if (fault.Length > 0) Fail(UpdateState.ReqManifestInfo, fault); else found(content);

        void OnDownLoadVersionInfo(FileMeta list) {
            left--;
            try {
                if (!list.loaded) throw new InvalidDataException("it didn't come");
                content[list.version].AddRange(VersionUpdateInfo.OnReadPatchByteInfo(File.ReadAllBytes(list.GetLocalPersistentPath())));
            } catch (Exception e) when (e is InvalidDataException or IndexOutOfRangeException or IOException) {
                fault = $"the list {list.md5} of version {list.version} is no good: {e.Message}";
            }
        }
    }

    void Add(JobDownloadFile? job) {
        if (job == null) return;
        jobs.Add(job.CallOff);
        MuliThreadJobWork.MuliThreadJobWork.Instance.AddJob(job, true);
    }

    // Much is fetched only when the player says so, who is told when the disk is full or the connection costs money.
    IEnumerator Ask(long total) {
        status = false;
        string megabytes = (total / 1024f / 1024).ToString("F1", CultureInfo.InvariantCulture);
        ErrorEvent.Tell(UpdateState.PatchDownLoadTips, () => CheckDeviceDiskSpaceAvailable(total), [megabytes]);
        while (!status) yield return null;
    }

    /// <summary>Asks the player when the disk hasn't that many bytes left, and goes on with <see cref="CheckNetStatus"/>.</summary>
    public void CheckDeviceDiskSpaceAvailable(long requiredSpaceBytes) {
        if (CheckDiskSpaceAvailable(requiredSpaceBytes)) CheckNetStatus(); else ErrorEvent.Tell(UpdateState.DiskSpaceError, CheckNetStatus, null);
    }

    /// <summary>True also when the disk doesn't tell.</summary>
    public bool CheckDiskSpaceAvailable(long requiredSpaceBytes) => DiskSpaceUtils.IsEnoughDiskSpaceAvailable((ulong)Math.Max(requiredSpaceBytes, 0), 0, true);

    /// <summary>Lets the download begin; over a connection that costs money, when the player says so.</summary>
    public void CheckNetStatus() {
        if (App.Network == NetworkKind.Mobile) ErrorEvent.Tell(UpdateState.WiFiTips, () => status = true, null); else status = true;
    }

    /// <summary>A desktop has no storage apart: it is the folder of what the game writes.</summary>
    public static string GetAndroidExternalStoragePath() => Folders.Persistent;

    /// <summary>The drive that a path begins with; none when there is no such drive.</summary>
    public static DriveInfo? GetDriveFromPath(string path) {
        try {
            string root = NameOf(Path.GetPathRoot(Path.GetFullPath(path))!);
            return Array.Find(DriveInfo.GetDrives(), drive => NameOf(drive.RootDirectory.FullName).Equals(root, StringComparison.OrdinalIgnoreCase));
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException or ArgumentException) {
            Log.Warning($"The drive of \"{path}\" is unknown: {e.Message}");
            return null;
        }

        static string NameOf(string root) => root.TrimEnd('/', '\\');
    }

    IEnumerator ReqVersionPackageData(List<VersionUpdateInfo.DownloadRange> plan, long total) {
        Announce(UpdateState.Downloading);
        int left = plan.Sum(static range => range.Files.Count);
        long done = 0, told = 0;
        double toldAt = Time.Real;
        int mine = runs;
        // The server in use may have changed while the player read the question.
        foreach (var (source, files) in plan)
            Add(RS_JobWorkerResource.DownLoad(source with { url = VersionUpdateInfo.PackageUrl(source.filename!) }, files, OnFile, false));
        while (left > 0) {
            Report();
            yield return pause;
        }
        Report();

        void Report() {
            float speed = (done - told) / 1024f / Math.Max(0.1f, (float)(Time.Real - toldAt));
            (told, toldAt) = (done, Time.Real);
            UpdatingEvent.Tell(speed, done / 1024f, total / 1024);
        }
        void OnFile(FileMeta file) {
            if (mine != runs) return;
            left--;
            if (file.loaded) done += file.len; else Fail(UpdateState.VerifyFailed, $"{file.name} of version {file.version} didn't come");
        }
    }

    // Manifests, and bundles that are opened before there is one, are looked for by their plain names.
    void ApplyVersion(List<VersionUpdateInfo.DownloadRange> plan) {
        Announce(UpdateState.SaveInfo);
        try {
            FileSwitch.Replace([.. plan.SelectMany(static range => range.Files)
                .Where(static file => AppConst.PreLoadBundle.Contains(file.name) || file.name.EndsWith(AppConst.BundleManifestExt, StringComparison.Ordinal))
                .Select(static file => (file.GetLocalPersistentPath(), file.name))]);
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            Fail(UpdateState.SaveInfo, e.Message);
            return;
        }
        VersionManager.Instance.localAppVersion = waitUpdateVersion;
        VersionManager.Instance.DoSaveVersion();
        if (ResourceManager.Instance.IsInited) ResourceManager.Instance.StartDownManifest(true, null);
    }
}
