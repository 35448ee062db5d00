using Engine.Graphics;

namespace Engine.UI;

/// <summary>How a control of the developer GUI looks in one state.</summary>
public struct GuiLook {
    /// <summary>The colour of the text.</summary>
    public Colour Text;
    /// <summary>Behind it; none: nothing.</summary>
    public Texture? Background;
}

/// <summary>How controls of the developer GUI look. Copy one of the built-in styles and change the copy.</summary>
public sealed class GuiStyle {
    /// <summary>Plain text.</summary>
    public static GuiStyle Label => GuiSkin.Current.Label;
    /// <summary>A frame for text or other controls.</summary>
    public static GuiStyle Box => GuiSkin.Current.Box;
    /// <summary>For what can be pressed.</summary>
    public static GuiStyle Button => GuiSkin.Current.Button;
    /// <summary>A mark with text beside it. The pressed look is that of a mark that is on.</summary>
    public static GuiStyle Toggle => GuiSkin.Current.Toggle;
    /// <summary>For text that can be written.</summary>
    public static GuiStyle TextField => GuiSkin.Current.TextField;
    /// <summary>A window; its upper padding is the room of its title.</summary>
    public static GuiStyle Window => GuiSkin.Current.Window;

    /// <summary>None: the built-in one.</summary>
    public Font? Font;
    /// <summary>In pixels.</summary>
    public float FontSize = 16;
    /// <summary>Where the text stands.</summary>
    public Align Align;
    /// <summary>Thicker letters; lines are broken; tags count.</summary>
    public bool Bold, Wrap, RichText = true;
    /// <summary>Between edge and text, around the control, and what of the background is not stretched, in its pixels.</summary>
    public Padding Padding = new(), Margin = new(), Border = new();
    /// <summary>Its states.</summary>
    public GuiLook Normal, Hovered, Pressed;

    internal GuiStyle() => Normal.Text = Hovered.Text = Pressed.Text = Colour.White;

    /// <summary>Starts as a copy.</summary>
    public GuiStyle(GuiStyle from) {
        (Font, FontSize, Align, Bold, Wrap, RichText) = (from.Font, from.FontSize, from.Align, from.Bold, from.Wrap, from.RichText);
        (Padding, Margin, Border) = (from.Padding.Copy(), from.Margin.Copy(), from.Border.Copy());
        (Normal, Hovered, Pressed) = (from.Normal, from.Hovered, from.Pressed);
    }

    internal GuiLook In(ControlState state) => state switch { ControlState.Highlighted => Hovered, ControlState.Pressed => Pressed, _ => Normal };
}
