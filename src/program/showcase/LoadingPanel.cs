/*
 * Draws a small window of loading figures; Draw keeps its arguments in fields because the window
 * calls Content with nothing but an id.
 */
using Client.Content;
using Engine.Maths;
using Engine.UI;

namespace Client.Showcase;

/// <summary>How much is there, how much comes just now, and how much has gone.</summary>
public sealed class LoadingPanel {
    Rect place = new(24, 24, 290, 0);
    GuiStyle? number;
    int arriving, gone;
    float speed;

    /// <summary>Inside OnGui.</summary>
    public void Draw(int arriving, int gone, float speed) {
        (this.arriving, this.gone, this.speed) = (arriving, gone, speed);
        // Made at the first Draw and then kept; it is a copy, so the shared label style keeps its
        // own colour.
        if (number == null) {
            number = new(GuiStyle.Label) { Align = Align.MiddleRight };
            number.Normal.Text = Pieces.Accent;
        }
        // The returned place goes in again at the next Draw, or a dragged window would jump back.
        place = Pieces.Window(71, place, Content, "Loaded on the way", minWidth: 290);
    }

    void Content(int id) {
        Row("arriving now", $"{arriving:N0}");
        Row("there", $"{NewResourceManager.Instance.GetActiveHandleCount():N0}");
        Row("given back behind us", $"{gone:N0}");
        Row("speed", $"{speed:0} m/s");
        Gui.DragWindow();
    }

    void Row(string title, string value) {
        using var row = Gui.Row();
        Gui.Label(title);
        Gui.Space();
        Gui.Label(value, number);
    }
}
