/*
 * Checks that code which asks again from inside its own answer is neither answered at once, which
 * would nest without end, nor forgotten. The first test goes through a table of requests that
 * can't succeed and counts answers frame by frame. The second does the same for queues of work,
 * with a round of each in place of the frame. In both, a local function adds itself again up to a
 * limit, so a wrong order shows as a wrong count and not as a hang.
 */
using System.Numerics;
using Client.Audio;
using Client.Base;
using Client.Content;
using Client.Game;
using Client.Navigation;
using Client.Net;
using Client.Sdk;
using Client.Stage;
using Engine;
using orvel.libvlc.Core;
using Vexmoor.CustomScene.Runtime;
using Vexmoor.DOTSAnimation;
using Vexmoor.Tidecore;
using Zk;
using ZkAsset;

namespace Client.Tests;

/// <summary>Whoever asks again as soon as the answer comes, be it work for the next frame or a refusal.</summary>
public sealed class AnswerTests : GameTest {
    /// <summary>
    /// One loader for all repeats, so that the second request meets whatever the first left in it.
    /// </summary>
    static readonly AsyncLoader clips = new();
    static readonly SubsceneDataManager pieces = new();

    /// <summary>
    /// Each entry starts one request that is bound to be refused and passes the refusal on,
    /// whatever its arguments. It must call back exactly once per request, or the count in the test
    /// is off.
    /// </summary>
    static readonly Dictionary<string, Action<Action>> asks = new() {
        ["an asset"] = again => NewResourceManager.Instance.AsyncLoadAsset("nothing.txt", _ => again()),
        ["a template"] = again => NewResourceManager.Instance.AsyncLoadAsset("nothing.prefab", _ => again()),
        ["an asset by number"] = again =>
            UT_ResourceLoadManager.Instance.LoadUObjectToIDWithTagNoDelay("nothing.txt", LoadType.Asset, _ => again(), LoadGroupTag.Default),
        ["a package that there isn't"] = again => Group(["nothing"], again),
        ["no package at all"] = again => Group([], again),
        ["a file"] = again => DownloadManager.Instance.ReqDownCdnFiles("nothing.txt", null, _ => again()),
        ["new code"] = again => new TidecorePipeline().Start(_ => again()),
        ["a clip"] = again => clips.LoadDataAsync("nothing", _ => again()),
        ["a bank"] = again => AD_WwiseManager.Instance.LoadBankAsync("Nothing.bnk", null, (_, _) => again()),
        ["a service"] = again => ZkHttp.Get("https://nowhere.example", null, _ => again()),
        ["a place"] = WS_WorldStreamProxy.WaitForPlace,
        ["a piece of a world"] = again => pieces.Load("nothing", 0, _ => again()),
        ["an effect"] = again => RD_Utils.AllocGfx("nothing", (_, _) => again(), 0),
        ["a way"] = again => PF_AStar.Instance!.FindPathAsync(Vector3.Zero, Vector3.One, (_, _, _) => again()),
        ["a login"] = again => HttpNetworkManager.Instance.RequestRecoveryOfficialSdkTicket("", "", (_, _) => again()),
        ["notices"] = again => VersionNoticeUtil.ShowNoticeList(null, null, _ => again()),
        ["a notice"] = again => VersionNoticeUtil.ShowNoticeContent(new(), null, null, _ => again()),
        ["the operators"] = again => GMTManager.Instance.Get(null, (_, _) => again()),
        ["a blurred picture"] = again => CaptureBlurManager.Instance.DrawCurrentFrame(1, false, _ => again())
    };

    static void Group(string[] packages, Action again) {
        // Registered before the start, as the refusal comes within the call. Two of the callbacks
        // lead to the same action, so just one of them may fire.
        DynamicResManager.Instance.RegisterActionCallBack(_ => again(), null, null, null, _ => again());
        DynamicResManager.Instance.StartDownloadDynamicGroup(1, packages, false);
    }

    [Fact]
    public void Who_is_refused_and_asks_again_gets_the_next_answer_in_the_next_frame() {
        NewResourceManager.Instance.Init();
        var wrong = new List<string>();
        foreach (var (name, ask) in asks) {
            int answers = 0;
            // The first three answers ask again and the fourth stops, which leaves nothing waiting
            // for the next entry.
            void Again() { if (++answers < 4) ask(Again); }
            ask(Again);
            var each = new List<int> { answers };
            for (int i = 0; i < 3; i++) { App.RunFrames(1); each.Add(answers); }
            // The first answer comes within the call and the others one per frame. Answers nested
            // in each other would give 1 4 4 4 or 4 4 4 4. Failures are gathered, so one entry
            // doesn't hide the rest.
            if (!each.SequenceEqual([1, 2, 3, 4])) wrong.Add($"{name}: {string.Join(' ', each)}");
        }
        Assert.Equal([], wrong);
        Errors.Clear();
        NewResourceManager.Instance.Uninit();
    }

    [Fact]
    public void Work_that_adds_itself_waits_for_the_next_round() {
        var old = Vexmoor.ZkAsset.ResourceManager.Instance;
        var films = EngineMainThreadDispatcher.Instance;
        (string, Action<Action>, Action)[] queues = [
            ("old resources", Vexmoor.ZkAsset.ResourceManager.RunInMainThread, old.UpdateMainThread),
            ("films", films.Enqueue, () => App.RunFrames(1)),
            ("pings", again => LC_PingHelper.StartPing("nowhere.example", -1, (_, _) => again()), LC_PingHelper.UpdateLogic)
        ];
        foreach (var (name, add, round) in queues) {
            int runs = 0;
            // A queue that runs until it is empty stops at 1000 here and fails the check, instead
            // of never coming back.
            void Again() { if (++runs < 1000) add(Again); }
            add(Again);
            round();
            Assert.Equal((name, 1), (name, runs));
            round();
            Assert.Equal((name, 2), (name, runs));
            // One run is still waiting in the queue; with the limit reached, it won't add itself
            // again when a later round gets to it.
            runs = 1000;
        }
        LC_PingHelper.ClearAll();
    }
}
