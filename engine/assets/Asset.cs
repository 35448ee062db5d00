using System.Collections.Concurrent;
using System.Reflection;

namespace Engine.Assets;

/// <summary>Loaded data: a texture, a mesh, a sound, a data record, an object template.</summary>
public abstract partial class Asset : EngineObject {
    static readonly ConcurrentDictionary<Type, bool> givesBack = new();
    static readonly ConcurrentQueue<Asset> unused = new();

    readonly Watch? watch;

    /// <summary>Belongs to whoever makes it.</summary>
    protected Asset() {
        bool has = givesBack.GetOrAdd(GetType(), static t => OnReleasedOf(t).DeclaringType != typeof(Asset));
        if (has) watch = new(this);
    }

    static MethodInfo OnReleasedOf(Type type) => type.GetMethod(nameof(OnReleased), BindingFlags.Instance | BindingFlags.NonPublic)!;

    /// <summary>Another variant of it counts now, such as the same in another language.</summary>
    public bool IsAside => From is { IsAside: true };

    /// <summary>The open bundle that it was taken out of.</summary>
    internal Bundle? From { get; set; }

    /// <summary>Stored members are filled and references resolved.</summary>
    protected virtual void OnLoaded() { }

    /// <summary>Once, on the main thread: gives back GPU, sound and native memory.</summary>
    protected virtual void OnReleased() { }

    /// <summary>Main-thread milliseconds that loading may take of each frame.</summary>
    public static float LoadBudget { get; set; } = UsualLoadBudget;

    /// <summary>Loading may take more of each frame than usual, as behind a picture that covers all: then nothing need come smoothly.</summary>
    public static bool IsHurried => LoadBudget > UsualLoadBudget;

    internal const float UsualLoadBudget = 4;

    /// <summary>From its text form, for tests. Throws when the text doesn't fit.</summary>
    public static T Parse<T>(string text) where T : Asset {
        MainThread.Check();
        var data = AssetData.Read(typeof(T).Name, typeof(T), System.Text.Encoding.UTF8.GetBytes(text), new StrictVisitor());
        var asset = data.Create();
        data.Fill(asset, LoadTime.Endless);
        asset.FinishLoading();
        return (T)asset;
    }

    /// <summary>All assets that were taken out of open bundles, in a stable order.</summary>
    public static List<T> Loaded<T>(List<T>? into = null) where T : Asset {
        into = Emptied(into);
        foreach (var bundle in Bundle.All) bundle.AddLoaded(into);
        return into;
    }

    /// <summary>
    /// Also drops what only open bundles still hold. Looks through all objects for that, which takes a tenth of a second beside the frames; a visible pause
    /// for who finishes it at once.
    /// </summary>
    public static Operation UnloadUnused() => new UnusedSweep();

    /// <summary>Before it is looked for what nobody refers to any more: those above let go of what they only keep.</summary>
    internal static Action? Sweeping { get; set; }

    /// <summary>Adds what would hold up the first picture that shows it.</summary>
    internal virtual void AddSlow(List<IGetsReady> into) { if (this is IGetsReady slow) into.Add(slow); }

    internal void FinishLoading() {
        try { OnLoaded(); } catch (Exception e) { Log.Exception(e, this); }
    }

    internal override void End() {
        if (IsGone) return;
        IsGone = true;
        if (watch != null) GC.SuppressFinalize(watch);
        try { OnReleased(); } catch (Exception e) { Log.Exception(e, this); }
    }

    /// <summary>Gives back what assets held that nobody refers to any more.</summary>
    internal static void ReleaseUnused() { while (unused.TryDequeue(out var asset)) asset.End(); }

    // Dies together with its asset, and hands it over for a last time. Only classes with something to give back have one.
    sealed class Watch(Asset asset) {
        ~Watch() { if (!asset.IsGone) unused.Enqueue(asset); }
    }

    sealed class StrictVisitor : ContentVisitor {
        public override bool WantsFaults => true;
        public override void Fault(ContentException fault) => throw fault;
        public override void Reference(ContentNode node, Type type) { }
    }

    sealed class UnusedSweep : Operation {
        static long lastLetGo;                          // of several at once, the one that came last
        long letGo = -1, seen;

        public UnusedSweep() => Begin();

        protected override bool Advance(bool wait) {
            if (letGo < 0 || wait) {
                Sweeping.Tell();
                Bundle.LetGo();
                letGo = lastLetGo = Collector.Begun;
            }
            if (wait) {
                GC.Collect(GC.MaxGeneration, GCCollectionMode.Forced, blocking: true);
                GC.WaitForPendingFinalizers();
            } else if (Collector.Whole is var whole && whole <= letGo) {
                if (seen != whole) Collector.Ask(GC.MaxGeneration);        // again, when one was under way that had begun before
                seen = whole;
                return false;
            }
            if (letGo == lastLetGo) Bundle.TakeBack();      // else a later one still waits for what nobody else holds
            ReleaseUnused();
            return true;
        }
    }
}
