using System.Globalization;

namespace Engine.UI;

/// <summary>A text that is being written, with a caret and a selection. Places count characters of the string and never lie within a letter.</summary>
internal sealed class TextEditor {
    public string Text { get; private set; } = "";
    public int Caret { get; private set; }
    /// <summary>Where the selection began; at the caret there is none.</summary>
    public int Anchor { get; private set; }
    /// <summary>The most letters, 0 for any number.</summary>
    public int Limit { get; set; }
    public bool MultiLine { get; set; }

    public int First => Math.Min(Caret, Anchor);
    public int Last => Math.Max(Caret, Anchor);
    public bool HasSelection => Caret != Anchor;
    public string Selected => Text[First..Last];

    /// <summary>Takes another text; the caret stays as near as it can.</summary>
    public void SetText(string text) {
        Text = Cut(text, Limit);
        Caret = Anchor = Snap(Math.Min(Caret, Text.Length));
    }

    /// <summary>Puts the caret somewhere; with "select" the selection grows or shrinks with it.</summary>
    public void MoveTo(int place, bool select) {
        Caret = Snap(Math.Clamp(place, 0, Text.Length));
        if (!select) Anchor = Caret;
    }

    /// <summary>One letter or word to the left or right. Without "select" a selection is left at that side.</summary>
    public void Step(int direction, bool words, bool select) {
        if (HasSelection && !select && !words) MoveTo(direction < 0 ? First : Last, false);
        else MoveTo(words ? Word(Caret, direction) : Letter(Caret, direction), select);
    }

    public void Select(int first, int last) => (Anchor, Caret) = (Snap(Math.Clamp(first, 0, Text.Length)), Snap(Math.Clamp(last, 0, Text.Length)));

    /// <summary>The word around a place, or the gap between two.</summary>
    public void SelectWord(int place) {
        if (Text.Length == 0) return;
        place = Math.Clamp(place, 0, Text.Length - 1);
        int kind = KindOf(Text[place]), first = place, last = place;
        while (first > 0 && KindOf(Text[first - 1]) == kind) first--;
        while (last < Text.Length && KindOf(Text[last]) == kind) last++;
        Select(first, last);
    }

    /// <summary>Writes over the selection. What doesn't belong into this text, or is too much for it, is left out; false when nothing changed.</summary>
    public bool Insert(string what) {
        what = Clean(what);
        int room = Limit > 0 ? Limit - (Count(Text) - Count(Selected)) : 0;
        if (Limit > 0) what = room > 0 ? Cut(what, room) : "";
        if (what.Length == 0) return false;             // a selection isn't lost to a key that can't write
        int at = First;
        Text = string.Concat(Text.AsSpan(0, at), what, Text.AsSpan(Last));
        Caret = Anchor = at + what.Length;
        return true;
    }

    /// <summary>Takes away the selection, or else a letter or word beside the caret; false when there is none.</summary>
    public bool Delete(int direction, bool words) {
        if (!HasSelection) Anchor = words ? Word(Caret, direction) : Letter(Caret, direction);
        if (!HasSelection) return false;
        int at = First;
        Text = Text.Remove(at, Last - at);
        Caret = Anchor = at;
        return true;
    }

    int Letter(int place, int direction) {
        if (direction < 0) {
            if (place == 0) return 0;
            // From the start of the line on: letters can have many parts.
            int at = place > 1 ? Text.LastIndexOf('\n', place - 2) + 1 : 0, next;
            while ((next = at + StringInfo.GetNextTextElementLength(Text, at)) < place) at = next;
            return at;
        }
        return place == Text.Length ? place : place + StringInfo.GetNextTextElementLength(Text, place);
    }

    // To the start of the word before, or behind the end of this one.
    int Word(int place, int direction) {
        if (direction < 0) {
            while (place > 0 && KindOf(Text[place - 1]) == 0) place--;
            if (place > 0) for (int kind = KindOf(Text[place - 1]); place > 0 && KindOf(Text[place - 1]) == kind;) place--;
        } else {
            while (place < Text.Length && KindOf(Text[place]) == 0) place++;
            if (place < Text.Length) for (int kind = KindOf(Text[place]); place < Text.Length && KindOf(Text[place]) == kind;) place++;
        }
        return place;
    }

    static int KindOf(char c) =>
        char.IsWhiteSpace(c) ? 0 : c >= 0x2E80 && !char.IsSurrogate(c) ? 3 : char.IsLetterOrDigit(c) || c == '_' || char.IsSurrogate(c) ? 1 : 2;

    int Snap(int place) => place > 0 && place < Text.Length && char.IsLowSurrogate(Text[place]) && char.IsHighSurrogate(Text[place - 1]) ? place - 1 : place;

    string Clean(string what) {
        what = what.ReplaceLineEndings("\n");
        if (!MultiLine) what = what.Replace('\n', ' ');
        return what.AsSpan().ContainsAnyInRange('\0', '\x1F') || what.Contains('\x7F')
            ? string.Concat(what.Where(static c => c == '\n' || !char.IsControl(c)))
            : what;
    }

    static int Count(string text) {
        int count = 0;
        foreach (var _ in text.EnumerateRunes()) count++;
        return count;
    }

    static string Cut(string text, int letters) {
        if (letters <= 0 || text.Length <= letters) return text;
        int at = 0;
        foreach (var rune in text.EnumerateRunes()) {
            if (letters-- == 0) return text[..at];
            at += rune.Utf16SequenceLength;
        }
        return text;
    }
}
