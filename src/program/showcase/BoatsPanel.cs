using Engine.Maths;
using Engine.UI;

namespace Client.Showcase;

/// <summary>What the client has heard, and what one can ask of the server.</summary>
sealed class BoatsPanel {
    const int Lines = 9;

    readonly List<string> lines = [];
    Rect place = new(24, 24, 370, 0);
    GuiStyle? small, last;
    string typed = "violet";

    public void Say(string what) {
        lines.Add(what);
        if (lines.Count > Lines) lines.RemoveAt(0);
    }

    /// <summary>What is told of somebody who has left can't be seen any more.</summary>
    public void Forget(string name) => lines.RemoveAll(line => line.Contains(name));

    /// <summary>Inside OnGui.</summary>
    public void Draw(int boats, Action<string> paint, Action kill) {
        if (small == null) {
            small = new(GuiStyle.Label) { FontSize = 14 };
            small.Margin.Top = small.Margin.Bottom = small.Padding.Top = small.Padding.Bottom = 1;
            last = new(small);
            last.Normal.Text = Pieces.Accent;
        }
        place = Pieces.Window(83, place, _ => {
            Gui.Label($"{boats} boats, each where the server says");
            for (int i = 0; i < Lines; i++) Gui.Label(i < lines.Count ? lines[i] : "", i == lines.Count - 1 ? last : small);
            Gui.Space(8);
            using (Gui.Row()) {
                Gui.Label("Lamp");
                typed = Gui.TextField(typed, 16, width: Gui.Full);
                if (Gui.Button("Change")) paint(typed);
            }
            Gui.Label(string.Join(", ", LanternBoat.Lamps), small);
            if (Gui.Button("Let the gate die", width: Gui.Full)) kill();
            Gui.DragWindow();
        }, "Entities of a server", minWidth: 370);
    }
}
