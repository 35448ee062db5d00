using Engine.Graphics;
using Engine.Scenes;

namespace Engine.UI;

/// <summary>A text in the UI. Over pictures it can be read with a material such as showcase/text/shadow.json or outline.json.</summary>
public partial class Label : Graphic, ILayoutInput, IPointerClick {
    static readonly List<Label> shown = [];
    static readonly TextLayout measured = new();

    readonly TextLayout layout = new();
    int shownAt = -1;
    Vector2 preferred;
    float measuredFor = float.NaN;                      // the width for which that counts

    /// <summary>What it shows, with tags.</summary>
    [Stored] public string Text { get; set => SetText(ref field, value ?? ""); } = "";
    /// <summary>None: the built-in one.</summary>
    [Stored] public Font? Font {
        get;
        set {
            if (field == value) return;
            (field, measuredFor) = (value, float.NaN);
            MarkAll();
        }
    }
    /// <summary>How large its letters are.</summary>
    [Stored] public float FontSize { get; set => SetText(ref field, value); } = 24;
    /// <summary>How they are changed.</summary>
    [Stored] public FontStyle Style { get; set => SetText(ref field, value); }
    /// <summary>Where the text stands in the rectangle.</summary>
    [Stored] public TextAlign Align { get; set => SetLook(ref field, value); } = TextAlign.Left | TextAlign.Top;
    /// <summary>Lines that are too long are broken.</summary>
    [Stored] public bool Wrap { get; set => SetText(ref field, value); } = true;
    /// <summary>Tags change the text. False: they are shown.</summary>
    [Stored] public bool RichText { get; set => SetText(ref field, value); } = true;
    /// <summary>All letters have the colour of the label.</summary>
    [Stored] public bool IgnoresColourTags { get; set => SetLook(ref field, value); }
    /// <summary>The gradient counts.</summary>
    [Stored] public bool UsesGradient { get; set => SetLook(ref field, value); }
    /// <summary>Colours over each character, which multiply its own.</summary>
    [Stored] public CornerColours Gradient { get; set => SetLook(ref field, value); } = CornerColours.White;
    /// <summary>Only so many characters are shown, from the first on.</summary>
    [Stored] public int VisibleCharacters { get; set => SetLook(ref field, value); } = int.MaxValue;

    /// <summary>All characters without tags; up to date.</summary>
    public int CharacterCount => LaidOut().Letters.Length;

    /// <summary>A link was clicked, with any button.</summary>
    [Stored] public UIEvent<LinkClick> LinkClicked { get; } = new();

    /// <summary>A link was clicked with the right button: the place in pixels, what it leads to, and its text.</summary>
    [Kept("functions of scripts go by themselves")] public Action<float, float, string, string>? LinkRightClicked;

    /// <summary>The size that any text takes in this style. A width of 0 breaks no lines.</summary>
    public Vector2 Measure(string text, float width = 0) => measured.Set(text, FontNow, FontSize, Style, RichText, width);

    /// <inheritdoc/>
    public override Texture? MainTexture => FontNow.Atlas;

    /// <summary>While it is edited: caret, selection and what an input method has not yet accepted.</summary>
    internal TextCaret? Caret { get; set => SetLook(ref field, value); }

    /// <summary>Its text with lines broken for its width.</summary>
    internal TextLayout LaidOut() {
        float width = Rect.Size.X;
        layout.Set(Text, FontNow, FontSize, Style, RichText, Wrap ? width : 0);
        layout.Arrange(width, Align);
        return layout;
    }

    /// <summary>An atlas has begun anew: all that show something of it do so again.</summary>
    internal static void FillAgain() {
        foreach (var label in shown) if (!label.layout.IsCurrent()) label.MarkGeometry();
    }

    internal static void ForgetAll() => shown.Clear();

    private protected override Material OwnMaterial => FontNow.Material;

    /// <inheritdoc/>
    protected override void OnEnabled() {
        base.OnEnabled();
        shownAt = shown.Count;
        shown.Add(this);
        if (measuredFor != Rect.Size.X) Rect.MarkLayout();      // nobody measures what changes while it is hidden
    }

    /// <inheritdoc/>
    protected override void OnDisabled() {
        base.OnDisabled();
        if (shownAt < 0) return;
        var last = shown[^1];
        shown[last.shownAt = shownAt] = last;
        shown.RemoveAt(shown.Count - 1);
        shownAt = -1;
    }

    /// <inheritdoc/>
    protected override void FillMesh(UIMesh mesh) {
        var area = Rect.Area;
        new TextPainter(LaidOut(), mesh) {
            Corner = new(area.X, area.YMax), Box = area.Size, Area = area,
            Colour = Colour, IgnoresColourTags = IgnoresColourTags, Gradient = UsesGradient ? Gradient : null,
            VisibleCharacters = VisibleCharacters, Colourfulness = m_ColorFulness, Caret = Caret,
        }.Fill(FontNow);
    }

    // ---- layout ----

    /// <inheritdoc/>
    public virtual void Measure(int axis) {
        if (axis == 0) preferred.X = layout.Set(Text, FontNow, FontSize, Style, RichText, 0).X;
        else (preferred.Y, measuredFor) = (LaidOut().Extent.Y, Rect.Size.X);
    }
    /// <inheritdoc/>
    public virtual float MinSize(int axis) => 0;
    /// <inheritdoc/>
    public virtual float PreferredSize(int axis) => axis == 0 ? preferred.X : preferred.Y;
    /// <inheritdoc/>
    public virtual float FlexibleSize(int axis) => 0;

    // ---- links ----

    /// <summary>Takes a click only on a link, and only when somebody listens.</summary>
    public virtual bool Handles(PointerEventKind kind, PointerEvent e) =>
        kind == PointerEventKind.Click && (!LinkClicked.IsEmpty || LinkRightClicked != null) && Rect.FromScreen(e.Position) is { } point && LinkAt(point) >= 0;

    /// <inheritdoc/>
    public virtual void OnPointerClick(PointerEvent e) {
        if (Rect.FromScreen(e.Position) is not { } point || LinkAt(point) is not (>= 0 and var letter)) return;
        var link = layout.Looks[layout.Letters[letter].Look].Link;
        int first = letter, end = letter + 1;
        while (first > 0 && IsIn(first - 1, link)) first--;
        while (end < layout.Letters.Length && IsIn(end, link)) end++;
        var text = new System.Text.StringBuilder();
        foreach (ref readonly var l in layout.Letters[first..end]) text.Append(new System.Text.Rune(l.CodePoint));
        var click = new LinkClick(e.Button, e.Position.X, e.Position.Y, Text[link], text.ToString());
        if (click.Button == PointerButton.Right) LinkRightClicked.Tell(click.X, click.Y, click.Link, click.Text, this);
        LinkClicked.Raise(click);
    }

    bool IsIn(int letter, Range link) => layout.Looks[layout.Letters[letter].Look] is { HasLink: true } look && look.Link.Equals(link);

    // The letter of a link at a point in own space, -1 for none.
    int LinkAt(Vector2 point) {
        var area = Rect.Area;
        int letter = LaidOut().LetterAt(new(point.X - area.X, area.YMax - point.Y), area.Height);
        return letter >= 0 && letter < VisibleCharacters && layout.Looks[layout.Letters[letter].Look].HasLink ? letter : -1;
    }

    Font FontNow => Font.Alive() ? Font : BuiltInFonts.Default;

    // The text itself or its size changes.
    void SetText<T>(ref T field, T value) {
        if (EqualityComparer<T>.Default.Equals(field, value)) return;
        (field, measuredFor) = (value, float.NaN);
        MarkGeometry();
        Rect.MarkLayout();
    }

    // Only the picture changes.
    void SetLook<T>(ref T field, T value) {
        if (EqualityComparer<T>.Default.Equals(field, value)) return;
        field = value;
        MarkGeometry();
    }
}
