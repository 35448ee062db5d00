/*
 * Shows the scene tree and the stored members of a chosen object in one window. OnUpdate flattens
 * the tree into rows about four times a second, and OnGui draws from those rows, so drawing does
 * not walk the scenes. A click is only noted in pressed; the next OnUpdate hands it to Choose,
 * which also opens or closes that branch and lists again. DrawValues picks a control by the type
 * of each value, and typed text goes through Type into the member.
 */
using System.Globalization;
using System.Numerics;
using Client.Scripts;
using Engine;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Tools;

/// <summary>All objects of the running scenes as a tree, and what the components of the chosen one hold. Switches, numbers and texts can be changed.</summary>
public sealed class RuntimeInspector : Component {
    const float RowHeight = 22, Indent = 14, ListEvery = 0.25f;

    readonly record struct Row(Transform Place, int Depth);

    readonly HashSet<Transform> opened = [];
    /// <summary>
    /// In the order of display, so the index of a row times RowHeight is its height in the list.
    /// </summary>
    readonly List<Row> rows = [];
    Rect window = new(24, 24, 900, 560);
    Vector2 treeOffset, valuesOffset;
    Transform? chosen, pressed;                         // the pressed one is chosen with the next frame, when no window is half drawn
    string search = "";
    /// <summary>
    /// Setting this to 0 makes the next OnUpdate list again at once.
    /// </summary>
    double nextList;
    (object Owner, StoredMember Member, string Text) edited;            // as it is typed: a number may be half written
    GuiStyle? row, chosenRow, title;

    protected override void OnEnabled() => ToolAccess.Admits(this);

    // ---- the tree ----

    protected override void OnUpdate() {
        // Comes before the time check, so a click does not wait for the next listing.
        if (pressed.Alive()) Choose(pressed);
        pressed = null;
        if (Time.Real < nextList) return;
        nextList = Time.Real + ListEvery;
        List();
    }

    /// <summary>With a search, everything with that text in its name, wherever it lies.</summary>
    void List() {
        rows.Clear();
        // Destroyed objects would otherwise stay in the set for as long as the window lives.
        opened.RemoveWhere(static place => !place.Alive());
        foreach (var scene in Scene.All) for (int i = 0; i < scene.RootCount; i++) Add(scene.Root(i).Transform, 0);

        // Parents come before their children. Without a search only opened branches are entered:
        // with A open and its child B closed, the rows are A at depth 0 and B at depth 1. A search
        // also enters closed branches and puts its hits at depth 0.
        void Add(Transform place, int depth) {
            bool isSearched = search.Length > 0;
            if (!isSearched || place.Name.Contains(search, StringComparison.OrdinalIgnoreCase)) rows.Add(new(place, isSearched ? 0 : depth));
            if (isSearched || opened.Contains(place)) for (int i = 0; i < place.ChildCount; i++) Add(place.Child(i), depth + 1);
        }
    }

    internal int RowCount => rows.Count;

    internal void Search(string text) {
        search = text;
        List();
    }

    /// <summary>
    /// Choosing the same object again closes its branch. The half-typed text is dropped along with
    /// the old choice.
    /// </summary>
    internal void Choose(Transform place) {
        (chosen, edited) = (place, default);
        if (!opened.Remove(place)) opened.Add(place);
        List();
    }

    // ---- the window ----

    protected override void OnGui() {
        row ??= new(GuiStyle.Button) { Align = Align.MiddleLeft, FontSize = 14, Normal = GuiStyle.Label.Normal };
        chosenRow ??= new(row) { Normal = GuiStyle.Button.Pressed, Hovered = GuiStyle.Button.Pressed };
        title ??= new(GuiStyle.Label) { Bold = true };
        window = Gui.Window(Id, window, DrawWindow, "Objects of the scenes");
    }

    void DrawWindow(int id) {
        using (Gui.Row()) {
            using (Gui.Column(null, 380, 500)) DrawTree();
            using (Gui.Column(null, 480, 500)) if (chosen.Alive()) DrawValues(chosen.SceneObject); else Gui.Label("Choose an object on the left");
        }
        Gui.DragWindow(new Rect(0, 0, window.Width, 28));
    }

    void DrawTree() {
        using (Gui.Row()) {
            string text = Gui.TextField(search, 0, null, Gui.Full);
            // Does not list here, because the rows are drawn further down in this same pass; the
            // next OnUpdate does it.
            if (text != search) (search, nextList) = (text, 0);
            if (Gui.Button("×", null, 30)) SceneObject.Destroy();
        }
        using var scroll = Gui.Scroll(ref treeOffset, 380, 450);
        // Takes the height of all rows, so the scroll range is right although at most 24 of them
        // are drawn.
        var room = Gui.Room(340, rows.Count * RowHeight);
        // An offset of 100 gives 100 / 22 = 4 as the first row and 28 as the end. 24 rows are 528
        // high, which covers the 450 of the view even when the first one is partly cut off.
        int first = Math.Max(0, (int)(treeOffset.Y / RowHeight)), end = Math.Min(rows.Count, first + 24);
        for (int i = first; i < end; i++) {
            var (place, depth) = rows[i];
            // The rows may be a quarter of a second old, and the object may have been destroyed
            // since.
            if (!place.Alive()) continue;
            string mark = place.ChildCount == 0 ? "    " : opened.Contains(place) ? "–  " : "+  ", name = place.Name.Length > 0 ? place.Name : "(no name)";
            // What the indent takes on the left is taken off the width, so all rows end at the
            // same right edge.
            var line = new Rect(room.X + depth * Indent, room.Y + i * RowHeight, 340 - depth * Indent, RowHeight);
            string shown = mark + (place.SceneObject.ActiveInTree ? name : $"<color=#8C94A8>{name}</color>");
            if (Gui.Button(line, shown, place == chosen ? chosenRow : row)) pressed = place;
        }
    }

    void DrawValues(SceneObject thing) {
        using (Gui.Row()) {
            bool isActive = Gui.Toggle(thing.Active, thing.Name, null, 360);
            if (isActive != thing.Active) thing.Active = isActive;
        }
        using var scroll = Gui.Scroll(ref valuesOffset, 480, 450);
        foreach (var component in thing.GetAll<Component>()) {
            Gui.Label(component.GetType().Name, title);
            foreach (var member in StoredType.Of(component.GetType()).Members)
                using (Gui.Row()) {
                    Gui.Label(member.Name, null, 190);
                    DrawValue(component, member);
                }
        }
    }

    void DrawValue(Component owner, StoredMember member) {
        object? value = member.Get(owner);
        // Goes by the value and not by the declared type, so a text that is null is shown as
        // "none" and has no field to type in.
        if (value is bool isOn) {
            bool wanted = Gui.Toggle(isOn);
            if (wanted != isOn) member.Set(owner, wanted);
        } else if (value is string or int or float) {
            // While a member is being edited, its typed text is shown instead of its value.
            // Otherwise "1." would be read as 1 and drawn as "1" in the next pass, and the point
            // could never be typed.
            string shown = edited.Owner == owner && edited.Member == member ? edited.Text : TextOf(value), typed = Gui.TextField(shown, 0, null, 230);
            if (typed != shown) Type(owner, member, typed);
        } else Gui.Label(value is EngineObject thing ? thing.Alive() ? thing.Name : "none" : value == null ? "none" : TextOf(value), null, 230);
    }

    /// <summary>The value follows as soon as the text is one.</summary>
    internal void Type(Component owner, StoredMember member, string text) {
        // Kept even if it is no number yet: after "-" in an int field the member still has its
        // last value.
        edited = (owner, member, text);
        if (member.Type == typeof(string)) member.Set(owner, text);
        else if (member.Type == typeof(int) && int.TryParse(text, NumberStyles.Integer, CultureInfo.InvariantCulture, out int whole)) member.Set(owner, whole);
        else if (member.Type == typeof(float) && float.TryParse(text, NumberStyles.Float, CultureInfo.InvariantCulture, out float number))
            member.Set(owner, number);
    }

    static string TextOf(object value) =>
        value is System.Collections.ICollection list ? $"{list.Count} of them" : Convert.ToString(value, CultureInfo.InvariantCulture) ?? "";
}
