using Engine;
using HUD.Font;

namespace Client.Hud;

// What fonts, texts and maps hear of the HUD, and tell it, whether it runs or not.
public sealed partial class HUD_DisplayMgr {
    /// <summary>A font has drawn its letters anew, elsewhere in its texture: lay out what you show again.</summary>
    public static event Action<BaseFont>? FontRebuiltEvent;

    /// <summary>The data of the HUD have come.</summary>
    public static Action? onHUDInit;

    /// <summary>The HUD stops.</summary>
    public static Action? onHUDUninit;

    /// <summary>Fonts call it.</summary>
    public static void FontRebuiltCallback(BaseFont font) => FontRebuiltEvent.Tell(font);
}
