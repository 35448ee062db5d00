/*
 * Fetches files out of one package from two local servers that can be told to misbehave, and
 * checks what lands on the disk, how each file is reported and which server was asked. Records
 * describes the files, Begin hands them to one of three ways of downloading, and Fetch does both
 * the starting and the waiting. The callbacks write name and error into a shared queue, which the
 * assertions read afterwards. Tests that set retries, patience or faults do so before Begin, since
 * the jobs run under those settings.
 */
using System.Collections.Concurrent;
using Client.Content;
using Delivery;
using Vexmoor.Base;
using Vexmoor.MuliThreadJobWork;

namespace Kit.Tests;

/// <summary>Files come whole, whatever goes wrong on their way, and whoever waits for one hears of its end once.</summary>
public sealed class JobTests : DownloadTest {
    /// <summary>
    /// Holds one entry for each callback, so a file that is reported twice shows up as a name too
    /// many when the names are compared.
    /// </summary>
    readonly ConcurrentQueue<(string Name, EDownloadError Error)> ends = [];

    public enum Kind { OneAfterAnother, Apart, InPieces }

    /// <summary>
    /// The layouts differ in their gaps. In the first, a/one ends at 71,000, where the empty file
    /// and a/two begin, and b/three follows after a small gap. In the second the gaps are wide and
    /// two files share the byte at 100,000. The last is one file that doesn't start at the
    /// beginning of the package.
    /// </summary>
    List<PatchMeta> Records(Kind kind) => kind switch {
        Kind.OneAfterAnother => [Record("a/one", 1000, 70_000), Record("a/none", 71_000, 0), Record("a/two", 71_000, 1), Record("b/three", 80_000, 200_000)],
        Kind.Apart => [
            Record("a/one", 1000, 70_000), Record("a/none", 71_000, 0), Record("a/two", 100_000, 1), Record("a/twin", 100_000, 1),
            Record("b/three", 200_000, 200_000)
        ],
        _ => [Record("large", 5, 399_000)]
    };

    /// <summary>
    /// The records must be in the order of their offsets, since the first and the last one set the
    /// bounds of the source. For InPieces just the first record is used.
    /// </summary>
    void Begin(Kind kind, List<PatchMeta> records) {
        void End(DownloadMeta file) => ends.Enqueue((file.FileName, file.GetErrorType()));
        if (kind == Kind.InPieces) {
            // With this size the 399,000 bytes of the large record make four pieces, three of
            // 100,000 and one of 99,000.
            DownloadConst.ChunkSize = 100_000;
            new LargeFileDownload(records[0], true, null, End).Start();
            return;
        }
        var files = records.ConvertAll(static record => {
            var file = new DownloadMeta();
            file.Init(record);
            return file;
        });
        // The source spans from the first byte of the first record to the last byte of the last,
        // gaps included. For OneAfterAnother that is 80,000 + 200,000 - 1000 = 279,000 bytes.
        var source = new RemoteMeta { filename = Package, offset = records[0].Offset, size = records[^1].Offset + records[^1].FileSize - records[0].Offset };
        MuliThreadJobWork.Instance.AddJob(kind == Kind.Apart
            ? RS_JobFileWorker.DownLoadFromMultiRange(source, files, End)!
            : RS_JobFileWorker.DownLoad(source, files, End, true)!, true);
    }

    void Fetch(Kind kind, List<PatchMeta> records) {
        // Entries of an earlier fetch would otherwise count towards this one and end the wait too
        // soon.
        ends.Clear();
        Begin(kind, records);
        Run(() => ends.Count >= records.Count);
    }

    /// <summary>
    /// Pairs each fault with each way of downloading. The faults come from the enum itself, so a
    /// new one is tested without a change here.
    /// </summary>
    public static IEnumerable<object[]> Faults =>
        from fault in Enum.GetNames<DeliveryFault>()
        from kind in Enum.GetValues<Kind>()
        select new object[] { fault, kind };

    [Theory]
    [MemberData(nameof(Faults))]
    public void What_one_server_does_wrong_the_next_one_makes_good(string how, Kind kind) {
        var fault = Enum.Parse<DeliveryFault>(how);
        // With these faults the client moves on when its patience runs out, so that is shortened
        // to keep the test quick.
        if (fault is DeliveryFault.Silence or DeliveryFault.SilentBody or DeliveryFault.Trickle) SetPatience(2);
        First.Misbehave(fault);
        var records = Records(kind);
        Fetch(kind, records);
        Assert.All(ends, static end => Assert.Equal(EDownloadError.NoError, end.Error));
        Assert.Equal(records.Select(static record => record.FileName).Order(), ends.Select(static end => end.Name).Order());
        Assert.All(records, AssertIsHere);
        // Under None and Endless the first server's answer is good enough. Under any other fault
        // the second server has to make up for it with a single answer.
        Assert.Equal(fault is DeliveryFault.None or DeliveryFault.Endless ? 0 : 1, Second.Answered);
    }

    [Fact]
    public void Large_files_that_one_server_has_wrong_leave_it_together() {
        First.Misbehave(DeliveryFault.WrongBytes);
        PatchMeta[] files = [.. Enumerable.Range(0, 4).Select(i => Record("large" + i, i * 100_000, 100_000))];
        foreach (var file in files) Begin(Kind.InPieces, [file]);
        Run(() => ends.Count == files.Length);
        Assert.All(files, AssertIsHere);
        // Four files of one piece each may cost the bad server four answers at most, so none of
        // them can be tried there again and again.
        Assert.InRange(First.Answered, 1, files.Length);
    }

    [Theory]
    [InlineData(nameof(DeliveryFault.NotFound), Kind.OneAfterAnother, EDownloadError.RetryFailed)]
    [InlineData(nameof(DeliveryFault.Silence), Kind.Apart, EDownloadError.RetryFailed)]
    [InlineData(nameof(DeliveryFault.SilentBody), Kind.InPieces, EDownloadError.RetryFailed)]
    [InlineData(nameof(DeliveryFault.WrongBytes), Kind.OneAfterAnother, EDownloadError.ChecksumError)]
    [InlineData(nameof(DeliveryFault.WrongBytes), Kind.InPieces, EDownloadError.ChecksumError)]
    public void When_no_server_helps_everybody_hears_why(string how, Kind kind, EDownloadError error) {
        DownloadConst.JobMaxRetry = 1;
        SetPatience(1);
        First.Misbehave(Enum.Parse<DeliveryFault>(how));
        Second.Misbehave(Enum.Parse<DeliveryFault>(how));
        var records = Records(kind);
        Fetch(kind, records);
        Assert.Contains(error, ends.Select(static end => end.Error));
        // A file may end with the plain failure instead of the expected error, but at least one
        // has to name the cause. The empty file needs no bytes and may end in any way.
        Assert.All(ends, end => Assert.True(end.Error is EDownloadError.RetryFailed || end.Error == error || end.Name == "a/none", $"{end}"));
        Assert.Empty(Directory.GetFiles(Folder + "/patch", "*", SearchOption.AllDirectories)
            .Where(static path => !path.EndsWith("none", StringComparison.Ordinal)));
    }

    [Theory]
    [InlineData(Kind.OneAfterAnother)]
    [InlineData(Kind.Apart)]
    public void One_file_that_nobody_has_right_holds_up_no_other(Kind kind) {
        DownloadConst.JobMaxRetry = 1;
        var records = Records(kind);
        // The record keeps its offset and size, so the request stays the same and just the check
        // of the content fails.
        records[0] = Record("a/one", 1000, 70_000, isRight: false);
        Fetch(kind, records);
        Assert.Equal([("a/one", EDownloadError.ChecksumError)], ends.Where(static end => end.Error != EDownloadError.NoError));
        Assert.All(records.Skip(1), AssertIsHere);
    }

    [Fact]
    public void A_full_disk_is_no_fault_of_a_server() {
        // The device exists on some systems only. Where it is missing, the test passes without
        // having checked anything.
        if (!File.Exists("/dev/full")) return;
        var records = Records(Kind.OneAfterAnother);
        string arriving = RuntimeUtils.CombinationFullDownloadPath(records[0].FileName);
        Directory.CreateDirectory(Path.GetDirectoryName(arriving)!);
        // Writing to this device fails as on a full disk, so the link makes a/one fail while its
        // neighbours can be written.
        File.CreateSymbolicLink(arriving, "/dev/full");
        Fetch(Kind.OneAfterAnother, records);
        Assert.Equal([("a/one", EDownloadError.InsufficientDisk)], ends.Where(static end => end.Error != EDownloadError.NoError));
        // One answer has served the other files too: the failed write neither broke off the
        // transfer nor sent the client to the second server.
        Assert.Equal((1, 0), (First.Answered, Second.Answered));

        // Without room for it, it isn't asked for at all.
        var measure = DiskSpaceUtils.FreeBytes;
        DiskSpaceUtils.FreeBytes = static _ => 1000;
        try {
            Fetch(Kind.OneAfterAnother, [records[0]]);
            Assert.Equal([("a/one", EDownloadError.InsufficientDisk)], ends);
            Assert.Equal((1, 0), (First.Answered, Second.Answered));
        } finally { DiskSpaceUtils.FreeBytes = measure; }
    }

    [Fact]
    public void What_has_arrived_is_not_fetched_again() {
        UseServers(First);
        // With one server and no retry the short answer is final, and what it brought stays on the
        // disk for the next fetch.
        DownloadConst.JobMaxRetry = 0;
        First.Misbehave(DeliveryFault.ShortBody);
        var large = Records(Kind.InPieces);
        Fetch(Kind.InPieces, large);
        Assert.Equal([("large", EDownloadError.RetryFailed)], ends);
        long before = First.Sent;

        First.Misbehave(DeliveryFault.None);
        Fetch(Kind.InPieces, large);
        AssertIsHere(large[0]);
        Assert.Equal(299_000, First.Sent - before);     // one piece of four was whole
        // The whole file is here now, so another way of downloading it has to find it and send for
        // nothing.
        Fetch(Kind.OneAfterAnother, large);
        Assert.Equal(299_000, First.Sent - before);
        Assert.Equal(EDownloadError.NoError, ends.Last().Error);
    }

    [Fact]
    public void Who_calls_off_a_job_too_late_hits_nobody_else() {
        HObjectPool<JobDownloadFile>.Clear();           // the next request gets the same job
        using var disk = new ManualResetEventSlim();
        EDownloadError? end = null;
        // The third argument holds up the writing until the event is set. That opens the gap in
        // which the job has ended and the file has not.
        var large = new LargeFileDownload(Records(Kind.InPieces)[0], true, _ => disk.Comes(), file => end = file.GetErrorType());
        int number = -1;
        // Keeps the first job's number and ignores later ones, as the test is about a number that
        // has become stale.
        large.OnJob = job => number = number < 0 ? job : number;
        large.Start();
        Run(() => MuliThreadJobWork.Instance.GetJobByGuid(number) == null);     // it has ended, its files are still being written
        // The job behind that number may already serve the next request. Cancelling has to end the
        // large file with Abort and leave the others alone.
        large.Cancel();
        disk.Set();
        var others = Records(Kind.OneAfterAnother);
        Fetch(Kind.OneAfterAnother, others);
        Assert.All(others, AssertIsHere);
        Run(() => end != null);
        Assert.Equal(EDownloadError.Abort, end);
    }

    [Fact]
    public void A_job_that_is_called_off_reports_and_never_runs() {
        var records = Records(Kind.OneAfterAnother);
        Begin(Kind.OneAfterAnother, records);           // no frame has passed: it waits
        // Begin doesn't hand out its job, so it is searched for by trying the numbers from 0 to
        // 9999.
        var job = Enumerable.Range(0, 10_000).Select(MuliThreadJobWork.Instance.GetJobByGuid).First(static job => job != null)!;
        job.CancelJob();
        // Waiting until the manager has forgotten the job makes the count of answers final, as it
        // can't start afterwards.
        Run(() => ends.Count == records.Count && MuliThreadJobWork.Instance.GetJobByGuid(job.m_iGuid) == null);
        Assert.All(ends, static end => Assert.Equal(EDownloadError.Abort, end.Error));
        Assert.Equal(0, First.Answered);
    }
}
