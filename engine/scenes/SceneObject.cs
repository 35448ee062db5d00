namespace Engine.Scenes;

/// <summary>One thing in a scene: a name, a place in the tree, and the components that make it what it is.</summary>
public sealed partial class SceneObject : EngineObject {
    const int Lists = 8;                                 // calls inside calls, of which hardly any are deeper
    static readonly Stack<List<Component>> lists = new(Enumerable.Range(0, Lists).Select(static _ => new List<Component>()));

    readonly List<Component> components = new(2);
    Transform transform;
    Scene? scene;
    bool active = true;
    int layer;
    string tag = "";

    /// <summary>A new object, active, at its parent's origin. Without a parent it is a root object of the active scene.</summary>
    public SceneObject(string name = "", Transform? parent = null) : this(name, parent, parent == null ? Scene.Active : parent.SceneObject.scene) {
        if (parent != null) parent.SceneObject.Tell(ComponentCalls.ChildrenChanged);
    }

    /// <summary>With no scene: for templates, copies and loading. Nothing runs before <see cref="Enter"/>.</summary>
    internal SceneObject(string name, Transform? parent, Scene? scene) {
        MainThread.Check();
        if (parent is { IsGone: true }) throw new InvalidOperationException("A destroyed object can't get children");
        Name = name;
        transform = new Transform();
        components.Add(transform);
        transform.Attach(this);
        transform.CheckLevels(parent);
        this.scene = scene;
        transform.Hang(parent, scene);
        ActiveInTree = parent == null || parent.SceneObject.ActiveInTree;
    }

    /// <summary>Place, turn, size, parent and children.</summary>
    public Transform Transform => transform;

    /// <summary>Its own switch.</summary>
    public bool Active {
        get => active;
        set {
            MainThread.Check();
            if (active == value || IsGone) return;
            active = value;
            FollowParent();
        }
    }

    /// <summary>Its own switch and those of all its parents.</summary>
    public bool ActiveInTree { get; private set; }

    /// <summary>0 to 31; children keep theirs.</summary>
    public int Layer {
        get => layer;
        set {
            if (value is < 0 or >= 32) throw new ArgumentOutOfRangeException(nameof(value), value, "Layers are 0 to 31");
            if (value == layer) return;
            layer = value;
            foreach (var component in components) component.OnLayerChanged();
        }
    }

    /// <summary>A word to find it by.</summary>
    public string Tag { get => tag; set => tag = value ?? ""; }

    /// <summary>None inside a template. Root objects can be moved to another scene.</summary>
    public Scene? Scene {
        get => scene;
        set {
            MainThread.Check();
            if (value == scene) return;
            if (transform.Parent != null) { Log.Warning("Only a root object can be moved to another scene", this); return; }
            if (IsGone) throw new InvalidOperationException("A destroyed object can't enter a scene");
            if (value is { IsLoaded: false }) throw new ArgumentException($"Scene \"{value.Name}\" isn't loaded", nameof(value));
            scene?.RemoveRoot(this);
            value?.AddRoot(this);
            FollowParent(value);
        }
    }

    /// <summary>Its components get callbacks: active in the tree, and in a scene.</summary>
    internal bool IsLive => ActiveInTree && scene != null && !IsGone;

    // ---- components ----

    /// <summary>Adds a component. It gets its first callbacks inside the call.</summary>
    public T Add<T>() where T : Component, new() { var c = new T(); Join(c); return c; }

    /// <summary>Adds a component of a class that is known only now.</summary>
    public Component Add(Type type) {
        if (!typeof(Component).IsAssignableFrom(type) || type.IsAbstract) throw new ArgumentException($"{type.Name} is no component", nameof(type));
        var c = (Component)Activator.CreateInstance(type)!;
        Join(c);
        return c;
    }

    /// <summary>The first component of a class, base class or interface.</summary>
    public T? Get<T>() where T : class {
        foreach (var c in components)
            if (c is T found && !c.IsLeaving) return found;
        return null;
    }

    /// <summary>The first component of a class, base class or interface.</summary>
    public Component? Get(Type type) {
        foreach (var c in components)
            if (type.IsInstanceOfType(c) && !c.IsLeaving) return c;
        return null;
    }

    /// <summary>The first one here or below, in tree order.</summary>
    public T? GetBelow<T>(bool includeInactive = false) where T : class {
        if (Passed(includeInactive)) return null;
        if (Get<T>() is { } here) return here;
        foreach (var child in transform.Children)
            if (child.SceneObject.GetBelow<T>(includeInactive) is { } found) return found;
        return null;
    }

    /// <summary>The first one here or above, from parent to parent.</summary>
    public T? GetAbove<T>(bool includeInactive = false) where T : class {
        for (Transform? t = transform; t != null; t = t.Parent)
            if (!t.SceneObject.Passed(includeInactive) && t.SceneObject.Get<T>() is { } found) return found;
        return null;
    }

    /// <summary>All that fit, on this object.</summary>
    public List<T> GetAll<T>(List<T>? into = null) where T : class {
        into = Emptied(into);
        Gather(into);
        return into;
    }

    /// <summary>All that fit here and below, in tree order.</summary>
    public List<T> GetAllBelow<T>(bool includeInactive = false, List<T>? into = null) where T : class {
        into = Emptied(into);
        GatherBelow(includeInactive, into);
        return into;
    }

    /// <summary>All that fit here and above, from parent to parent.</summary>
    public List<T> GetAllAbove<T>(bool includeInactive = false, List<T>? into = null) where T : class {
        into = Emptied(into);
        for (Transform? t = transform; t != null; t = t.Parent)
            if (!t.SceneObject.Passed(includeInactive)) t.SceneObject.Gather(into);
        return into;
    }

    /// <summary>Calls a method by name on the first component that has it.</summary>
    public override bool Call(string method, object? argument = null) {
        for (int i = 0; i < components.Count; i++)
            if (components[i].Call(method, argument)) return true;
        return false;
    }

    internal List<Component> Components => components;

    internal void GatherBelow<T>(bool includeInactive, List<T> into) where T : class {
        if (Passed(includeInactive)) return;
        Gather(into);
        foreach (var child in transform.Children) child.SceneObject.GatherBelow(includeInactive, into);
    }

    void Gather<T>(List<T> into) where T : class {
        foreach (var c in components)
            if (c is T found && !c.IsLeaving) into.Add(found);
    }

    bool Passed(bool includeInactive) => IsLeaving || !includeInactive && !ActiveInTree;

    void Join(Component c) {
        MainThread.Check();
        if (IsGone) throw new InvalidOperationException($"A destroyed object can't get a {c.GetType().Name}");
        if (c is Transform t) {
            t.Replace(transform);
            transform = t;
            components[0] = t;
        } else components.Add(c);
        transform.Heard |= c.ClassKind.Has;
        c.IsAdded = PartOf?.Takes(c) == false;
        c.Attach(this);
        if (!IsLive) return;
        c.Create();
        c.Enable();
    }

    internal void Forget(Component c) => components.Remove(c);

    internal void Tell(ComponentCalls callback) {
        if ((transform.Heard & callback) == 0 || !IsLive) return;
        for (int i = 0; i < components.Count; i++) components[i].Tell(callback);
    }

    // ---- becoming active, and no longer ----

    /// <summary>Brings the object and all below it up to date with a new parent, scene or switch, callbacks included.</summary>
    internal void FollowParent() => FollowParent(transform.Parent == null ? scene : transform.Parent.SceneObject.scene);

    void FollowParent(Scene? into) {
        var touched = Take();
        Follow(into, touched);
        Settle(touched);
    }

    /// <summary>Brings whole trees that were built without a scene to life, all together.</summary>
    internal static void Enter(Scene scene, List<SceneObject> roots) {
        var touched = Take();
        foreach (var root in roots) {
            scene.AddRoot(root);
            root.Follow(scene, touched);
        }
        Settle(touched);
    }

    // Sets the flags of the whole tree before any callback runs, and gathers those whose state has changed.
    void Follow(Scene? into, List<Component> touched) {
        bool wasLive = IsLive;
        bool nowActive = active && (transform.Parent == null || transform.Parent.SceneObject.ActiveInTree);
        if (nowActive == ActiveInTree && into == scene) return;
        ActiveInTree = nowActive;
        scene = into;
        if (wasLive != IsLive) touched.AddRange(components);
        foreach (var child in transform.Children) child.SceneObject.Follow(into, touched);
    }

    static void Settle(List<Component> touched) {
        foreach (var c in touched) if (!c.EnabledInTree || !c.SceneObject.IsLive) c.Disable();
        foreach (var c in touched) if (!c.SceneObject.IsLive) Routine.StopAll(c);
        List<FirstState>? waking = null;
        foreach (var c in touched)
            if (c is Transform { IsCreated: false, SceneObject: { PartOf: { } copy, IsLive: true } o } place
                && !(place.Parent is { IsCreated: false } up && up.SceneObject.PartOf == copy) && copy.Wake(o)) (waking ??= []).Add(copy);
        waking?.ForEach(static one => one.Note());
        foreach (var c in touched) c.Create();
        waking?.ForEach(static one => one.Settle());
        foreach (var c in touched) c.Enable();
        Give(touched);
    }

    /// <summary>Calls something for each one that is here or below now. The calls may change the tree.</summary>
    internal void ForAllBelow<T>(Action<T> call) where T : class {
        var all = Take();
        GatherWhole(all);
        foreach (var c in all) if (c is T one && !c.IsGone) call(one);
        Give(all);
    }

    static List<Component> Take() => lists.TryPop(out var list) ? list : [];

    static void Give(List<Component> list) {
        list.Clear();
        if (lists.Count < Lists) lists.Push(list);
    }
}
