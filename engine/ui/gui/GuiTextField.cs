/*
 * Text fields whose text belongs to the caller: each call takes the text and gives back what it
 * has become. All fields share one editor, caret and scroll offset, and focus says whose they are.
 * DoTextField runs in every pass: it only reserves a place while measuring, takes presses, moves
 * and keys in input passes, and paints through DrawField when drawing. Focus and Unfocus pass the
 * keyboard between this GUI, the game and the InputFields of the UI.
 */
using Engine.Inputs;

namespace Engine.UI;

public static partial class Gui {
    const float LeastFieldWidth = 140, BlinkSeconds = 0.53f;

    static readonly TextEditor editor = new();
    static readonly TextCaret caret = new();
    static ControlId focus;
    static bool isFocusClaimed;
    /// <summary>
    /// How far the text of the focused field is shifted left, in pixels. Drawing sets it; the next
    /// press needs it to find the letter.
    /// </summary>
    static float textScroll;
    /// <summary>
    /// The caret is on for 0.53 seconds from here, then off as long. Focus and each stroke restart
    /// it, so it is visible while someone writes.
    /// </summary>
    static double blinkStart;

    /// <summary>A text that can be written, with a limit of letters or none; gives the new one.</summary>
    public static string TextField(string text, int limit = 0, GuiStyle? style = null, float width = 0, float height = 0) {
        style ??= GuiStyle.TextField;
        return DoTextField(text, limit, style, Flow(text, style, width, height, LeastFieldWidth));
    }

    /// <summary>A text at a place that can be written.</summary>
    public static string TextField(Rect place, string text, int limit = 0, GuiStyle? style = null) =>
        DoTextField(text, limit, style ?? GuiStyle.TextField, Fixed(place));

    /// <summary>A text field has the keyboard.</summary>
    public static bool IsWriting => focus != default;

    static string DoTextField(string text, int limit, GuiStyle style, Rect place) {
        // Id and layout are taken before the measuring pass leaves, so that every pass takes the
        // same number of them.
        var id = NextId();
        var layout = NextText();
        if (isMeasuring) return text;
        var e = GuiPasses.Event;
        if (!isDrawing && e.Kind == GuiEventKind.Down && e.Button == 0) {
            Follow(id, place);
            if (held == id) Focus(id, text);
        }
        bool isMine = focus == id;
        if (isMine) {
            isFocusClaimed = true;
            editor.Limit = limit;
            // The caller's text wins. One who doesn't keep the returned text passes the old one in
            // the next pass, and what was written is gone.
            if (editor.Text != text) editor.SetText(text);
        }
        var inner = new Rect(
            place.X + style.Padding.Left, place.Y + style.Padding.Top,
            Math.Max(1, place.Width - style.Padding.Both(0)), Math.Max(1, place.Height - style.Padding.Both(1)));
        // Unfinished input is only shown, not part of the returned text until it arrives as a
        // stroke.
        string shown = isMine && TextInput.Composition.Length > 0 ? editor.Text.Insert(editor.Caret, TextInput.Composition) : text;
        Measure(layout, shown, style, 0);
        if (isDrawing) DrawField(id, style, place, inner, layout, isMine);
        else if (isMine && held == id && e.Kind is GuiEventKind.Down or GuiEventKind.Move) {
            // From the panel into the text: 30 pixels right of the inner edge with a scroll of 50
            // is 80 in the text. Down sets the caret, and Move selects up to the new place.
            var at = ToPanel(e.Position) - inner.Position + new Vector2(textScroll, 0);
            editor.MoveTo(layout.PlaceAt(at, inner.Height), select: e.Kind == GuiEventKind.Move);
        } else if (isMine && e.Kind == GuiEventKind.Key) {
            Write(e.Stroke);
            return editor.Text;
        }
        return text;
    }

    /// <summary>
    /// A press in the field that already has focus keeps the editor's state; only another field
    /// loads its text. The game is told only when no field had focus before.
    /// </summary>
    static void Focus(ControlId id, string text) {
        if (focus != id) editor.SetText(text);
        bool isNew = focus == default;
        (focus, blinkStart) = (id, Time.RealAtFrameStart);
        if (isNew) InputField.TellFocus(true);          // letters are no keys of the game now
    }

    static void DrawField(ControlId id, GuiStyle style, Rect place, Rect inner, TextLayout layout, bool isMine) {
        // The pressed look means focus here, so a field that is merely held without it looks
        // normal.
        var look = isMine ? style.Pressed : style.In(StateOf(id, place) == ControlState.Highlighted ? ControlState.Highlighted : ControlState.Normal);
        if (isMine) GuiPasses.AddSpot(new(OnScreen(place), owner, window));
        if (look.Background != null) GuiPainter.Picture(place, look.Background, Colour, style.Border);
        // The caret stands behind the unfinished input: with the editor's caret at 3 and 2 letters
        // open it is at 5, and 3 to 5 are marked as open.
        int open = isMine ? TextInput.Composition.Length : 0;
        (caret.At, caret.First, caret.Last) = isMine ? (editor.Caret + open, editor.First, editor.Last) : default;
        (caret.OpenFirst, caret.OpenLast) = isMine ? (editor.Caret, editor.Caret + open) : default;
        (caret.IsOn, caret.Selection) = (isMine && (Time.RealAtFrameStart - blinkStart) % (2 * BlinkSeconds) < BlinkSeconds, new(0.36f, 0.56f, 0.79f, 0.5f));
        float scroll = 0;
        if (isMine) {                                   // the caret stays in view
            float x = layout.CaretAt(caret.At).X;
            // Shifts no more than needed. Caret at 300, width 200 and scroll 50 give 100; the
            // outer limits keep the text from leaving a gap at its end, and give 0 if it all fits.
            scroll = textScroll = Math.Clamp(Math.Clamp(textScroll, x - inner.Width, x), 0, Math.Max(0, layout.Extent.X - inner.Width));
            var box = OnScreen(inner);
            TextInput.Start(new(box.X + x - scroll, Screen.Height - box.YMax, 2, box.Height));
        }
        caret.Scroll = new(scroll, 0);
        GuiPainter.Text(layout, inner, style, look.Text * Colour, caret);
    }

    static void Write(Stroke stroke) {
        blinkStart = Time.RealAtFrameStart;
        // Strokes without a key carry written letters. The others are commands, which are ignored
        // while input is unfinished.
        if (stroke.Key == Key.None) { editor.Insert(stroke.Text); return; }
        if (TextInput.Composition.Length > 0) return;
        switch (stroke.Key) {
            case Key.Left or Key.Right: editor.Step(stroke.Key == Key.Left ? -1 : 1, stroke.Ctrl, stroke.Shift); break;
            case Key.Home or Key.End: editor.MoveTo(stroke.Key == Key.Home ? 0 : editor.Text.Length, stroke.Shift); break;
            case Key.Backspace or Key.Delete: editor.Delete(stroke.Key == Key.Backspace ? -1 : 1, stroke.Ctrl); break;
            case Key.Enter or Key.NumEnter or Key.Escape: Unfocus(); break;
            case Key.A when stroke.Ctrl: editor.Select(0, editor.Text.Length); break;
            case Key.C or Key.X when stroke.Ctrl && editor.HasSelection:
                TextInput.Clipboard = editor.Selected;
                if (stroke.Key == Key.X) editor.Delete(1, false);
                break;
            case Key.V when stroke.Ctrl: editor.Insert(TextInput.Clipboard); break;
        }
    }

    // A text field of the UI may have the keyboard by now.
    static void Unfocus() {
        if (focus == default) return;
        (focus, textScroll) = (default, 0);
        // Focus is already cleared, but text input stays on and the game isn't told, as the open
        // InputField still needs both.
        if (Pointer.Selected?.Get<InputField>() is { IsOpen: true }) return;
        TextInput.Stop();
        InputField.TellFocus(false);
    }
}
