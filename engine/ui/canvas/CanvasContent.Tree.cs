/*
 * Keeps the canvas's draw list in step with the scene tree. The Mark methods only set flags;
 * FollowTree then runs Collect, which swaps the old and the new list and walks down from the
 * canvas. Walk and Enter hand alpha, clip and mask down in a CanvasScope, and old items go over
 * singly through Add or as a stretch through Keep. Both move passed forward, and Drop takes what
 * they skip out of the mesh. Once isOld is set, Drop and Add leave the mesh alone.
 */
using System.Runtime.InteropServices;
using Engine.Graphics;
using Engine.Scenes;

namespace Engine.UI;

// What lies below the canvas, in its order. Only marked ways are walked; all beside them is taken over, together with its place in the mesh.
sealed unsafe partial class CanvasContent {
    List<Item> before = [];                             // the list as it was, while the new one is made
    Spot[] spotsBefore = [];
    int passed;                                         // so many of it were taken over or dropped
    /// <summary>
    /// The last number given to a mask. Numbers start at 1: a hidden shape stores ~number, and ~0
    /// would be -1, the value for no mask.
    /// </summary>
    int maskCount;
    bool treeIsOld = true, isWhole = true;              // the second: nothing can be taken over
    CanvasScope top;

    /// <summary>Something came, went or moved along a marked way.</summary>
    public void MarkTree() => treeIsOld = true;

    /// <summary>The canvas itself has changed, or what lies above it.</summary>
    public void MarkAll() => treeIsOld = isWhole = true;

    /// <summary>Brings the list of graphics up to date.</summary>
    public void FollowTree() {
        if (!treeIsOld) return;
        treeIsOld = false;
        isWhole |= clips.HaveLeft;
        DropChildren();
        Collect();
        if (isWhole) Collect();                         // there is a new clip rectangle
    }

    void Collect() {
        (items, before, spots, spotsBefore, passed) = (before, items, spotsBefore, spots, 0);
        bool isAnew = isWhole;
        if (isAnew) {
            clips.Clear();
            top = new(alpha, level, -1, clips.AddAll(RectMask.Above(canvas)));
            isOld = true;
        }
        Walk(canvas.Transform, top, isAnew ? -1 : 0, isTop: true);
        Drop(before.Count);
        before.Clear();
        if (isAnew) isWhole = false;
    }

    void Walk(Transform at, CanvasScope scope, int old, bool isTop = false) {
        // A canvas below ends the walk even when it is disabled, so nothing under it shows up in
        // this list.
        if (!isTop && Canvas.On(at) is { } below) {
            if (below.Enabled) AddChild(below, scope, old);
            return;
        }
        var rect = at as UIRect;
        rect?.IsTreeMarked = false;
        Graphic? graphic = null;
        RectMask? clip = null;
        bool hasMask = false, hidesShape = false;
        foreach (var c in at.SceneObject.Components)
            switch (c) {
                case Graphic g: if (g.Enabled) graphic ??= g; break;
                case RectMask { Enabled: true } r: clip ??= r; break;
                case Mask { Enabled: true } m: (hasMask, hidesShape) = (true, !m.ShowGraphic); break;
                // A parent's 0.5 and a group's 0.4 give 0.2, or 0.4 when the group ignores its
                // parents.
                case UIGroup { Enabled: true } group: scope = scope with { Alpha = (group.IgnoresParents ? 1 : scope.Alpha) * group.Alpha }; break;
            }

        int first = items.Count, shape = -1, number = 0;
        if (graphic != null) {
            // Has to come before ShownAs is overwritten, since that still is the index in the old
            // list.
            int known = IndexOf(graphic, before);
            var item = new Item {
                Graphic = graphic, Alpha = scope.Alpha, Pose = at.Pose, Clip = scope.Clip,
                Mask = scope.Mask, Level = scope.Level, Step = scope.Level > 0 ? MaskStep.Inside : MaskStep.None,
            };
            if (hasMask && scope.Level < DeepestMask) {
                shape = first;
                // Math.Max undoes the ~ of a hidden shape: 5 is stored as -6, and the greater of
                // -6 and 5 is 5. Keeping the number keeps the children's scope equal, so they can
                // be taken over.
                number = known >= 0 && before[known] is { Step: MaskStep.Raise, Mask: var last } ? Math.Max(last, ~last) : ++maskCount;
                (item.Step, item.Mask) = (MaskStep.Raise, hidesShape ? ~number : number);
            } else if (!graphic.Maskable) (item.Step, item.Level, item.Mask, item.Clip) = (MaskStep.None, 0, -1, -1);
            bool wasOff = graphic.Shower != canvas;     // for a moment only, maybe: nobody has told what changed meanwhile
            (graphic.Shower, graphic.ShownAs) = (canvas, first);
            Add(item, known);
            if (wasOff && !isOld) Change(first);
        }
        // Set after the object's own graphic was added, so the rectangle clips only what lies
        // below it.
        if (clip != null) scope = scope with { Clip = FindClip(clip, scope.Clip) };
        if (shape >= 0) scope = scope with { Level = scope.Level + 1, Mask = number };

        // Stretches below can be taken over only under the same scope as last time. Otherwise
        // children are walked, though a single graphic may still keep its place through IndexOf.
        int start = old >= 0 && rect!.Span.Scope == scope ? old : -1;
        rect?.Span.Scope = scope;
        foreach (var child in at.Children) if (child.SceneObject.Active) Enter(child, scope, first, start);
        // The closing item was the last of the old stretch: one that began at 4 with length 5
        // closed at 8. Span.Length is still the old one, as Enter writes it after Walk returns.
        if (shape >= 0) Add(items[shape] with { Step = MaskStep.Lower, Level = scope.Level }, old >= 0 ? old + rect!.Span.Length - 1 : -1);
    }

    void Enter(Transform child, in CanvasScope scope, int parentFirst, int parentBefore) {
        if (child is not UIRect rect) { Walk(child, scope, -1); return; }
        int first = items.Count, old = parentBefore >= 0 && rect.Span.IsKnown ? parentBefore + rect.Span.First : -1;
        if (old >= 0 && !rect.IsTreeMarked) Keep(old, rect.Span.Length); else Walk(rect, scope, old);
        rect.Span.IsKnown = true;
        // Relative to the parent, so spans inside a stretch that Keep moves as a whole stay right.
        rect.Span.First = first - parentFirst;
        rect.Span.Length = items.Count - first;
        rect.Span.Above = rect.Parent is UIRect ? null : rect.Parent;
    }

    int FindClip(RectMask mask, int outer) {
        int known = clips.Find(mask, outer);
        if (known >= 0) return known;
        // A walk that takes things over leaves this set, and FollowTree collects again from
        // scratch; a walk from scratch resets it at its end.
        isWhole = true;
        return clips.Add(mask, outer);
    }

    // ---- canvases below ----

    void AddChild(Canvas child, in CanvasScope scope, int old) {
        if (!children.Contains(child)) children.Add(child);
        int childLevel = child.OwnOrder ? 0 : scope.Level;
        if (!child.OwnOrder) Add(new() { Child = child }, old);
        var content = child.Content;
        // Only a difference makes the child gather anew.
        if (content.alpha == scope.Alpha && content.level == childLevel) return;
        (content.alpha, content.level) = (scope.Alpha, childLevel);
        content.MarkAll();
    }

    void DropChildren() {
        for (int i = children.Count - 1; i >= 0; i--)
            if (!children[i].Alive() || !children[i].EnabledInTree || children[i].Transform.Parent is not { } up || Canvas.Above(up) != canvas)
                children.RemoveAt(i);
    }

    // ---- from the old list to the new one ----

    static int IndexOf(Graphic graphic, List<Item> list) =>
        (uint)graphic.ShownAs < (uint)list.Count && list[graphic.ShownAs].Graphic == graphic ? graphic.ShownAs : -1;

    // What is the same, and still comes after those before it, keeps its place in the mesh.
    void Add(Item item, int old) {
        int at = items.Count;
        if (at >= spots.Length) Array.Resize(ref spots, Math.Max(64, at * 2));
        bool hasChanged = true;
        // An index below passed was already taken or dropped, so the item counts as new. With
        // passed 3 and old 5, items 3 and 4 are dropped and passed becomes 6.
        if (old >= passed && old < before.Count && CollectionsMarshal.AsSpan(before)[old].IsSame(item)) {
            ref readonly var known = ref CollectionsMarshal.AsSpan(before)[old];
            Drop(old);
            passed = old + 1;
            (item.Place, item.Version, spots[at], hasChanged) = (known.Place, known.Version, spotsBefore[old], known.Alpha != item.Alpha);
        } else spots[at] = new() { FirstDraw = -1 };
        items.Add(item);
        if (!hasChanged || isOld) return;
        if (item.Child != null) isOld = true; else Change(at);
    }

    // Takes over a stretch as it is.
    void Keep(int old, int count) {
        int at = items.Count;
        if (old < passed) {                             // others have changed places with it
            for (int i = old; i < old + count; i++) {
                Add(before[i], -1);
                // The closing item shares its graphic with the opening one, and ShownAs must point
                // to the opening one.
                if (before[i] is { Graphic: { } graphic, Step: not MaskStep.Lower }) graphic.ShownAs = items.Count - 1;
            }
            return;
        }
        Drop(old);
        passed = old + count;
        if (at + count > spots.Length) Array.Resize(ref spots, Math.Max(64, (at + count) * 2));
        Array.Copy(spotsBefore, old, spots, at, count);
        CollectionsMarshal.SetCount(items, at + count);
        var taken = CollectionsMarshal.AsSpan(items)[at..];
        CollectionsMarshal.AsSpan(before).Slice(old, count).CopyTo(taken);
        if (at == old) return;
        for (int i = 0; i < taken.Length; i++) if (taken[i] is { Graphic: { } graphic, Step: not MaskStep.Lower }) graphic.ShownAs = at + i;
    }

    // What was not taken over leaves the mesh: its triangles lose their area.
    void Drop(int end) {
        // More than an eighth: of 80 items, 10 are taken out singly, 11 are not.
        if ((end - passed) * 8 > before.Count) isOld = true;            // then gathering takes less
        for (; passed < end && !isOld; passed++) {
            ref readonly var spot = ref spotsBefore[passed];
            if (spot.FirstDraw < 0 || spot.IsEmpty) continue;
            if (spot.Indices == 0 || before[passed].Step is MaskStep.Raise or MaskStep.Lower) { isOld = true; break; }
            indices.Clear();
            AddTriangles(indices, default, spot.Vertex, spot.Indices);
            mesh.ReplaceIndices(spot.FirstDraw, spot.Index, CollectionsMarshal.AsSpan(indices));
            draws[spot.FirstDraw].Users--;
        }
        // The loop may stop early, but passed must still reach the end, or Add and Keep would take
        // dropped items for free ones.
        passed = Math.Max(passed, end);
    }
}
