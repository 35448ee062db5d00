using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Vexmoor.DOTSAnimation;

/// <summary>
/// Plays clips on one part of a figure whose bones only jobs know. It takes orders at any time and follows them when the files are there.
/// Parts that are linked below a root do what the root does, and begin together.
/// </summary>
public sealed class DOTSAnimator(MeshRenderer renderer, string name) {
    readonly List<DOTSAnimator> children = [];
    DOTSAnimator? parent;
    DOTSAnimationProxy? proxy;
    IReadOnlyList<Material> materials = [];
    string boneRootPath = "", clipRootPath = "";
    int skeletonRequest, clipRequest, updateFrequency = 1, universalAnimatorID;
    bool isBoneless;                                    // its skeleton is missing, or can't be read
    bool isSkeletonLoading;

    // What it plays, and what it shall play.
    string? LastPlayedClipPath, PendingPlayClipPath;
    DataFileHandle? arrived;                            // of the pending clip, until all can begin
    double PendingPlayStartTime, missed = double.NaN;   // when it was told, and when the others began without it
    float? PendingSetTime;
    float AnimationSpeed = 1;
    bool isRequested, IsPaused, Loop = true, hasPlayedOnceForTest;

    static bool IsOn => DOTSAnimationManagerSettings.Instance.EnableDOTSAnimatorInterface;

    static DOTSAnimationDelegate? Hooks => DOTSAnimationManager.Instance?.Delegate;

    /// <summary>For events and other things that only single parts have; none before the skeleton has come.</summary>
    public DOTSAnimationProxy? Proxy => proxy;

    public bool IsRootAnimator => parent == null;

    // ---- its bones ----

    /// <summary>
    /// Loads a skeleton, and tells whether it is there. One that has another already plays on with the new one.
    /// The folders count for files beside the program.
    /// </summary>
    public void InitAnimatorAsync(string skeletonPath, Action<bool>? onCompleteCallBack, string? boneRootPath = null, string? clipRootPath = null) {
        if (!string.IsNullOrEmpty(boneRootPath)) this.boneRootPath = boneRootPath;
        if (!string.IsNullOrEmpty(clipRootPath)) this.clipRootPath = clipRootPath;
        isBoneless = IsOn && string.IsNullOrEmpty(skeletonPath);
        if (!IsOn || string.IsNullOrEmpty(skeletonPath) || !renderer.Alive()) {
            if (IsOn) DOTSDebug.LogError($"DOTSAnimator on {name}: {(renderer.Alive() ? "SkeletonPath is not set!" : "MeshRenderer is null")}");
            onCompleteCallBack.Answer(false);
            return;
        }
        DOTSAnimationManager.Initialize();
        int request = ++skeletonRequest;
        isSkeletonLoading = true;
        Hooks?.OnSkeletonStartLoad.Tell(this);
        DOTSAnimationManager.Instance!.Loader.LoadDataAsync(Below(this.boneRootPath, skeletonPath), file => {
            if (TakeSkeleton(file, request)) onCompleteCallBack.Tell(true); else onCompleteCallBack.Answer(false);
        });
    }

    static string Below(string root, string path) => DOTSAnimationManager.IsAsyncLoading ? path : Path.Combine(root, path);

    bool TakeSkeleton(DataFileHandle file, int request) {
        if (DOTSAnimationManager.Instance is not { } manager) return false;
        bool isWanted = request == skeletonRequest;
        bool isValid = isWanted && file.State == DataFileHandleState.Loaded && file.Skeleton is { IsValid: true, boneNames.Count: > 0 };
        if (isWanted) isSkeletonLoading = false;
        if (isWanted) Hooks?.OnSkeletonLoaded.Tell(this, isValid);
        if (!isValid) {
            manager.Loader.UnloadProxyData(file);
            isBoneless |= isWanted;
            if (isWanted) DOTSDebug.LogError($"DOTSAnimator on {name}: Failed to load skeleton from {file.Path}");
            return false;
        }
        if (proxy == null) {
            proxy = manager.AllocateProxy(renderer);
            proxy.Ended = Lose;
            proxy.Renderer.SetMaterials(materials);
            proxy.Controller.SetUpdateFrequency(updateFrequency, universalAnimatorID);
        }
        proxy.Controller.TakeSkeleton(file);
        Hooks?.OnAnimatorInited.Tell(this);
        RequestClip();
        return true;
    }

    // All animation by jobs has ended. When that begins anew, it can be made ready again.
    void Lose() {
        (proxy, arrived, LastPlayedClipPath, isRequested, isSkeletonLoading) = (null, null, null, false, false);
        skeletonRequest++;
        clipRequest++;
    }

    /// <summary>Nodes that shall follow bones, by the names of those.</summary>
    public void SetBoneMap(Dictionary<string, Transform> boneMap) => proxy?.Controller.SetBoneMap(boneMap);

    /// <summary>With a frequency of 2 it moves in every second frame; its number says in which.</summary>
    public void SetProxyUpdateFrequency(int updateFrequency, int universalAnimatorID, bool recursively) {
        (this.updateFrequency, this.universalAnimatorID) = (updateFrequency, universalAnimatorID);
        proxy?.Controller.SetUpdateFrequency(updateFrequency, universalAnimatorID);
        if (recursively) foreach (var child in children) child.SetProxyUpdateFrequency(updateFrequency, universalAnimatorID, true);
    }

    /// <summary>What the part is drawn with.</summary>
    public void SetMaterials(IReadOnlyList<Material> mats) {
        materials = mats;
        proxy?.Renderer.SetMaterials(mats);
    }

    /// <summary>From now on it does what this one does. Itself, and what it hangs below, it can't take.</summary>
    public void AddChildAnimator(DOTSAnimator childAnimator) {
        if (childAnimator.parent == this) return;
        for (var above = this; above != null; above = above.parent) if (above == childAnimator) return;
        childAnimator.parent?.RemoveChildAnimator(childAnimator);
        childAnimator.parent = this;
        children.Add(childAnimator);
    }

    public void RemoveChildAnimator(DOTSAnimator childAnimator) {
        if (!children.Remove(childAnimator)) return;
        childAnimator.parent = null;
        childAnimator.BeginTogether();                  // neither waits for the other any longer
        BeginTogether();
    }

    // ---- playing ----

    /// <summary>From its start, as soon as all linked parts have the clip.</summary>
    public void Play(string clipPath) {
        if (!IsOn || string.IsNullOrEmpty(clipPath)) return;
        Expect(clipPath);
        RequestClip();
    }

    public void Stop() {
        if (!IsOn) return;
        StopAll();
        BeginTogether();                                // those above may have waited for it
    }

    void StopAll() {
        DropPending();
        LastPlayedClipPath = null;
        proxy?.Controller.SetTime(0);
        proxy?.Controller.SetSpeed(0);
        foreach (var child in children) child.StopAll();
    }

    /// <summary>Until it gets a speed again, or another clip.</summary>
    public void Pause() {
        if (!IsOn) return;
        if (PendingPlayClipPath != null) IsPaused = true;
        else proxy?.Controller.SetSpeed(0);
        foreach (var child in children) child.Pause();
    }

    public void SetLoop(bool loop) {
        if (!IsOn || hasPlayedOnceForTest && DOTSAnimationManagerSettings.Instance.PlayOnceWithForcedLoopForTest) return;
        Loop = loop;
        if (PendingPlayClipPath == null) proxy?.Controller.SetLoop(loop);
        foreach (var child in children) child.SetLoop(loop);
    }

    /// <summary>Seconds from the start of the clip; one that is still to come begins there.</summary>
    public void SetTime(float time) {
        if (!IsOn || !float.IsFinite(time)) return;
        if (PendingPlayClipPath != null) PendingSetTime = time;
        else proxy?.Controller.SetTime(time);
        foreach (var child in children) child.SetTime(time);
    }

    public void SetSpeed(float speed) {
        if (!IsOn || !float.IsFinite(speed)) return;
        (AnimationSpeed, IsPaused) = (speed, false);
        if (PendingPlayClipPath == null) proxy?.Controller.SetSpeed(speed);
        foreach (var child in children) child.SetSpeed(speed);
    }

    /// <summary>
    /// It shows the clip, and so do all parts below it; without one, whatever it was last told to play. What has no skeleton stands as it was made.
    /// </summary>
    public bool CheckLoaded(string? clipPath) => !IsWaiting()
        && (isBoneless && proxy == null || LastPlayedClipPath != null && (string.IsNullOrEmpty(clipPath) || clipPath == LastPlayedClipPath));

    bool IsWaiting() {
        if (isSkeletonLoading || proxy != null && (PendingPlayClipPath != null || proxy.IsPending)) return true;
        foreach (var child in children) if (child.IsWaiting()) return true;
        return false;
    }

    /// <summary>Lets go of everything; it can be made ready again.</summary>
    public void Dispose() {
        if (proxy != null) Hooks?.OnAnimatorDisposed.Tell(this);
        skeletonRequest++;
        isSkeletonLoading = isBoneless = hasPlayedOnceForTest = false;
        DropPending();
        LastPlayedClipPath = null;
        if (proxy != null) DOTSAnimationManager.Instance?.RemoveProxy(proxy);
        proxy = null;
        while (children.Count > 0) RemoveChildAnimator(children[^1]);
        BeginTogether();
    }

    // ---- clips on their way ----

    void Expect(string clipPath) {
        if (DOTSAnimationManagerSettings.Instance.PlayOnceWithForcedLoopForTest) {
            if (hasPlayedOnceForTest) return;
            hasPlayedOnceForTest = Loop = true;
        }
        if (PendingPlayClipPath != clipPath) DropPending();
        (PendingPlayClipPath, PendingPlayStartTime, PendingSetTime, IsPaused, missed) = (clipPath, Time.Game, null, false, double.NaN);
        foreach (var child in children) child.Expect(clipPath);
    }

    void RequestClip() {
        if (proxy != null && PendingPlayClipPath != null && !isRequested && DOTSAnimationManager.Instance is { } manager) {
            isRequested = true;
            Hooks?.OnAnimationClipStartLoad.Tell(this);
            string path = Below(clipRootPath, DOTSAnimationManager.BuildAnimationBytesPath(PendingPlayClipPath));
            if (manager.Loader.IsExisted(path)) TakeClip(manager.Loader.LoadDataAsync(path, null), clipRequest);     // as for each round of a loop
            else LoadClip(manager.Loader, path, clipRequest);
        }
        foreach (var child in children) child.RequestClip();
    }

    void LoadClip(AsyncLoader loader, string path, int request) => loader.LoadDataAsync(path, file => TakeClip(file, request));

    void TakeClip(DataFileHandle file, int request) {
        if (request != clipRequest) {
            DOTSAnimationManager.Instance?.Loader.UnloadProxyData(file);
            return;
        }
        arrived = file;
        Hooks?.OnAnimationClipLoaded.Tell(this, file.State == DataFileHandleState.Loaded && file.Clip.IsValid);
        BeginTogether();
    }

    // All that are linked, once nobody lacks his clip.
    void BeginTogether() {
        var root = this;
        while (root.parent != null) root = root.parent;
        if (root.HasArrived() && !root.LacksClip()) root.BeginPending();
    }

    bool HasArrived() {
        if (arrived != null) return true;
        foreach (var child in children) if (child.HasArrived()) return true;
        return false;
    }

    // A part without bones yet keeps nobody waiting.
    bool LacksClip() {
        if (proxy != null && PendingPlayClipPath != null && arrived == null) return true;
        foreach (var child in children) if (child.LacksClip()) return true;
        return false;
    }

    void BeginPending() {
        if (arrived != null) Begin(arrived);
        else if (PendingPlayClipPath != null && double.IsNaN(missed)) missed = Time.Game;
        foreach (var child in children) child.BeginPending();
    }

    void Begin(DataFileHandle file) {
        // Whoever comes late is where the others are by now.
        double start = PendingSetTime ?? ((double.IsNaN(missed) ? Time.Game : missed) - PendingPlayStartTime) * AnimationSpeed;
        if (!double.IsNaN(missed) && !IsPaused) start += (Time.Game - missed) * AnimationSpeed;
        LastPlayedClipPath = PendingPlayClipPath;
        (PendingPlayClipPath, arrived, isRequested) = (null, null, false);
        clipRequest++;
        if (file.State != DataFileHandleState.Loaded || !file.Clip.IsValid) {
            DOTSDebug.LogError($"DOTSAnimator on {name}: Failed to load animation clip infos for {file.Path}");
            DOTSAnimationManager.Instance?.Loader.UnloadProxyData(file);
            return;
        }
        var controller = proxy!.Controller;
        controller.TakeClip(file);
        controller.SetLoop(Loop);
        controller.SetSpeed(IsPaused ? 0 : AnimationSpeed);
        controller.SetTime((float)start);
    }

    void DropPending() {
        clipRequest++;
        DOTSAnimationManager.Instance?.Loader.UnloadProxyData(arrived);
        (PendingPlayClipPath, arrived, isRequested) = (null, null, false);
    }
}
