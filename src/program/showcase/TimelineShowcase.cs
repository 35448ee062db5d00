using Client.Audio;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Motion;
using Engine.Scenes;
using Engine.UI;

namespace Client.Showcase;

/// <summary>Plays a scene again and again, and shows its tracks with a bar that runs over them. Space pauses and resumes; a click on the tracks jumps.</summary>
public sealed partial class TimelineShowcase : Component, IMarkerReceiver {
    const float Left = 264, Width = 1568, Top = 16, Row = 28, BetweenRuns = 1.5f;

    /// <summary>Who lights the lantern.</summary>
    [Stored] public ObjectTemplate? Keeper { get; set; }
    /// <summary>Moves the keeper along the pier.</summary>
    [Stored] public Transform? Way { get; set; }

    TimelineDirector director = null!;
    Label pauseText = null!, time = null!;
    Image now = null!;
    float waits;                                        // until the scene goes on by itself

    protected override void OnCreated() {
        var town = Scene.Load("town", SceneMode.Add);
        town?.Finish();
        for (int i = (town?.Scene?.RootCount ?? 0) - 1; i >= 0; i--)
            if (town!.Scene!.Root(i) is { } root && (root.Tag == "MainCamera" || root.Name == "Post")) root.DestroyNow();      // this scene has its own
        director = SceneObject.Get<TimelineDirector>()!;
        var keeper = Keeper!.Instantiate(Way);
        keeper.Add<Steps>();
        SceneObject.Add<GameSound>();
        director.SetTarget("Keeper", keeper);
        director.Stopped += _ => waits = BetweenRuns;
        MakePanel();
        AD_WwiseManager.Instance.CallAfterInit(() => {
            AudioManager.SetRTPCValue("Near_Sea", 1);
            AudioManager.PostEvent2D("AMB_Sea");
            AudioManager.SetSwitch("Ground", "Wood", keeper);
        });
    }

    protected override void OnUpdate() {
        if (Input.WentDown(Key.Space)) Switch();
        if (waits > 0 && (waits -= Time.Delta) <= 0) director.Play();
        float at = (float)(director.Time / director.Duration);
        now.Rect.At(Width * at - 1.5f, 0, 3, director.Timeline!.Tracks.Count * Row);
        time.Text = $"{director.Time:0.0} s";
        pauseText.Text = director.IsPlaying ? "Pause 暂停" : "Go on 继续";
    }

    void Switch() {
        waits = 0;
        if (director.IsPlaying) director.Pause(); else director.Play();
    }

    public void OnMarker(TimelineMarker marker) {
        if (marker is not CueMarker cue) return;
        if (cue.Sound.Length > 0) AudioManager.PostEvent2D(cue.Sound);
        if (cue.Wait <= 0) return;
        director.Pause();
        waits = cue.Wait;
    }

    sealed class Steps : Component {
        void Step() => AudioManager.PostEvent("Play_Step", Transform);
    }

    // ---- the panel ----

    void MakePanel() {
        var panel = Pieces.Plate(Transform, Pieces.Ink with { A = 0.85f }, "Plate");
        panel.Rect.Fill();
        var lanes = Pieces.Plate(panel.Transform, Pieces.Night, "Lanes");
        lanes.Rect.At(Left, Top, Width, director.Timeline!.Tracks.Count * Row);
        lanes.SceneObject.Add<Scrubber>().Moved = part => director.Time = part * director.Duration;
        var tracks = director.Timeline!.Tracks;
        for (int i = 0; i < tracks.Count; i++) {
            float y = i * Row;
            Pieces.Text(panel.Transform, tracks[i].Name.Length > 0 ? tracks[i].Name : "Cameras", 16, Pieces.Quiet).Rect.At(172, Top + y, 84, Row);
            foreach (var clip in tracks[i].Clips) Bar(lanes.Transform, clip.Start, clip.Duration, y, Pieces.Accent with { A = 0.4f });      // seen through where they overlap
            foreach (var marker in tracks[i].Markers) Bar(lanes.Transform, marker.Time, 0.04, y, Pieces.Warning);
        }
        now = Pieces.Plate(lanes.Transform, Pieces.Paper, "Now");
        var pause = Pieces.Control<Button>(panel.Transform);
        pause.Rect().At(16, 24, 140, 56);
        pauseText = pause.SceneObject.GetBelow<Label>()!;
        pause.Clicked.Add(Switch);
        time = Pieces.Text(panel.Transform, "", 28);
        time.Rect.At(24, 96, 104, 40);
    }

    void Bar(Transform on, double start, double duration, float y, Colour colour) =>
        Pieces.Plate(on, colour, "Clip").Rect.At(Width * (float)(start / director.Duration), y + 3, Width * (float)(duration / director.Duration) - 2, Row - 6);

    /// <summary>Tells where along its width it is pressed or dragged.</summary>
    sealed class Scrubber : Component, IPointerPress, IPointerDrag {
        public Action<float>? Moved;

        public void OnPointerDown(PointerEvent e) => Move(e);
        public void OnPointerUp(PointerEvent e) { }
        public void OnDrag(PointerEvent e) => Move(e);

        void Move(PointerEvent e) {
            var area = this.Rect().Area;
            if (this.Rect().FromScreen(e.Position, e.PressCamera) is { } at) Moved!(Calc.Clamp((at.X - area.Position.X) / area.Size.X, 0, 1));
        }
    }
}
