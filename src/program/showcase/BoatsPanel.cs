/*
 * Draws a small window and hands the player's wishes to the callbacks given to Draw; it changes no
 * boat itself.
 */
using Engine.Maths;
using Engine.UI;

namespace Client.Showcase;

/// <summary>What the client has heard, and what one can ask of the server.</summary>
sealed class BoatsPanel {
    readonly SaidLines lines = new(9);
    Rect place = new(24, 24, 370, 0);
    string typed = "violet";

    public void Say(string what) => lines.Add(what);

    public void Forget(string name) => lines.Forget(name);

    /// <summary>Inside OnGui.</summary>
    public void Draw(int boats, Action<string> paint, Action kill) {
        // The result is stored, so that a dragged window stays where it was left.
        place = Pieces.Window(83, place, _ => {
            Gui.Label($"{boats} boats, each where the server says");
            lines.Draw();
            Gui.Space(8);
            using (Gui.Row()) {
                Gui.Label("Lamp");
                // Stored back on each call, so paint gets the text as it stands now.
                typed = Gui.TextField(typed, 16, width: Gui.Full);
                if (Gui.Button("Change")) paint(typed);
            }
            Gui.Label(string.Join(", ", LanternBoat.Lamps));
            if (Gui.Button("Let the gate die", width: Gui.Full)) kill();
            Gui.DragWindow();
        }, "Entities of a server", minWidth: 370);
    }
}
