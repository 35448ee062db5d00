using Engine.Assets;

namespace Engine.Scenes;

/// <summary>Owns root objects, which come and go together.</summary>
public sealed partial class Scene {
    static readonly List<Scene> all = [];
    static Scene active = null!;
    static int changes;                                 // that are under way, one in a callback of the other

    readonly List<SceneObject?> roots = [];             // one that left is a hole until half of them are
    int holes;

    internal Scene(string name) => Name = name;

    /// <summary>The name that it was loaded under.</summary>
    public string Name { get; }

    /// <summary>False before its objects are there, and after they are gone.</summary>
    public bool IsLoaded { get; private set; }

    /// <summary>The number of root objects.</summary>
    public int RootCount => roots.Count - holes;

    /// <summary>A root object.</summary>
    public SceneObject Root(int index) { CloseHoles(); return roots[index]!; }

    /// <summary>New objects appear here; never none.</summary>
    public static Scene Active {
        get => active ?? throw new InvalidOperationException("The engine isn't running: call App.Start first");
        set {
            MainThread.Check();
            if (value == active) return;
            if (!value.IsLoaded || value == Persistent) throw new ArgumentException($"Scene \"{value.Name}\" can't be the active one", nameof(value));
            var old = active;
            active = value;
            ActiveChanged.Tell(old, value);
        }
    }

    /// <summary>What lies here survives every load.</summary>
    public static Scene Persistent { get; private set; } = null!;

    /// <summary>In load order, without the persistent one.</summary>
    public static IReadOnlyList<Scene> All => all;

    /// <summary>A scene is there, with all its objects.</summary>
    public static event Action<Scene, SceneMode>? Loaded;

    /// <summary>A scene is gone.</summary>
    public static event Action<Scene>? Unloaded;

    /// <summary>The old and the new active scene.</summary>
    public static event Action<Scene, Scene>? ActiveChanged;

    // ---- searches, in the persistent scene first, then in load order ----

    /// <summary>The first component that fits.</summary>
    public static T? Find<T>(bool includeInactive = false) where T : class {
        for (int s = -1; s < all.Count; s++)
            foreach (var root in (s < 0 ? Persistent : all[s]).roots)
                if (root?.GetBelow<T>(includeInactive) is { } found) return found;
        return null;
    }

    /// <summary>All components that fit.</summary>
    public static List<T> FindAll<T>(bool includeInactive = false, List<T>? into = null) where T : class {
        into = SceneObject.Emptied(into);
        for (int s = -1; s < all.Count; s++)
            foreach (var root in (s < 0 ? Persistent : all[s]).roots) root?.GatherBelow(includeInactive, into);
        return into;
    }

    /// <summary>
    /// The first object of that name, or at that path from a root object when there is a "/" in it. What outlives scenes comes last: a scene's own
    /// "Ground" is meant, not that of a splash screen. So do scripts of a scene in a game first get what has come with them.
    /// </summary>
    public static SceneObject? FindObject(string nameOrPath, bool includeInactive = false) {
        var own = (Calls.Running.Value.Ask(null) as IComesWithScene)?.ComesWith;
        if (own.Alive()) {
            for (var above = own.Transform.Parent; above != null; above = above.Parent)
                foreach (var child in above.Children)
                    if (At(child.SceneObject, nameOrPath, includeInactive) is { } near) return near;
            if (own.Scene?.FindOwn(nameOrPath, includeInactive) is { } beside) return beside;
        }
        for (int s = 0; s <= all.Count; s++)
            if ((s < all.Count ? all[s] : Persistent).FindOwn(nameOrPath, includeInactive) is { } found) return found;
        return null;
    }

    SceneObject? FindOwn(string nameOrPath, bool includeInactive) {
        foreach (var root in roots) if (root != null && At(root, nameOrPath, includeInactive) is { } found) return found;
        return null;
    }

    static SceneObject? At(SceneObject root, string nameOrPath, bool includeInactive) {
        if (root.IsLeaving) return null;
        int slash = nameOrPath.IndexOf('/');
        var found = slash < 0 ? Named(root, nameOrPath, includeInactive)
            : nameOrPath.AsSpan(0, slash).SequenceEqual(root.Name) ? root.Transform.Find(nameOrPath[(slash + 1)..])?.SceneObject : null;
        return found != null && (includeInactive || found.ActiveInTree) ? found : null;
    }

    /// <summary>All active objects with that tag.</summary>
    public static List<SceneObject> FindTagged(string tag, List<SceneObject>? into = null) {
        into = SceneObject.Emptied(into);
        for (int s = -1; s < all.Count; s++)
            foreach (var root in (s < 0 ? Persistent : all[s]).roots) if (root != null) Tagged(root, tag, into);
        return into;
    }

    static SceneObject? Named(SceneObject from, string name, bool includeInactive) {
        if (from.IsLeaving || !includeInactive && !from.ActiveInTree) return null;
        if (from.Name == name) return from;
        foreach (var child in from.Transform.Children)
            if (Named(child.SceneObject, name, includeInactive) is { } found) return found;
        return null;
    }

    static void Tagged(SceneObject from, string tag, List<SceneObject> into) {
        if (from.IsLeaving || !from.ActiveInTree) return;
        if (from.Tag == tag) into.Add(from);
        foreach (var child in from.Transform.Children) Tagged(child.SceneObject, tag, into);
    }

    // ---- coming and going ----

    /// <summary>Scenes come or go in a call around this one: none may be taken away before that is through.</summary>
    internal static bool IsChanging => changes > 0;

    /// <summary>Puts a scene whose objects were built without one in place, callbacks and events included.</summary>
    internal void Open(List<SceneObject> objects, SceneMode mode, List<AssetEntry> uses) {
        changes++;
        try {
            var others = mode == SceneMode.Replace ? all.ToArray() : [];
            all.Add(this);
            IsLoaded = true;
            if (mode == SceneMode.Replace) {
                Empty(others);
                Asset.EndChanges();                     // what they have changed ends with them
                foreach (var used in uses) used.Asset?.GoBack();
                Active = this;
                Time.MarkSceneLoad();
            }
            SceneObject.Enter(this, objects);
            foreach (var other in others) other.Leave();
        } finally { changes--; }
        Loaded.Tell(this, mode);
    }

    /// <summary>Destroys all its objects, and takes it out. When it was the active one, the last loaded one becomes active.</summary>
    internal void Close() {
        changes++;
        try {
            Empty(this);
            if (active == this) {
                var next = all.FindLast(s => s != this);
                if (next == null) { next = new Scene("") { IsLoaded = true }; all.Add(next); }
                Active = next;
            }
            Leave();
        } finally { changes--; }
    }

    void Leave() {
        IsLoaded = false;
        all.Remove(this);
        LeaveSource();
        Unloaded.Tell(this);
    }

    // The callbacks may make new objects, in any of them.
    static void Empty(params ReadOnlySpan<Scene> scenes) {
        for (int round = 0, left = 1; left > 0 && round < 100; round++) {
            left = 0;
            foreach (var scene in scenes) for (int i = 0; i < scene.roots.Count; i++) scene.roots[i].DestroyNow();
            foreach (var scene in scenes) left += scene.RootCount;
        }
    }

    internal static void StartAll() {
        Persistent = new Scene("Persistent") { IsLoaded = true };
        active = new Scene("") { IsLoaded = true };
        all.Add(active);
    }

    internal static void StopAll() {
        if (active != null) Empty([.. all, Persistent]);
        foreach (var scene in all) scene.IsLoaded = false;
        all.Clear();
        active = Persistent = null!;
        Loaded = null;
        Unloaded = null;
        ActiveChanged = null;
    }

    // ---- root objects ----

    internal void AddRoot(SceneObject root) {
        if (holes * 2 > roots.Count) CloseHoles();
        root.Transform.Place = roots.Count;
        roots.Add(root);
    }

    internal void RemoveRoot(SceneObject root) {
        int at = PlaceOf(root);
        if (at < 0) return;
        if (at == roots.Count - 1) { roots.RemoveAt(at); return; }
        roots[at] = null;
        holes++;
    }

    internal int IndexOf(SceneObject root) { CloseHoles(); return PlaceOf(root); }

    int PlaceOf(SceneObject root) {
        int at = root.Transform.Place;
        return (uint)at < (uint)roots.Count && roots[at] == root ? at : roots.LastIndexOf(root);
    }

    internal void Move(SceneObject root, int to) {
        CloseHoles();
        roots.Remove(root);
        roots.Insert(Math.Clamp(to, 0, roots.Count), root);
    }

    void CloseHoles() {
        if (holes == 0) return;
        roots.RemoveAll(static r => r == null);
        for (int i = 0; i < roots.Count; i++) roots[i]!.Transform.Place = i;
        holes = 0;
    }
}
