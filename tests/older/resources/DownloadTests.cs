/*
 * Tests downloads of the older resource layer against a local server that can be stopped halfway
 * through an answer. A test puts a task into rest, the next answer takes it and waits for it after
 * half its body, and completing the task lets it go on. Meanwhile the test's own RunUntil has to
 * turn, since it updates the job system in each round.
 */
using System.Globalization;
using System.Text;
using Client.Content;
using Engine;
using Engine.Scenes;
using Engine.Tests;
using Vexmoor;
using Vexmoor.Base;
using Vexmoor.MuliThreadJobWork;
using Vexmoor.ZkAsset;
using ZkAsset;

namespace Client.Tests.Older;

/// <summary>Files of the older layer, from a server whose files have as many bytes as their names say.</summary>
public sealed class DownloadTests : EngineTest {
    /// <summary>
    /// The path is static, so Dispose gives it back to later tests.
    /// </summary>
    readonly string before = AppConst.ABPath;
    readonly TestServer server;
    /// <summary>
    /// Answers between their arrival and the end of their head, and the highest count seen. Both
    /// change under the lock on server.
    /// </summary>
    int running, most;
    Task? rest;                                         // until then the next answer stops in its middle

    public DownloadTests() {
        server = new(Answer);
        AppConst.ABPath = TemporaryFolder + "/bundles";
        CdnNetManager.Instance.SetConnectCdnUrl(["http://" + server.Address]);
        DownloadBufferFactory.Instance.Init();
        RS_JobFileWorker.InitJobSystem();
        new SceneObject("Older").Add<ResourceManagerSwitch>();
    }

    public override void Dispose() {
        // The manager and the workers end before the path and the server they use are taken away.
        ResourceManager.Instance.Uninit();
        RS_JobFileWorker.DisposeJobSystem();
        CdnNetManager.Instance.SetConnectCdnUrl(null);
        AppConst.ABPath = before;
        server.Dispose();
        base.Dispose();
    }

    async Task Answer(TestServer.Question question, Stream to) {
        // The digits before the hyphen in the last part of the path: /600000-map gives 600000, and
        // /5 gives 5.
        int length = int.Parse(question.Line.Split(' ')[1].Split('/')[^1].Split('-')[0], CultureInfo.InvariantCulture);
        lock (server) most = Math.Max(most, ++running);
        // Gives requests sent together the time to overlap, so that most can show it.
        await Task.Delay(20);
        await to.WriteAsync(Encoding.ASCII.GetBytes($"HTTP/1.1 200 OK\r\nContent-Length: {length}\r\nConnection: close\r\n\r\n"));
        lock (server) running--;
        byte[] body = new byte[length];
        Array.Fill(body, (byte)'a');
        // Taking the task and clearing the field in one step stops exactly one answer. Tests also
        // read the null as a sign that the server has got this far.
        var rest = Interlocked.Exchange(ref this.rest, null);
        await to.WriteAsync(body.AsMemory(0, length / 2));
        if (rest != null) await rest;
        await to.WriteAsync(body.AsMemory(length / 2));
    }

    static void RunUntil(Func<bool> done) => Assert.True(App.RunUntil(() => {
        MuliThreadJobWork.Instance.Update();
        return done();
    }));

    [Fact]
    public void Small_files_come_eight_at_a_time_and_each_record_hears_of_its_own() {
        var heard = new List<string>();
        // Each file has a length of its own, so contents that went to the wrong record would show.
        List<FileMeta> files = [.. Enumerable.Range(0, 40)
            .Select(i => new FileMeta { name = $"{1000 + i}-lamp", len = (uint)(1000 + i), callback = file => heard.Add(file.name) })];
        ResourceManager.Instance.Downloads.DownLoadFMetas(files, AppConst.Common);
        RunUntil(() => heard.Count == files.Count);
        Assert.All(files, static file => Assert.True(file.loaded && new FileInfo(file.GetLocalPersistentPath()).Length == file.len));
        Assert.InRange(most, 1, 16);                    // of 32 and of 8
    }

    [Fact]
    public void Several_downloads_of_one_file_do_not_spoil_what_a_quick_one_has_brought() {
        const int length = 600_000;
        int ended = 0;
        List<TaskCompletionSource> slow = [new(), new()];
        List<FileMeta> files = [];
        foreach (var one in slow) {                     // both stop in their middle
            rest = one.Task;
            files.Add(Fetch());
            // Without this wait the second task could replace the first before an answer has taken
            // it.
            RunUntil(() => rest == null);
        }
        // The quick download must begin while a slow one already has its file in the cache.
        RunUntil(() => File.Exists(files[0].GetRemoteCachePath()));
        files.Add(Fetch());
        // The null stands for the quick download, which needs no release. After each end the file
        // must have all its bytes, so a slow one that finishes later may not leave it cut or
        // mixed.
        foreach (var one in (TaskCompletionSource?[])[null, .. slow]) {
            one?.SetResult();
            int before = ended;
            RunUntil(() => ended > before);
            Assert.Equal(length, File.ReadAllBytes(files[0].GetLocalPersistentPath()).Count(static letter => letter == 'a'));
        }
        Assert.All(files, static file => Assert.True(file.loaded));

        FileMeta Fetch() {
            // A new record each time, with the same name, so the three downloads share their paths
            // but not their state.
            var meta = new FileMeta { name = $"{length}-map", len = length };
            DLoadingManager.DoWorkOneJob(meta, new() { filename = meta.name }, _ => ended++, true);
            return meta;
        }
    }

    [Fact]
    public void Nothing_comes_once_the_manager_has_ended() {
        string address = $"http://{server.Address}/5";
        bool isTold = false, isOver = false;
        ResourceManager.Instance.DownloadResBytesAsync(address, 1, 5, (_, _) => isTold = true);
        ResourceManager.Instance.Uninit();
        // A second request to the same address serves as a measure: once it is over, the first has
        // had its time too, and five more frames leave room for a late callback.
        CoroutineManager.Instance.StartCoroutineRequestInternal(Tq5WebRequest.DownloadBytesCoroutine([address], (_, _) => isOver = true), false);
        RunUntil(() => isOver);
        App.RunFrames(5);
        Assert.False(isTold);
    }

    [Fact]
    public void Whoever_has_a_job_hears_how_far_it_is() {
        const int length = 300_000;
        var parts = new List<float>();
        var percents = new List<int>();
        int bytes = 0;
        var file = new FileMeta { name = $"{length}-map", len = length };
        var job = DLoadingManager.DoWorkOneJob(file, new() { filename = file.name }, null, true)!;
        // Kept now, because the job object is used again later and then has another number.
        int number = job.m_iGuid;
        ResourceManager.Instance.RegisterDownloadProcessEvent(job.m_iGuid, (_, part, count) => {
            parts.Add(part);
            bytes += count;
        });
        ResourceManager.Instance.Downloads.RegisterInvokeCall(job, percents.Add);
        RunUntil(() => percents.Contains(100));
        // Each count is what came since the last call, so they add up to the length, while the
        // parts grow to 1.
        Assert.Equal((length, 1f), (bytes, parts[^1]));
        Assert.Equal(parts.Order(), parts);
        Assert.Equal(100, Assert.Single(percents, static percent => percent == 100));
        var next = DLoadingManager.DoWorkOneJob(file, new() { filename = file.name }, null, true)!;
        Assert.True(next == job && next.m_iGuid != number);         // its record serves again, and whoever listened to it hears nothing of that
    }

    /// <summary>As a panel that is opened once more.</summary>
    [Fact]
    public void Whoever_asks_for_a_film_that_is_on_its_way_hears_how_far_it_is() {
        var slow = new TaskCompletionSource();
        int ended = 0;
        for (int i = 0; i < 2; i++) {
            // A list for each round: the second one asks while the first download is held, and
            // must hear of it through its own callback.
            var percents = new List<int>();
            ResourceManager.Instance.OnLoadCdnFileToPath("600000-film", TemporaryFolder, percents.Add, _ => ended++, null);
            RunUntil(() => {
                // Each answer clears rest, so it is set again in every round. All share one task,
                // which a single SetResult releases, and a percentage between 0 and 100 stays
                // visible while the body is held at half.
                rest ??= slow.Task;                     // also for the question how long it is
                return percents.Exists(static percent => percent is > 0 and < 100);
            });
        }
        slow.SetResult();
        RunUntil(() => ended == 2);
    }
}
