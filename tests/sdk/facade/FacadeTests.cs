/*
 * Covers the facade over the platform's services, where answers are turned into records, work is
 * moved to the main thread, hosts are resolved, reports sent and packages updated. Callbacks write
 * into local lists, and App.RunFrames decides when queued work and timers get their turn. Sinks,
 * callbacks and the updater are static, so tests that replace the report functions or the updater
 * put them back in finally. Updater plays the platform's installer: it keeps the listener so that
 * a test can send progress and states itself.
 */
using Client.Sdk;
using Engine;
using Engine.Tests;
using Zk;

namespace Client.Tests.Sdk;

/// <summary>What the platform's services tell the game, and what it does later or elsewhere.</summary>
public sealed class FacadeTests : EngineTest {
    const string Token = "e30.eyJhY2NvdW50X2lkIjoiNzcifQ.x";      // its account is 77

    /// <summary>
    /// The channel may be text or a number, and a missing account_id is read from the token. Code 0
    /// isn't enough for success: without an account in either place the sign-in fails, though the
    /// token is passed on. On an error code with no data, uid and token stay null and the code
    /// reaches the game unchanged.
    /// </summary>
    [Theory]
    [InlineData(0, """{ "account_id": "77", "token": "T", "channel_id": "15", "ban_expires_at": "0" }""", true, "77", "T", 0, 15)]
    [InlineData(0, $$"""{ "token": "{{Token}}", "channel_id": 15 }""", true, "77", Token, 0, 15)]
    [InlineData(0, """{ "token": "T" }""", false, "1", "T", 0, -1)]             // nobody's account
    [InlineData(8007, "", false, null, null, 8007, -1)]                         // the wrong password stays one
    public void Sign_ins_become_records(long code, string data, bool isSuccess, string? uid, string? token, long told, int type) {
        ISDKInterface.LoginCallbackInfo? heard = null;
        QorvSDKProxy._loginCallback = info => heard = info;
        var proxy = new PCSdkWrap();
        proxy.OnLoginCallback(new(code, "", data));
        proxy.UnregisterCallbacks();
        Assert.Equal((isSuccess, uid, token, told, type),
            (heard!.Value.isSuccess, heard.Value.uid, heard.Value.token, heard.Value.code, heard.Value.loginType));
    }

    [Fact]
    public void Work_for_the_main_thread_runs_in_its_time_and_one_fault_stays_one() {
        var heard = new List<string>();
        Loom.Initialize();
        // Queued before the others but due later, so it shows that time and not the order of
        // queueing decides.
        Loom.QueueOnMainThread(() => heard.Add("half a second"), 0.5f);
        Waiting.OnOtherThread(() => {
            Loom.QueueOnMainThread(() => throw new InvalidOperationException("a fault"));
            Loom.QueueOnMainThread(() => heard.Add("now"));
        });
        // The fault was queued ahead of "now", and both are due in this frame. The error goes to
        // the log and the rest of the queue still runs.
        App.RunFrames(1);
        Assert.Equal(["now"], heard);
        Assert.Contains("a fault", TakeError());
        App.RunFrames(60);
        Assert.Equal(["now", "half a second"], heard);
    }

    [Theory]
    [InlineData("10.0.0.1:9000", "10.0.0.1:9000")]
    [InlineData("::1", "::1")]
    [InlineData("[::1]:9000", "[::1]:9000")]
    [InlineData(":9000", ":9000")]
    [InlineData("localhost:9000", "127.0.0.1:9000")]
    [InlineData("", null)]
    public void Hosts_become_addresses(string host, string? address) {
        // Starts with a text that no row expects, so that null as an answer differs from no answer
        // at all. No frame runs, so these hosts must be answered within the call.
        string? found = "nothing";
        HttpDnsUtil.ResolveDomainResultAsync(host, a => found = a);
        Assert.Equal(address, found);
    }

    [Fact]
    public void Reports_are_due_every_few_minutes() {
        var sent = new List<string>();
        QorvSDKUtil.ReportSink = (_, name, _, data) => sent.Add(name + data);
        // Stays at 5 throughout, which is why the size is reported a single time.
        QorvSDKUtil.DownloadedSize = static () => 5;
        try {
            QorvSDKUtil.Instance.InitializeReportTasks();
            // 2020 steps of three frames at 0.1 s make 606 s. Five reports in that time fit one
            // every two minutes, with a few seconds to spare after the last.
            for (int step = 0; step < 2020; step++) {                           // ten minutes, in each third frame as in the game
                App.RunFrames(3, 0.1f);
                QorvSDKUtil.Instance.LoomOnRegisterUpdate();
            }
            Assert.Equal(5, sent.Count(static s => s == """client_fps{"fps_avg":"0"}"""));
            Assert.Single(sent, static s => s == """client_downsize{"downsize":"5"}""");            // the same size isn't told again
        } finally { (QorvSDKUtil.ReportSink, QorvSDKUtil.DownloadedSize) = (null, static () => 0); }
    }

    /// <summary>
    /// Does no work of its own. Cancel throws to show how a fault of the platform reaches the game,
    /// May stands for the permission to install, and Installed keeps the path that was handed over.
    /// </summary>
    sealed class Updater : IApkUpdater {
        public NW_ApkUpdateManager.Listener? Listener;
        public string? Installed;
        public bool May;

        public void Start(string url, string sha256Hex, long minFreeBytes, NW_ApkUpdateManager.Listener listener) => Listener = listener;
        public void Cancel() => throw new IOException("no");
        public bool CanInstall() => May;
        public void OpenInstallPermission() { }
        public void Install(string path) => Installed = path;
        public int GetVersionCode() => 7;
    }

    [Fact]
    public void Updates_tell_their_last_progress_and_never_a_replaced_package() {
        var (updater, heard) = (new Updater(), new List<string>());
        Assert.False(NW_ApkUpdateManager.IsSupported());
        NW_ApkUpdateManager.Updater = updater;
        NW_ApkUpdateManager.SetProgressCallback((got, all) => heard.Add($"{got}/{all}"));
        // The callback launches again from within a failure. States are delivered by frames, so
        // this makes one more failure per frame and no endless recursion; the limit on the count
        // ends it.
        NW_ApkUpdateManager.SetStateCallback((state, more) => {
            heard.Add($"{state} {more}");
            if (state == "FAILED" && heard.Count < 9) NW_ApkUpdateManager.LaunchInstall();       // tries again for ever, but once a frame
        });
        try {
            NW_ApkUpdateManager.LaunchInstall();
            App.RunFrames(2);
            // The first entry comes from the call above, the second from the callback's own
            // launch, a frame later.
            Assert.Equal(["FAILED launch: not READY", "FAILED launch: not READY"], heard);

            NW_ApkUpdateManager.StartUpdate("u", "s");
            var old = updater.Listener!;
            old.onState("READY", "older.apk");          // nobody has heard of it yet
            // Replaces the update before a frame could deliver its READY, so that state must be
            // thrown away. The line after it tests the other case: the old listener speaks up
            // after it was replaced.
            NW_ApkUpdateManager.StartUpdate("u", "s");
            old.onState("READY", "old.apk");
            // Nine reports within one frame are told as the last one, 9/9, and ahead of the state
            // that follows.
            for (int i = 1; i <= 9; i++) updater.Listener!.onProgress(i, 9);
            updater.Listener!.onState("READY", "new.apk");
            // Fills the list beyond the limit in the callback, so the failure of Cancel further
            // down doesn't start another launch.
            heard.AddRange(Enumerable.Repeat("", 9));
            App.RunFrames(2);
            Assert.Equal(["9/9", "READY new.apk"], heard[^2..]);
            Assert.DoesNotContain("READY older.apk", heard);
            // May is still false, so this launch asks for the permission. The next one finds it
            // granted and installs without a state of its own.
            NW_ApkUpdateManager.LaunchInstall();
            updater.May = true;
            NW_ApkUpdateManager.LaunchInstall();
            NW_ApkUpdateManager.Cancel();
            App.RunFrames(1);
            // The exception from Cancel doesn't reach the caller; it becomes a FAILED state with
            // the exception's message.
            Assert.Equal(["PERMISSION_REQUIRED ", "FAILED cancel: no"], heard[^2..]);
            Assert.Equal("new.apk", updater.Installed);
        } finally { NW_ApkUpdateManager.Updater = null; }
    }

    [Fact]
    public void The_record_for_the_operators_log_is_whole_and_the_battery_is_told() {
        Assert.Contains("\"package_game_region\":", QorvSDKUtil.GetSDKTlog());
        var heard = new List<bool>();
        // App.Device is a record, so a copy with another battery replaces it and the other facts
        // stay.
        App.Device = App.Device with { Battery = new(0.5f, false) };
        QorvSDKUtil.RegisterBatteryStateCallback(heard.Add);
        // Both answers are false though the battery doesn't change, so the state is told
        // repeatedly and not just when it differs.
        Assert.True(App.RunUntil(() => heard.Count == 2));
        QorvSDKUtil.UnRegisterBatteryStateCallback();
        Assert.Equal([false, false], heard);
        Assert.Equal(0.5f, QorvSDKUtil.GetBatteryLevel());
    }
}
