/*
 * Builds a panel with a line of text, one button for each way to smooth and one for the gate.
 * Clicks go straight to the two callbacks from the constructor; the panel remembers no choice
 * itself. Its owner therefore has to call Show after each change, and Say for the text.
 */
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Showcase;

/// <summary>What becomes of a path that leads from cell to cell.</summary>
enum PathsSmoothing { None, Farthest, FewestPoints, Shortest, ShortestNearby, WayPoints }

/// <summary>The ways to smooth a path and the gate, to be switched by hand.</summary>
sealed class PathsPanel {
    /// <summary>
    /// Three buttons, two gaps and two edges: 576 + 16 + 48 = 640.
    /// </summary>
    const float Edge = 24, Gap = 8, ButtonWidth = 192, ButtonHeight = 48, Width = 3 * ButtonWidth + 2 * (Gap + Edge), Top = 72;

    /// <summary>
    /// In the order of PathsSmoothing, because a button's index is cast to that enum and back. A
    /// new way needs its name at the same place.
    /// </summary>
    static readonly string[] names = ["Cell to cell", "Farthest first", "Fewest points", "Shortest", "Shortest nearby", "Waypoints"];

    readonly Button[] ways = new Button[names.Length];
    readonly Button gate;
    readonly Label title, answer;

    public PathsPanel(Transform parent, Action<PathsSmoothing> choose, Action turnGate) {
        var canvas = new SceneObject("Canvas", parent).Add<Canvas>();
        canvas.ReferenceSize = new(1920, 1080);
        var plate = Pieces.Plate(canvas.Transform, Pieces.Panel, "Panel");
        // Anchors and pivot share the lower right corner, so the panel keeps 32 units from both
        // edges whatever its size.
        plate.Rect.SetAnchors(new(1, 0), new(1, 0));
        plate.Rect.Pivot = new(1, 0);
        plate.Rect.Size = new(Width, Top + 3 * ButtonHeight + 3 * Gap + Edge);
        plate.Rect.AnchoredPosition = new(-32, 32);

        float wide = Width - 2 * Edge;
        title = Pieces.Text(plate.Transform, "");
        title.Rect.At(Edge, 20, wide, 40);
        answer = Pieces.Text(plate.Transform, "", 20, Pieces.Accent, TextAlign.Right | TextAlign.Middle);
        answer.Rect.At(Edge, 20, wide, 40);
        for (int i = 0; i < names.Length; i++) {
            // A copy for each round: the callbacks would otherwise share i and all see its final
            // value, 6.
            var way = (PathsSmoothing)i;
            ways[i] = Add(names[i], i % 3, i / 3);
            ways[i].Clicked.Add(() => choose(way));
        }
        // Third row, third column, one gap lower to stand apart: from 72 + 2 * 56 + 8 = 192 to
        // 240, which leaves the edge of 24 below it.
        gate = Add("", 2, 2, Gap);
        gate.Clicked.Add(turnGate);

        Button Add(string text, int column, int row, float lower = 0) {
            var button = Pieces.Control<Button>(plate.Transform, text);
            button.Rect().At(Edge + column * (ButtonWidth + Gap), Top + row * (ButtonHeight + Gap) + lower, ButtonWidth, ButtonHeight);
            return button;
        }
    }

    /// <summary>
    /// Title and answer share one line, left and right. Leaving out the answer wipes the last one.
    /// </summary>
    public void Say(string what, string found = "") => (title.Text, answer.Text) = (what, found);

    public void Show(PathsSmoothing chosen, bool gateClosed) {
        for (int i = 0; i < ways.Length; i++) ways[i].Stress(i == (int)chosen);
        // The label names what a click will do, not how the gate stands.
        gate.SceneObject.GetBelow<Label>()!.Text = gateClosed ? "Open the gate" : "Close the gate";
    }
}
