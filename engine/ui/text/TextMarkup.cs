namespace Engine.UI;

/// <summary>How a part of a text differs from the rest.</summary>
internal struct TextLook {
    public FontStyle Style;
    public Colour32? Colour, Mark;
    public TextAlign Align;                             // 0: that of the text
    public Range Link;                                  // of its value in the text
    public bool HasLink;
}

/// <summary>Reads the tags of a rich text. Each look is that of the text with all tags that are open.</summary>
internal sealed class TextMarkup {
    enum Tag { None, Colour, Mark, Bold, Italic, Underline, Strike, Align, Link }

    static readonly Dictionary<string, Colour32> colourNames = new(StringComparer.OrdinalIgnoreCase) {
        ["black"] = new(0, 0, 0), ["white"] = new(255, 255, 255), ["grey"] = new(128, 128, 128), ["gray"] = new(128, 128, 128), ["silver"] = new(192, 192, 192),
        ["red"] = new(255, 0, 0), ["green"] = new(0, 255, 0), ["blue"] = new(0, 0, 255),
        ["yellow"] = new(255, 235, 4), ["orange"] = new(255, 128, 0), ["purple"] = new(160, 32, 240),
        ["cyan"] = new(0, 255, 255), ["magenta"] = new(255, 0, 255), ["brown"] = new(165, 42, 42), ["pink"] = new(255, 192, 203),
    };
    static readonly Dictionary<string, Colour32>.AlternateLookup<ReadOnlySpan<char>> colours = colourNames.GetAlternateLookup<ReadOnlySpan<char>>();

    // For each kind of tag those that are open, every one with what it and those around it make. So a tag costs the same however many there are.
    readonly List<TextLook>[] open = [.. Enum.GetValues<Tag>().Select(static _ => new List<TextLook>())];

    public List<TextLook> Looks { get; } = [];

    public void Start(FontStyle style) {
        foreach (var tags in open) tags.Clear();
        Looks.Clear();
        Looks.Add(new() { Style = style });
    }

    /// <summary>Looks for a tag at a "&lt;". Gives the place behind it; the same place when this is ordinary text.</summary>
    public int Read(string text, int at) {
        int length = text.AsSpan(at + 1).IndexOfAny('>', '<', '\n');
        if (length <= 0 || text[at + 1 + length] != '>') return at;
        int end = at + 1 + length;
        var inside = text.AsSpan(at + 1, length);
        bool closes = inside[0] == '/';
        if (closes) inside = inside[1..];
        int equals = inside.IndexOf('=');
        var tag = TagOf(equals < 0 ? inside : inside[..equals]);
        if (tag == Tag.None || closes && equals >= 0) return at;
        if (closes) Close(tag); else Open(tag, text, equals < 0 ? end..end : (at + 2 + equals)..end);
        return end + 1;
    }

    static Tag TagOf(ReadOnlySpan<char> name) =>
        Is(name, "color") ? Tag.Colour : Is(name, "b") ? Tag.Bold : Is(name, "i") ? Tag.Italic : Is(name, "u") ? Tag.Underline : Is(name, "s") ? Tag.Strike
        : Is(name, "link") ? Tag.Link : Is(name, "mark") ? Tag.Mark : Is(name, "align") ? Tag.Align : Tag.None;

    static bool Is(ReadOnlySpan<char> text, string name) => text.Equals(name, StringComparison.OrdinalIgnoreCase);

    // A value that can't be read changes nothing, but its closing tag still belongs to it.
    void Open(Tag tag, string text, Range place) {
        var value = text.AsSpan(place);
        if (value.Length > 1 && value[0] is '"' or '\'' && value[^1] == value[0]) {
            place = (place.Start.Value + 1)..(place.End.Value - 1);
            value = value[1..^1];
        }
        var tags = open[(int)tag];
        var look = tags.Count > 0 ? tags[^1] : default;
        if (tag is Tag.Colour or Tag.Mark) {
            Colour32? colour = colours.TryGetValue(value, out var named) ? named : Colour.TryParse(value, out var exact) ? exact : null;
            if (tag == Tag.Colour) look.Colour = colour ?? look.Colour; else look.Mark = colour ?? look.Mark;
        } else if (tag == Tag.Align) {
            look.Align = Is(value, "left") ? TextAlign.Left
                : Is(value, "center") ? TextAlign.Centre
                : Is(value, "right") ? TextAlign.Right
                : Is(value, "justified") ? TextAlign.Justified
                : look.Align;
        } else if (tag == Tag.Link) (look.Link, look.HasLink) = (place, true);
        else look.Style = tag == Tag.Bold ? FontStyle.Bold
            : tag == Tag.Italic ? FontStyle.Italic
            : tag == Tag.Underline ? FontStyle.Underline
            : FontStyle.Strike;
        tags.Add(look);
        Apply();
    }

    void Close(Tag tag) {
        var tags = open[(int)tag];
        if (tags.Count == 0) return;
        tags.RemoveAt(tags.Count - 1);
        Apply();
    }

    void Apply() {
        var look = new TextLook { Style = Looks[0].Style };
        foreach (var tags in open) {
            if (tags.Count == 0) continue;
            var own = tags[^1];
            look.Style |= own.Style;
            look.Colour ??= own.Colour;
            look.Mark ??= own.Mark;
            look.Align |= own.Align;
            if (own.HasLink) (look.Link, look.HasLink) = (own.Link, true);
        }
        Looks.Add(look);
    }
}
