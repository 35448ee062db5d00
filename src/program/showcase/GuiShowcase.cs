/*
 * Draws two windows in immediate mode, a workbench with three tabs and a panel for the chosen
 * object. OnUpdate records the frame time and turns the objects. OnGui hands each window its
 * rectangle and a method that draws the controls and writes their results straight back into the
 * fields, so that the next frame starts from them. The styles are made in OnStart and must exist
 * before the first drawing. A choice goes through Choose, which also moves the line round the
 * object.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Showcase;

/// <summary>Panels as developers use them, over a corner of the town: what there is, what the last frames took, and what can be changed.</summary>
public sealed partial class GuiShowcase : Component {
    const int FrameCount = 160;
    static readonly string[] tabs = ["Objects", "Log", "Frame"], hours = ["Noon", "Evening", "Night"];
    static readonly Colour[] sunColours = [new(1, 0.96f, 0.9f), new(1, 0.72f, 0.5f), new(0.45f, 0.55f, 0.9f)];

    /// <summary>What the list shows.</summary>
    [Stored] public Transform? Things { get; set; }
    /// <summary>Follows the chosen hour.</summary>
    [Stored] public Light? Sun { get; set; }
    /// <summary>Drawn round what is chosen.</summary>
    [Stored] public Material? Mark { get; set; }

    /// <summary>
    /// Milliseconds, the oldest first and the newest at the end.
    /// </summary>
    readonly float[] frames = new float[FrameCount];
    readonly List<string> lines = [];
    /// <summary>
    /// Each is replaced by what Pieces.Window returns, so that a moved window stays where it was
    /// put.
    /// </summary>
    Rect tools = new(32, 32, 380, 386), details = new(32, 434, 380, 0);
    Vector2 offset, logOffset;
    Transform? chosen;
    MeshRenderer? mark;
    /// <summary>
    /// Hour 1 is the evening. Details writes its colour to the sun as soon as it is drawn.
    /// </summary>
    int tab, hour = 1;
    bool turns = true;
    string filter = "";
    GuiStyle small = null!, chosenRow = null!, row = null!, wrapped = null!;

    protected override void OnStart() {
        small = new(GuiStyle.Label) { FontSize = 13 };
        wrapped = new(small) { Wrap = true };
        row = new(GuiStyle.Button) { Align = Align.MiddleLeft };
        (row.Margin.Top, row.Margin.Bottom, row.Normal.Background) = (1, 1, null);
        // Made from row, so it has to come after row has its alignment and margins.
        chosenRow = new(row) { Bold = true, Normal = GuiStyle.Button.Pressed, Hovered = GuiStyle.Button.Pressed };
        // Needs at least two things below Things, and a MeshRenderer on the second.
        Choose(Things!.Child(1));
        // Listens before the next line is logged, so that the list can begin with it.
        Log.Written += Keep;
        Log.Info("The panels are open.");
    }

    /// <summary>
    /// The event is static and would otherwise hold on to this component and go on calling it.
    /// </summary>
    protected override void OnDestroyed() => Log.Written -= Keep;

    void Keep(string text, string stack, LogKind kind) => lines.Add($"{kind}: {text}");

    protected override void OnUpdate() {
        // Moves all values one place towards the start, and the oldest drops out. Array.Copy
        // allows the two ranges to overlap.
        Array.Copy(frames, 1, frames, 0, FrameCount - 1);
        frames[^1] = Time.RealDelta * 1000;
        // Times the frame's length, so that the speed does not depend on the frame rate.
        if (turns) Things!.LocalRotation *= Quaternion.Euler(0, 6 * Time.Delta, 0);
    }

    protected override void OnGui() {
        tools = Pieces.Window(1, tools, Tools, "Workbench");
        // The chosen object may have been destroyed since; then its window is left out.
        if (chosen.Alive()) details = Pieces.Window(2, details, Details, chosen.Name);
    }

    /// <summary>One sees which it is: there is a line round it.</summary>
    void Choose(Transform thing) {
        chosen = thing;
        // The old mark hangs below the object chosen before, so it must go first or two objects
        // would have a line.
        if (mark.Alive()) mark.SceneObject.Destroy();
        // As a child of the thing it moves and turns with it, and it is not in the list, which
        // goes through the direct children of Things.
        mark = new SceneObject("Mark", thing).Add<MeshRenderer>();
        (mark.Mesh, mark.Shadows) = (thing.SceneObject.Get<MeshRenderer>()!.Mesh, ShadowMode.Off);
        mark.Material = Mark;
        // Read after the mesh is set, because the bounds are those of the mesh.
        mark.Values.SetVector("_Middle", new(mark.LocalBounds.Centre, 0));
    }

    void Tools(int _) {
        tab = Gui.Choice(tab, tabs, tabs.Length, width: Gui.Full);
        Gui.Space(4);
        if (tab == 0) ObjectList();
        else if (tab == 1) using (Gui.Scroll(ref logOffset)) foreach (string line in lines) Gui.Label(line, wrapped);
        else Frame();
        using (Gui.Row()) {
            turns = Gui.Toggle(turns, "Turn");
            Gui.Space();
            if (Gui.Button("Say hello")) Log.Info($"Hello at {Time.Game:0.0} s");
        }
        Gui.DragWindow();
    }

    void ObjectList() {
        using (Gui.Row()) {
            Gui.Label("Name");
            filter = Gui.TextField(filter, 25, width: Gui.Full);
        }
        using (Gui.Scroll(ref offset))
            for (int i = 0; i < Things!.ChildCount; i++) {
                // Child and button are made anew in each drawing, so a changed name or state shows
                // at once.
                var thing = Things.Child(i);
                if (!thing.Name.Contains(filter, StringComparison.OrdinalIgnoreCase)) continue;
                if (Gui.Button($"{(thing.SceneObject.Active ? "●" : "○")}  {thing.Name}", thing == chosen ? chosenRow : row, Gui.Full)) Choose(thing);
            }
    }

    void Frame() {
        var counts = Gpu.LastFrame;
        Gui.Label($"<b>{frames[^1]:0.0}</b> ms   {counts.Draws} draws   {counts.Triangles:n0} triangles");
        using (Gui.Column(GuiStyle.Box, Gui.Full, Gui.Full)) {
            Gui.Space();
            for (int i = 0; i < FrameCount; i++) {
                // Eight units a millisecond: 20 ms make a bar of 160, whose top is at 340 and
                // whose foot is at 500. From 42.5 ms on the height stays at 340.
                float height = Math.Min(340, frames[i] * 8);
                // More than 34 ms, which is fewer than 30 frames a second, is shown as a warning.
                Gui.Colour = frames[i] > 34 ? Pieces.Warning : Pieces.Accent;
                Gui.Picture(new(26 + i * 2.3f, 500 - height, 2, height), Asset.BuiltIn<Texture>("White")!);
            }
            // The colour holds for what is drawn afterwards too, so it is set back.
            Gui.Colour = Colour.White;
        }
    }

    void Details(int _) {
        var thing = chosen!;
        // A copy: the buttons change it, and it is written back below if one of them was pressed.
        var p = thing.LocalPosition;
        Gui.Label($"Place   {p.X:0.00}   {p.Y:0.00}   {p.Z:0.00}");
        using (Gui.Row()) {
            if (Gui.Button("◀", width: 44)) p.X -= 0.25f;
            if (Gui.Button("▶", width: 44)) p.X += 0.25f;
            if (Gui.Button("▲", width: 44)) p.Y += 0.25f;
            if (Gui.Button("▼", width: 44)) p.Y -= 0.25f;
        }
        if (p != thing.LocalPosition) thing.LocalPosition = p;
        thing.SceneObject.Active = Gui.Toggle(thing.SceneObject.Active, "Active");
        Gui.Space(8);
        Gui.Label("Sun", small);
        hour = Gui.Choice(hour, hours, hours.Length, width: Gui.Full);
        // Set in each drawing of this window, so the sun follows the hour while an object is
        // chosen.
        Sun!.Colour = sunColours[hour];
        // This window is held by a strip at its top, the workbench by its whole face.
        Gui.DragWindow(new(0, 0, 340, 36));
    }
}
