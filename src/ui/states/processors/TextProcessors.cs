/*
 * Switches what a label says and how it is drawn: size, alignment, material, gradient, translated
 * words and the colours of its tags. Simple properties go through TextProcessor, which supplies
 * the label; those about colour tags use the context's Tagged label instead. The gradient and the
 * localized text write for themselves. LocalizationSwitcherProcessor also remembers the language
 * it wrote in, so that a caller can ask IsInOtherLanguage and then call Apply again, past the
 * check for an unchanged index in Switch.
 */
using System.Globalization;
using Client.Scripts;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.UI;

namespace Client.UI;

// What a text says, and how.

abstract class TextProcessor<T>(Func<Label, T> get, Action<Label, T> set, T? missing = default)
    : PropertySwitcherProcessor<Label, T>(static s => s.TMP_Text_1, get, set, missing);

/// <summary>
/// Tools are shown 14 where there is no label.
/// </summary>
[SwitcherProcessor("TMPFontSize", "TMP字体大小", "How large the letters are")]
sealed class TMPFontSizeSwitcherProcessor() : TextProcessor<float>(static t => t.FontSize, static (t, v) => t.FontSize = v, 14);

[SwitcherProcessor("TMPAlignment", "TMP文本对齐", "Where the text stands in its rectangle")]
sealed class TMPAlignmentSwitcherProcessor() : TextProcessor<TextAlign>(static t => t.Align, static (t, v) => t.Align = v, TextAlign.Left | TextAlign.Top);

[SwitcherProcessor("TMPOverrideTags", "TMP覆盖标签", "All letters have the colour of the text")]
sealed class TMPOverrideTagsSwitcherProcessor() : PropertySwitcherProcessor<Label, bool>
    (static s => s.Tagged, static t => t.IgnoresColourTags, static (t, v) => t.IgnoresColourTags = v);

[SwitcherProcessor("TMPFontMaterial", "TMP字体材质", "What the letters are drawn with")]
sealed class TMPFontMaterialSwitcherProcessor() : ReferenceSwitcherProcessor<Material>
    (static s => s.TMP_Text_1?.Material, static (s, v) => { if (s.TMP_Text_1 is { } text) text.Material = v; });

[SwitcherProcessor("TMPGradientColor", "TMP渐变色", "A colour for each corner of a letter")]
sealed class TMPGradientColorSwitcherProcessor : SwitcherProcessor<VertexGradient> {
    const int FourCorners = 3;

    /// <summary>
    /// All four corners are taken whatever ColorMode says; that member is only filled in when
    /// reading.
    /// </summary>
    protected override void SwitchInternal(int index, UIGraphicSwitch context) {
        if (context.TMP_Text_1 is not { } text) return;
        var state = GetValue(index);
        text.UsesGradient = true;
        text.Gradient = new() { TopLeft = state.TopLeft, TopRight = state.TopRight, BottomLeft = state.BottomLeft, BottomRight = state.BottomRight };
    }

    public override object GetCurrentValue(UIGraphicSwitch context) {
        var now = context.TMP_Text_1?.Gradient ?? new() {
            TopLeft = Colour.White, TopRight = Colour.White, BottomLeft = Colour.White, BottomRight = Colour.White
        };
        return new VertexGradient {
            ColorMode = FourCorners, TopLeft = now.TopLeft, TopRight = now.TopRight, BottomLeft = now.BottomLeft, BottomRight = now.BottomRight
        };
    }
}

[SwitcherProcessor("Localization", "本地化文本", "The key of the text, which follows the language")]
sealed class LocalizationSwitcherProcessor : SwitcherProcessor<string> {
    /// <summary>
    /// The language at the last successful Apply, null before it.
    /// </summary>
    string? language;

    protected override void SwitchInternal(int index, UIGraphicSwitch context) => Apply(index, context);

    /// <summary>Also when the language is another one.</summary>
    public void Apply(int index, UIGraphicSwitch context) {
        // The key is stored as text and must be a whole number. Anything else leaves both the
        // label and the remembered language alone.
        if (context.Words is not { } text || !long.TryParse(GetValue(index), NumberStyles.Integer, CultureInfo.InvariantCulture, out long key)) return;
        // When there is no translation the old words stay, but the steps below still run.
        if (UIGraphicSwitch.Translate.Ask(key, "") is { } words) text.Text = words;
        // Gives the label's translation helper, if it has one, the states that this text came
        // from.
        text.SceneObject.Get<LangTransUtils_TMP>()?.States = context;
        language = LanguageMain.GetCurrentLanguage();
    }

    /// <summary>What it has written is in another language than the present one.</summary>
    public bool IsInOtherLanguage => language != null && language != LanguageMain.GetCurrentLanguage();

    public override object GetCurrentValue(UIGraphicSwitch context) => "";
}

[SwitcherProcessor("TMPRichColorChange", "TMP富文本颜色改变", "Colours for the colour tags of the text, from the first on")]
sealed class TMPRichColorChangeSwitcherProcessor() : PropertySwitcherProcessor<Label, TMPRichColorChange>(static s => s.Tagged, Get, Set) {
    const string Tag = "<color=#";

    /// <summary>
    /// Replaces colour tags in order, one for each colour. With three tags and two colours the
    /// third tag stays; with more colours than tags the rest are unused.
    /// </summary>
    static void Set(Label label, TMPRichColorChange state) {
        string text = label.Text;
        int at = 0;
        foreach (var colour in state.colorList ?? []) {
            // Stops at the first tag that is missing or not closed. What was replaced before is
            // still written.
            if ((at = text.IndexOf(Tag, at, StringComparison.OrdinalIgnoreCase)) < 0 || text.IndexOf('>', at) is not (>= 0 and var end)) break;
            var c = (Colour32)colour;
            string tag = $"{Tag}{c.R:X2}{c.G:X2}{c.B:X2}>";
            text = $"{text.AsSpan(0, at)}{tag}{text.AsSpan(end + 1)}";
            // Steps over the new tag, 15 characters long; otherwise the next search would find it
            // again and all colours would land in the first tag.
            at += tag.Length;
        }
        label.Text = text;
    }

    static TMPRichColorChange Get(Label label) {
        var state = new TMPRichColorChange();
        string text = label.Text;
        for (int at = 0; (at = text.IndexOf(Tag, at, StringComparison.OrdinalIgnoreCase)) >= 0;) {
            at += Tag.Length;
            int end = text.IndexOf('>', at);
            // Needs at least six digits before the closing bracket and reads at most eight. With
            // six, end is at + 6 and passes; a short form of three is skipped, as is an unclosed
            // tag, where end is -1.
            if (end > at + 5 && Colour.TryParse("#" + text[at..Math.Min(end, at + 8)], out var colour)) state.colorList.Add(colour);
        }
        return state;
    }
}
