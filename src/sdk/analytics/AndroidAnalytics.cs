using Engine;
using Microsoft.Data.Sqlite;

namespace Zk;

/// <summary>
/// Writes events down and sends them later, in batches. Whoever reports one only hands it over: the record is made, stored and sent
/// on workers. What isn't delivered waits on the disk, also for the next run.
/// </summary>
public static class AndroidAnalytics {
    const string TAG = "AndroidAnalytics";
    const int TimeInterval = 15000, HeartBeat = 60000, BatchSize = 50, DB_MAX_COUNT = 20000, MostMilliseconds = 3000;

    // What an event needs of the moment in which it happens.
    sealed record Happening(string Name, long Id, Dictionary<string, object?> Values, bool RealTime,
        long Time, string? TimeString, long Order, AnalyticIdInfo Ids);

    static readonly Lock access = new();
    static List<Happening> happened = [];
    static readonly List<TrackEventInfo> onTheirWay = [];       // sent at once, and not stored yet
    static Task writing = Task.CompletedTask, sending = Task.CompletedTask;
    static readonly PerRun<bool> hasBegun = new();
    static CancellationTokenSource stop = new();
    static Timer? _timer;
    static string dbPersistantPath = "";

    /// <summary>From now on events are sent, and the player counts as online.</summary>
    public static void Init() {
        lock (access) Begin();
        sending = Start();
        _timer?.Dispose();
        _timer = new(ZkSDKAnalytics.HeartBeatOnline, null, 0, HeartBeat);
    }

    /// <summary>Everything that has happened is on the disk when this returns.</summary>
    public static void OnDestroy() {
        _timer?.Dispose();
        stop.Cancel();
        Task.WaitAll([writing, sending], MostMilliseconds);
        List<TrackEventInfo> unanswered;
        lock (access) {
            unanswered = [.. onTheirWay];
            onTheirWay.Clear();
        }
        Store(unanswered);
    }

    /// <summary>Any thread. It takes microseconds; the rest is done elsewhere.</summary>
    public static void Report(string eventName, long eventId, Dictionary<string, object?>? eventValue, bool realTimeReport, long time, string? timeString) {
        long now = time > 0 ? time : DateTool.CurrentMilliSeconds();
        var happening = new Happening(eventName, eventId, new(eventValue ?? []), realTimeReport,
            now, timeString, TimeUtils.GetUnixTimeNanoseconds(), AnalyticIdInfo.Now());
        lock (access) {
            Begin();
            happened.Add(happening);
            if (happened.Count == 1) Later(Write);
        }
    }

    // One after the other, off the main thread; the end of the program waits for it.
    static void Later(Action work) { lock (access) writing = writing.ContinueWith(_ => work(), TaskScheduler.Default); }

    // Each run of the program has its own folder, and an end.
    static void Begin() {
        if (hasBegun.Value) return;
        (hasBegun.Value, stop, dbPersistantPath) = (true, new(), Folders.Persistent);
        App.Quitting += OnDestroy;
    }

    // ---- writing

    static void Write() {
        List<Happening> all;
        lock (access) (all, happened) = (happened, []);
        var stored = new List<TrackEventInfo>();
        foreach (var happening in all)
            try {
                var record = RecordOf(happening);
                if (happening.RealTime) SendNow(record); else stored.Add(record);
            } catch (Exception e) { Log.W(TAG, $"{happening.Name} can't be written down, and is lost: {e.Message}"); }
        Store(stored);
    }

    static TrackEventInfo RecordOf(Happening happening) {
        var entity = new AnalyticEntity {
            envs = AnalyticEnv.Now(), ids = happening.Ids, times = new(happening.Time, happening.TimeString),
            ads = new(), event_env = Env.env, event_value = happening.Values,
            event_id = happening.Id, event_name = happening.Name, topic = AnalyticEnv.Topic
        };
        var shown = happening.Values.Where(static value => value.Key != "token").ToDictionary();
        Log.I($"On Analytic Event : eventName:{happening.Name}  eventValue:{SdkJson.Write(shown)}");
        return new() { EntityString = SdkJson.Write(entity), EventName = happening.Name, RecordTimeStamp = happening.Order };
    }

    static void SendNow(TrackEventInfo record) {
        lock (access) onTheirWay.Add(record);
        ZkSDKAnalytics.SendAnalytics([record], answer => Later(() => {
            bool isOurs;
            lock (access) isOurs = onTheirWay.Remove(record);
            if (isOurs && answer.Result != ResultCode.SUCCESS) Store([record]);
        }));
    }

    static void Store(List<TrackEventInfo> records) {
        if (records.Count == 0) return;
        try {
            var store = new AnalyticsSqliteService(dbPersistantPath);
            store.InsertModels(records);
            if (store.TotalCount() > DB_MAX_COUNT) store.DeleteAll();
        } catch (SqliteException e) { Log.W(TAG, $"{records.Count} events can't be stored, and are lost: {e.Message}"); }
    }

    // ---- sending

    /// <summary>Sends what waits until the program ends.</summary>
    public static Task Start() => Task.Run(() => Run(stop.Token));

    static async Task Run(CancellationToken ended) {
        var store = new AnalyticsSqliteService(dbPersistantPath);
        List<TrackEventInfo> delivered = [];            // while they can't be deleted nothing else is sent, or the server would get them again and again
        while (!ended.IsCancellationRequested) {
            try {
                if (delivered.Count == 0 && Router.AnalyticUrl.Length > 0) {
                    var infos = store.QueryLimit(BatchSize);
                    if (await SendAnalyticsAsync(infos).WaitAsync(ended)) delivered = infos;
                }
                store.DeleteModels(delivered);
                delivered = [];
            } catch (OperationCanceledException) { break; } catch (Exception e) { Log.W(TAG, "Events have to wait: " + e.Message); }
            await Task.Delay(TimeInterval, ended).ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
        }
    }

    /// <summary>Whether they were delivered, once that is known.</summary>
    public static Task<bool> SendAnalyticsAsync(List<TrackEventInfo> infos) {
        var done = new TaskCompletionSource<bool>(TaskCreationOptions.RunContinuationsAsynchronously);
        ZkSDKAnalytics.SendAnalytics(infos, answer => done.SetResult(answer.Result == ResultCode.SUCCESS));
        return done.Task;
    }
}
