/*
 * Lets the player give actions other keys, and shows them on a drawn keyboard. OnStart builds a
 * panel for each action map and a plate for each key. A click on an action's button sets asking,
 * and from then on OnUpdate passes each frame to Listen until a key is taken or Esc is pressed.
 * Whatever changes a binding must call Refresh afterwards, which renews the button texts, the set
 * of used keys and the reset button. A scripted finger shows the same steps.
 */
using System.Collections;
using System.Numerics;
using Engine;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Showcase;

/// <summary>Click on the keys of an action, then press others. The keyboard below shows what is held and what is in use.</summary>
public sealed partial class KeysShowcase : Component {
    static readonly Key[][] rows = [
        [Key.Backquote, Key.Digit1, Key.Digit2, Key.Digit3, Key.Digit4, Key.Digit5, Key.Digit6, Key.Digit7, Key.Digit8, Key.Digit9, Key.Digit0, Key.Minus, Key.Equal, Key.Backspace],
        [Key.Tab, Key.Q, Key.W, Key.E, Key.R, Key.T, Key.Y, Key.U, Key.I, Key.O, Key.P, Key.LeftBracket, Key.RightBracket, Key.Backslash],
        [Key.CapsLock, Key.A, Key.S, Key.D, Key.F, Key.G, Key.H, Key.J, Key.K, Key.L, Key.Semicolon, Key.Quote, Key.Enter],
        [Key.LeftShift, Key.Z, Key.X, Key.C, Key.V, Key.B, Key.N, Key.M, Key.Comma, Key.Period, Key.Slash, Key.RightShift],
        [Key.LeftCtrl, Key.LeftMeta, Key.LeftAlt, Key.Space, Key.RightAlt, Key.Left, Key.Down, Key.Up, Key.Right]
    ];

    /// <summary>What can be done.</summary>
    [Stored] public InputActions? Actions { get; set; }

    /// <summary>
    /// Glow is the lamp's brightness, from 0 to 1, and is kept from frame to frame.
    /// </summary>
    sealed record Line(InputAction Action, Image Lamp, Button Keys) { public float Glow; }

    readonly List<Line> lines = [];
    readonly List<(Key Key, Image Plate, Label Name)> keys = [];
    /// <summary>
    /// Keys that occur in a binding, filled by Refresh and read by IsUsed.
    /// </summary>
    readonly HashSet<Key> used = [];
    Button reset = null!;
    /// <summary>
    /// The line that waits for a key, or null.
    /// </summary>
    Line? asking;

    protected override void OnStart() {
        Pieces.Text(Transform, "Keys 按键", 44).Rect.At(64, 40, 600, 64);
        Pieces.Text(Transform, "Click on a key to choose another one. Esc leaves it as it is.", 20, Pieces.Quiet).Rect.At(400, 48, 900, 56);
        reset = Pieces.Control<Button>(Transform, "As at first 恢复");
        reset.Rect().At(1616, 48, 240, 48);
        // Reading an empty list of overrides brings the first bindings back. Refresh compares with
        // the same text.
        reset.Clicked.Add(() => { Actions!.ReadOverrides("""{"bindings":[]}"""); Refresh(); });
        // Panels of 880 with a gap of 32: the second map begins at 976.
        for (int m = 0; m < Actions!.Maps.Count; m++) Map(Pieces.Plate(Transform, Pieces.Ink).Rect.At(64 + m * 912, 128, 880, 432), Actions.Maps[m]);
        Keyboard(Pieces.Plate(Transform, Pieces.Ink).Rect.At(64, 592, 1792, 424));
        Actions.Enabled = true;
        Refresh();
        SceneObject.Add<Panels>();
        SceneObject.Add<GameSound>();
        SceneObject.Add<DemoFinger>().Script = Show;
    }

    protected override void OnDestroyed() => Actions!.Enabled = false;

    protected override void OnUpdate() {
        if (asking != null) Listen(asking);
        foreach (var line in lines) {
            // Lights up fully when triggered and fades by 2.5 a second, so it is dark after 0.4 s.
            // While the action is held it does not fall below 0.4, which it reaches after 0.24 s.
            line.Glow = line.Action.Triggered ? 1 : Math.Max(line.Action.IsDown ? 0.4f : 0, line.Glow - Time.RealDelta * 2.5f);
            line.Lamp.Colour = Mix(Pieces.Slate, Pieces.Accent, line.Glow);
        }
        bool isRenamed = false;
        foreach (var (key, plate, name) in keys) {
            bool isDown = Input.IsDown(key);
            isRenamed |= name.Text != Input.DisplayName(key);           // another keyboard layout
            name.Text = Input.DisplayName(key);
            plate.Colour = isDown ? Pieces.Accent : IsUsed(key) ? Mix(Pieces.Slate, Pieces.Accent, 0.22f) : Pieces.Slate;
            name.Colour = isDown ? Pieces.Night : Pieces.Paper;
        }
        // The buttons show key names too, so they are renewed with the plates, once after the
        // loop.
        if (isRenamed) Refresh();
    }

    void Map(UIRect panel, ActionMap map) {
        Pieces.Text(panel, map.Name, 28).Rect.At(32, 16, 400, 48);
        for (int i = 0; i < map.Actions.Count; i++) {
            var action = map.Actions[i];
            var lamp = Pieces.Plate(panel, Pieces.Slate, "Lamp");
            lamp.Rect.At(32, 88 + i * 54, 16, 32);
            Pieces.Text(panel, action.Name).Rect.At(72, 80 + i * 54, 200, 48);
            Pieces.Text(panel, action.Interaction == Interaction.None ? "" : action.Interaction.ToString(), 16, Pieces.Quiet).Rect.At(264, 80 + i * 54, 160, 48);
            var button = Pieces.Control<Button>(panel);
            button.Rect().At(440, 82 + i * 54, 408, 44);
            // A variable of this turn of the loop, so that each button asks for its own line.
            var line = new Line(action, lamp, button);
            button.Clicked.Add(() => { asking = line; Refresh(); });
            lines.Add(line);
        }
    }

    void Keyboard(UIRect panel) {
        for (int r = 0; r < rows.Length; r++) {
            // Keys of one unit; those at the ends, and the space bar, fill up the row.
            float unit = 112, gap = 8, width = 1744 - (rows[r].Length - 1) * gap, rest = width - rows[r].Length * unit, x = 24;
            foreach (var key in rows[r]) {
                // The first row has 14 keys: 1744 less 13 gaps is 1640, the keys take 1568, and
                // Backspace gets the remaining 72. In the third and fourth row both ends share the
                // rest, 96 each for the 13 keys from CapsLock to Enter. In the last row the space
                // bar takes all of it, 672.
                bool isWide = r == 4 ? key == Key.Space : key == rows[r][^1] || r is 2 or 3 && key == rows[r][0];
                float wide = unit + (isWide ? rest / (r is 2 or 3 ? 2 : 1) : 0);
                var plate = Pieces.Plate(panel, Pieces.Slate, key.ToString());
                plate.Rect.At(x, 24 + r * 77, wide, 69);
                string name = Input.DisplayName(key);
                var label = Pieces.Text(plate.Transform, name, name.Length > 1 ? 16 : 20, align: TextAlign.Centre | TextAlign.Middle);
                label.Rect.Fill();
                keys.Add((key, plate, label));
                x += wide + gap;
            }
        }
    }

    // The next key that is no modifier, or a modifier that is let go again. In a slow frame both can have happened.
    void Listen(Line line) {
        // Looked at first, so Esc cancels and cannot be chosen as a key here.
        if (Input.WentDown(Key.Escape)) { asking = null; Refresh(); return; }
        for (int i = 0; i < Input.KeyboardKeys.Count; i++) {
            var key = Input.KeyboardKeys[i];
            // Rests on the order of the Key values.
            bool isModifier = key is >= Key.LeftShift and <= Key.RightCtrl;
            // A modifier counts when it is let go, because while it is down it may still become
            // part of a combination.
            if (isModifier ? !Input.WentUp(key) : !Input.WentDown(key)) continue;
            string text = Input.PathOf(key);
            // Each modifier is put in front, so Shift and Ctrl held with M give Ctrl, Shift, M in
            // that order. One let go in this very frame still counts.
            if (!isModifier) foreach (var modifier in (ReadOnlySpan<Key>)[Key.Shift, Key.Alt, Key.Ctrl]) if (Input.IsDown(modifier) || Input.WentUp(modifier)) text = Input.PathOf(modifier) + "+" + text;
            // Replaces all bindings of the action by this one.
            line.Action.Bindings = [text];
            asking = null;
            Refresh();
            return;
        }
    }

    void Refresh() {
        foreach (var line in lines) {
            var label = line.Keys.SceneObject.GetBelow<Label>()!;
            (label.Text, label.Colour) = line == asking ? ("Press a key …", Pieces.Accent) : (line.Action.DisplayText, Pieces.Paper);
        }
        used.Clear();
        // A combination marks each of its keys as used.
        foreach (var line in lines) foreach (string binding in line.Action.Bindings) foreach (string path in binding.Split('+')) used.Add(Input.KeyAt(path));
        // Can be pressed only while some binding differs from the first ones.
        reset.Interactable = Actions!.WriteOverrides() != """{"bindings":[]}""";
    }

    bool IsUsed(Key key) {
        // A binding may name a modifier without its side; then the left and the right key both
        // count as used.
        var either = key switch { Key.LeftShift or Key.RightShift => Key.Shift, Key.LeftAlt or Key.RightAlt => Key.Alt, Key.LeftCtrl or Key.RightCtrl => Key.Ctrl, _ => key };
        return used.Contains(key) || used.Contains(either);
    }

    static Colour Mix(Colour a, Colour b, float part) => new(a.R + (b.R - a.R) * part, a.G + (b.G - a.G) * part, a.B + (b.B - a.B) * part, 1);

    // What is shown while nobody is there.
    IEnumerator Show(DemoFinger finger) {
        yield return finger.Press(0.5f, Key.W);
        yield return finger.Press(0.4f, Key.LeftShift, Key.W, Key.D);
        yield return finger.Press(0.1f, Key.Space);
        yield return finger.Press(0.3f, Key.LeftCtrl, Key.M);
        // Needs an action named Map.
        var map = lines.Find(static l => l.Action.Name == "Map")!;
        yield return finger.Tap(map.Keys.Rect());
        // This press is taken by Listen as the new key; the next one shows that it works.
        yield return finger.Press(0.2f, Key.N);
        yield return finger.Press(0.4f, Key.N);
        yield return finger.Tap(reset.Rect());
    }
}
