/*
 * Adds the town to this scene and switches between virtual cameras by their priority. OnUpdate
 * reads the keys, lets the shot's time run and calls Take when it is over, then places the boat
 * and the flying camera for this frame. Take sets shot and passed, which the time bar and Fly
 * read. It uses one index for Cameras and buttons, so there must be a button for each camera, in
 * the same order.
 */
using System.Numerics;
using Engine;
using Engine.Cameras;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Showcase;

/// <summary>Four virtual cameras take turns. A click or the keys 1 to 4 choose one, and it goes on from there.</summary>
public sealed partial class CamerasShowcase : Component {
    const float ShotSeconds = 9, FlightSeconds = 14, FadeSeconds = 0.8f, RoundSeconds = 80;
    static readonly string[] titles = ["Follow 跟随", "Look at 注视", "Path 路径", "View 远景"];

    /// <summary>Sails round the bay.</summary>
    [Stored] public Transform? Boat { get; set; }
    /// <summary>Where the flight goes.</summary>
    [Stored] public CameraPath? Way { get; set; }
    /// <summary>In the order of the buttons.</summary>
    [Stored] public List<VirtualCamera> Cameras { get; set; } = [];

    readonly List<Button> buttons = [];
    Canvas canvas = null!;
    Image time = null!;
    int shot;
    float passed;

    protected override void OnCreated() {
        var town = Scene.Load("town", SceneMode.Add);
        town?.Finish();
        // Goes backwards, because a root destroyed at once would shift those after it. Without a
        // town the count is 0 and the loop doesn't start.
        for (int i = (town?.Scene?.RootCount ?? 0) - 1; i >= 0; i--)
            if (town!.Scene!.Root(i) is { Tag: "MainCamera" } eye) eye.DestroyNow();           // this scene has its own

        canvas = SceneObject.GetAbove<Canvas>()!;
        SceneObject.Add<GameSound>();
        var panel = Pieces.Plate(Transform, Pieces.Ink with { A = 0.85f }, "Panel");
        panel.Rect.Fill();
        for (int i = 0; i < titles.Length; i++) {
            // A copy for each turn; the handler would otherwise see the final value of i, which is
            // past the last button.
            int number = i;
            var button = Pieces.Control<Button>(panel.Transform, $"{i + 1}  {titles[i]}");
            button.Rect().At(24 + i * 264, 24, 248, 56);
            button.Clicked.Add(() => Take(number));
            buttons.Add(button);
        }
        time = Pieces.Plate(panel.Transform, Pieces.Accent, "Time");
        Take(0);
    }

    protected override void OnUpdate() {
        // The buttons fill the width of a phone.
        var page = new Vector2(Screen.Height > Screen.Width ? 1152 : 1920, 1080);
        if (canvas.ReferenceSize != page) canvas.ReferenceSize = page;
        for (int i = 0; i < Cameras.Count; i++) if (Input.WentDown(Key.Digit1 + i)) Take(i);
        passed += Time.Delta;
        float length = shot == 2 ? FlightSeconds : ShotSeconds;
        if (passed >= length) Take((shot + 1) % Cameras.Count);
        time.Rect.At(24 + shot * 264, 92, 248 * Math.Min(1, passed / length), 4);
        Sail();
        Fly();
    }

    void Take(int next) {
        (shot, passed) = (next, 0);
        for (int i = 0; i < Cameras.Count; i++) {
            Cameras[i].Priority = i == next ? 10 : 0;
            buttons[i].Stress(i == next);
        }
    }

    void Sail() {
        // The remainder is taken before the cast to float, so the angle stays exact however long
        // the scene runs.
        float angle = (float)(Time.SinceSceneLoad / RoundSeconds % 1) * MathF.Tau - 0.1f;
        var place = new Vector3(2 + 27 * MathF.Cos(angle), 0, -42 + 13 * MathF.Sin(angle));
        // The slope of place by angle, so the bow points along the ellipse.
        var ahead = new Vector3(-27 * MathF.Sin(angle), 0, 13 * MathF.Cos(angle));
        Boat!.SetPose(place, Quaternion.Look(ahead, Vector3.UnitY));
        // From behind and to one side, swinging slowly.
        if (Cameras[0].Aim is FreeView view) view.Yaw = Boat.EulerAngles.Y - 28 + 14 * MathF.Sin((float)Time.SinceSceneLoad * 0.21f);
    }

    void Fly() {
        // In the other shots the camera rests at the end of the path.
        float part = shot == 2 ? Calc.Clamp(passed / FlightSeconds, 0, 1) : 1;
        // Starts and ends gently: a quarter of the time covers 0.16 of the way, half of it 0.5.
        Cameras[2].Transform.Position = Way!.PositionAlong(part * part * (3 - 2 * part));
        Cameras[2].OverlayAlpha = shot == 2 ? Math.Max(0, 1 - passed / FadeSeconds) : 0;
    }
}
