namespace Engine.Scenes;

public sealed partial class SceneObject {
    /// <summary>
    /// Copies the object and all below it, with the present values of all stored members. References into the tree lead into the copy.
    /// It has "(Clone)" after its name. Without a parent it is a root object of the active scene.
    /// </summary>
    public SceneObject Copy(Transform? parent = null, bool startInactive = false) {
        MainThread.Check();
        if (IsGone) throw new InvalidOperationException("A destroyed object can't be copied");
        if (parent is { IsGone: true }) throw new InvalidOperationException("A destroyed object can't get children");
        SceneObject copy;
        try {
            copy = CopyTree(null, Name + "(Clone)");
            CopyMembers();
        } finally { ClearTwins(); }
        if (startInactive) copy.active = false;

        if (parent == null) {
            var into = Scene.Active;
            into.AddRoot(copy);
            copy.FollowParent(into);
        } else {
            copy.transform.Hang(parent, null);
            copy.transform.AfterParentChange(keepWorldPose: false);
            copy.FollowParent();
            parent.SceneObject.Tell(Callbacks.ChildrenChanged);
        }
        return copy;
    }

    // All objects and components, without a scene, so that nothing runs yet. Each source remembers its copy.
    unsafe SceneObject CopyTree(Transform? parent, string name) {
        var copy = new SceneObject(name, parent, scene: null) { layer = layer, tag = tag, active = active };
        copy.ActiveInTree &= active;
        Twin = copy;
        foreach (var c in components) {
            if (c.IsLeaving) continue;
            if (c.GetType() != typeof(Transform)) {
                var made = (Component)Activator.CreateInstance(c.GetType(), nonPublic: true)!;
                copy.Join(made);
                made.Enabled = c.Enabled;
                c.Twin = made;
            } else c.Twin = copy.transform;
        }
        Pose* from = transform.Pose, to = copy.transform.Pose;
        (to->Position, to->Rotation, to->Scale) = (from->Position, from->Rotation, from->Scale);
        Pose.Touch(to);
        foreach (var child in transform.Children)
            if (!child.SceneObject.IsLeaving) child.SceneObject.CopyTree(copy.transform, child.SceneObject.Name);
        return copy;
    }

    void CopyMembers() {
        if (Twin == null) return;
        foreach (var c in components) {
            if (c.Twin == null) continue;
            try {
                c.ClassKind.Stored.Copy(c, c.Twin);
                (c.Twin as IAfterLoad)?.AfterLoad();
            } catch (Exception e) { Log.Exception(e, c); }
        }
        foreach (var child in transform.Children) child.SceneObject.CopyMembers();
    }

    void ClearTwins() {
        Twin = null;
        foreach (var c in components) c.Twin = null;
        foreach (var child in transform.Children) child.SceneObject.ClearTwins();
    }
}
