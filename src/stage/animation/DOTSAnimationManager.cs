using System.Diagnostics;
using System.Text;
using Engine;
using Engine.Graphics;
using Engine.Jobs;
using Engine.Scenes;

namespace Vexmoor.DOTSAnimation;

/// <summary>
/// Animates by jobs whatever has a <see cref="DOTSAnimator"/>. The jobs of a frame begin after the game's own step and run beside everything
/// that follows; the cameras then draw these very poses.
/// </summary>
public sealed class DOTSAnimationManager : Component {
    /// <summary>None before <see cref="Initialize"/> and after <see cref="Release"/>.</summary>
    public static DOTSAnimationManager? Instance { get; private set; }

    bool hasInvokeFinish = true;

    internal AsyncLoader Loader { get; } = new();
    internal AnimationBindings Bindings { get; } = new();
    internal SkinMatricesTextureWrapper SkinMatrices { get; private set; } = null!;
    internal DOTSAnimationProxyUpdater Updater { get; private set; } = null!;

    /// <summary>For those who want to hear what happens here.</summary>
    public DOTSAnimationDelegate Delegate { get; } = new();

    /// <summary>Seconds that the main thread gave to the last frame, without waiting for jobs.</summary>
    public double MainThreadSeconds { get; private set; }
    double schedulingSeconds;
    JobHandle testJobHandle;

    /// <summary>Off: nobody moves, and nothing is let go.</summary>
    public bool EnableUpdate { get; set; } = true;

    bool IsOn => EnableUpdate && DOTSAnimationManagerSettings.Instance.EnableDOTSAnimationUpdate;

    /// <summary>Starts it once.</summary>
    public static void Initialize() { if (!Instance.Alive()) new SceneObject("DOTSAnimationManager") { Scene = Scene.Persistent }.Add<DOTSAnimationManager>(); }

    /// <summary>Ends it, with all that it animates.</summary>
    public void Release() => SceneObject.DestroyNow();

    protected override void OnCreated() {
        if (Instance.Alive()) {                         // there is one already
            this.DestroyNow();
            return;
        }
        Instance = this;
        SkinMatrices = new(DOTSAnimationManagerSettings.Instance.MatricesTexWidth, DOTSAnimationManagerSettings.Instance.MatricesGroupHeight);
        Updater = new(this);
        Loader.Closing = Bindings.Forget;
        FrameLoop.Add(FrameStage.BeforeRender, Finish);
        Camera.Revealing += CatchUp;
    }

    protected override void OnUpdate() {
        if (!IsOn) return;
        Finish();
        var settings = DOTSAnimationManagerSettings.Instance;
        if (settings.EnableMatrixTest) ScheduleTestJob();
        long start = Stopwatch.GetTimestamp();
        Updater.Update(Time.Delta);
        hasInvokeFinish = false;
        Loader.Recycle();
        schedulingSeconds = Stopwatch.GetElapsedTime(start).TotalSeconds;
        if (!settings.EnableMatrixTest) return;
        for (int i = 0; i < settings.MainThreadMatrixCalculationRepeatCount; i++)
            ExecuteMainThreadMatrixCalculation(settings.MainThreadMatrixCalculationCount);
    }

    // Once a frame, before anybody looks.
    void Finish() {
        if (hasInvokeFinish || !IsOn) return;
        hasInvokeFinish = true;
        testJobHandle.Wait();
        Updater.CompleteUpdate();
        long start = Stopwatch.GetTimestamp();
        if (Updater.UpdateCount > 0) SkinMatrices.Upload();
        Updater.Finish();
        MainThreadSeconds = schedulingSeconds + Stopwatch.GetElapsedTime(start).TotalSeconds;
    }

    void CatchUp() { if (hasInvokeFinish && IsOn) Updater.CatchUp(); }

    protected override void OnDestroyed() {
        if (Instance != this) return;
        Instance = null;                                // whoever hears of the end can't begin anything here
        FrameLoop.Remove(FrameStage.BeforeRender, Finish);
        Camera.Revealing -= CatchUp;
        Updater.Dispose();
        Loader.Dispose();
        Bindings.Dispose();
        SkinMatrices.Dispose();
    }

    // ---- a load to test with ----

    /// <summary>Gives the other threads work of the size that the settings tell. The frame waits for it before it is drawn.</summary>
    public void ScheduleTestJob() {
        var settings = DOTSAnimationManagerSettings.Instance;
        if (settings.TestJobParallelCount < 1 || settings.TestJobBatchSize < 1 || settings.TestJobCalculationCount < 1) return;
        var job = new TestMatrixCalculationJob { calculationCount = settings.TestJobCalculationCount };
        testJobHandle = Job.Each(job, settings.TestJobParallelCount, settings.TestJobBatchSize);
    }

    /// <summary>The same work here and now.</summary>
    public static void ExecuteMainThreadMatrixCalculation(int count) => TestMatrixCalculationJob.Calculate(count);

    // ---- parts ----

    /// <summary>A part that a renderer shows. It moves once its controller has a skeleton and a clip.</summary>
    internal DOTSAnimationProxy AllocateProxy(MeshRenderer renderer) {
        var proxy = new DOTSAnimationProxy(renderer);
        Delegate.OnDOTSProxyCreated.Tell(proxy);
        return proxy;
    }

    internal void RemoveProxy(DOTSAnimationProxy proxy) => Updater.UnregisterUpdateHandle(proxy);

    // ---- clips that may be wanted soon ----

    public static bool IsAsyncLoading => AsyncLoader.UseAsyncMethod;

    /// <summary>The file of a clip. Beside the program it lies in a folder that is called like it, up to the last "_".</summary>
    public static string BuildAnimationBytesPath(string clipPath) {
        if (IsAsyncLoading) return clipPath;
        int end = clipPath.LastIndexOf('_');
        return $"{(end < 0 ? clipPath : clipPath[..end])}/{clipPath}";
    }

    public bool IsResourceExisted(string clipPath) => clipPath.Length > 0 && Loader.IsExisted(BuildAnimationBytesPath(clipPath));

    /// <summary>
    /// Keeps a clip until <see cref="UnloadAnimation"/>. Answers the number that the callback will bring;
    /// 0, and no callback, when there is nothing to wait for.
    /// </summary>
    public long PreLoadAnimation(string clipPath, Action<long>? onComplete) {
        if (clipPath.Length == 0) return 0;
        var file = Loader.LoadDataPersistentAsync(BuildAnimationBytesPath(clipPath), null);
        if (file.State != DataFileHandleState.Loading) return 0;
        if (onComplete != null) file.loadCallback += arrived => onComplete(arrived.Id);
        return file.Id;
    }

    /// <summary>Ends what <see cref="PreLoadAnimation"/> began.</summary>
    public void UnloadAnimation(string clipPath) => Loader.UnloadDataPersistent(BuildAnimationBytesPath(clipPath));

    /// <summary>Seconds of a clip that is there; otherwise 0.</summary>
    public float GetClipLength(string clipPath) =>
        Loader.TryGetLoadedHandle(BuildAnimationBytesPath(clipPath)) is { Clip: { IsValid: true } clip } ? clip.time : 0;

    /// <summary>Keeps a file of any kind until it is unloaded as often.</summary>
    public void LoadPersistentResource(string resourcePath) => Loader.LoadDataPersistentAsync(resourcePath, null);
    public void LoadPersistentResources(IEnumerable<string> resourcePaths) { foreach (string path in resourcePaths) LoadPersistentResource(path); }
    public void UnloadPersistentResource(string resourcePath) => Loader.UnloadDataPersistent(resourcePath);
    public void UnloadPersistentResources(IEnumerable<string> resourcePaths) { foreach (string path in resourcePaths) UnloadPersistentResource(path); }

    /// <summary>What files there are, and who uses them.</summary>
    public void GetAsyncLoaderResourceInfos(List<AsyncLoader.ResourceInfo> list) => Loader.GetAllResourceInfos(list);

    /// <summary>Files whose names end so are loaded anew from now on. Answers how many there were.</summary>
    public int UnloadAsyncLoaderResourcesBySuffix(string? suffix) => Loader.UnloadAndRecycleAllByPathSuffix(suffix);

    /// <summary>Closes files that nobody uses, without the usual delay.</summary>
    public void OnResize() => Loader.Recycle(bForce: true);

    /// <summary>How much memory it takes, for developers.</summary>
    public unsafe string GetMemoryUsage() {
        var text = new StringBuilder();
        long sum = 0, parts = 0;
        void Line(string name, long bytes, string note = "") {
            if (bytes > 0) text.Append(name).Append(": ").Append(FormatBytes(bytes)).Append(note).Append('\n');
            sum += bytes;
        }
        var all = Updater.Proxies;
        long bones = all.Sum(static proxy => (long)proxy.BoneCount);
        text.Append($"=== Proxy NativeArray 内存占用统计 ===\n\nProxy 数量: {all.Count}\n\n");
        Line("BoneLocalPositions, BoneLocalRotations, BoneLocalScales", bones * sizeof(BonePose));
        Line("BoneMatrices", bones * sizeof(Engine.Maths.Matrix4));
        Line("CurveIndexCache", bones * 3 * sizeof(CurveIndexCacheShort4));
        Line("Events", all.Sum(static proxy => (long)proxy.Data->Events.Length) * sizeof(AnimationEvent));
        text.Append("\n--- DataFile Unmanaged 数据（包含 AnimationCurve、Keyframes 等） ---\n\n");
        void Files(string name, IEnumerable<DataFileHandle?> used) {
            var files = used.OfType<DataFileHandle>().ToList();
            Line(name, files.Distinct().Sum(static file => (long)file.MemoryBytes), $" (唯一文件数: {files.Distinct().Count()})");
        }
        Files("Skeleton DataFiles (Proxy 引用)", all.Select(static proxy => proxy.Skeleton));
        Files("Animation DataFiles (Proxy 引用)", all.Select(static proxy => proxy.Clip));
        text.Append($"\nProxy 总内存（含 DataFile）: {FormatBytes(sum)}\n\n=== 共享资源和组件内存 ===\n\n");
        (parts, sum) = (sum, 0);
        var (count, pending, bytes) = Loader.Held;
        Line("共享 SkinMatricesTexture", SkinMatrices.Texture.Pixels.Length);
        Line("ProxyUpdater NativeArrays", Updater.Bytes);
        Line("AnimationBindingsCache", Bindings.Bytes, $" (缓存数: {Bindings.Count})");
        Line("AsyncLoader 缓存的 DataFiles", bytes, $" (总数: {count}, 待回收: {pending})");
        return text.Append($"\n共享资源总内存: {FormatBytes(sum)}\n\n=== 总内存: {FormatBytes(sum + parts)} ===").ToString();
    }

    internal static string FormatBytes(long bytes) =>
        bytes < 1024 ? $"{bytes} B"
        : bytes < 1 << 20 ? FormattableString.Invariant($"{bytes / 1024.0:F2} KB")
        : FormattableString.Invariant($"{bytes / 1048576.0:F2} MB");
}
