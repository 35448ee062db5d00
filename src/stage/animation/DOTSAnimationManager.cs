using Engine;
using Engine.Graphics;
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

    /// <summary>Off: nobody moves, and nothing is let go.</summary>
    public bool EnableUpdate { get; set; } = true;

    bool IsOn => EnableUpdate && DOTSAnimationManagerSettings.Instance.EnableDOTSAnimationUpdate;

    /// <summary>Starts it once.</summary>
    public static void Initialize() { if (!Instance.Alive()) new SceneObject("DOTSAnimationManager") { Scene = Scene.Persistent }.Add<DOTSAnimationManager>(); }

    /// <summary>Ends it, with all that it animates.</summary>
    public void Release() => SceneObject.DestroyNow();

    protected override void OnCreated() {
        Instance = this;
        SkinMatrices = new(DOTSAnimationManagerSettings.Instance.MatricesTexWidth, DOTSAnimationManagerSettings.Instance.MatricesGroupHeight);
        Updater = new(this);
        Loader.Closing = Bindings.Forget;
        FrameLoop.Add(FrameStage.BeforeRender, Finish);
    }

    protected override void OnUpdate() {
        if (!IsOn) return;
        Finish();
        Updater.Update(Time.Delta);
        hasInvokeFinish = false;
        Loader.Recycle();
    }

    // Once a frame, before anybody looks.
    void Finish() {
        if (hasInvokeFinish || !IsOn) return;
        hasInvokeFinish = true;
        Updater.CompleteUpdate();
        if (Updater.UpdateCount > 0) SkinMatrices.Upload();
        Updater.Finish();
    }

    protected override void OnDestroyed() {
        FrameLoop.Remove(FrameStage.BeforeRender, Finish);
        Updater.Dispose();
        Instance = null;
        Loader.Dispose();
        Bindings.Dispose();
        SkinMatrices.Dispose();
    }

    // ---- parts ----

    /// <summary>A part that a renderer shows. It moves once its controller has a skeleton and a clip.</summary>
    internal DOTSAnimationProxy AllocateProxy(MeshRenderer renderer) => new(renderer);

    internal void RemoveProxy(DOTSAnimationProxy proxy) => Updater.UnregisterUpdateHandle(proxy);

    // ---- clips that may be wanted soon ----

    public bool IsResourceExisted(string clipPath) => Loader.IsExisted(clipPath);

    /// <summary>Keeps a clip until <see cref="UnloadPersistentResource"/>. Answers the number that the callback will bring; 0, and no callback, when there is nothing to wait for.</summary>
    public long PreLoadAnimation(string clipPath, Action<long>? onComplete) {
        if (clipPath.Length == 0) return 0;
        var file = Loader.LoadDataPersistentAsync(clipPath, null);
        if (file.State != DataFileHandleState.Loading) return 0;
        if (onComplete != null) file.loadCallback += arrived => onComplete(arrived.Id);
        return file.Id;
    }

    public void UnloadPersistentResource(string resourcePath) => Loader.UnloadDataPersistent(resourcePath);

    /// <summary>Closes files that nobody uses, without the usual delay.</summary>
    public void OnResize() => Loader.Recycle(bForce: true);

    /// <summary>How much memory it takes, for developers.</summary>
    public string GetMemoryUsage() {
        var (files, bytes) = Loader.Held;
        return $"Proxy 数量: {Updater.UpdateCount}\nSkinMatricesTexture: {FormatBytes(SkinMatrices.Texture.Pixels.Length)}\nAnimationBindingsCache: {FormatBytes(Bindings.Bytes)}\nAsyncLoader 缓存的 DataFiles: {FormatBytes(bytes)} (总数: {files})";
    }

    internal static string FormatBytes(long bytes) => bytes < 1024 ? $"{bytes} B" : bytes < 1 << 20 ? FormattableString.Invariant($"{bytes / 1024.0:F2} KB") : FormattableString.Invariant($"{bytes / 1048576.0:F2} MB");
}
