/*
 * Gives derived tests a release on disk, two addresses to fetch it from and short calls that drive
 * the shared ResourceManager. A test has Release write bundles and return a manifest, hands that
 * to Start, then calls Load, which pumps the manager through Go until its callback has run. The
 * manager and its settings are static, so the constructor points them at the test's folder and
 * Dispose undoes that.
 */
using System.Text;
using Builder;
using Client.Content;
using Delivery;
using Engine;
using Engine.Assets;
using Vexmoor;
using Vexmoor.MuliThreadJobWork;
using Vexmoor.ZkAsset;
using ZkAsset;

namespace Kit.Tests;

/// <summary>Releases for the older resource manager on two servers, and the manager that fetches them.</summary>
public abstract class OlderTest : DownloadTest {
    /// <summary>
    /// Field initialisers run before the constructor bodies, so these hold the paths from before
    /// the test changed them.
    /// </summary>
    readonly string before = AppConst.ABPath, remoteBefore = AppConst.RemotePath, streamBefore = AppConst.StreamABPath;
    readonly PatchKeys keys = new();
    protected readonly string Platform;

    protected static ResourceManager Manager => ResourceManager.Instance;

    protected OlderTest() {
        AppConst.UseResources = false;
        AppConst.ABPath = Directory.CreateDirectory(Folder + "/user/abs").FullName;
        AppConst.RemotePath = Folder + "/user/coming";
        AppConst.StreamABPath = Directory.CreateDirectory(Folder + "/abs").FullName;
        Platform = Folder + "/delivery/android";
        keys.WritePublicHalf(Folder);
        VersionManager.Instance.localAppVersion = new("1.0.0.1");
        CdnNetManager.Instance.SetConnectCdnUrl([First.Address, Second.Address]);
    }

    /// <summary>
    /// Uninit comes first, while the paths still point at this test's folders. Static settings left
    /// as they are would carry over into the next test.
    /// </summary>
    public override void Dispose() {
        Manager.Uninit();
        (AppConst.ABPath, AppConst.RemotePath, AppConst.StreamABPath) = (before, remoteBefore, streamBefore);
        AppConst.UseResources = true;
        CdnNetManager.Instance.SetConnectCdnUrl(null);
        VersionManager.Instance.localAppVersion = default;
        base.Dispose();
    }

    protected static byte[] Bundle(string name, params (string Name, string Text)[] texts) {
        var writer = new BundleWriter(name);
        foreach (var (asset, text) in texts) writer.Add(asset, asset, typeof(TextAsset), Encoding.UTF8.GetBytes(text));
        var made = new MemoryStream();
        writer.Save(made);
        return made.ToArray();
    }

    protected ResourceManifest Release(string version, string greeting = "hello", string? first = null) {
        var release = new OlderRelease(Platform, keys);
        if (first != null)                              // equal files, of which the package has one
            foreach (var (slot, name) in new[] { ("common", first), ("korean", first + ".korean") })
                release.Add(slot, name, Bundle(first, (first + ".bytes", "iron")));
        release.Add("common", "letters", Bundle("letters", ("letter.bytes", greeting)), "paper");
        release.Add("common", "paper", Bundle("paper", ("paper.bytes", "white")));
        // Both greeting bundles use the same asset name with different texts, so the text that
        // loads tells which language was chosen.
        release.Add("english", "greeting.english", Bundle("greeting", ("greeting.bytes", "welcome")));
        release.Add("korean", "greeting.korean", Bundle("greeting", ("greeting.bytes", "eoseo oseyo")));
        return release.Write(version);
    }

    /// <summary>
    /// The condition is asked after the manager's three steps, so it sees what that pass completed.
    /// </summary>
    protected static void Go(Func<bool> until) => Run(() => {
        Manager.PreUpdate();
        Manager.Update(Time.RealDelta);
        Manager.UpdateEnd();
        return until();
    });

    protected static void Start(ResourceManifest manifest) {
        Manager.Init();
        Manager.SetManifest(manifest);
        manifest.SetCurrentLanguage("english");
    }

    /// <summary>
    /// The callback decodes the bytes before the handle is recycled. Null means that the data
    /// object was no byte array; isDone is kept apart so that this also ends the wait.
    /// </summary>
    protected string? Load(string name) {
        string? text = null;
        bool isDone = false;
        var handle = Manager.AsyncLoadAsset(name, callback: found => {
            text = found.GetProviderDataById(found.CurProviderPoint)!.GetDataObject() is byte[] bytes ? Encoding.UTF8.GetString(bytes) : null;
            isDone = true;
        });
        Assert.False(handle.IsMiss(), string.Join('\n', Errors));
        Go(() => isDone);
        Assert.True(ResHandlerPool.Instance.RecycleProvider(handle.CurProviderPoint));
        return text;
    }
}
