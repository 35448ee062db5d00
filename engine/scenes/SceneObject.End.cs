namespace Engine.Scenes;

public sealed partial class SceneObject {
    bool ending;                                        // it or something above it is being destroyed

    internal bool IsEnding => ending;

    internal override void End() {
        if (IsGone || ending) return;
        var all = Take();
        // Callbacks may add components and children, so go on until nothing is left that had a beginning.
        for (int round = 0; round < 100; round++) {
            all.Clear();
            GatherUnended(all);
            if (all.Count == 0) break;
            foreach (var c in all) if (c.SceneObject.ending) c.Disable();
            foreach (var c in all) if (c.SceneObject.ending) c.Leave();
        }
        all.Clear();
        if (IsGone) { Give(all); return; }              // a callback has ended what is above it
        var parent = transform.Parent;
        transform.Unhang();
        Vanish(all);
        foreach (var c in all) Routine.StopAll(c);      // their clean-up finds everything gone
        Give(all);
        if (parent.Alive()) parent.SceneObject.Tell(ComponentCalls.ChildrenChanged);
    }

    /// <summary>A callback moves it: true when that takes it out of a tree that is being destroyed.</summary>
    internal bool TrySpare(Transform? from, Transform? to) {
        if (from is not { SceneObject.ending: true } || to is { SceneObject.ending: true }) return false;
        Spare();
        return true;
    }

    /// <summary>Whatever moves from one to the other goes on as it was.</summary>
    internal bool LivesLike(SceneObject other) => ActiveInTree == other.ActiveInTree && scene == other.scene && ending == other.ending;

    void Spare() {
        ending = false;
        foreach (var child in transform.Children) child.SceneObject.Spare();
    }

    /// <summary>After that: what was disabled already is enabled anew.</summary>
    internal void LiveOn() {
        var all = Take();
        GatherWhole(all);
        foreach (var c in all)
            if (c.SceneObject.ending) continue;
            else if (!c.IsOver) c.Enable();
            else if (c is Transform) c.IsOver = false;
            else c.Remove();                            // it has had its last callback
        Give(all);
    }

    void GatherWhole(List<Component> into) {
        into.AddRange(components);
        foreach (var child in transform.Children) child.SceneObject.GatherWhole(into);
    }

    void GatherUnended(List<Component> into) {
        ending = true;
        foreach (var c in components) if (c.IsCreated && !c.IsOver) into.Add(c);
        foreach (var child in transform.Children) child.SceneObject.GatherUnended(into);
    }

    void Vanish(List<Component> withRoutines) {
        foreach (var child in transform.Children) child.SceneObject.Vanish(withRoutines);
        foreach (var c in components) {
            c.IsGone = true;
            c.ForgetListeners();
            if (c.FirstRoutine != null) withRoutines.Add(c);
        }
        transform.DropPose();
        IsGone = true;
        First?.Drop();
    }
}
