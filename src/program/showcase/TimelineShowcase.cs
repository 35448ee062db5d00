/*
 * Follows the last cutscene in the manager's list of those playing and draws its tracks as rows of
 * bars. OnUpdate looks for a new one, and Take then throws the old panel away and has MakePanel
 * build another; after that OnUpdate just moves the bar and renews the two labels. Positions are
 * shares of the director's duration, spread over Width, and the Scrubber on the lanes turns a
 * pointer back into such a share.
 */
using Client.Stage;
using Engine;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Motion;
using Engine.Scenes;
using Engine.UI;

namespace Client.Showcase;

/// <summary>Shows the tracks of the cutscene that plays, with a bar that runs over them. Space pauses and resumes; a click on the tracks jumps.</summary>
public sealed class TimelineShowcase : Component {
    const float Left = 264, Width = 1632, Top = 16, Row = 19;

    TimelineDirector? director;
    uint id;                                            // of what is shown
    SceneObject? panel;
    Label pauseText = null!, time = null!;
    Image now = null!;

    static TL_Manager Cutscenes => TL_Manager.Instance;

    protected override void OnUpdate() {
        Cutscenes.GetAllPlaying(out var playing);
        // Comparing ids keeps the panel from being built again in each frame. When the list is
        // empty, the last cutscene stays on show as long as its director is alive.
        if (playing.Count > 0 && playing[^1] != id) Take(playing[^1]);
        if (!director.Alive()) return;
        if (Input.WentDown(Key.Space)) Switch();
        var own = (UIRect)Transform;                    // the film plays above it
        // The share of the parent's height up to this panel's upper edge; the camera gets the
        // rest. At 0 with a height of 270 in 1080, low is 0.25 and the picture takes the upper
        // 0.75.
        float low = (own.AnchoredPosition.Y + own.Size.Y) / ((UIRect)own.Parent!).Size.Y;
        Camera.Main!.Viewport = new(0, low, 1, 1 - low);
        // Half of the bar's width of 3 is taken off, so that its middle marks the time.
        now.Rect.At(Width * (float)(director.Time / director.Duration) - 1.5f, 0, 3, director.Timeline!.Tracks.Count * Row);
        time.Text = $"{director.Time:0.0} s";
        pauseText.Text = director.IsPlaying ? "Pause" : "Go on";
    }

    void Take(uint next) {
        (id, director) = (next, Cutscenes.GetPlayDirector(next));
        panel.DestroyNow();
        if (director != null) MakePanel(director, director.Timeline!.Tracks);
    }

    /// <summary>
    /// Pausing is tried first, and anything but success is taken to mean that it has to play. No
    /// state of its own can thus get out of step.
    /// </summary>
    void Switch() { if (Cutscenes.Pause(id) != TL_Manager.ErrorCode.SUCCESS) Cutscenes.Play(id); }

    // ---- the panel ----

    void MakePanel(TimelineDirector shown, List<TimelineTrack> tracks) {
        var plate = Pieces.Plate(Transform, Pieces.Ink with { A = 1 }, "Plate");
        panel = plate.SceneObject;
        plate.Rect.Fill();
        var lanes = Pieces.Plate(plate.Transform, Pieces.Night, "Lanes");
        lanes.Rect.At(Left, Top, Width, tracks.Count * Row);
        lanes.SceneObject.Add<Scrubber>().Moved = part => shown.Time = part * shown.Duration;
        for (int i = 0; i < tracks.Count; i++) {
            float y = i * Row;
            Pieces.Text(plate.Transform, tracks[i].Name, 16, Pieces.Quiet).Rect.At(172, Top + y, 84, Row);
            // One sees through them where they overlap.
            foreach (var clip in tracks[i].Clips) Bar(lanes.Transform, clip.Start, clip.Duration, y, Pieces.Accent with { A = 0.4f });
            foreach (var marker in tracks[i].Markers) Bar(lanes.Transform, marker.Time, 0.08, y, Pieces.Warning);
        }
        now = Pieces.Plate(lanes.Transform, Pieces.Paper, "Now");
        var pause = Pieces.Control<Button>(plate.Transform);
        pause.Rect().At(16, 24, 140, 56);
        pauseText = pause.SceneObject.GetBelow<Label>()!;
        pause.Clicked.Add(Switch);
        time = Pieces.Text(plate.Transform, "", 28);
        time.Rect.At(24, 96, 104, 40);

        // Start and length are in seconds. A clip from 5 to 10 in a film of 20 begins at 1632 *
        // 0.25 = 408 and is 406 wide; the 2 taken off leave a gap before a clip that follows at
        // once.
        void Bar(Transform on, double start, double duration, float y, Colour colour) =>
            Pieces.Plate(on, colour, "Clip")
                .Rect.At(Width * (float)(start / shown.Duration), y + 2, Width * (float)(duration / shown.Duration) - 2, Row - 4);
    }

    /// <summary>Tells where along its width it is pressed or dragged.</summary>
    sealed class Scrubber : Component, IPointerPress, IPointerDrag {
        public Action<float>? Moved;

        public void OnPointerDown(PointerEvent e) => Move(e);
        public void OnPointerUp(PointerEvent e) { }
        public void OnDrag(PointerEvent e) => Move(e);

        void Move(PointerEvent e) {
            var area = this.Rect().Area;
            // A position that can't be brought into the area is ignored. One beyond its ends
            // counts as 0 or 1, so dragging past them stays at the start or the end.
            if (this.Rect().FromScreen(e.Position, e.PressCamera) is { } at) Moved!.Tell(Calc.Clamp((at.X - area.Position.X) / area.Size.X, 0, 1));
        }
    }
}
