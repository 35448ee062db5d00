/*
 * Defines the states that change how an element looks, from colour and opacity to sprites,
 * materials and see-through panels. Most classes only hand delegates to a base class: they find
 * the component through the UIGraphicSwitch, read its present value and write a new one.
 * Saturation overrides the switch itself, since it reaches many graphics below the object, and the
 * panel's settings travel together in one record.
 */
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.UI;

namespace Client.UI;

// How an element looks.

[SwitcherProcessor("Color", "颜色", "Multiplies what the graphic shows")]
sealed class ColorSwitcherProcessor()
    : PropertySwitcherProcessor<Graphic, Colour>(static s => s.Graphic_1, static g => g.Colour, static (g, v) => g.Colour = v, Colour.White);

[SwitcherProcessor("CanvasGroupAlpha", "透明度", "The opacity of the whole group")]
sealed class CanvasGroupAlphaSwitcherProcessor()
    : PropertySwitcherProcessor<UIGroup, float>(static s => s.Own(ref s.CanvasGroup), static g => g.Alpha, static (g, v) => g.Alpha = v, 1);

/// <summary>
/// Works through the button's Enabled, so a state of false turns the whole component off.
/// </summary>
[SwitcherProcessor("ButtonInteractable", "按钮交互", "Whether the button can be pressed")]
sealed class ButtonInteractableSwitcherProcessor()
    : PropertySwitcherProcessor<Button, bool>(static s => s.Own(ref s.Button), static b => b.Enabled, static (b, on) => b.Enabled = on, true);

/// <summary>
/// If the graphic isn't an Image, reading gives null and writing does nothing.
/// </summary>
[SwitcherProcessor("Sprite", "图片切换", "The sprite of the image")]
sealed class SpriteSwitcherProcessor()
    : ReferenceSwitcherProcessor<Sprite>(static s => (s.Graphic_1 as Image)?.Sprite, static (s, v) => { if (s.Graphic_1 is Image image) image.Sprite = v; });

[SwitcherProcessor("Texture", "贴图切换", "The texture of the raw image")]
sealed class TextureSwitcherProcessor()
    : ReferenceSwitcherProcessor<Texture>(
        static s => (s.Graphic_1 as RawImage)?.Texture, static (s, v) => { if (s.Graphic_1 is RawImage image) image.Texture = v; });

[SwitcherProcessor("Material", "材质切换", "What the graphic is drawn with")]
sealed class MaterialSwitcherProcessor()
    : ReferenceSwitcherProcessor<Material>(static s => s.Graphic_1?.Material, static (s, v) => { if (s.Graphic_1 is { } graphic) graphic.Material = v; });

[SwitcherProcessor("ColorFulness", "色彩饱和度", "From 1, full colour, to 0, grey, for everything from the object down")]
sealed class ColorFulnessSwitcherProcessor : SwitcherProcessor<float> {
    /// <summary>
    /// One list serves all instances. Emptying it after the loop keeps it from holding on to
    /// graphics.
    /// </summary>
    static readonly List<Graphic> found = [];

    protected override void SwitchInternal(int index, UIGraphicSwitch context) {
        // The type pattern binds closer than &&, so the flag is asked of all three kinds, and a
        // graphic without it is passed over.
        foreach (var graphic in context.SceneObject.GetAllBelow(includeInactive: true, found))
            if (graphic is Label or Image or RawImage && graphic.m_IsOpenColorFulness) graphic.SetColorFulness(GetValue(index));
        found.Clear();
    }

    public override object GetCurrentValue(UIGraphicSwitch context) {
        // One graphic speaks for all: the first Image, or a Label only if there is no Image. With
        // neither, or with its flag off, the answer is 1.
        var image = context.SceneObject.GetBelow<Image>(includeInactive: true);
        Graphic? first = image ?? (Graphic?)context.SceneObject.GetBelow<Label>(includeInactive: true);
        return first is { m_IsOpenColorFulness: true } ? first.m_ColorFulness : 1f;
    }
}

[SwitcherProcessor("UITransparentColorGroup", "UI透明色组", "How see-through the panel is, and the colours on it")]
sealed class UITransparentColorGroupSwitcherProcessor()
    : PropertySwitcherProcessor<UITransparent, UDUITranspanrentColorGroup>(static s => s.Own(ref s.UITransparent), Get, Set) {
    /// <summary>
    /// Colours are listed in the order of the panel's pairs, because Set matches them by position.
    /// </summary>
    static UDUITranspanrentColorGroup Get(UITransparent panel) => new() {
        Enable = panel.m_bIsEnable, Alpha = panel.m_alpha, Exposure = panel.m_exposure,
        OpenCustomCopyBgColor = panel.m_bIsCustomCopyBgColor, BackgroundColor = panel.m_kCopyImageColor,
        ImageColorGroup = [.. panel.m_kImageColorPairs.Select(static p => p.color)],
        RawImageColorGroup = [.. panel.m_kRImageColorPairs.Select(static p => p.color)],
    };

    static void Set(UITransparent panel, UDUITranspanrentColorGroup state) {
        (panel.m_bIsEnable, panel.m_alpha) = (state.Enable, state.Alpha);
        (panel.m_exposure, panel.m_bIsCustomCopyBgColor) = (state.Exposure, state.OpenCustomCopyBgColor);
        var (images, pictures) = (panel.m_kImageColorPairs, panel.m_kRImageColorPairs);
        // The panel's pairs set the count: with 3 pairs and 2 stored colours, the third takes its
        // graphic's present colour, and surplus colours are ignored.
        for (int i = 0; i < images.Count; i++) images[i].color = ColourOf(state.ImageColorGroup, i, images[i].image);
        for (int i = 0; i < pictures.Count; i++) pictures[i].color = ColourOf(state.RawImageColorGroup, i, pictures[i].rImage);
        // Without a custom colour the panel keeps the one it had.
        if (state.OpenCustomCopyBgColor) panel.m_kCopyImageColor = state.BackgroundColor;
        panel.Refresh();
    }

    /// <summary>
    /// Comparing with the length of a null array gives false, so a missing array falls back just as
    /// a short one does.
    /// </summary>
    static Colour ColourOf(Colour[]? colours, int index, Graphic? graphic) =>
        index < colours?.Length ? colours[index] : graphic.Alive() ? graphic.Colour : Colour.White;
}
