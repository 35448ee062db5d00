using System.Diagnostics;
using System.Globalization;
using Client.Content;
using Engine;
using Vexmoor;
using Vexmoor.MuliThreadJobWork;
using Vexmoor.ZkAsset;

namespace Kit.Tests;

/// <summary>
/// A program that fetches a large file for the older resource manager, until it is killed or told to end. The tests run without this; one of them starts it.
/// </summary>
static class DownloadVictim {
    public static readonly TimeSpan LongestLife = 2 * Waiting.Longest;

    static void Main(string[] words) {
        if (words is not [var user, var bundles, var coming, var server, var md5, var length]) return;
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = user });
        (AppConst.ABPath, AppConst.RemotePath) = (bundles, coming);
        VersionManager.Instance.localAppVersion = new("1.0.0.1");
        CdnNetManager.Instance.SetConnectCdnUrl([server]);
        DownloadBufferFactory.Instance.Init();
        RS_JobFileWorker.InitJobSystem();
        ResourceManager.Instance.Downloads.DownLoad(new() {
            name = "film", longName = "film", md5 = md5, len = uint.Parse(length, CultureInfo.InvariantCulture)
        }, AppConst.Common, true, null);
        for (var life = Stopwatch.StartNew(); App.IsStarted; ) {
            if (life.Elapsed > LongestLife) Environment.FailFast("nobody has ended it");
            App.RunFrames(1);
            MuliThreadJobWork.Instance.Update();
            Thread.Sleep(1);
        }
        RS_JobFileWorker.DisposeJobSystem();
    }
}
