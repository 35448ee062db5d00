namespace Engine.Scenes;

/// <summary>What a copy was made from, part by part, so that it can be as new for whoever gets it next.</summary>
sealed class FirstState {
    struct Part { public EngineObject From, To; public EngineObject? TwinBefore; }

    // What else can be changed of an object or component, beside its stored members.
    enum Trait { Name, Tag, Layer, Active, Position, Rotation, Scale, Parent, Order, Enabled }
    const int Traits = 255;                             // in place of a class

    readonly StoredChanges changes = new(StoredChanges.Task.Keep);
    readonly string name;
    Part[] parts;                                       // in tree order, each object before its components
    bool isSettled;                                     // its components have come alive once

    public FirstState(SceneObject root, IEnumerable<(EngineObject From, EngineObject To)> all) {
        name = root.Name;
        parts = [.. all.Select(static pair => new Part { From = pair.From, To = pair.To })];
    }

    /// <summary>Nobody has destroyed any of it, nor what it was made from.</summary>
    public bool IsWhole {
        get {
            if (parts[0].From.IsGone) return false;
            foreach (ref var part in parts.AsSpan()) if (part.To.IsGone || part.To.IsLeaving) return false;
            return true;
        }
    }

    /// <summary>What its components have changed as they came alive for the first time is theirs, and they look after it.</summary>
    public void Settle() {
        if (isSettled || !((SceneObject)parts[0].To).IsLive) return;
        isSettled = true;
        if (!IsWhole) parts = [.. parts.Where(static part => !part.To.IsGone && !part.To.IsLeaving)];
        Compare(StoredChanges.Task.Keep);
    }

    public void Restore() {
        foreach (ref var part in parts.AsSpan()) {
            if (part.To is Component component) component.ForgetScripts();
            if (part.To is IRenewed own) try { own.Renew(); } catch (Exception e) { Log.Exception(e, part.To); }
        }
        Compare(StoredChanges.Task.Undo);
    }

    void Compare(StoredChanges.Task task) {
        foreach (ref var part in parts.AsSpan()) (part.TwinBefore, part.From.Twin) = (part.From.Twin, part.To);
        try {
            changes.Now = task;
            for (int i = 0; i < parts.Length; i++) {
                changes.Part = i;
                if (parts[i].To.IsGone) continue;       // by a setter of another part
                if (parts[i].From is Component from) Compare(from, (Component)parts[i].To);
                else if (i > 0 || task == StoredChanges.Task.Undo) Compare((SceneObject)parts[i].From, (SceneObject)parts[i].To, isRoot: i == 0);
            }
        } finally { foreach (ref var part in parts.AsSpan()) (part.From.Twin, part.TwinBefore) = (part.TwinBefore, null); }
    }

    void Compare(Component from, Component to) {
        changes.Level = Traits;
        if (from.Enabled != to.Enabled && Takes(Trait.Enabled)) to.Enabled = from.Enabled;
        changes.AreAny = false;
        from.ClassKind.Stored.Copy(from, to, changes);
        if (changes.AreAny && to is IAfterLoad loaded) try { loaded.AfterLoad(); } catch (Exception e) { Log.Exception(e, to); }
    }

    // Whoever hands the copy out says where it hangs, and whether it is active.
    void Compare(SceneObject from, SceneObject to, bool isRoot) {
        changes.Level = Traits;
        string first = isRoot ? name : from.Name;
        if (to.Name != first && Takes(Trait.Name)) to.Name = first;
        if (to.Tag != from.Tag && Takes(Trait.Tag)) to.Tag = from.Tag;
        if (to.Layer != from.Layer && Takes(Trait.Layer)) to.Layer = from.Layer;
        Transform was = from.Transform, now = to.Transform;
        if (!isRoot) {
            if (now.Parent != was.Parent!.Twin && was.Parent.Twin is Transform { IsGone: false } parent && Takes(Trait.Parent)) now.SetParent(parent, false);
            if (to.Active != from.Active && Takes(Trait.Active)) to.Active = from.Active;
        }
        if (now.PlaceLike(was) is var place && now.LocalPosition != place && Takes(Trait.Position)) now.LocalPosition = place;
        if (now.LocalRotation != was.LocalRotation && Takes(Trait.Rotation)) now.LocalRotation = was.LocalRotation;
        if (now.LocalScale != was.LocalScale && Takes(Trait.Scale)) now.LocalScale = was.LocalScale;
        int last = -1;                                  // others may stand between them
        foreach (var child in was.Children) {
            if (child.Twin is not Transform { IsGone: false } twin || twin.Parent != now) continue;
            int at = twin.SiblingIndex;
            if (at < last && Takes(Trait.Order)) twin.SiblingIndex = at = last;
            last = Math.Max(last, at);
        }
    }

    bool Takes(Trait trait) => changes.Takes((int)trait);
}
