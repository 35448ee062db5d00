/*
 * Holds a text with its style and turns it into placed letters. Get borrows the list of letters
 * and has to come before RequestCharData, which lays out the context with a font, strips the
 * colour tags and centres the line. Setters that alter the look raise _contextIsChange, and the
 * layout lowers it again. Release hands the letters and their list back to their pools.
 */
using System.Numerics;
using System.Text.RegularExpressions;
using Engine;
using Engine.Maths;
using HUD.Font;

namespace Client.Hud;

/// <summary>A text of one line, centred on its place, whose parts can have colours of their own.</summary>
public sealed partial class MTextData : IActionObjectPool, IRenewed {
    /// <summary>
    /// Group 1 is the colour and group 2 the text inside, which may span lines and ends at the
    /// first closing tag. A tag that doesn't fit this form, such as a colour given by name, is
    /// shown as ordinary letters.
    /// </summary>
    [GeneratedRegex("<color=(#[a-fA-F0-9]+)>(.*?)(</color>)", RegexOptions.Singleline)]
    private static partial Regex _ColorRegex { get; }

    bool _isVisible, _contextIsChange;
    string? _context;
    int _contextLen, _size, _charDistance;
    Colour _color, _outlineColor;
    float _Alpha, _scale = 1, _width;
    FontStyle _style;
    ETextOutlineLevel _outlineLevel;
    Vector4 _outlineOffset;
    List<MCharData>? _listCharDatas;

    /// <summary>Its letters; only the first <see cref="ContextLen"/> are those of the present text.</summary>
    public List<MCharData>? CharDatas => _listCharDatas;
    /// <summary>
    /// Setting Context makes this the length of the raw string, tags included; only RequestCharData
    /// makes it the number of letters placed. Until then it doesn't fit CharDatas.
    /// </summary>
    public int ContextLen { get => _contextLen; set => _contextLen = value; }
    public int ContextLength => _contextLen;

    /// <summary>It must be laid out again.</summary>
    public bool ContextIsChange => _contextIsChange;
    public void SetContextChangeFalse() => _contextIsChange = false;

    public Vector3 Position { get; set; }
    public Colour TextColor { get => _color; set { _color = value; _contextIsChange = true; } }
    public float Alpha => _Alpha;
    public int Size => _size;
    public FontStyle Style => _style;
    public float Width => _width;
    public ETextOutlineLevel OutlineLevel => _outlineLevel;
    public Colour OutlineColor => _outlineColor;
    public Vector4 OutlineOffset => _outlineOffset;
    public int SDFCfgId => 0;
    public int CharDistance => _charDistance;
    public float Scale { get => _scale; set => _scale = value; }

    public bool Visible {
        get => _isVisible;
        set {
            // The |= keeps a change that is still waiting, even if the visibility stays the same.
            _contextIsChange |= _isVisible != value;
            _isVisible = value;
        }
    }

    /// <summary>The text, in which a part like &lt;color=#FFB45A&gt;this&lt;/color&gt; has a colour of its own.</summary>
    public string? Context {
        get => _context;
        set {
            // Setting the same text again costs no new layout.
            if (_context == value) return;
            (_context, _contextLen, _contextIsChange) = (value, value?.Length ?? 0, true);
        }
    }

    public void SetDataByConfig(MTextConfigData config) {
        _style = config.Style;
        _size = config.Size;
        _color = config.MColor;
        _outlineColor = config.OutlineColor;
        _outlineLevel = config.OutlineLevel;
        _charDistance = config.CharDistance;
        _Alpha = 1;
        // The style is copied by value, and alpha goes back to 1.
        float o = config.OutlineOffset;
        (_outlineOffset, _contextIsChange) = (new(o, -o, o, -o), true);
    }

    /// <summary>Lays the text out.</summary>
    public void RequestCharData(BaseFont font) {
        (_contextIsChange, _contextLen) = (false, 0);
        if (string.IsNullOrEmpty(_context)) return;
        _width = 0;
        // A text without any "<" is spared the regex.
        var coloured = _context.Contains('<') ? _ColorRegex.Match(_context) : Match.Empty;
        var colour = _color;
        for (int i = 0; i < _context.Length; i++) {
            // In "a<color=#FF0000>b</color>c" the match covers 1 to 24. The colour changes at 1,
            // the tag up to 15 is skipped, b is placed at 16, the closing tag from 17 is skipped,
            // and at 24 the text's own colour returns for c.
            if (coloured.Success && i >= coloured.Index) {
                var inside = coloured.Groups[2];
                if (i == coloured.Index) colour = Colour.TryParse(coloured.Groups[1].Value, out var own) ? own : _color;
                // Both are worked out before the next line moves on to the next match, as they
                // belong to the present one.
                bool isLast = i == coloured.Index + coloured.Length - 1, isTag = i < inside.Index || i >= inside.Index + inside.Length;
                if (isLast) (colour, coloured) = (_color, coloured.NextMatch());
                if (isTag) continue;
            }
            Place(font, _context[i], colour);
        }
        // The letters were set from 0 rightwards, and the full width is known only now. With a
        // width of 40, a letter from 0 to 10 moves to -20 to -10.
        for (int i = 0; i < _contextLen; i++) {
            var letter = _listCharDatas![i];
            (letter.vertex.X, letter.vertex.Z) = (letter.vertex.X - _width / 2, letter.vertex.Z - _width / 2);
        }
    }

    void Place(BaseFont font, char unit, Colour colour) {
        font.GetCharacterInfo(unit, out var info, _size, _style, '\0');
        var letters = _listCharDatas!;
        // Letters of an earlier layout are used again, and the list only grows; a shorter text
        // leaves the surplus ones behind its end.
        if (_contextLen >= letters.Count) letters.Add(MCommonObjectPool<MCharData>.Get());
        var letter = letters[_contextLen];
        // So far _width is the sum of the letters before this one, and thus the place where it
        // starts.
        letter.vertex = new(info.minX + _width, info.minY, info.maxX + _width, info.maxY);
        letter.uvBottomLeft = info.uvBottomLeft;
        letter.uvTopLeft = info.uvTopLeft;
        letter.uvTopRight = info.uvTopRight;
        letter.uvBottomRight = info.uvBottomRight;
        (letter.color, letter.fontIdx) = (colour with { A = colour.A * _Alpha }, 0);
        _width += TextMeshBuilder.AdvanceOf(info.advance, _style);
        // The distance is added from the second letter on: three letters with a distance of 2
        // widen the text by 4.
        if (_contextLen++ > 0) _width += _charDistance;
    }

    public void Get() => (_listCharDatas, _contextIsChange) = (MListPool<MCharData>.Get(), true);

    public void Release() {
        if (_listCharDatas is { } letters) {
            // This returns the surplus letters too, and must come before the list is released,
            // since its pool empties it.
            for (int i = letters.Count - 1; i >= 0; i--) MCommonObjectPool<MCharData>.Release(letters[i]);
            MListPool<MCharData>.Release(letters);
        }
        Renew();
    }

    public partial void Renew();

    public void Destory() { }
}
