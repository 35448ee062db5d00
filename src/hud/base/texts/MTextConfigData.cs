/*
 * Stores the style of a text: font size, colours, outline, spacing and offsets.
 * MTextData.SetDataByConfig copies some of these values into a text, so a later change here
 * reaches that text only when it is called again. Size and letter distance are brought into range
 * once, after loading, and the other colours are picked by number with the main colour to fall
 * back on.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Maths;
using HUD.Font;

namespace Client.Hud;

/// <summary>Copies of each letter in the outline's colour, shifted by its offset.</summary>
[Flags]
public enum ETextOutlineLevel { None = 0, BottomRight = 1, TopLeft = 2, All = 3, BottomLeft = 4, TopRight = 8, NewAll = 15 }

/// <summary>How a text of the HUD looks.</summary>
public sealed partial class MTextConfigData : Asset {
    [Stored("fontSize")] int _FontSize = 22;
    [Stored("fontStyle")] FontStyle _FontStyle;
    [Stored("color")] Colour _color = Colour.White;
    /// <summary>
    /// The flags add up: All is 3, which is BottomRight and TopLeft only, while NewAll is 15, all
    /// four corners.
    /// </summary>
    [Stored("outlineLevel")] ETextOutlineLevel _outlineLevel;
    [Stored("outlineColor")] Colour _outlineColor = Colour.Black;
    [Stored("charDistance")] int _charDistance;
    /// <summary>
    /// MTextData copies neither the area nor the wrapping, line spacing or direction; it sets one
    /// line from left to right.
    /// </summary>
    [Stored("textArea")] Vector2 _textArea;
    [Stored("autoLineWarpping")] bool _autoLineWarpping;
    [Stored("lineSpacing")] int _lineSpacing;
    [Stored("isRTL")] bool _isRTL;
    [Stored("outlineOffset")] int _outlineOffset;
    /// <summary>
    /// Negative numbers reach out to the left and below, positive ones to the right and above, so
    /// the default adds 5 on each side.
    /// </summary>
    [Stored("backgroundOffset")] Vector4 _backgroundOffset = new(-5, -5, 5, 5);
    [Stored("textUIOffset")] Vector3 _textUIOffset = new(0, -5, 0);
    [Stored("sdfOutlineColor")] Colour _sdfOutlineColor = Colour.Black;
    [Stored("sdfOutlineThickness")] float _sdfOutlineThickness = 0.5f;
    [Stored("sdfOutlineDilate")] float _sdfOutlineDilate;
    [Stored("sdfUnderlayColor")] Colour _sdfUnderlayColor = new(0, 0, 0, 0.5f);
    [Stored("sdfUnderlayOffsetX")] float _sdfUnderlayOffsetX;
    [Stored("sdfUnderlayOffsetY")] float _sdfUnderlayOffsetY;
    [Stored("sdfUnderlayDilate")] float _sdfUnderlayDilate;
    [Stored("sdfUnderlaySoftness")] float _sdfUnderlaySoftness;
    /// <summary>
    /// Both colour lists may be null or short; Pick covers that.
    /// </summary>
    [Stored("colorList")] Colour[]? _colorList;
    [Stored("backgroundColorList")] Colour[]? _BackgroundColorList;

#pragma warning disable CS0067                          // for tools that change a style while it is shown
    /// <summary>
    /// One event serves all styles, and its argument tells which of them changed. Being static, it
    /// holds on to its listeners until they take themselves off.
    /// </summary>
    public static event Action<MTextConfigData>? OnSDFConfigChanged;
#pragma warning restore CS0067

    /// <summary>
    /// A new colour changes the asset itself, so it goes to every text that is set up from this
    /// style afterwards.
    /// </summary>
    public Colour MColor { get => _color; set => _color = value; }
    public int Size => _FontSize;
    public FontStyle Style => _FontStyle;
    public ETextOutlineLevel OutlineLevel => _outlineLevel;
    public Colour OutlineColor => _outlineColor;
    /// <summary>More room between letters.</summary>
    public int CharDistance => _charDistance;
    /// <summary>
    /// MTextData spreads this one number over four: 2 becomes (2, -2, 2, -2).
    /// </summary>
    public int OutlineOffset { get => _outlineOffset; set => _outlineOffset = value; }
    /// <summary>How far the background reaches beyond the text: left, bottom, right, top.</summary>
    public Vector4 BackgroundOffset => _backgroundOffset;
    public Vector3 TextUIOffset => _textUIOffset;
    /// <summary>The most room; 0: as much as it needs.</summary>
    public Vector2 TextArea => _textArea;
    public bool AutoLineWarpping => _autoLineWarpping;
    public int LineSpacing => _lineSpacing;
    /// <summary>Runs to the left.</summary>
    public bool IsRTL => _isRTL;
    public Colour SdfOutlineColor => _sdfOutlineColor;
    public float SdfOutlineThickness => _sdfOutlineThickness;
    public float SdfOutlineDilate => _sdfOutlineDilate;
    public Colour SdfUnderlayColor => _sdfUnderlayColor;
    public float SdfUnderlayOffsetX => _sdfUnderlayOffsetX;
    public float SdfUnderlayOffsetY => _sdfUnderlayOffsetY;
    public float SdfUnderlayDilate => _sdfUnderlayDilate;
    public float SdfUnderlaySoftness => _sdfUnderlaySoftness;

    /// <summary>One of its other colours; its own when there is none of that number.</summary>
    public Colour GetColor(int index) => Pick(_colorList, index);
    /// <summary>
    /// Without an entry this gives the colour of the text, not one for backgrounds.
    /// </summary>
    public Colour GetBgColor(int index) => Pick(_BackgroundColorList, index);

    /// <summary>
    /// A stored size of 500 becomes 300, and a distance of -8 becomes -5.
    /// </summary>
    protected override void OnLoaded() => (_FontSize, _charDistance) = (Math.Clamp(_FontSize, 0, 300), Math.Clamp(_charDistance, -5, 10));

    /// <summary>
    /// As a uint a negative index becomes huge, -1 being 4294967295, so one comparison rules out
    /// both ends.
    /// </summary>
    Colour Pick(Colour[]? list, int index) => list != null && (uint)index < (uint)list.Length ? list[index] : _color;
}
