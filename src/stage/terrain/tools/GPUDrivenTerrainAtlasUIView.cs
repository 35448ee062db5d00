/*
 * Draws a column of buttons, one for each atlas level, and beside it the chosen level. While
 * enabled it sets the setter controller's question, so that the levels are handed out and kept.
 * OnGui fetches them and PictureOf turns the chosen one into an opaque copy, which is reused until
 * another level is chosen.
 */
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>Shows developers the pictures of the layers of ground, level by level.</summary>
public sealed partial class GPUDrivenTerrainAtlasUIView : Component {
    /// <summary>Unset, it is shown.</summary>
    public static Func<bool>? EnableAtlasPreviewUI;

    [Stored] public int buttonCount = 8;
    public int m_iSelectedIndex = -1;

    Texture2D? shown, picture;                          // the second has no alpha: there it's how high things stand out

    // The terrains publish their atlas only while somebody wants to see it.
    protected override void OnEnabled() => GPUDrivenTerrainSetterController.EnableAtlasPreviewUI = static () => EnableAtlasPreviewUI.Ask(true);
    protected override void OnDisabled() {
        GPUDrivenTerrainSetterController.EnableAtlasPreviewUI = null;
        // Only the copy is destroyed; the level it was made from belongs to the terrain.
        picture.DestroyNow();
        (shown, picture) = (null, null);
    }

    protected override void OnGui() {
        if (!EnableAtlasPreviewUI.Ask(true)) return;
        // Asking has an effect: levels that were released are copied out of the atlas again, and
        // later calls find them alive.
        var levels = GPUDrivenTerrainSetterController.GlobalAtlasMipmaps;
        using (Gui.Area(new(10, 10, 140, Engine.Screen.Height - 20), GuiStyle.Box)) {
            Gui.Label("Atlas Mipmaps");
            for (int i = 0; i < (levels?.Length ?? buttonCount); i++) if (Gui.Button($"Mip {i}", height: 28)) m_iSelectedIndex = i;
        }
        // As an unsigned number the -1 of no choice becomes 4294967295, so one comparison rejects
        // it along with an index past the end.
        if (levels == null || (uint)m_iSelectedIndex >= (uint)levels.Length || levels[m_iSelectedIndex] is not { } level || !level.Alive()) return;
        var place = new Rect(160, 10, Engine.Screen.Width - 170, Engine.Screen.Height - 20);
        Gui.Box(place, "");
        Gui.Picture(place, PictureOf(level), keepShape: true);
    }

    Texture2D PictureOf(Texture2D level) {
        if (shown == level && picture.Alive()) return picture;
        picture.DestroyNow();
        var read = Texture2D.CopyOf(level);
        (shown, picture) = (level, new(level.Width, level.Height) { Name = "Atlas view" });
        read.Pixels.Span.CopyTo(picture.Pixels.Span);
        // Each pixel has four bytes with alpha last, so bytes 3, 7, 11 and so on are made opaque
        // before the upload.
        for (int i = 3; i < picture.Pixels.Length; i += 4) picture.Pixels[i] = 255;
        picture.Upload();
        read.DestroyNow();
        return picture;
    }
}
