/*
 * Shows one generated film on a wall and in a panel, both fed by the same player. The film is made
 * on a worker thread while OnCreated sets up the guests, a still picture and the controls.
 * OnUpdate then opens the film once its bytes are there, and refreshes the time, the bar and the
 * pause label in each frame. A failure of the player is kept in fault, which replaces the time
 * display.
 */
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Motion;
using Engine.Scenes;
using Engine.Sounds;
using Engine.UI;
using Engine.Videos;

namespace Client.Showcase;

/// <summary>An evening with a film, on the wall and small in the panel. A computer without a decoder shows one picture of it and says what is missing.</summary>
public sealed partial class FilmShowcase : Component {
    /// <summary>Plays it for both.</summary>
    [Stored] public VideoPlayer? Player { get; set; }
    /// <summary>The wall.</summary>
    [Stored] public VideoDisplay? Wall { get; set; }
    /// <summary>They watch.</summary>
    [Stored] public List<ObjectTemplate> Guests { get; set; } = [];
    /// <summary>Where they stand.</summary>
    [Stored] public List<Transform> Places { get; set; } = [];

    /// <summary>
    /// Begins with the component, so that making the film doesn't hold up a frame; OnUpdate reads
    /// the result only after completion and therefore doesn't wait.
    /// </summary>
    readonly Task<byte[]> film = Task.Run(LanternFilm.Make);
    Label state = null!, pause = null!;
    Image passed = null!;
    string? fault;

    protected override void OnCreated() {
        // The shorter list decides how many guests come. Their speeds rise by 0.15: 0.8, 0.95, 1.1
        // and so on.
        for (int i = 0; i < Math.Min(Guests.Count, Places.Count); i++) Guests[i].Instantiate(Places[i]).Get<Animator>()!.Speed = 0.8f + 0.15f * i;       // not in step
        var still = new Texture2D(LanternFilm.Width, LanternFilm.Height) { Name = "Still" };
        still.SetPixels(LanternFilm.Still());
        still.Upload();
        Wall!.Before = still;
        MakePanel(still);
        Player!.Loops = true;
        Player.Failed += why => fault = why;
        // Paired with the Close in OnDestroyed.
        Sound.Open();
    }

    protected override void OnDestroyed() => Sound.Close();

    protected override void OnUpdate() {
        // Without the look at fault, a film that failed to open would be tried again in each
        // frame.
        if (film.IsCompleted && !Player!.IsOpen && fault == null) Player.Open(new VideoClip(film.Result) { Name = "The lantern boat" });
        double length = Player!.Duration;
        state.Text = fault != null ? $"No film 无法播放: {fault}" : $"{Player.Time:0.0} / {length:0.0} s";
        // Grows with the time up to the 400 of the bar beneath: 5 of 20 seconds give 100. A length
        // of 0, as before opening, gives no width instead of a division by zero.
        passed.Rect.At(24, 272, 400 * (length > 0 ? (float)(Player.Time / length) : 0), 6);
        pause.Text = Player.IsPaused ? "Go on 继续" : "Pause 暂停";
    }

    void MakePanel(Texture still) {
        var panel = Pieces.Plate(Transform, Pieces.Ink with { A = 0.85f }, "Panel");
        panel.Rect.Fill();
        var image = Pieces.Place(panel.Transform, "Small").SceneObject.Add<RawImage>();
        image.Rect.At(24, 24, 400, 225);
        var display = image.SceneObject.Add<VideoDisplay>();
        (display.Player, display.Before) = (Player, still);
        Pieces.Plate(panel.Transform, Pieces.Slate, "Length").Rect.At(24, 272, 400, 6);
        passed = Pieces.Plate(panel.Transform, Pieces.Accent, "Passed");
        // Only switches the player; OnUpdate sets the label from IsPaused, so the two can't
        // disagree for long.
        Button(panel.Transform, 24, "Pause 暂停", () => { if (Player!.IsPaused) Player.Play(); else Player.Pause(); }, out pause);
        Button(panel.Transform, 164, "Back 回退", () => Player!.Time -= 2, out _);
        Button(panel.Transform, 304, "Quiet 静音", () => Player!.Muted = !Player.Muted, out _);
        state = Pieces.Text(panel.Transform, "", 16, Pieces.Quiet, TextAlign.Left | TextAlign.Top);
        state.Rect.At(24, 364, 400, 72);
    }

    /// <summary>
    /// Hands out the label that the control carries, for callers that change the text later.
    /// </summary>
    static void Button(Transform on, float x, string text, Action press, out Label label) {
        var button = Pieces.Control<Button>(on, text);
        button.Rect().At(x, 296, 124, 48);
        button.Clicked.Add(press);
        label = button.SceneObject.GetBelow<Label>()!;
    }
}
