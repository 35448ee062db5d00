using System.Runtime.InteropServices;
using Engine.Assets;
using Engine.Graphics;

namespace Engine.UI;

/// <summary>Letters as distance fields, drawn once for all sizes.</summary>
public sealed partial class Font : Asset {
    readonly Dictionary<int, Glyph> byCodePoint = [];
    readonly List<Glyph> glyphs = [];
    readonly Dictionary<(int, int), Vector2> pairs = [];
    FontSource? source;
    FontAtlas? atlas;
    Material? material;
    Glyph? missing;
    int bakedCount, restartFrame = -1;
    bool isAsked, isFullTold;

    /// <summary>For content files, whose members follow.</summary>
    internal Font() { }

    /// <summary>Draws its glyphs out of a font file when they are first needed.</summary>
    internal Font(FontSource source, float size = 40, int margin = 5, int atlasWidth = 4096, int atlasHeight = 4096) {
        (this.source, Size, Margin, AtlasSize) = (source, size, margin, new(atlasWidth, atlasHeight));
        OnLoaded();
    }

    /// <summary>The em size that its numbers are given in.</summary>
    [Stored] public float Size { get; private set => field = Held(value, 8, 512, 40); } = 40;

    /// <summary>From base line to base line.</summary>
    public float LineHeight { get; private set; }

    /// <summary>One byte a pixel: 128 on the outline, more inside.</summary>
    public Texture Atlas => Sheet.Texture;

    /// <summary>How it is drawn: shader "UI/Text", whose _MainTex is the atlas. Copy it for an outline or a shadow.</summary>
    public Material Material {
        get {
            if (material.Alive()) return material;
            material = MakeMaterial();
            material.Anew = MakeMaterial;
            return material;
        }
    }

    Material MakeMaterial() {
        var made = new Material(Shader.Find("UI/Text")) { Name = Name };
        made.SetTexture("_MainTex", Atlas);
        made.SetFloat("_Margin", Margin);
        return made;
    }

    /// <summary>False: it has only the characters that were built in.</summary>
    public bool IsGrowing => source != null;

    /// <summary>The font fallback: asked in turn for what is missing here.</summary>
    [Stored] public List<Font> Fallbacks { get; private set; } = [];

    /// <summary>All that it has drawn, or was built with.</summary>
    public IReadOnlyList<Glyph> Glyphs => glyphs;

    /// <summary>Its table in <see cref="Prebaked"/>; -1: does not ask there.</summary>
    [Stored] public int PrebakedLayer { get; set; } = -1;

    /// <summary>Glyph tables kept outside of the fonts.</summary>
    public static IGlyphSource? Prebaked { get; set; }

    /// <summary>Its atlas has grown, or was full and began anew: fetch the glyphs again.</summary>
    public static event Action<Font>? Rebuilt;

    /// <summary>A character of this font alone. With "add" it is drawn or fetched when it is not there yet.</summary>
    public Glyph? Find(int codePoint, bool add = false) =>
        byCodePoint.TryGetValue(codePoint, out var glyph) ? glyph : add ? Draw(codePoint) ?? Fetch(codePoint) : null;

    /// <summary>
    /// Adds what is missing of these characters. They are usable after the call. Who draws with one atlas only borrows what just the fallbacks have.
    /// </summary>
    public void Add(string characters, bool borrows = false) {
        MainThread.Check();
        foreach (var rune in characters.EnumerateRunes()) if (Find(rune.Value, true) == null && borrows && IsGrowing) Borrow(rune.Value);
    }

    /// <summary>Where the second of two neighbours stands otherwise than their advances say.</summary>
    public Vector2 PairOffset(Glyph first, Glyph second) {
        if (first.IsBorrowed || second.IsBorrowed) return default;
        if (pairs.TryGetValue((first.Index, second.Index), out var offset) || source == null) return offset;
        offset.X = source.Kerning(first.Index, second.Index) * Size;
        pairs.Add((first.Index, second.Index), offset);
        return offset;
    }

    /// <summary>Pixels around each glyph of the atlas, in which its field goes on.</summary>
    [Stored] internal int Margin { get; private set => field = Math.Clamp(value, 1, 64); } = 5;

    /// <summary>From the top of a line to its base line. Capitals and Chinese characters stand in the middle of the line.</summary>
    internal float Ascent { get; private set; }

    /// <summary>The pictures of its glyphs.</summary>
    internal FontAtlas Sheet => atlas ??= new((int)AtlasSize.X, (int)AtlasSize.Y, Size, Margin, Baked?.Table.Rows);

    /// <summary>Stands for a character that nobody has.</summary>
    internal Glyph Missing => missing ??= new() {
        CodePoint = 0xFFFD, Width = Sheet.Box.Width, Height = Sheet.Box.Height,
        BearingX = Size * 0.05f, BearingY = Sheet.Box.Height,
        Advance = Sheet.Box.Width + Size * 0.1f, Area = Sheet.Box,
    };

    /// <summary>A character of this font or of its fallbacks, and whose it is; none when nobody has it.</summary>
    internal Glyph? Resolve(int codePoint, out Font from) {
        from = this;
        if (Find(codePoint, true) is { } own) return own;
        if (isAsked) return null;                       // fonts that fall back to each other
        isAsked = true;
        try {
            foreach (var font in Fallbacks)
                if (font.Alive() && font.Resolve(codePoint, out from) is { } glyph) return glyph;
        } finally { isAsked = false; }
        from = this;
        return null;
    }

    /// <inheritdoc/>
    protected override void OnLoaded() {
        source ??= File?.Source;
        if (Baked?.Table is { } baked) {
            LineHeight = baked.LineHeight;
            foreach (var glyph in baked.Glyphs) Keep(glyph);
            foreach (var (first, second, offset) in baked.Pairs) pairs.TryAdd((first, second), offset);
            bakedCount = glyphs.Count;
        }
        if (source != null) LineHeight = source.LineHeight * Size;
        Ascent = (LineHeight + CapHeight()) / 2;
    }

    internal static void Forget() => (Rebuilt, Prebaked) = (null, null);

    /// <inheritdoc/>
    protected override void OnReleased() => atlas?.Release();

    // What content files say. A font that doesn't grow has no file.
    [Stored("atlas")] Vector2 AtlasSize { get; set => field = new(Held(value.X, 64, 16384, 4096), Held(value.Y, 64, 16384, 4096)); } = new(4096);
    [Stored("source")] FontFile? File { get; set; }
    [Stored("glyphs")] GlyphSheet? Baked { get; set; }

    static float Held(float value, float least, float most, float usual) => float.IsNaN(value) ? usual : Math.Clamp(value, least, most);

    float CapHeight() {
        if (byCodePoint.TryGetValue('H', out var known)) return known.BearingY;
        var glyph = new Glyph { Index = source?.IndexOf('H') ?? 0 };
        if (glyph.Index == 0) return Size * 0.73f;
        source!.Measure(glyph, Size);
        return glyph.BearingY;
    }

    void Borrow(int codePoint) {
        foreach (var font in Fallbacks) if (font.Alive() && Draw(codePoint, font.source) != null) return;
    }

    Glyph? Draw(int codePoint) => Draw(codePoint, source);

    Glyph? Draw(int codePoint, FontSource? from) {
        int index = from?.IndexOf(codePoint) ?? 0;
        if (index == 0) return null;
        var glyph = new Glyph { CodePoint = codePoint, Index = index, IsBorrowed = from != source };
        from!.Measure(glyph, Size);
        bool isRebuilt = false;
        int version = Sheet.Version;
        if (glyph.Area.Width > 0 && !Sheet.Place(ref glyph.Area)) {
            isRebuilt = MayRestart();
            if (isRebuilt) Restart();
            if (!isRebuilt || !Sheet.Place(ref glyph.Area)) return null;
        }
        Keep(glyph);
        GlyphPainter.Add(Sheet, from, glyph, Size);
        if (Sheet.Version != version) {
            Label.FillAgain();
            Rebuilt.Tell(this);
        }
        return glyph;
    }

    // Once a frame: what is needed at the same time doesn't fit otherwise.
    bool MayRestart() {
        if (restartFrame != Time.Frame) return true;
        if (!isFullTold) Log.Warning($"Font \"{Name}\": its atlas is too small for all that is shown at once", this);
        isFullTold = true;
        return false;
    }

    void Restart() {
        restartFrame = Time.Frame;
        for (int i = bakedCount; i < glyphs.Count; i++) byCodePoint.Remove(glyphs[i].CodePoint);
        CollectionsMarshal.SetCount(glyphs, bakedCount);
        Sheet.Restart();
    }

    Glyph? Fetch(int codePoint) {
        if (PrebakedLayer < 0 || Prebaked is not { IsValid: true } table || !table.Has(PrebakedLayer, codePoint)) return null;
        var glyph = new Glyph { CodePoint = codePoint };
        if (!table.Read(PrebakedLayer, codePoint, glyph)) return null;
        Keep(glyph);
        return glyph;
    }

    void Keep(Glyph glyph) {
        if (byCodePoint.TryAdd(glyph.CodePoint, glyph)) glyphs.Add(glyph);
    }
}
