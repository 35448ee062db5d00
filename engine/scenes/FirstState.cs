namespace Engine.Scenes;

/// <summary>What a copy was like when it was new, part by part, so that it can be so again for whoever gets it next.</summary>
sealed class FirstState {
    struct Part {
        public EngineObject From, To;                   // of the template, and of the copy
        public EngineObject First;                      // what it was like when it was new: as in the template, unless its own code has changed it
        public EngineObject? TwinBefore;
        public int End;                                 // of an object: the first part that doesn't lie below it
        public Transform? Home;                         // its parent, unless its own code has hung it below something else
        public bool IsLeftOut;                          // its own code has destroyed it
        public HashSet<(int, int)>? Given;              // what its user had changed before it came alive
    }

    const int Traits = -2;                              // in place of the level of a class
    enum Trait { Name, Tag, Layer, Active, Position, Rotation, Scale, Parent }

    readonly StoredChanges changes = new();
    readonly List<Component> made = [];
    readonly string name;
    Part[] parts;                                       // in tree order, each object before its components
    int wakingFrom, wakingTo;
    bool isNoted, wasWhole, isChanged;                  // the last: something was added, or hung elsewhere

    /// <summary>Of all objects and their copies, in tree order.</summary>
    public FirstState(IEnumerable<(EngineObject From, EngineObject To)> all) {
        parts = [.. all.Select(static pair => new Part { From = pair.From, To = pair.To, First = pair.From })];
        name = Root.Name;
        var above = new Stack<int>();
        for (int i = 0; i < parts.Length; i++) {
            if (parts[i].To is not SceneObject o) continue;
            (o.PartOf, parts[i].Home) = (this, o.Transform.Parent);
            while (above.TryPeek(out int up) && ((SceneObject)parts[up].To).Transform != o.Transform.Parent) parts[above.Pop()].End = i;
            above.Push(i);
        }
        foreach (int left in above) parts[left].End = parts.Length;
    }

    public SceneObject Root => (SceneObject)parts[0].To;

    /// <summary>Nobody has destroyed any of it, nor what it was made from.</summary>
    public bool IsWhole {
        get {
            if (parts[0].From.IsGone) return false;
            foreach (ref var part in parts.AsSpan()) if (!part.IsLeftOut && (part.To.IsGone || part.To.IsLeaving)) return false;
            return true;
        }
    }

    /// <summary>Nobody has had it yet.</summary>
    public bool IsNew = true;

    /// <summary>Components of it are being created: what they change and add is a part of it.</summary>
    public bool IsWaking { get; private set; }

    /// <summary>A component comes to one of its objects: true when it has made that by itself.</summary>
    public bool Takes(Component c) {
        if (IsWaking) made.Add(c); else isChanged = true;
        return IsWaking;
    }

    /// <summary>Something is hung below one of its objects.</summary>
    public void Gets(SceneObject child) {
        if (IsWaking) child.PartOf ??= this;
        isChanged |= child.PartOf != this;
    }

    /// <summary>One of its objects hangs somewhere else.</summary>
    public void Moves(SceneObject part) => isChanged |= part != Root;

    /// <summary>One of its objects comes alive for the first time, with what lies below it. True when it is the first one of these.</summary>
    public bool Wake(SceneObject o) {
        int at = IsWaking && isNoted ? -1 : Array.FindIndex(parts, part => part.To == o);
        if (at < 0) return false;                       // its own code has made it, or wakes it
        (wakingFrom, wakingTo) = IsWaking ? (Math.Min(wakingFrom, at), Math.Max(wakingTo, parts[at].End)) : (at, parts[at].End);
        bool isFirst = !IsWaking;
        (IsWaking, isNoted) = (true, false);
        return isFirst;
    }

    /// <summary>Its components are about to be created. What differs by now is its user's, and goes with him.</summary>
    public void Note() {
        (isNoted, wasWhole) = (true, IsWhole);
        if (IsNew) return;
        SetTwins();
        try { for (int i = Math.Max(1, wakingFrom); i < wakingTo; i++) parts[i].Given = Differences(ref parts[i]); } finally { TakeTwins(); }
    }

    /// <summary>It has been created, and isn't enabled yet: what its components have changed by themselves stays theirs.</summary>
    public void Settle() {
        IsWaking = false;
        if (wasWhole && !IsWhole) foreach (ref var part in parts.AsSpan()) part.IsLeftOut |= part.To.IsGone || part.To.IsLeaving;
        if (made.Count > 0)
            parts = [.. parts, .. made.Where(static c => !c.IsGone).Select(static c => new Part { From = c, To = c, First = Like().Imitate(c) })];
        made.Clear();
        SetTwins();
        try {
            SceneObject? like = null;
            for (int i = Math.Max(1, wakingFrom); i < wakingTo; i++) {             // where the whole of it stands, and how it is called, its user says
                ref var part = ref parts[i];
                if (part.To is SceneObject) like = null;
                var own = Differences(ref part);
                if (own != null && part.Given != null) own.ExceptWith(part.Given);
                part.Given = null;
                if (own is not { Count: > 0 }) continue;
                if (own.Contains((Traits, (int)Trait.Parent))) part.Home = null;
                if (part.First == part.From)
                    part.First = part.To is SceneObject ? Like((SceneObject)part.From) : (like ??= Like()).Imitate((Component)part.From);
                (changes.Undo, changes.Only) = (true, own);
                Compare(part.To, part.First);
                changes.Only = null;
            }
        } finally { TakeTwins(); }
    }

    /// <summary>What was hung elsewhere comes back, and what was added goes, at once or with the frame.</summary>
    public void Clear(bool atOnce) {
        if (!isChanged) return;
        isChanged = !atOnce;
        foreach (ref var part in parts.AsSpan()) if (IsAway(ref part)) ((SceneObject)part.To).Transform.SetParent(part.Home, false);
        foreach (ref var part in parts.AsSpan()) if (part.To is SceneObject { IsGone: false } o) o.DropAdded(atOnce);
    }

    /// <summary>Only what differs is touched.</summary>
    public void Restore() {
        foreach (ref var part in parts.AsSpan()) {
            if (part.To is Component component) component.ForgetScripts();
            if (part.To is IRenewed own) try { own.Renew(); } catch (Exception e) { Log.Exception(e, part.To); }
        }
        Clear(atOnce: true);
        changes.Undo = true;
        SetTwins();
        try {
            for (int i = 0; i < parts.Length; i++) {
                ref var part = ref parts[i];
                if (part.To.IsGone) continue;           // by a setter of another part
                changes.AreAny = false;
                Compare(part.First, part.To);
                if (part.To is SceneObject o) PutInOrder((SceneObject)part.From, o);
                else if (changes.AreAny && part.To is IAfterLoad loaded) try { loaded.AfterLoad(); } catch (Exception e) { Log.Exception(e, part.To); }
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
    static SceneObject Like(SceneObject? o = null) {
        var like = new SceneObject(o?.Name ?? "", null, scene: null);
        if (o == null) return like;
        (like.Tag, like.Layer, like.Active) = (o.Tag, o.Layer, o.Active);
        var (place, from) = (like.Transform, o.Transform);
        (place.LocalPosition, place.LocalRotation, place.LocalScale) = (from.LocalPosition, from.LocalRotation, from.LocalScale);
        return like;
    }

    // None when it is as it was.
    HashSet<(int, int)>? Differences(ref Part part) {
        if (part.To.IsGone) return null;
        (changes.Undo, changes.AreAny) = (false, false);
        bool isMoved = IsAway(ref part);
        Compare(part.First, part.To);
        if (!changes.AreAny && !isMoved) return null;
        HashSet<(int, int)> all = changes.Seen = [];
        try { Compare(part.First, part.To); } finally { changes.Seen = null; }
        if (isMoved) all.Add((Traits, (int)Trait.Parent));
        return all;
    }

    void Compare(EngineObject first, EngineObject now) {
        if (now is SceneObject o) {
            CompareTraits((SceneObject)first, o);
            return;
        }
        var (from, to) = ((Component)first, (Component)now);
        changes.Level = -1;
        if (to.Enabled != from.Enabled && changes.Takes()) to.Enabled = from.Enabled;
        from.ClassKind.Stored.Copy(from, to, changes);
    }

    // Whoever hands the copy out says whether it is active, and where it hangs.
    void CompareTraits(SceneObject first, SceneObject now) {
        changes.Level = Traits;
        bool isRoot = now == Root;
        string was = isRoot ? name : first.Name;
        if (now.Name != was && Takes(Trait.Name)) now.Name = was;
        if (now.Tag != first.Tag && Takes(Trait.Tag)) now.Tag = first.Tag;
        if (now.Layer != first.Layer && Takes(Trait.Layer)) now.Layer = first.Layer;
        if (!isRoot && now.Active != first.Active && Takes(Trait.Active)) now.Active = first.Active;
        Transform from = first.Transform, to = now.Transform;
        if (to.PlaceLike(from) is var at && to.LocalPosition != at && Takes(Trait.Position)) to.LocalPosition = at;
        if (to.LocalRotation != from.LocalRotation && Takes(Trait.Rotation)) to.LocalRotation = from.LocalRotation;
        if (to.LocalScale != from.LocalScale && Takes(Trait.Scale)) to.LocalScale = from.LocalScale;
    }

    bool Takes(Trait trait) => changes.Takes((int)trait);

    static bool IsAway(ref Part part) =>
        part is { Home.IsGone: false, To: SceneObject { IsGone: false } o } && o.Transform.Parent != part.Home;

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
