/*
 * Runs scene loads and unloads through one queue, with a single request under way at a time, held
 * in _currentRequest. Callers queue requests; OnTick then ends the current one once it is done,
 * cancelled or too old, and starts the next. A load has two stages: AssetLoader brings the bundle
 * and calls OnBundleLoadCompleted, which starts the engine's scene load, and the ticks poll that
 * until OnLoadCompleted tells the handle. Requests are pooled records, so a bundle that comes late
 * is told apart by Generation.
 */
using Engine;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Content;

/// <summary>Loads and unloads scenes, one after the other, in the order they were asked for.</summary>
public class SceneLoadManager : Singleton<SceneLoadManager> {
    /// <summary>Seconds that one scene may take.</summary>
    public static float OPERATION_TIMEOUT = 30;

    /// <summary>
    /// Holds both kinds, so that an unload stays behind the load it belongs to.
    /// </summary>
    readonly Queue<SceneRequest> _requestQueue = [];
    /// <summary>
    /// Loads that are queued or running, by handle. An unload looks here to learn whether it can
    /// still cancel, so an entry has to go once its load ends or is cancelled.
    /// </summary>
    readonly Dictionary<long, LoadRequest> _handleIdToLoadRequest = [];
    readonly RecycleObjectPool<LoadRequest> _loadRequestPool = new(8, 1000);
    readonly RecycleObjectPool<UnloadRequest> _unloadRequestPool = new(8, 1000);
    /// <summary>
    /// Already out of the queue; null while nothing runs, which is what lets the next request
    /// start.
    /// </summary>
    SceneRequest? _currentRequest;

    static void Tell(string text) => AssetLogger.ReleaseLog("[SceneLoadManager] " + text);
    static void Warn(string text) => AssetLogger.ReleaseLogWarning("[SceneLoadManager] " + text);
    static void Fault(string text) => AssetLogger.ReleaseLogError("[SceneLoadManager] " + text);

    // ---- requests ----

    public ResHandle? RequestLoadScene(string scenePath, int priority, long handleId) {
        if (NewResourceManager.Instance.GetHandle(handleId) is not { } handle) {
            Fault($"RequestLoadScene: invalid handleId {handleId}");
            return null;
        }
        string name = Path.GetFileNameWithoutExtension(scenePath);
        // Requests run first in, first out: the priority doesn't move one ahead, and the bundle is
        // loaded with the handle's own.
        Tell($"RequestLoadScene START: {name}, handleId: {handleId}, priority: {priority}");
        var request = _loadRequestPool.Get();
        (request.SceneName, request.HandleId) = (name, handleId);
        _requestQueue.Enqueue(request);
        // A second load for the same handle takes over the entry, which is why Recycle compares
        // before it removes.
        _handleIdToLoadRequest[handleId] = request;
        Tell($"RequestLoadScene QUEUED: {name}, queue count: {_requestQueue.Count}");
        return handle;
    }

    /// <summary>A load that hasn't come to the scene itself is cancelled; else the unload follows it.</summary>
    public void RequestUnloadScene(long handleId) {
        if (NewResourceManager.Instance.GetHandle(handleId) is not { } handle) {
            Warn($"RequestUnloadScene: invalid handle {handleId}");
            return;
        }
        Tell($"RequestUnloadScene START: {handle.AssetPath}, handleId: {handleId}");
        if (_handleIdToLoadRequest.TryGetValue(handleId, out var load)) {
            Tell($"RequestUnloadScene (loading): {load.SceneName}, handleId: {handleId}, state: {load.State}");
            // The engine's load is left to finish. The unload waits behind it and carries its
            // Operation, through which the scene is found later.
            if (load.State == RequestState.SceneLoading) {
                Tell($"Scene {load.SceneName} is loading, will unload after completion");
                QueueUnload(load.SceneName, handle, load.Operation);
                Tell($"RequestUnloadScene DEFERRED (SceneLoading): {load.SceneName}, queue count: {_requestQueue.Count}");
                return;
            }
            Tell($"Cancel {(load.State == RequestState.Pending ? "pending" : "BundleLoading")} load for handleId: {handleId}");
            // The marked request stays where it is: ProcessNextRequest drops it from the queue, or
            // the next check ends it if it is current. The handle gets no callback.
            _handleIdToLoadRequest.Remove(handleId);
            handle.Element?.Dispose();
            load.IsCancelled = true;
            Tell($"RequestUnloadScene CANCELLED ({load.State}): {load.SceneName}");
            return;
        }
        if (handle.IsError) {                           // no scene ever came of it
            handle.Element?.Dispose();
            return;
        }
        // The name serves the log; the scene itself is found through handle.SceneLoad.
        // "Scenes/Town.unity" becomes "town".
        string name = Path.GetFileNameWithoutExtension(handle.AssetPath ?? "").ToLowerInvariant();
        Tell($"RequestUnloadScene (loaded): {name}, handleId: {handleId}");
        QueueUnload(name, handle, handle.SceneLoad);
        Tell($"RequestUnloadScene QUEUED (loaded): {name}, queue count: {_requestQueue.Count}");
    }

    /// <summary>
    /// The request takes the handle's element along and disposes of it when it is recycled, so the
    /// bundle outlasts the unload.
    /// </summary>
    void QueueUnload(string name, ResHandle handle, SceneLoad? load) {
        var request = _unloadRequestPool.Get();
        (request.SceneName, request.HandleId, request.Load, request.Element) = (name, handle.HandleId, load, handle.Element);
        _requestQueue.Enqueue(request);
    }

    // ---- every frame ----

    public void OnTick() {
        // Checked first, so that a request that ends in this frame makes room for the next one in
        // the same frame.
        CheckCurrentOperation();
        ProcessNextRequest();
    }

    public void ProcessNextRequest() {
        if (_currentRequest != null) return;
        // Requests cancelled while they waited are recycled on the way. When the queue runs out,
        // next is null and nothing starts.
        SceneRequest? next;
        while (_requestQueue.TryDequeue(out next) && next.IsCancelled) Recycle(next);
        if (next is not { IsCancelled: false }) return;
        // The time limit counts from here, so waiting in the queue costs a request nothing.
        next.RequestTime = Time.Real;
        _currentRequest = next;
        Tell($"Start processing: {next.SceneName} {next.Type}");
        next.State = next.Type == RequestType.Load ? RequestState.BundleLoading : RequestState.SceneLoading;
        if (next is LoadRequest load) ExecuteLoadRequest(load); else ExecuteUnloadRequest((UnloadRequest)next);
    }

    void ExecuteLoadRequest(LoadRequest request) {
        // The handle may have gone while the request waited.
        if (NewResourceManager.Instance.GetHandle(request.HandleId) is not { } handle) {
            Warn($"ExecuteLoadRequest: invalid handle {request.HandleId}");
            OnRequestCompleted(request);
            return;
        }
        // Copied beforehand, as the callback may run before LoadAssetByPriority returns and
        // recycle the request. The generation also stops late bundles: if it was 3 here and a
        // timeout recycled the record, it is 4 when the bundle comes, and the callback does
        // nothing.
        var (id, name, turn) = (request.HandleId, request.SceneName, request.Generation);
        Tell($"ExecuteLoadRequest START: {name}, assetName: {handle.AssetName}");
        var element = AssetLoader.Instance.LoadAssetByPriority(handle.AssetName, handle.Priority, loaded => {
            if (request.Generation == turn) OnBundleLoadCompleted(request, loaded);
        });
        if (handle.HandleId == id) handle.Init(element);        // else its owner disposed it, as the load failed at once
        Tell($"ExecuteLoadRequest Bundle loading initiated: {name}");
    }

    void OnBundleLoadCompleted(LoadRequest request, AssetElement? element) {
        string name = request.SceneName;
        if (NewResourceManager.Instance.GetHandle(request.HandleId) is not { } handle) {
            Warn($"OnBundleLoadCompleted: invalid handle {request.HandleId}");
            OnRequestCompleted(request);
            return;
        }
        Tell($"OnBundleLoadCompleted: {name}, isError: {element?.IsError}, isCancelled: {request.IsCancelled}");
        // The cancel came after the last tick, so CheckCurrentOperation hasn't ended the request
        // yet.
        if (request.IsCancelled) {
            Tell($"Skip scene load due to early unload request: {name}");
            OnRequestCompleted(request);
            return;
        }
        // The load is still listed during this callback, so an unload asked for in it takes the
        // cancel path and disposes of the handle's element.
        if (element is null or { IsError: true }) {
            Fault($"Bundle load failed for scene: {name}");
            CallBack(handle, element);
            OnRequestCompleted(request);
            return;
        }
        if (!AssetLoader.Instance.Counts(element)) {    // another language was chosen meanwhile
            // The request stays current and keeps its RequestTime, so the second bundle has to
            // come within what is left of the same time limit.
            ExecuteLoadRequest(request);
            element.Dispose();
            return;
        }
        // Set before the engine starts: from here on an unload is queued instead of cancelling.
        request.State = RequestState.SceneLoading;
        var mode = RuntimeUtils.GetLoadSceneMode(name);
        Tell($"Starting Engine scene load: {name}, loadMode: {mode}, useBundleMode: {CommonSwitch.UseBundleMode}");
        // An exception leaves Operation null, so it ends in the same failure branch below as a
        // load that returned nothing.
        try { request.Operation = Scene.Load(name, mode, element.Loader?.Bundle); }
        catch (Exception e) { Fault($"Exception loading scene: {e.Message}\n{e.StackTrace}"); }
        if (request.Operation != null) {
            Tell($"Engine scene load started successfully: {name}");
            return;
        }
        Fault($"Failed to start scene load: {name}");
        CallBackWithout(handle);
        OnRequestCompleted(request);
    }

    void ExecuteUnloadRequest(UnloadRequest request) {
        Tell($"ExecuteUnloadRequest START: {request.SceneName}");
        // The load may have failed, or a timeout may have removed the scene. The request then just
        // ends, which releases its element.
        if (request.Load?.Scene is not { IsLoaded: true } scene) {
            Tell($"Scene is gone already: {request.SceneName}");
            OnRequestCompleted(request);
            return;
        }
        try { request.Operation = Scene.Unload(scene); } catch (Exception e) {
            Fault($"ExecuteUnloadRequest Exception: {request.SceneName}, error: {e.Message}");
        }
        if (request.Operation != null) {
            Tell($"Engine scene unload started: {request.SceneName}");
            return;
        }
        // A failed unload ends too, or it would hold up the queue until the timeout.
        Fault($"Failed to start scene unload: {request.SceneName}");
        OnRequestCompleted(request);
    }

    public void CheckCurrentOperation() {
        // The order of the tests matters: a cancelled request ends without a timeout error, and
        // one past the limit counts as timed out even if its operation has finished by now. At
        // exactly the limit it may still go on.
        if (_currentRequest is not { } request) return;
        if (request.IsCancelled) OnRequestCompleted(request);
        else if (Time.Real - request.RequestTime > OPERATION_TIMEOUT) OnTimeout(request);
        else if (request.Operation is not { IsDone: true }) return;
        else if (request is LoadRequest load) OnLoadCompleted(load);
        else {
            Tell($"OnUnloadCompleted: {request.SceneName}, progress: {request.Operation.Progress}");
            OnRequestCompleted(request);
        }
    }

    void OnLoadCompleted(LoadRequest request) {
        if (NewResourceManager.Instance.GetHandle(request.HandleId) is { } handle) {
            Tell($"OnLoadCompleted: {request.SceneName}, progress: {request.Operation!.Progress}");
            // The entry goes and SceneLoad is set before the callback, which may itself ask for
            // the unload: that request then finds a loaded scene and not a running load.
            _handleIdToLoadRequest.Remove(request.HandleId);
            handle.SceneLoad = request.Operation;
            if (request.Operation.Error != null) CallBackWithout(handle);
            else if (CallBack(handle, handle.Element)) Tell($"Load callback executed successfully: {request.SceneName}");
        } else Warn($"OnLoadCompleted: invalid handle {request.HandleId}");
        OnRequestCompleted(request);
    }

    void OnTimeout(SceneRequest request) {
        string operation = request.Type == RequestType.Load ? "sceneLoadOp" : "sceneUnloadOp";
        Fault($"Operation TIMEOUT: {request.SceneName} {request.Type}, elapsed: {Time.Real - request.RequestTime:F1}s, state: {request.State}, "
            + $"{operation}: {request.Operation != null}, progress: {request.Operation?.Progress:F2}");
        if (request is LoadRequest load) {
            // The owner is about to hear that the load failed, so a scene that still arrives must
            // not stay. If the bundle was what took too long, Operation is null and there is
            // nothing to catch.
            UnloadWhenThere(load.Operation);
            if (NewResourceManager.Instance.GetHandle(load.HandleId) is { } handle) CallBackWithout(handle);
        }
        OnRequestCompleted(request);
    }

    /// <summary>
    /// Works outside the queue: a running load is unloaded when it completes, a finished one at
    /// once, and null or a scene that isn't loaded is left alone.
    /// </summary>
    static void UnloadWhenThere(SceneLoad? load) {
        if (load is { IsDone: false }) load.Completed += Unload; else Unload();

        void Unload() { if (load?.Scene is { IsLoaded: true } scene) Scene.Unload(scene); }
    }

    // ---- ends ----

    static bool CallBack(ResHandle handle, AssetElement? element) {
        // The callback is the owner's code. If its exception got out, OnRequestCompleted would be
        // skipped and the request would stay current.
        try { handle.OnComplete(element); return true; } catch (Exception e) {
            Fault($"Load callback error: {e.Message}\n{e.StackTrace}");
            return false;
        }
    }

    // There is no scene: the handle has nothing, and says that it failed.
    void CallBackWithout(ResHandle handle) {
        // Removed before the callback, so that an unload asked for in it doesn't find this load
        // and try to cancel it.
        _handleIdToLoadRequest.Remove(handle.HandleId);
        handle.Element?.Dispose();
        handle.Init(null);
        CallBack(handle, null);
    }

    void OnRequestCompleted(SceneRequest request) {
        Tell($"OnRequestCompleted: {request.SceneName} {request.Type}, elapsed: {Time.Real - request.RequestTime:F2}s, queue remaining: {_requestQueue.Count}");
        request.State = RequestState.Completed;
        // Let go before the pool gets the record, which may hand it out again for another scene.
        if (_currentRequest == request) _currentRequest = null;
        Recycle(request);
    }

    void Recycle(SceneRequest request) {
        if (request is LoadRequest load) {
            // A newer load may have taken over the handle's entry, and that one must stay listed.
            if (_handleIdToLoadRequest.GetValueOrDefault(load.HandleId) == load) _handleIdToLoadRequest.Remove(load.HandleId);
            _loadRequestPool.Recycle(load);
        } else _unloadRequestPool.Recycle((UnloadRequest)request);
    }

    /// <summary>Drops all that waits, without a callback. Scenes that were to go do so, and so does one that still arrives.</summary>
    public override void Uninit() {
        if (!IsInited) return;
        // Waiting loads have no scene yet and are just dropped; for unloads the scene is removed
        // directly, as no tick will come to do it.
        while (_requestQueue.TryDequeue(out var request)) {
            if (request is UnloadRequest unload) UnloadWhenThere(unload.Load);
            Recycle(request);
        }
        if (_currentRequest is { } current) {
            current.Generation++;                       // its bundle may still arrive
            // A current unload was already given to Scene.Unload when it started, so a load is the
            // one case with a scene left to catch.
            if (current is LoadRequest load) UnloadWhenThere(load.Operation);
        }
        _currentRequest = null;
        _handleIdToLoadRequest.Clear();
        base.Uninit();
    }
}
