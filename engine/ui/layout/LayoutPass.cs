using Engine.Scenes;

namespace Engine.UI;

/// <summary>What the layout pass has to do at a rectangle.</summary>
[Flags]
enum LayoutMarks : byte {
    None = 0,
    /// <summary>Its layout components are asked.</summary>
    Wanted = 1,
    /// <summary>So they are, since its size has changed while the pass runs.</summary>
    Resized = 2,
    /// <summary>There is work somewhere below.</summary>
    Below = 4,
}

/// <summary>Works out marked layouts, once a frame. Marks lead down from the top of each tree, so the pass sees nothing else.</summary>
static class LayoutPass {
    const int MostRounds = 10;

    static readonly List<UIRect> tops = [], again = [];
    static readonly HashSet<int> reported = [];
    static UIRect? arranging;
    static bool isRunning;

    // ---- marking ----

    /// <summary>The layout components of the rectangle are asked in the next round, and those above that go by its sizes.</summary>
    public static void Mark(UIRect rect) {
        if (!rect.SceneObject.ActiveInTree) return;     // being activated marks it
        if (isRunning) { again.Add(rect); return; }
        if ((rect.Marks & LayoutMarks.Wanted) != 0) return;
        rect.Marks |= LayoutMarks.Wanted;
        bool counts = HasSizes(rect);
        var at = rect;
        for (; at.Parent is UIRect up; at = up) {
            counts = counts && Has<ILayoutControl>(up);
            var marks = counts ? LayoutMarks.Wanted | LayoutMarks.Below : LayoutMarks.Below;
            if ((up.Marks & marks) == marks) return;    // and all above it too
            up.Marks |= marks;
            counts = counts && HasSizes(up);
        }
        if (!tops.Contains(at)) tops.Add(at);
    }

    /// <summary>The rectangle came, went, moved among its siblings, or wants another size: whoever places it has to know.</summary>
    public static void ChildChanged(UIRect rect) {
        if (rect.Parent is UIRect up && Has<ILayoutControl>(up)) Mark(up);
    }

    /// <summary>The rectangle has another size.</summary>
    public static void SizeChanged(UIRect rect) {
        var up = rect.Parent as UIRect;
        if (arranging != null && (rect == arranging || up != null && (up == arranging || (up.Marks & LayoutMarks.Resized) != 0))) {
            rect.Marks |= LayoutMarks.Resized;          // the round comes to it
            if (rect == arranging) ChildChanged(rect);
            return;
        }
        if (HasSizes(rect) || Has<ILayoutControl>(rect)) Mark(rect);
        ChildChanged(rect);
    }

    /// <summary>A tree with marks hangs somewhere else.</summary>
    public static void Moved(UIRect rect) {
        if (rect.Marks == LayoutMarks.None) return;
        rect.Marks &= ~LayoutMarks.Wanted;
        Mark(rect);
    }

    /// <summary>Whether an object has such a component, and it is enabled.</summary>
    public static bool Has<T>(UIRect rect) {
        foreach (var c in rect.SceneObject.Components) if (c is T && c.EnabledInTree) return true;
        return false;
    }

    static bool HasSizes(UIRect rect) {
        foreach (var c in rect.SceneObject.Components) if (c is ILayoutInput or LayoutElement && c.EnabledInTree) return true;
        return false;
    }

    // ---- working ----

    /// <summary>Works out all that is marked; in the Layout stage, and before pointer events.</summary>
    public static void RunAll() {
        if (isRunning) return;
        for (int round = 0; tops.Count > 0; round++) {
            if (round == MostRounds) { GiveUp(); return; }
            isRunning = true;
            foreach (var top in tops) Round(top);
            tops.Clear();
            EndRound();
        }
    }

    /// <summary>Works out what is marked in the tree of one rectangle.</summary>
    public static void Run(UIRect rect) {
        if (!rect.SceneObject.ActiveInTree) return;
        if (isRunning) { WorkOutBelow(rect); return; }
        UIRect top = rect;
        while (top.Parent is UIRect up) top = up;
        for (int round = 0; tops.Remove(top); round++) {
            if (round == MostRounds) { tops.Add(top); GiveUp(); return; }
            isRunning = true;
            Round(top);
            EndRound();
        }
    }

    /// <summary>The same for whoever needs its sizes now; what a layout itself tells of has them.</summary>
    public static void Finish(UIRect rect) { if (!isRunning) Run(rect); }

    public static void Forget() {
        tops.Clear();
        again.Clear();
        reported.Clear();
        (arranging, isRunning) = (null, false);
    }

    static void Round(UIRect top) {
        if (!top.Alive()) return;
        if (!top.SceneObject.ActiveInTree) { Clear(top); return; }      // being activated marks it
        for (int axis = 0; axis < 2; axis++) {
            Measure(top, axis, false);
            Arrange(top, axis, false);
        }
    }

    // What was marked meanwhile.
    static void EndRound() {
        isRunning = false;
        for (int i = 0; i < again.Count; i++) if (again[i].Alive()) Mark(again[i]);
        again.Clear();
    }

    // Called out of a layout: there is no time to wait for the next round.
    static void WorkOutBelow(UIRect rect) {
        var outer = arranging;
        for (int axis = 0; axis < 2; axis++) {
            Measure(rect, axis, true);
            Arrange(rect, axis, true);
        }
        arranging = outer;
    }

    static void Measure(UIRect rect, int axis, bool all) {
        for (int i = 0; i < rect.ChildCount; i++)
            if (rect.Child(i) is UIRect child && (all || child.Marks != LayoutMarks.None) && child.SceneObject.Active) Measure(child, axis, all);
        if (!all && (rect.Marks & (LayoutMarks.Wanted | LayoutMarks.Resized)) == 0) return;
        var components = rect.SceneObject.Components;
        for (int i = 0; i < components.Count; i++)
            if (components[i] is ILayoutInput input && components[i].EnabledInTree)
                try { input.Measure(axis); } catch (Exception e) { Log.Exception(e, components[i]); }
    }

    static void Arrange(UIRect rect, int axis, bool all) {
        if (all || (rect.Marks & (LayoutMarks.Wanted | LayoutMarks.Resized)) != 0) {
            Arrange(rect, axis, groups: false, rect.SceneObject.Components);            // they may change its own size
            Arrange(rect, axis, groups: true, rect.SceneObject.Components);
        }
        for (int i = 0; i < rect.ChildCount; i++)
            if (rect.Child(i) is UIRect child && (all || child.Marks != LayoutMarks.None))
                if (child.SceneObject.Active) Arrange(child, axis, all); else Clear(child);
        if (axis == 1) rect.Marks = LayoutMarks.None;
    }

    static void Arrange(UIRect rect, int axis, bool groups, List<Component> components) {
        for (int i = 0; i < components.Count; i++)
            if (components[i] is ILayoutControl control && components[i] is LayoutGroup == groups && components[i].EnabledInTree) {
                arranging = rect;
                try { control.Arrange(axis); } catch (Exception e) { Log.Exception(e, components[i]); }
                arranging = null;
            }
    }

    static void GiveUp() {
        var rect = tops[0];
        for (bool found = true; found;) {               // the deepest one that is still marked
            found = false;
            foreach (var child in rect.Children)
                if (child is UIRect { Marks: not LayoutMarks.None } marked) { rect = marked; found = true; break; }
        }
        if (reported.Add(rect.Id)) Log.Warning($"The layout of \"{rect.Path}\" depends on itself: it still changes after {MostRounds} rounds", rect);
        foreach (var top in tops) Clear(top);
        tops.Clear();
    }

    static void Clear(UIRect rect) {
        rect.Marks = LayoutMarks.None;
        foreach (var child in rect.Children) if (child is UIRect { Marks: not LayoutMarks.None } marked) Clear(marked);
    }
}
