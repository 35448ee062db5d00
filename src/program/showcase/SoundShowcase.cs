/*
 * OnStart makes the figure, the listener and the panel, then opens the sound and loads a bank;
 * music, river and tavern start only once that has loaded. In each frame Walk moves the figure by
 * keys or along its way, and passes the ground and the distance to the tavern on to the sound.
 * After that the bell swings, and the meters follow the peaks.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Inputs;
using Engine.Maths;
using Engine.Motion;
using Engine.Scenes;
using Engine.Sounds;
using Engine.UI;

namespace Client.Showcase;

/// <summary>A figure walks round a bell, over a stream and past a tavern; W A S D lead it elsewhere. Sliders turn the buses up and down, meters show what comes out.</summary>
public sealed partial class SoundShowcase : Component {
    const float Pace = 1.7f, BellSeconds = 7;

    /// <summary>
    /// X and Y are the world's X and Z. After the last point comes the first again.
    /// </summary>
    static readonly Vector2[] way = [new(-3.2f, 1.2f), new(0.6f, 1.2f), new(3.4f, 1.2f), new(6, 2.1f), new(9.4f, 2.4f), new(10.2f, 0.8f), new(6.4f, 0.2f), new(3.4f, 1.1f), new(0.6f, 1.1f), new(-3, 1), new(-5, 0.4f), new(-8.4f, 0.8f), new(-9, 3.6f), new(-6.8f, 5.2f), new(-4.4f, 3.6f)];
    static readonly (string Text, string Parameter)[] buses = [("All 全部", "Volume"), ("Music 音乐", "Volume_Music"), ("World 世界", "Volume_World"), ("Panels 界面", "Volume_Panels")];

    /// <summary>Who walks.</summary>
    [Stored] public ObjectTemplate? Figure { get; set; }
    /// <summary>Rings now and then.</summary>
    [Stored] public Transform? Bell { get; set; }
    /// <summary>Rushes.</summary>
    [Stored] public SceneObject? Stream { get; set; }
    /// <summary>Has guests.</summary>
    [Stored] public SceneObject? Tavern { get; set; }

    readonly Image[] meters = new Image[2];
    readonly float[] shown = new float[2];
    Transform ears = null!;
    SceneObject walker = null!;
    Animator animator = null!;
    Label figures = null!;
    Vector2 place = way[0];
    int next = 1;
    /// <summary>
    /// The bell starts one second short of its interval, so it first rings about a second after the
    /// start.
    /// </summary>
    float face = 90, sinceBell = BellSeconds - 1, byHand;
    bool isWalking;

    protected override void OnStart() {
        walker = Figure!.Instantiate();
        animator = walker.Get<Animator>()!;
        ears = new SceneObject("Ears").Add<SoundListener>().Transform;          // with the figure, turned like the picture
        MakePanel();
        Sound.Open();
        Sound.AddFolder(Folders.Shipped + "/sounds");
        // Feet is added only in this handler, so no step is posted before the bank is there.
        Sound.LoadBank("Bay.bnk").Completed += () => {
            walker.Add<Feet>();
            PlayMusic();
            Post("Play_River", Stream);
            Post("Play_Tavern", Tavern);
        };
    }

    protected override void OnDestroyed() => Sound.Close();

    static void Post(string name, SceneObject? on = null) => Sound.Post(Sound.IdOf(name), on);

    /// <summary>
    /// The callback posts the music again with itself as the next callback, so it goes on.
    /// </summary>
    static void PlayMusic() => Sound.Post(Sound.IdOf("Play_Music"), null, static _ => PlayMusic());

    protected override void OnUpdate() {
        Walk();
        sinceBell += Time.Delta;
        if (sinceBell > BellSeconds) Ring();
        // The swing fades to 40 % with each second: at most 30 degrees at the stroke, 12 after one
        // second, 4.8 after two.
        Bell!.LocalEulerAngles = new(30 * MathF.Pow(0.4f, sinceBell) * MathF.Sin(sinceBell * 5.5f), 0, 0);
        ShowFigures();
    }

    void Ring() {
        sinceBell = 0;
        Post("Play_Bell", Bell!.SceneObject);
    }

    // ---- the walk ----

    void Walk() {
        static float Held(Key more, Key less) => (Input.IsDown(more) ? 1 : 0) - (Input.IsDown(less) ? 1 : 0);
        var wish = new Vector2(Held(Key.D, Key.A), Held(Key.W, Key.S));
        // Each frame with a key held sets this to four seconds again. Only when they have run out
        // does the figure head straight for the next point of its way; until then it stands.
        if (wish != Vector2.Zero) byHand = 4;
        else if ((byHand -= Time.Delta) <= 0) {
            if (Vector2.Distance(place, way[next]) < 0.5f) next = (next + 1) % way.Length;
            wish = way[next] - place;
        }
        bool walks = wish != Vector2.Zero;
        if (walks) {
            // X comes first, so 0 degrees is along Z and a wish to the right gives 90, as the pose
            // below needs it.
            float to = MathF.Atan2(wish.X, wish.Y) * 180 / MathF.PI;
            // Turns the shorter way round, by a share of the difference. From 350 to 10 the modulo
            // gives 200, less 180 is 20 and not -340; a frame of 0.02 s takes a tenth of it, 2
            // degrees. The second modulo is for negative remainders.
            face += ((to - face + 540) % 360 + 360) % 360 * Math.Min(1, Time.Delta * 5) - 180 * Math.Min(1, Time.Delta * 5);
            var (sin, cos) = MathF.SinCos(face * MathF.PI / 180);
            // Goes where it faces, not where it wishes, so it walks in curves, and no faster with
            // two keys held.
            place = Vector2.Clamp(place + new Vector2(sin, cos) * Pace * Time.Delta, new(-12, -5), new(13, 10));
        }
        // Only on a change, or the clip would be started in each frame.
        if (walks != isWalking) animator.Play(walks ? "Walk" : "Idle", 0, 0.2f);
        (isWalking, animator.Speed) = (walks, walks ? Pace / 1.3f : 1);
        bool isOnBridge = place.X is > -2 and < 3.1f && MathF.Abs(place.Y - 1.2f) < 0.9f;
        // An arch: 0.34 high in its middle at X 0.55, about 0.11 at both ends.
        float height = isOnBridge ? 0.34f * MathF.Cos((place.X - 0.55f) / 2.6f * 1.25f) : 0.05f;
        walker.Transform.SetPose(new(place.X, height, place.Y), Quaternion.Euler(0, face, 0));
        ears.Position = walker.Transform.Position + new Vector3(0, 1.6f, 0);
        bool isPaved = Vector2.Distance(place, new(-6.6f, 2.6f)) < 2.8f || place is { X: > 2.2f and < 11.8f, Y: > 0.4f and < 3.4f };
        // The bridge is asked first, because the paved rectangle overlaps its end between X 2.2
        // and 3.1.
        Sound.Choose(Sound.IdOf("Ground"), Sound.IdOf(isOnBridge ? "Wood" : isPaved ? "Stone" : "Grass"), walker);
        float toTavern = Vector3.Distance(ears.Position, Tavern!.Transform.Position);
        // 1 up to 4 metres from the tavern, 0.5 at 8 and 0 from 12 on.
        Sound.SetParameter(Sound.IdOf("Near_Tune"), Calc.Clamp((12 - toTavern) / 8, 0, 1));
    }

    /// <summary>Hears from the motion clips when a foot comes down.</summary>
    sealed class Feet : Component {
        void Step() => Post("Play_Step", SceneObject);
    }

    // ---- the panel ----

    void MakePanel() {
        var canvas = new SceneObject("Canvas").Add<Canvas>();
        canvas.ReferenceSize = new(1920, 1080);
        var panel = Pieces.Plate(canvas.Transform, Pieces.Ink with { A = 0.85f }, "Panel");
        panel.Rect.At(32, 912, 1856, 136);
        for (int i = 0; i < buses.Length; i++) {
            // Declared inside the loop, so that each slider's handler keeps its own parameter.
            uint parameter = Sound.IdOf(buses[i].Parameter);
            Pieces.Text(panel.Transform, buses[i].Text).Rect.At(32 + i * 272, 16, 240, 40);
            var slider = Pieces.Control<Slider>(panel.Transform);
            slider.Rect().At(32 + i * 272, 68, 240, 40);
            slider.Value = i == 0 ? 0.8f : 1;
            slider.Changed.Add(value => Sound.SetParameter(parameter, value * 100));
        }
        var ring = Pieces.Control<Button>(panel.Transform, "Ring 敲钟");
        ring.Rect().At(1136, 40, 168, 56);
        ring.Clicked.Add(() => { Post("Play_Click"); Ring(); });
        for (int i = 0; i < 2; i++) {
            Pieces.Text(panel.Transform, i == 0 ? "L" : "R", 16, Pieces.Quiet).Rect.At(1344, 20 + i * 32, 24, 24);
            Pieces.Plate(panel.Transform, Pieces.Slate, "Scale").Rect.At(1376, 24 + i * 32, 448, 16);
            meters[i] = Pieces.Plate(panel.Transform, Pieces.Accent, "Meter");
        }
        figures = Pieces.Text(panel.Transform, "", 16, Pieces.Quiet);
        figures.Rect.At(1376, 92, 448, 28);
    }

    // From -48 decibels on, as ears judge it.
    void ShowFigures() {
        var now = Sound.Figures;
        for (int i = 0; i < 2; i++) {
            // A peak of 1 fills the meter, and 0.1, which is -20 decibels, fills 0.58 of it. The
            // lower bound keeps silence from reaching the logarithm as zero.
            float peak = i == 0 ? now.PeakLeft : now.PeakRight, part = Calc.Clamp(1 + 20 * MathF.Log10(Math.Max(peak, 1e-6f)) / 48, 0, 1);
            // Rises five times as fast as it falls, so short peaks can be seen. The limit of 1
            // stops a long frame from overshooting.
            shown[i] += (part - shown[i]) * Math.Min(1, Time.RealDelta * (part > shown[i] ? 20 : 4));
            meters[i].Rect.At(1376, 24 + i * 32, Math.Max(16, 448 * shown[i]), 16);
            meters[i].Colour = peak > 0.95f ? Pieces.Warning : Pieces.Accent;
        }
        // Written every 15th frame only, so that the numbers stay readable.
        if (Time.Frame % 15 == 0) figures.Text = $"{now.Voices} heard, {now.SilentVoices} silent, {now.Cpu:0.0} % of one core";
    }
}
