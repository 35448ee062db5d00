using System.Diagnostics;
using Client.Base;
using Engine;
using Engine.Jobs;
using Engine.Maths;
using Engine.Native;
using Engine.Scenes;

namespace Vexmoor.DOTSAnimation;

/// <summary>
/// Gives the jobs of each frame their work: times and events, then poses, then bones for the shaders, then nodes that follow bones. Whatever
/// changes who is there, or what somebody plays, waits until no job runs.
/// </summary>
public sealed unsafe class DOTSAnimationProxyUpdater : IDisposable {
    readonly DOTSAnimationManager manager;
    readonly List<DOTSAnimationProxy> proxiesToUpdate = [], pendingProxyQueue = [], leaving = [], boundsWanted = [];
    readonly TransformList bindPoints = new();
    readonly Queue<int> freeBindPoints = new();
    NativeList<nint> proxyDataPtrs = new(), revealed = new();
    NativeList<DOTSAnimationProxyBindData> proxyBindDatas = new();
    NativeList<PendingAnimationEvent> pendingEvents = new();
    NativeArray<int> eventCounter = new(1);
    NativeArray<long> stamps = new(4);                  // when each step of the jobs began, and the last one ended
    ProxyAnimationJob job;                              // of this frame
    JobHandle chain, bindPointJob;
    bool isMixed;                                       // somebody has come, gone or begun another clip
    int frame, moments;                                 // of all clips: in one frame, all of them may be told

    internal DOTSAnimationProxyUpdater(DOTSAnimationManager manager) => this.manager = manager;

    /// <summary>Those with a skeleton.</summary>
    public int UpdateCount => proxiesToUpdate.Count;

    /// <summary>The steps of the jobs are timed. Everybody then goes through one before the next begins, which takes longer.</summary>
    public bool MeasuresSteps { get; set; }

    /// <summary>Seconds of the last round, while steps are timed: times and events, poses, bones.</summary>
    public (double Times, double Poses, double Bones) StepSeconds {
        get {
            double Between(int step) => stamps[step + 1] > stamps[step] ? Stopwatch.GetElapsedTime(stamps[step], stamps[step + 1]).TotalSeconds : 0;
            return (Between(0), Between(1), Between(2));
        }
    }

    internal IReadOnlyList<DOTSAnimationProxy> Proxies => proxiesToUpdate;

    internal long Bytes =>
        (long)proxyDataPtrs.Capacity * sizeof(nint)
        + (long)proxyBindDatas.Capacity * sizeof(DOTSAnimationProxyBindData)
        + (long)pendingEvents.Capacity * sizeof(PendingAnimationEvent);

    internal void EnqueueProxyToPendingIndexQueue(DOTSAnimationProxy proxy) {
        if (proxy.IsPending || proxy.IsLeaving) return;
        proxy.IsPending = true;
        pendingProxyQueue.Add(proxy);
    }

    /// <summary>It goes with the next frame: jobs may be moving it.</summary>
    internal void UnregisterUpdateHandle(DOTSAnimationProxy proxy) {
        if (proxy.IsLeaving) return;
        proxy.Leave();
        leaving.Add(proxy);
    }

    // ---- a frame ----

    /// <summary>Takes over all changes, then lets the jobs begin.</summary>
    internal void Update(float deltaTime) {
        bindPointJob.Wait();
        CompleteUpdate();
        ProcessPendingCommands();
        if (proxiesToUpdate.Count == 0) return;
        var settings = DOTSAnimationManagerSettings.Instance;
        var texture = manager.SkinMatrices;
        texture.EnsureCapacity();
        pendingEvents.SetCount(settings.EnableAnimationEvents ? moments : 0);
        var all = (ProxyData**)proxyDataPtrs.Pointer;
        var (count, batch) = (proxiesToUpdate.Count, settings.ScheduleBatchSize);
        (frame, eventCounter[0]) = (Time.Frame, 0);
        job = new() {
            Times = new() {
                Proxies = all, DeltaTime = deltaTime, Frame = frame, UpdateFrequencyForTest = settings.UpdateFrequencyForTest,
                PendingEvents = pendingEvents.Pointer, EventRoom = pendingEvents.Count, EventCounter = eventCounter.Pointer
            },
            Poses = new() { Proxies = all, Frame = frame },
            Bones = new() { Proxies = all, Pixels = texture.Pixels, Frame = frame, TextureWidth = texture.Texture.Width, GroupHeight = texture.GroupHeight }
        };
        chain = MeasuresSteps ? RunStepByStep(job, count, batch) : Job.Each(job, count, batch);
    }

    JobHandle RunStepByStep(in ProxyAnimationJob steps, int count, int batch) {
        var times = Job.Each(steps.Times, count, batch, Stamp(0, default));
        var poses = Job.Each(steps.Poses, count, batch, Stamp(1, times));
        return Stamp(3, Job.Each(steps.Bones, count, batch, Stamp(2, poses)));
    }

    JobHandle Stamp(int step, JobHandle after) => Job.Run(new StampJob { Time = stamps.Pointer + step }, after);

    struct StampJob : IJob {
        public long* Time;
        public readonly void Run() => *Time = Stopwatch.GetTimestamp();
    }

    /// <summary>Comes back when everybody has the pose of this frame.</summary>
    internal void CompleteUpdate() => chain.Wait();

    /// <summary>Tells what has happened on the way to these poses, and lets their nodes follow.</summary>
    internal void Finish() {
        CompleteUpdate();
        MoveBindPoints(frame);
        boundsWanted.RemoveAll(static proxy => proxy.IsLeaving || !proxy.Data->bBoundsDirty && proxy.Renderer.TryUpdateBounds(proxy.BoneBounds));
        int happened = Math.Min(eventCounter[0], pendingEvents.Count);
        eventCounter[0] = 0;
        for (int i = 0; i < happened; i++) {
            var (proxy, e) = (proxiesToUpdate[pendingEvents[i].UpdateIndex], pendingEvents[i]);
            if (!proxy.IsLeaving) proxy.EventCallback.Tell(e.Value1, e.Value2);
        }
    }

    void MoveBindPoints(int posedAt) {
        if (bindPoints.Count == 0) return;
        var settings = DOTSAnimationManagerSettings.Instance;
        var move = new ProxyBindPointApplyJob {
            BindDatas = proxyBindDatas.Pointer, Frame = posedAt,
            TakesScale = settings.ApplyBindPointScale, Checks = settings.EnableBindPointTransformCheck,
        };
        bindPointJob = Job.Each(move, bindPoints, writes: true, settings.ScheduleBatchSize);
    }

    /// <summary>Whoever comes into sight still stands as he was last seen. He takes the pose of this frame before he is drawn.</summary>
    internal void CatchUp() {
        int late = ~frame, first = int.MaxValue, last = 0;              // late: tells them from those that have their pose already
        bool haveNodes = false;
        revealed.SetCount(0);
        for (int i = 0; i < proxiesToUpdate.Count; i++) {
            var p = (ProxyData*)proxyDataPtrs[i];
            if (!p->IsBehind || p->SeenAt != frame) continue;
            p->IsCulled = false;
            revealed.Add((nint)p);
            (first, last) = (Math.Min(first, p->SkinMatricesOffset), Math.Max(last, p->SkinMatricesOffset + p->BoneCount - 1));
            haveNodes |= proxiesToUpdate[i].BindPoints.Count > 0;
        }
        if (revealed.Count == 0) return;
        var these = (ProxyData**)revealed.Pointer;
        var catchUp = new ProxyCatchUpJob {
            Poses = job.Poses with { Proxies = these, Frame = late },
            Bones = job.Bones with { Proxies = these, Frame = late },
        };
        Job.Each(catchUp, revealed.Count, 1).Wait();
        manager.SkinMatrices.Upload(first, last);
        if (haveNodes) MoveBindPoints(late);
    }

    // ---- who comes and goes ----

    void ProcessPendingCommands() {
        for (int i = 0; i < leaving.Count; i++) Remove(leaving[i]);     // who hears of it may let others go
        leaving.Clear();
        foreach (var proxy in pendingProxyQueue) if (!proxy.IsLeaving) Take(proxy);
        pendingProxyQueue.Clear();
        if (isMixed) Order();
    }

    // Those that move alike become neighbours, as the parts of a figure do: one of them then works the pose out for all.
    void Order() {
        isMixed = false;
        proxiesToUpdate.Sort(static (a, b) =>
            ((nint)a.Data->Clip, a.Data->AnimationTime, a.UpdateIndex).CompareTo(((nint)b.Data->Clip, b.Data->AnimationTime, b.UpdateIndex)));
        for (int i = 0; i < proxiesToUpdate.Count; i++) (proxiesToUpdate[i].UpdateIndex, proxyDataPtrs[i]) = (i, (nint)proxiesToUpdate[i].Data);
    }

    void Take(DOTSAnimationProxy proxy) {
        proxy.IsPending = false;
        var controller = proxy.Controller;
        bool isBindNeeded = controller.BoneMap != null && (controller.Skeleton != null || controller.IsBoneMapNew), isClipNew = controller.Clip != null;
        moments -= proxy.Data->Events.Length;
        proxy.SyncPendingState(manager);
        moments += proxy.Data->Events.Length;
        if (proxy.Skeleton == null) return;
        if (proxy.UpdateIndex < 0) {
            proxy.UpdateIndex = proxiesToUpdate.Count;
            proxiesToUpdate.Add(proxy);
            proxyDataPtrs.Add((nint)proxy.Data);
        }
        isMixed |= isClipNew;
        if (isBindNeeded) BindPoseInternal(proxy, controller.BoneMap!);
        if (isClipNew && DOTSAnimationManagerSettings.Instance.UpdateBoundsAfterFirstFrame) boundsWanted.Add(proxy);
    }

    void Remove(DOTSAnimationProxy proxy) {
        if (proxy.UpdateIndex >= 0) {
            var last = proxiesToUpdate[^1];
            (proxiesToUpdate[proxy.UpdateIndex], proxyDataPtrs[proxy.UpdateIndex], last.UpdateIndex) = (last, (nint)last.Data, proxy.UpdateIndex);
            proxiesToUpdate.RemoveAt(proxiesToUpdate.Count - 1);
            proxyDataPtrs.SetCount(proxiesToUpdate.Count);
            isMixed = true;
        }
        moments -= proxy.Data->Events.Length;
        boundsWanted.Remove(proxy);
        ReleaseBindPoints(proxy);
        proxy.Dispose(manager);
    }

    // ---- nodes that follow bones ----

    void BindPoseInternal(DOTSAnimationProxy proxy, Dictionary<string, Transform> boneMap) {
        ReleaseBindPoints(proxy);
        proxy.Controller.IsBoneMapNew = false;
        var skeleton = proxy.Skeleton!.Skeleton;
        foreach (int bone in skeleton.bindPointIDs) {
            if ((uint)bone >= (uint)skeleton.boneNames.Count || !boneMap.TryGetValue(skeleton.boneNames[bone], out var node) || !node.Alive()) continue;
            if (!freeBindPoints.TryDequeue(out int place)) {
                place = bindPoints.Count;
                bindPoints.Add(null);
                proxyBindDatas.Add(default);
            }
            (bindPoints[place], proxyBindDatas[place]) = (node, new() { Proxy = proxy.Data, bindBoneIndex = bone });
            proxy.BindPoints.Add(place);
        }
        proxy.Data->HasNodes = proxy.BindPoints.Count > 0;
    }

    void ReleaseBindPoints(DOTSAnimationProxy proxy) {
        foreach (int place in proxy.BindPoints) {
            (bindPoints[place], proxyBindDatas[place]) = (null, default);
            freeBindPoints.Enqueue(place);
        }
        proxy.BindPoints.Clear();
        proxy.Data->HasNodes = false;
    }

    public void Dispose() {
        bindPointJob.Wait();
        CompleteUpdate();
        for (int i = 0; i < leaving.Count; i++) Remove(leaving[i]);
        foreach (var proxy in pendingProxyQueue) if (!proxy.IsLeaving && proxy.UpdateIndex < 0) Remove(proxy);
        while (proxiesToUpdate.Count > 0) Remove(proxiesToUpdate[^1]);
        bindPoints.Dispose();
        proxyDataPtrs.Dispose();
        revealed.Dispose();
        proxyBindDatas.Dispose();
        pendingEvents.Dispose();
        eventCounter.Dispose();
        stamps.Dispose();
    }
}
