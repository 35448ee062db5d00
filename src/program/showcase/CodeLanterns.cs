/*
 * Places a row of lanterns each frame with a function chosen once at the start. OnStart looks for
 * the type LanternDance in the replaceable assembly and takes its function if it is there;
 * otherwise InRow stays. Compare shows the matching line of code on a plate.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;
using Vexmoor.Tidecore;

namespace Client.Showcase;

/// <summary>Lanterns that hang where the game's code says: that of this program, or what an update has brought in its place.</summary>
public sealed partial class CodeLanterns : Component {
    const int Count = 16;

    readonly Transform[] lanterns = new Transform[Count];
    Func<int, int, float, Vector3> placeOf = InRow;

    [Stored] public ObjectTemplate? Lantern { get; set; }

    /// <summary>How far they go from the middle.</summary>
    [Stored] public Vector3 Reach { get; set; } = new(5, 2, 3);

    protected override void OnStart() {
        string? line = null;
        if (TidecoreLoadAssemblyWork.Runtime.Find(CodeShowcase.Assembly)?.GetType("LanternDance") is { } newer) {
            // The members are found by name, so the compiler won't notice if one is renamed over
            // there. The delegate spares a lookup by reflection in each frame.
            placeOf = newer.GetMethod("PlaceOf")!.CreateDelegate<Func<int, int, float, Vector3>>();
            Scene.Find<Caption>()!.Show((string)newer.GetProperty("Words")!.GetValue(null)!);
            line = (string)newer.GetProperty("Line")!.GetValue(null)!;
        }
        Compare(line);
        for (int i = 0; i < Count; i++) lanterns[i] = Lantern!.Instantiate(Transform).Transform;
    }

    /// <summary>The line of code that was shipped, and the one that has come in its place.</summary>
    void Compare(string? newer) {
        var canvas = new SceneObject("Code", Transform).Add<Canvas>();
        canvas.ReferenceSize = new(1920, 1080);
        var plate = Pieces.Plate(canvas.Transform, Pieces.Panel);
        plate.Rect.At(32, 32, 800, newer == null ? 104 : 184);
        // Only shown, never run: whoever changes InRow has to change this text too.
        const string shipped = "new(2 * lantern / (count - 1) - 1, 0, 0)";
        Write("Shipped", newer == null ? shipped : $"<s>{shipped}</s>", 16, newer == null ? Pieces.Accent : Pieces.Quiet);
        if (newer != null) Write("From the server", newer, 96, Pieces.Accent);

        void Write(string title, string line, float y, Colour colour) {
            Pieces.Text(plate.Transform, title, 20, Pieces.Quiet).Rect.At(24, y, 752, 28);
            Pieces.Text(plate.Transform, line, 28, colour).Rect.At(24, y + 30, 752, 40);
        }
    }

    protected override void OnUpdate() {
        // Starts again after an hour, which keeps the float fine enough for smooth motion.
        float time = (float)(Time.Game % 3600);
        for (int i = 0; i < Count; i++) lanterns[i].LocalPosition = placeOf(i, Count, time) * Reach;
    }

    /// <summary>
    /// Spreads the lanterns evenly from -1 to 1, and Reach then scales that: with 16 lanterns,
    /// number 0 is at -1 and number 15 at 1. The count must be at least 2, or it divides by zero.
    /// </summary>
    static Vector3 InRow(int lantern, int count, float time) => new(2f * lantern / (count - 1) - 1, 0, 0);
}
