using Engine;
using Vexmoor.CustomScene.Runtime.ResourceManagement;

namespace Vexmoor.CustomScene.Runtime;

/// <summary>
/// Switches a world between the levels of its quality without a gap: every listener keeps what it has until all of them can
/// have the new. Main thread only.
/// </summary>
public class QualityManager : IDisposable {
    readonly Dictionary<IQualityListener, QualityListenerInfo> _qualityListeners = [];
    int busy, wanted = -1;                              // a change that was asked for while listeners are served
    int edition, loadingEdition, servedEdition;         // of what listeners need at a level: wished, on its way, and had

    readonly List<QualityListenerInfo> turns = [];      // those of a change that goes from one to the next
    int asked, served;

    /// <summary>The level that everybody has; -1 before the first.</summary>
    public int Quality { get; private set; } = -1;

    /// <summary>The level that is being loaded; -1 while none is.</summary>
    public int LoadingQuality { get; private set; } = -1;

    /// <summary>Loads a level for everybody, in place of one that is still loading. The current level ends such a change.</summary>
    public void ChangeQuality(int quality) {
        if (quality < 0) return;
        if (busy > 0) wanted = quality;
        else if (quality == LoadingQuality && loadingEdition == edition) return;
        else if (quality == Quality && servedEdition == edition) Serve(Cancel);
        else Serve(() => Start(quality));
    }

    /// <summary>What listeners need has become something else, such as the light of another set: they get it as they would get another level.</summary>
    public void Renew() {
        edition++;
        ChangeQuality(wanted >= 0 ? wanted : LoadingQuality >= 0 ? LoadingQuality : Quality);
    }

    /// <summary>
    /// The same without a frame in which it is felt: one listener after the other is asked, and served when all can be,
    /// by <see cref="Update"/>.
    /// </summary>
    public void RenewInTurns() {
        if (busy > 0 || Quality < 0 || LoadingQuality >= 0 && !IsInTurns) {
            Renew();
            return;
        }
        edition++;
        Serve(BeginTurns);
    }

    void BeginTurns() {
        DropLoading();
        (LoadingQuality, loadingEdition, asked, served, IsInTurns) = (Quality, edition, 0, 0, true);
        foreach (var info in _qualityListeners.Values) {
            info.Awaited = info.Registered;
            turns.Add(info);
        }
        for (int i = turns.Count - 1; i >= 0; i--) {
            if (turns[i].Registered) continue;
            var late = turns[i];                        // who has nothing yet doesn't wait for a turn
            turns.RemoveAt(i);
            Begin(late, Quality);
        }
    }

    /// <summary>A change in turns is on its way.</summary>
    public bool IsInTurns { get; private set; }

    /// <summary>Once a frame: the next turn. Until listeners may be served they only get ready.</summary>
    public void Update(bool mayServe) {
        if (!IsInTurns || busy > 0) return;
        if (asked < turns.Count) Serve(AskNext);
        else if (mayServe) Serve(ServeNext);
    }

    void AskNext() {
        var info = turns[asked++];
        Ask(info, Quality);
        if (info.LoadingResourceGroup is { } group) Load(info, group);
    }

    // The first one waits for all: nobody changes if the others can't.
    void ServeNext() {
        if (served == 0) foreach (var info in turns) if (info.LoadingResourceGroup is { IsCompleted: false }) return;
        if (served < turns.Count) {
            var next = turns[served++];
            next.Awaited = false;
            if (next.LoadingResourceGroup is { IsCompleted: true }) Deliver(next);
        } else {
            (servedEdition, LoadingQuality, IsInTurns) = (loadingEdition, -1, false);
            turns.Clear();
        }
    }

    /// <summary>Makes the code of a change in turns ready: the first one may come in the middle of the game, and would be felt.</summary>
    internal static void Rehearse() {
        using var stage = new QualityManager { Quality = 0 };
        stage.RegisterQualityListener(new Nobody());
        stage.RenewInTurns();
        while (stage.IsInTurns) stage.Update(mayServe: true);
    }

    sealed class Nobody : IQualityListener {
        public SubsceneResourceGroup GetQualityResources(int quality) => new();
        public void OnQualityListenerRegistered(int quality, SubsceneResourceGroup? group) { }
        public void ApplyQualityResources(int quality, SubsceneResourceGroup group) { }
    }

    /// <summary>The listener gets its first resources as soon as they are there, maybe at once; during a change, after it.</summary>
    public void RegisterQualityListener(IQualityListener listener) {
        var info = new QualityListenerInfo { Listener = listener };
        if (!_qualityListeners.TryAdd(listener, info)) {
            Log.Warning("Listener is already registered");
            return;
        }
        Serve(() => Begin(info, LoadingQuality >= 0 ? LoadingQuality : Quality));
    }

    void Begin(QualityListenerInfo info, int level) {
        if (level >= 0) Ask(info, level);
        if (info.LoadingResourceGroup is { } group) Load(info, group);
        else Deliver(info);
    }

    /// <summary>Releases what the listener has. A change doesn't wait for it any more.</summary>
    public void UnregisterQualityListener(IQualityListener listener) {
        if (!_qualityListeners.Remove(listener, out var info)) return;
        Serve(() => {
            info.Release();
            if (LoadingQuality >= 0) FinishWhenComplete();
        });
    }

    public virtual void Dispose() {
        var all = _qualityListeners.Values.ToArray();
        _qualityListeners.Clear();
        Serve(() => { foreach (var info in all) info.Release(); });
    }

    // What comes and goes meanwhile may ask for another level, which is seen to afterwards.
    void Serve(Action work) {
        busy++;
        try { work(); } finally { busy--; }
        if (busy > 0 || wanted < 0) return;
        int next = wanted;
        wanted = -1;
        ChangeQuality(next);
    }

    void Start(int quality) {
        DropLoading();
        (LoadingQuality, loadingEdition) = (quality, edition);
        var all = _qualityListeners.Values.ToArray();
        foreach (var info in all) {
            info.Awaited = true;
            Ask(info, quality);
        }
        var groups = Array.ConvertAll(all, info => info.LoadingResourceGroup);
        for (int i = 0; i < all.Length; i++) if (groups[i] is { } group) Load(all[i], group);
        if (LoadingQuality >= 0) FinishWhenComplete();
    }

    // Who came during the change has nothing yet, and gets what the current level has.
    void Cancel() {
        if (LoadingQuality < 0) return;
        DropLoading();
        foreach (var info in _qualityListeners.Values.ToArray()) {
            if (info.Registered || info.Listener == null) continue;
            Ask(info, Quality);
            if (info.LoadingResourceGroup is { } group) Load(info, group);
        }
    }

    void DropLoading() {
        (LoadingQuality, IsInTurns) = (-1, false);
        turns.Clear();
        foreach (var info in _qualityListeners.Values) info.Awaited = false;
        // Objects among the resources may bring new listeners as they go.
        while (_qualityListeners.Values.Where(static info => info.LoadingResourceGroup != null).ToArray() is { Length: > 0 } loading)
            foreach (var info in loading) {
                var group = info.LoadingResourceGroup;
                info.LoadingResourceGroup = null;
                group?.Dispose();
            }
    }

    static void Ask(QualityListenerInfo info, int quality) {
        try { info.LoadingResourceGroup = info.Listener?.GetQualityResources(quality); } catch (Exception e) { Log.Exception(e); }
    }

    void Load(QualityListenerInfo info, SubsceneResourceGroup group) => group.LoadResourcesAsync(_ => {
        if (info.LoadingResourceGroup != group) return;
        if (LoadingQuality < 0 || IsInTurns && !info.Awaited) Serve(() => Deliver(info));
        else Serve(FinishWhenComplete);
    });

    void FinishWhenComplete() {
        if (IsInTurns) return;                          // the next update sees to it
        foreach (var info in _qualityListeners.Values) if (info is { Awaited: true, LoadingResourceGroup.IsCompleted: false }) return;
        (Quality, servedEdition) = (LoadingQuality, loadingEdition);
        LoadingQuality = -1;
        foreach (var info in _qualityListeners.Values.ToArray()) {
            info.Awaited = false;
            if (info.LoadingResourceGroup is { IsCompleted: true }) Deliver(info);
        }
    }

    void Deliver(QualityListenerInfo info) {
        if (info.Listener is not { } listener) return;
        var (former, group, first) = (info.ResourceGroup, info.LoadingResourceGroup, !info.Registered);
        (info.ResourceGroup, info.LoadingResourceGroup, info.Registered) = (group, null, true);
        try {
            if (first) listener.OnQualityListenerRegistered(Quality, group);
            else listener.ApplyQualityResources(Quality, group!);
        } catch (Exception e) {
            Log.Exception(e);
        }
        former?.Dispose();
    }

    sealed class QualityListenerInfo {
        public IQualityListener? Listener;              // none: it has left
        public SubsceneResourceGroup? ResourceGroup, LoadingResourceGroup;
        public bool Registered;                         // it had its first delivery
        public bool Awaited;                            // the running change waits for it

        public void Release() {
            Listener = null;
            ResourceGroup?.Dispose();
            LoadingResourceGroup?.Dispose();
            ResourceGroup = LoadingResourceGroup = null;
        }
    }
}
