namespace Engine.Scenes;

public sealed partial class SceneObject {
    /// <summary>An object or component and its copy. A setter may copy the same tree meanwhile, so the twin that was there comes back.</summary>
    readonly record struct Copied(EngineObject From, EngineObject To, EngineObject? TwinBefore);

    static readonly Stack<List<Copied>> copiedLists = new();

    /// <summary>The copy for a pool that it belongs to.</summary>
    internal FirstState? PartOf;

    FirstState? First => PartOf?.Root == this ? PartOf : null;

    /// <summary>
    /// Copies the object and all below it, with the present values of all stored members. References into the tree lead into the copy.
    /// It has "(Clone)" after its name. Without a parent it is a root object of the active scene.
    /// </summary>
    public SceneObject Copy(Transform? parent = null, bool startInactive = false) => Copy(parent, startInactive, isReused: false);

    SceneObject Copy(Transform? parent, bool startInactive, bool isReused) {
        MainThread.Check();
        if (IsGone) throw new InvalidOperationException("A destroyed object can't be copied");
        if (parent is { IsGone: true }) throw new InvalidOperationException("A destroyed object can't get children");
        if (parent != null) transform.CheckLevels(parent);
        SceneObject copy;
        var all = copiedLists.TryPop(out var list) ? list : [];
        try {
            copy = CopyTree(null, Name + "(Clone)", all);
            foreach (var one in all) if (one.From is Component c) CopyMembers(c, one.To);
            if (isReused) copy.PartOf = new(all.Select(static one => (one.From, one.To)));
        } finally {
            for (int i = all.Count - 1; i >= 0; i--) all[i].From.Twin = all[i].TwinBefore;
            all.Clear();
            copiedLists.Push(all);
        }
        if (startInactive || isReused) copy.active = !startInactive;

        if (parent == null) {
            var into = Scene.Active;
            into.AddRoot(copy);
            copy.FollowParent(into);
        } else {
            copy.transform.Hang(parent, null);
            copy.transform.AfterParentChange(keepWorldPose: false);
            copy.FollowParent();
            parent.SceneObject.Tell(ComponentCalls.ChildrenChanged);
        }
        if (isReused) copy.PartOf!.IsNew = false;
        return copy;
    }

    // ---- copies that are used again ----

    /// <summary>
    /// A copy for a pool: it remembers what it was made from, which has to stay as long, and can become as new. It is active unless it is to start
    /// inactive, whatever the template says.
    /// </summary>
    public SceneObject CopyForReuse(bool startInactive = false) => Copy(null, startInactive, isReused: true);

    /// <summary>It can serve somebody else: nobody has destroyed any part of it.</summary>
    public bool CanRenew => !IsGone && !IsLeaving && First?.IsWhole != false;

    /// <summary>
    /// Makes a <see cref="CopyForReuse"/> as new for its next user. Hang it below its parent first, and switch it on afterwards: from here it comes
    /// inactive, but for those that are never off. All stored members, and places, layers, names and switches below it, are as in the template, but for
    /// what its components have changed as they were created. What was added to it is destroyed. Components that hold more than that are
    /// <see cref="IRenewed"/>; of other objects, only these are renewed.
    /// </summary>
    public void Renew(bool staysOn = false) {
        if (!staysOn) Active = false;
        if (First is { } first) first.Restore();
        else ForAllBelow<IRenewed>(static own => own.Renew());
    }

    /// <summary>
    /// Its pool has it again: what was added to a <see cref="CopyForReuse"/> goes with the end of the frame, so that whoever is at work with it can end
    /// that. Other copies out of pools that hang there can still be given back until it is renewed.
    /// </summary>
    public void DropAdded() => First?.Clear(atOnce: false);

    internal void DropAdded(bool atOnce) {
        for (int i = components.Count - 1; i > 0; i--) if (i < components.Count && components[i] is { IsAdded: true } added) Drop(added, atOnce);
        for (int i = transform.ChildCount - 1; i >= 0; i--)
            if (i < transform.ChildCount && transform.Child(i).SceneObject is var child && child.PartOf != PartOf && (atOnce || child.PartOf == null))
                Drop(child, atOnce);
    }

    static void Drop(EngineObject added, bool atOnce) { if (atOnce) added.DestroyNow(); else added.Destroy(); }

    /// <summary>For a <see cref="FirstState"/>: a component with the same stored members, which never comes alive.</summary>
    internal Component Imitate(Component other) {
        Component like = transform;
        if (other.GetType() != typeof(Transform)) {
            like = (Component)Activator.CreateInstance(other.GetType(), nonPublic: true)!;
            Join(like);
        }
        like.Enabled = other.Enabled;
        other.ClassKind.Stored.Copy(other, like);
        return like;
    }

    // ---- making the copy ----

    // All objects and components, without a scene, so that nothing runs yet. Each source remembers its copy.
    unsafe SceneObject CopyTree(Transform? parent, string name, List<Copied> all) {
        var copy = new SceneObject(name, parent, scene: null) { layer = layer, tag = tag, active = active };
        copy.ActiveInTree &= active;
        Pair(this, copy, all);
        foreach (var c in components) {
            if (c.IsLeaving) continue;
            if (c.GetType() != typeof(Transform)) {
                var made = (Component)Activator.CreateInstance(c.GetType(), nonPublic: true)!;
                copy.Join(made);
                made.Enabled = c.Enabled;
                Pair(c, made, all);
            } else Pair(c, copy.transform, all);
        }
        Pose* from = transform.Pose, to = copy.transform.Pose;
        (to->Position, to->Rotation, to->Scale) = (from->Position, from->Rotation, from->Scale);
        Pose.Touch(to);
        foreach (var child in transform.Children)
            if (!child.SceneObject.IsLeaving) child.SceneObject.CopyTree(copy.transform, child.SceneObject.Name, all);
        return copy;
    }

    static void Pair(EngineObject from, EngineObject to, List<Copied> all) {
        all.Add(new(from, to, from.Twin));
        from.Twin = to;
    }

    static void CopyMembers(Component from, EngineObject to) {
        try {
            from.ClassKind.Stored.Copy(from, to);
            (to as IAfterLoad)?.AfterLoad();
        } catch (Exception e) { Log.Exception(e, from); }
    }
}
