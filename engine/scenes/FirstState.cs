namespace Engine.Scenes;

/// <summary>What a copy was like when it was new, part by part, so that it can be so again for whoever gets it next.</summary>
sealed class FirstState {
    struct Part {
        public EngineObject From, To;                   // of the template, and of the copy
        public EngineObject First;                      // what it was like when it had come alive: as in the template, unless its own code has changed it
        public EngineObject? TwinBefore;
        public bool IsElsewhere;                        // its own code has hung it below something else
        public HashSet<(int, int)>? Given;              // what its first user has changed before it came alive
    }

    readonly StoredChanges changes = new();
    readonly string name;
    Part[] parts;                                       // in tree order, each object before its components
    bool isSettled;

    public FirstState(SceneObject root, IEnumerable<(EngineObject From, EngineObject To)> all) {
        name = root.Name;
        parts = [.. all.Select(static pair => new Part { From = pair.From, To = pair.To, First = pair.From })];
    }

    /// <summary>Nobody has destroyed any of it, nor what it was made from.</summary>
    public bool IsWhole {
        get {
            if (parts[0].From.IsGone) return false;
            foreach (ref var part in parts.AsSpan()) if (part.To.IsGone || part.To.IsLeaving) return false;
            return true;
        }
    }

    /// <summary>Somebody got it before it has ever been alive.</summary>
    public bool Waits { get; private set; }

    /// <summary>It comes alive now. What differs by then is its user's, and goes with him.</summary>
    public void Wake() {
        changes.Undo = false;
        SetTwins();
        try {
            for (int i = 1; i < parts.Length; i++) {
                ref var part = ref parts[i];
                if (part.To.IsGone || part.To.IsLeaving) continue;
                changes.Seen ??= [];
                if (part.To is SceneObject o) {
                    CompareTraits((SceneObject)part.From, o, part.From.Name);
                    if (o.Transform.Parent != ((SceneObject)part.From).Transform.Parent!.Twin) changes.Takes();
                } else CompareMembers((Component)part.From, (Component)part.To);
                if (changes.Seen.Count > 0) (part.Given, changes.Seen) = (changes.Seen, null);
            }
        } finally {
            changes.Seen = null;
            TakeTwins();
        }
    }

    /// <summary>Notes what its components have changed as they came alive for the first time; if that is still to come, then.</summary>
    public void Settle() {
        if (isSettled) return;
        Waits = !((SceneObject)parts[0].To).IsLive;
        if (Waits) return;
        isSettled = true;
        if (!IsWhole) parts = [.. parts.Where(static part => !part.To.IsGone && !part.To.IsLeaving)];
        changes.Undo = false;
        SetTwins();
        try {
            SceneObject? like = null;
            for (int i = 1; i < parts.Length; i++) {    // where the whole of it stands, and how it is called, its user says
                ref var part = ref parts[i];
                changes.AreAny = false;
                if (part.To is SceneObject o) {
                    like = null;
                    if (part.Given != null) continue;
                    part.IsElsewhere = o.Transform.Parent != ((SceneObject)part.From).Transform.Parent!.Twin;
                    CompareTraits((SceneObject)part.First, o, part.From.Name);
                    if (changes.AreAny) part.First = like = Like(o);
                } else {
                    CompareMembers((Component)part.First, (Component)part.To);
                    if (!changes.AreAny) continue;
                    part.First = (like ??= Like(((Component)part.To).SceneObject)).Imitate((Component)part.To);
                    if (part.Given == null) continue;
                    changes.Only = part.Given;
                    CompareMembers((Component)part.From, (Component)part.First);
                    changes.Only = part.Given = null;
                }
            }
        } finally { TakeTwins(); }
    }

    /// <summary>Only what differs is touched.</summary>
    public void Restore() {
        foreach (ref var part in parts.AsSpan()) {
            if (part.To is Component component) component.ForgetScripts();
            if (part.To is IRenewed own) try { own.Renew(); } catch (Exception e) { Log.Exception(e, part.To); }
        }
        changes.Undo = true;
        SetTwins();
        try {
            for (int i = 0; i < parts.Length; i++) {
                ref var part = ref parts[i];
                if (part.To.IsGone) continue;           // by a setter of another part
                changes.AreAny = false;
                if (part.To is SceneObject o) {
                    if (i > 0 && !part.IsElsewhere) PutBack((SceneObject)part.From, o);
                    CompareTraits((SceneObject)part.First, o, i == 0 ? name : part.First.Name, switchToo: i > 0);
                    PutInOrder((SceneObject)part.From, o);
                    continue;
                }
                CompareMembers((Component)part.First, (Component)part.To);
                if (changes.AreAny && part.To is IAfterLoad loaded) try { loaded.AfterLoad(); } catch (Exception e) { Log.Exception(e, part.To); }
            }
        } finally { TakeTwins(); }
    }

    /// <summary>The copy is gone.</summary>
    public void Drop() {
        foreach (ref var part in parts.AsSpan())
            if (part.First != part.From && (part.First as SceneObject ?? ((Component)part.First).SceneObject) is { IsGone: false } like) like.DestroyNow();
    }

    // References in the template lead into the copy.
    void SetTwins() { foreach (ref var part in parts.AsSpan()) (part.TwinBefore, part.From.Twin) = (part.From.Twin, part.To); }
    void TakeTwins() { foreach (ref var part in parts.AsSpan()) (part.From.Twin, part.TwinBefore) = (part.TwinBefore, null); }

    // Lies in no scene, as a template does.
    static SceneObject Like(SceneObject o) {
        var like = new SceneObject(o.Name, null, scene: null) { Tag = o.Tag, Layer = o.Layer, Active = o.Active };
        var (place, from) = (like.Transform, o.Transform);
        (place.LocalPosition, place.LocalRotation, place.LocalScale) = (from.LocalPosition, from.LocalRotation, from.LocalScale);
        return like;
    }

    void CompareMembers(Component first, Component now) {
        changes.Level = -1;
        if (now.Enabled != first.Enabled && changes.Takes()) now.Enabled = first.Enabled;
        first.ClassKind.Stored.Copy(first, now, changes);
    }

    // Whoever hands the copy out says whether it is active, and where it hangs.
    void CompareTraits(SceneObject first, SceneObject now, string name, bool switchToo = true) {
        if (now.Name != name && changes.Takes()) now.Name = name;
        if (now.Tag != first.Tag && changes.Takes()) now.Tag = first.Tag;
        if (now.Layer != first.Layer && changes.Takes()) now.Layer = first.Layer;
        if (switchToo && now.Active != first.Active && changes.Takes()) now.Active = first.Active;
        Transform was = first.Transform, place = now.Transform;
        if (place.PlaceLike(was) is var at && place.LocalPosition != at && changes.Takes()) place.LocalPosition = at;
        if (place.LocalRotation != was.LocalRotation && changes.Takes()) place.LocalRotation = was.LocalRotation;
        if (place.LocalScale != was.LocalScale && changes.Takes()) place.LocalScale = was.LocalScale;
    }

    static void PutBack(SceneObject from, SceneObject o) {
        if (from.Transform.Parent!.Twin is Transform { IsGone: false } parent && o.Transform.Parent != parent) o.Transform.SetParent(parent, false);
    }

    // Others may stand between them.
    static void PutInOrder(SceneObject from, SceneObject o) {
        int last = -1;
        foreach (var child in from.Transform.Children) {
            if (child.Twin is not Transform { IsGone: false } twin || twin.Parent != o.Transform) continue;
            int at = twin.SiblingIndex;
            if (at < last) twin.SiblingIndex = at = last;
            last = at;
        }
    }
}
