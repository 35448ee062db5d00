using Engine.Inputs;
using Engine.Scenes;

namespace Engine.UI;

/// <summary>A text that the player writes, with caret, selection, clipboard and input method.</summary>
public partial class InputField : Selectable, IPointerDrag {
    const float BlinkSeconds = 0.53f, DoubleClickSeconds = 0.35f;
    const char Bullet = '•';
    static readonly Colour selection = new(0.36f, 0.56f, 0.79f, 0.5f);

    readonly TextEditor editor = new();
    string composition = "";
    double blinkStart, lastPress = -1;
    int lastPressPlace = -1, openedIn = -1;             // the second: a frame, whose keys were meant for whoever opened it
    Vector2 scroll;
    Rect askedBeside;
    bool isOpen;

    /// <summary>What stands in it.</summary>
    [Stored] public string Text { get => editor.Text; set => Write(value, true); }
    /// <summary>Sets the text without <see cref="Changed"/>.</summary>
    public void SetQuietly(string text) => Write(text, false);

    /// <summary>The text is another one, by the player or by code.</summary>
    [Stored] public UIEvent<string> Changed { get; } = new();
    /// <summary>The player pressed return, or went elsewhere.</summary>
    [Stored] public UIEvent<string> Ended { get; } = new();
    /// <summary>Shows the text.</summary>
    [Stored] public Label? Label { get; set { field = value; ShowText(); } }
    /// <summary>Shown while the field is empty.</summary>
    [Stored] public Graphic? Hint { get; set { field = value; ShowText(); } }
    /// <summary>The most characters, 0 for any number.</summary>
    [Stored] public int Limit { get => editor.Limit; set => editor.Limit = value; }
    /// <summary>Return begins a new line; with Ctrl it ends the writing.</summary>
    [Stored] public bool MultiLine { get => editor.MultiLine; set { editor.MultiLine = value; ShowText(); } }
    /// <summary>Shows dots, and gives nothing to the clipboard.</summary>
    [Stored] public bool IsPassword { get; set { field = value; ShowText(); } }

    /// <summary>What is typed goes here.</summary>
    public bool HasFocus {
        get => isOpen;
        set {
            if (value == isOpen) return;
            if (!value) { if (Pointer.Selected == SceneObject) Pointer.Selected = null; }
            else if (Pointer.Selected != SceneObject) Pointer.Selected = SceneObject;
            else if (CanInteract) Open();
        }
    }

    /// <summary>Some text field got or lost the keyboard.</summary>
    public static event Action<bool>? FocusChanged;

    /// <summary>A text field of the GUI has the keyboard, or has it no longer.</summary>
    internal static void TellFocus(bool hasFocus) => FocusChanged.Tell(hasFocus);

    /// <summary>It has the keyboard.</summary>
    internal bool IsOpen => isOpen;

    internal static void ForgetAll() => FocusChanged = null;

    /// <inheritdoc/>
    protected override void OnEnabled() {
        base.OnEnabled();
        ShowText();
    }

    /// <inheritdoc/>
    protected override void OnDisabled() {
        Close();
        base.OnDisabled();
    }

    /// <inheritdoc/>
    protected override void OnSelected(bool selected) {
        base.OnSelected(selected);
        if (selected && CanInteract) Open(); else Close();
    }

    /// <inheritdoc/>
    protected override void OnUpdate() {
        if (!isOpen) return;
        if (!CanInteract) { HasFocus = false; return; }
        if (openedIn != Time.Frame)
            foreach (var stroke in TextInput.Strokes) {
                Take(stroke);
                if (!isOpen) return;
            }
        if (TextInput.Composition != composition) {
            composition = TextInput.Composition;
            blinkStart = Time.RealAtFrameStart;
        }
        ShowText();
    }

    // As long as somebody writes.
    private protected override bool IsInUse => isOpen || base.IsInUse;

    // ---- keyboard ----

    void Open() {
        if (isOpen) return;
        isOpen = true;
        openedIn = Time.Frame;
        blinkStart = Time.RealAtFrameStart;
        editor.MoveTo(editor.Text.Length, false);
        askedBeside = default;
        Refresh();
        ShowText();
        FocusChanged.Tell(true);
    }

    void Close() {
        if (!isOpen) return;
        isOpen = false;
        composition = "";
        scroll = default;
        TextInput.Stop();
        Refresh();
        ShowText();
        FocusChanged.Tell(false);                       // first: a chat takes the focus back as soon as a line has ended
        Ended.Raise(editor.Text);
    }

    void Take(Stroke stroke) {
        blinkStart = Time.RealAtFrameStart;
        string before = editor.Text;
        if (stroke.Key == Key.Escape || stroke.Key is Key.Enter or Key.NumEnter && (!MultiLine || stroke.Ctrl)) {
            if (!IsComposing) HasFocus = false;
            return;                                     // listeners may have written another text
        }
        if (stroke.Key == Key.None) editor.Insert(stroke.Text);
        else if (!IsComposing) Press(stroke.Key, stroke.Ctrl, stroke.Shift);
        if (editor.Text != before) Changed.Raise(editor.Text);
    }

    // Keys belong to the input method, also that which has just ended its work.
    bool IsComposing => composition.Length > 0 || TextInput.Composition.Length > 0;

    void Press(Key key, bool ctrl, bool shift) {
        switch (key) {
            case Key.Left or Key.Right: editor.Step(key == Key.Left ? -1 : 1, ctrl, shift); break;
            case Key.Up or Key.Down when MultiLine: MoveLine(key == Key.Up ? -1 : 1, shift); break;
            case Key.Home or Key.Up:
                editor.MoveTo(ctrl || !MultiLine || editor.Caret == 0 ? 0 : editor.Text.LastIndexOf('\n', editor.Caret - 1) + 1, shift);
                break;
            case Key.End or Key.Down:
                editor.MoveTo(ctrl || !MultiLine || editor.Text.IndexOf('\n', editor.Caret) is not (>= 0 and var end) ? editor.Text.Length : end, shift);
                break;
            case Key.Backspace or Key.Delete: editor.Delete(key == Key.Backspace ? -1 : 1, ctrl); break;
            case Key.Enter or Key.NumEnter: editor.Insert("\n"); break;
            case Key.A when ctrl: editor.Select(0, editor.Text.Length); break;
            case Key.C or Key.X when ctrl && editor.HasSelection && !IsPassword:
                TextInput.Clipboard = editor.Selected;
                if (key == Key.X) editor.Delete(1, false);
                break;
            case Key.V when ctrl: editor.Insert(TextInput.Clipboard); break;
        }
    }

    void MoveLine(int direction, bool select) {
        if (Label is not { } label) return;
        ShowText();                                     // keys of the same frame may have changed it
        var layout = label.LaidOut();
        var (x, line) = layout.CaretAt(ToShown(editor.Caret));
        float height = label.Rect.Size.Y;
        editor.MoveTo(line + direction < 0 ? 0 : line + direction >= layout.Lines.Length ? editor.Text.Length
            : FromShown(layout.PlaceAt(new(x, layout.TopIn(height) + (line + direction + 0.5f) * layout.LineHeight), height)), select);
    }

    // ---- pointer ----

    /// <summary>Fingers that drag over it move what lies behind.</summary>
    public override bool Handles(PointerEventKind kind, PointerEvent e) =>
        kind is not (PointerEventKind.PotentialDrag or PointerEventKind.BeginDrag or PointerEventKind.Drag or PointerEventKind.EndDrag)
        || e.PointerId == 0 && e.Button == PointerButton.Left;

    /// <inheritdoc/>
    public override void OnPointerDown(PointerEvent e) {
        base.OnPointerDown(e);
        if (e.Button == PointerButton.Left && Pointer.Selected == SceneObject) HasFocus = true;         // selected, but not open: it couldn't interact then
        if (e.Button != PointerButton.Left || !isOpen || PlaceAt(e.Position) is not { } place) return;
        bool isSecond = Input.Time - lastPress < DoubleClickSeconds && place == lastPressPlace;
        (lastPress, lastPressPlace) = (Input.Time, place);
        if (isSecond) editor.SelectWord(place); else editor.MoveTo(place, false);
        blinkStart = Time.RealAtFrameStart;
        ShowText();
    }

    /// <summary>Selects from the press on.</summary>
    public virtual void OnDrag(PointerEvent e) {
        if (!isOpen || PlaceAt(e.Position) is not { } place) return;
        editor.MoveTo(place, true);
        ShowText();
    }

    int? PlaceAt(Vector2 screen) {
        if (Label is not { } label || label.Rect.FromScreen(screen) is not { } point) return null;
        var area = label.Rect.Area;
        return FromShown(label.LaidOut().PlaceAt(new(point.X - area.X + scroll.X, area.YMax - point.Y + scroll.Y), area.Height));
    }

    // ---- what is shown ----

    void Write(string? text, bool tell) {
        string before = editor.Text;
        editor.SetText(text ?? "");
        if (editor.Text == before) return;
        ShowText();
        if (tell) Changed.Raise(editor.Text);
    }

    // Dots are one character each, whatever they stand for.
    int ToShown(int place) {
        if (!IsPassword) return place;
        int count = 0;
        foreach (var rune in editor.Text.AsSpan(0, place).EnumerateRunes()) count++;
        return count;
    }

    int FromShown(int place) {
        if (!IsPassword) return place;
        int at = 0;
        foreach (var rune in editor.Text.EnumerateRunes()) {
            if (place-- == 0) break;
            at += rune.Utf16SequenceLength;
        }
        return at;
    }

    void ShowText() {
        if (Hint.Alive()) Hint.Enabled = editor.Text.Length == 0 && composition.Length == 0;
        if (!Label.Alive()) return;
        string shown = IsPassword ? new(Bullet, ToShown(editor.Text.Length)) : editor.Text;
        int first = ToShown(editor.First), last = ToShown(editor.Last);
        if (composition.Length > 0) {                   // takes the place of the selection
            shown = string.Concat(shown.AsSpan(0, first), composition, shown.AsSpan(last));
            last = first;
        }
        Label.RichText = false;
        Label.Wrap = MultiLine;
        Label.Text = shown;
        if (!isOpen) { Label.Caret = new(); return; }
        int caret = composition.Length > 0 ? first + composition.Length : ToShown(editor.Caret);
        var place = KeepInView(caret);
        Label.Caret = new() {
            At = caret, First = first, Last = last, OpenFirst = first, OpenLast = first + composition.Length, Scroll = scroll, Selection = selection,
            IsOn = (Time.RealAtFrameStart - blinkStart) % (2 * BlinkSeconds) < BlinkSeconds, Width = Math.Max(1.5f, Label.FontSize * 0.07f),
        };
        if (place == askedBeside) return;
        askedBeside = place;
        TextInput.Start(place);
    }

    // Moves the text until the caret is seen; gives the place of the caret on the screen.
    Rect KeepInView(int caret) {
        var layout = Label!.LaidOut();
        var area = Label.Rect.Area;
        var (x, line) = layout.CaretAt(caret);
        float top = layout.TopIn(area.Height) + line * layout.LineHeight;
        scroll.X = Math.Clamp(Math.Clamp(scroll.X, x - area.Width, x), 0, Math.Max(0, layout.Extent.X - area.Width));
        float lowest = top + layout.LineHeight - area.Height;
        scroll.Y = layout.Lines.Length == 1 ? 0
            : Math.Clamp(Math.Clamp(scroll.Y, lowest, Math.Max(top, lowest)), 0, Math.Max(0, layout.Extent.Y - area.Height));
        Vector2 upper = ScreenOf(x - scroll.X, top - scroll.Y), lower = ScreenOf(x - scroll.X, top - scroll.Y + layout.LineHeight);
        return Rect.Between(lower.X, lower.Y, lower.X + 2, upper.Y);

        Vector2 ScreenOf(float right, float down) {
            var place = Label.Transform.ToWorld(new(area.X + right, area.YMax - down, 0));
            if (Canvas.RayCameraOf(Label.Transform) is { } camera) place = camera.WorldToScreen(place);
            return new(place.X, place.Y);
        }
    }
}
