using System.Collections;
using Builder;
using Client.Content;
using Client.Game;
using Delivery;
using Engine;
using Engine.Scenes;

namespace Kit.Tests;

/// <summary>A small game as players have it, a server with two patches for it, and a launcher that can be started again and again.</summary>
public abstract class UpdateTest : ResourceTest {
    const string Screen = """
        { "components": [ { "type": "LauncherUIPanel", "msgBoxPanelGo": "#box", "msgBoxPanel": { "txtMsg": "#text" } } ],
          "children": [ { "id": "box", "components": [ { "type": "UIRect" } ],
                          "children": [ { "id": "text", "components": [ { "type": "UIRect" }, { "type": "Label" } ] } ] } ] }
        """;

    readonly Queue<string> last = new();                // of all lines of the log, for what went wrong

    internal readonly DeliveryServer Server;
    internal readonly DeliveryTree Tree;
    Starter? starter;

    protected UpdateTest() {
        Log.Written += (text, _, _) => {
            lock (last) {
                last.Enqueue(text);
                if (last.Count > 25) last.Dequeue();
            }
        };
        Directory.CreateDirectory(Folder + "/delivery");
        Server = new(Folder + "/delivery");
        Tree = new(Folder + "/delivery", zone: LauncherConfig.ZoneName) { Servers = [Server.Address] };
        Put("builtin/AppVersion.txt", "1.1");
        Put("game/startup_bundle/LauncherUIPanel.object.json", Screen);
        Put("game/harbour/song.txt", "la la");
        Put("game/@120-lighthouse/log.txt", "all quiet");
        Publish("shipped");
        Copy(Folder + "/out", Folder + "/shipped");
        for (uint patch = 1; patch <= 2; patch++) {
            Publish("patch " + patch);
            new PatchBuild(Tree, new PatchKeys(), ShippedContent.Of(Folder + "/shipped"), Folder + "/out").Write(patch);
        }
        Directory.Delete(Folder + "/out", true);
        Directory.Move(Folder + "/shipped", Folder + "/out");
        LauncherConfig.UpdateBuildConfig("content_server", Server.Address);
        foreach (string key in (string[])["JobMaxRetry", "DownloadTryCount"]) LauncherConfig.UpdateBuildConfig(key, "1");
        SetPatience(10);
        Complaints.Clear();
    }

    /// <summary>How many seconds a server may say nothing. Also a right one is slow on a busy machine, so only tests of silence are short of it.</summary>
    protected static void SetPatience(int seconds) {
        foreach (string key in (string[])["ConnectionTimeoutSeconds", "ReadTimeoutSeconds"]) LauncherConfig.UpdateBuildConfig(key, $"{seconds}");
    }

    public override void Dispose() {
        Leave();
        RS_JobFileWorker.DisposeJobSystem();
        LauncherUIProxy.Handler = null;
        base.Dispose();
        Server.Dispose();
        DownloadConst.Reload();
    }

    /// <summary>Builds the game that players install. Each version has its own sign, and a cargo that is fetched in pieces.</summary>
    protected void Publish(string sign) {
        Put("game/harbour/sign.txt", sign);
        var cargo = new byte[300_000];
        new Random(sign.Length + sign[^1]).NextBytes(cargo);
        Put("game/harbour/cargo.bytes", cargo);
        Assert.Empty(Build());
        ContentTree.Write(Folder + "/out");
    }

    protected static void Copy(string from, string to, string which = "*") {
        Directory.CreateDirectory(to);
        foreach (string file in Directory.GetFiles(from, which, SearchOption.AllDirectories)) {
            string target = Path.Combine(to, Path.GetRelativePath(from, file));
            Directory.CreateDirectory(Path.GetDirectoryName(target)!);
            File.Copy(file, target, true);
        }
    }

    /// <summary>From now on the server has this patch, or says that it has none.</summary>
    protected void Offer(int patch) {
        Tree.WriteFeed($"1.1.{patch}", File.ReadAllText(Path.Combine(Folder, "out", ContentTree.DigestFile)).Trim());
        string feed = Path.Combine(Folder, "delivery/android/rodavadezov2689684/na-full-en-r1/clientconfig.json");
        string text = File.ReadAllText(feed).Replace($"\"{Product.Identifier}\"", $"\"{App.Options.Identifier}\"");
        File.WriteAllText(feed, patch > 0 ? text : text.Replace("\"enable_update\": true", "\"enable_update\": false"));
    }

    // ---- the launcher ----

    /// <summary>How the update ended; none while it runs, or when the player has quit.</summary>
    protected (bool Success, AbortPipelineErrorCode Error)? Ended => starter!.Ended;

    /// <summary>As if the program had just been started, unless it comes out of the game.</summary>
    protected void StartLauncher(bool isFirst = true) {
        if (isFirst) {
            Leave();
            RuntimeConst.SetFolders(Vfs, Folder + "/patch");
        }
        GameVersionProxy.SetImplementHandler(new Version());
        starter = new SceneObject("Launcher").Add<Starter>();
    }

    protected void Leave() {
        if (starter.Alive()) starter.SceneObject.DestroyNow();
        LauncherDownloader.Instance.Uninit();
        Resources.ClearAllHandles();
        Resources.Uninit();
        PatchedCache.Instance.Uninit();
        DynamicResManager.Instance.Uninit();
        DownloadManager.Instance.Uninit();
    }

    protected void RunToEnd() => Assert.True(App.RunUntil(() => Ended != null), "the update doesn't end: " + Last);

    protected string Last { get { lock (last) return string.Join('\n', last); } }

    /// <summary>Waits for a box, and gives the key of its text.</summary>
    protected string Question() {
        Assert.True(App.RunUntil(static () => Box is { Active: true }), "nothing is asked: " + Last);
        string text = Panel!.MsgBoxPanel.TxtMsg!.Text;
        string[] keys = [
            "PATCH_DOWNLOAD_FILE_ERROR", "PATCH_LOAD_REMOTE_CONFIG_ERROR", "PATCH_ABORT_ERROR",
            "PATCH_ERROR_AND_SKIP_TIPS", "PATCH_REPAIR_CLIENT_TIPS", "PATCH_BUILD_CHECK_SUM_REMOTE_ERROR"
        ];
        return Array.Find(keys, key => LauncherLanguage.Get(key) == text) ?? text;
    }

    protected static void Answer(bool ok) { if (ok) Panel!.OnOkClick(); else Panel!.OnCancelClick(); }

    protected static LauncherUIPanel? Panel => LauncherUIProxy.Handler as LauncherUIPanel;
    static SceneObject? Box => Panel?.MsgBoxPanelGo;

    /// <summary>What the game shows after its start.</summary>
    protected string Sign() {
        Leave();
        Restart();
        string sign = Resources.LoadStringFromFile("sign.txt");
        var cargo = new byte[300_000];
        new Random(sign.Length + sign[^1]).NextBytes(cargo);
        Assert.True(cargo.AsSpan().SequenceEqual(Resources.LoadByteFromFile("cargo.bytes")), $"the cargo doesn't belong to \"{sign}\"");
        Assert.Equal("la la", Resources.LoadStringFromFile("song.txt"));
        return sign;
    }

    sealed class Version : GameVersion {
        public override void LoadVersion() {
            (LocalEngineVersion, LocalGameVersion, LocalPatchVersion) = (1, 1, 0);
            (RemoteGameVersion, RemotePatchVersion) = (0, 0);
        }
    }

    sealed class Starter : Component {
        public (bool, AbortPipelineErrorCode)? Ended;

        protected override void OnCreated() => StartRoutine(Run());
        protected override void OnUpdate() => LauncherDownloader.Instance.Update();

        IEnumerator Run() {
            yield return AndroidQaCdnUpdates.Prepare();
            if (AndroidQaCdnUpdates.PreparedConfig == null) Ended = (false, AbortPipelineErrorCode.PATCH_LOAD_REMOTE_CONFIG_ERROR);
            else if (!AndroidQaCdnUpdates.HasServer) Ended = (true, AbortPipelineErrorCode.None);
            else new Tq5LauncherPipeline { CoroutineProxy = this }.Start((success, error) => Ended = (success, error));
        }
    }
}
