using System.Numerics;
using Engine;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;

namespace Client;

/// <summary>Plays the game from the title to the end as a player would, with keys and clicks or with fingers, and keeps pictures of the way.</summary>
sealed class Tour(string folder) {
    public void Play() {
        Directory.CreateDirectory(folder);
        App.RunFrames(90);
        Keep("title");
        Click("Go ashore");
        App.RunFrames(150);
        Keep("pier");
        if (App.Device.IsPhone) PlayWithFingers();
        else PlayWithKeys();
    }

    // The thumb leads, another finger looks round, and a third one jumps.
    void PlayWithFingers() {
        var stick = Scene.Find<Joystick>();
        if (stick == null) { Log.Error("There is no stick on the screen"); return; }
        var rest = stick.Pad!.Position.AsVector2();
        float reach = Screen.Height / 10f;
        SimulatedInput.Touch(0, rest.X, rest.Y);
        App.RunFrames(2);
        SimulatedInput.Touch(0, rest.X, rest.Y + reach);
        App.RunFrames(100);
        for (int i = 0; i < 30; i++) {
            SimulatedInput.Touch(1, Screen.Width * (0.8f - i * 0.005f), Screen.Height * 0.6f);
            App.RunFrames(1);
        }
        SimulatedInput.Lift(1);
        if (PlaceOf("Jump") is { } jump) SimulatedInput.Touch(1, jump.X, jump.Y);
        App.RunFrames(14);
        Keep("fingers");
        SimulatedInput.Lift(1);
        SimulatedInput.Lift(0);
        App.RunFrames(30);
        Click("Menu");
        App.RunFrames(20);
        Keep("menu");
        Click("Leave");
        End();
    }

    void PlayWithKeys() {
        Hold(130, Key.W);
        Hold(20, Key.W, Key.Space);
        Keep("quay");
        Hold(75, Key.W, Key.A);
        Press(Key.E);
        App.RunFrames(40);
        Keep("town");

        Press(Key.Escape);
        App.RunFrames(20);
        Keep("menu");
        Click("Settings");
        App.RunFrames(15);
        Click("English");
        App.RunFrames(15);
        Click("简体中文");
        App.RunFrames(15);
        Keep("settings");
        Click("返回");
        App.RunFrames(15);
        Click("重新开始");
        App.RunFrames(5);
        if (!App.RunUntil(() => GameMain.Instance is { IsShown: true }, 60)) Log.Error("The game did not come back after a restart");
        App.RunFrames(60);
        Keep("again");
        Click("离开");
        End();
    }

    static void End() {
        App.RunFrames(5);
        if (Scene.All.Count > 0) Log.Error("The game did not end when it was told to");
    }

    void Keep(string name) => PictureFile.Save(Path.Combine(folder, name + ".png"));

    static void Press(Key key) => Hold(2, key);

    static void Hold(int frames, params ReadOnlySpan<Key> keys) {
        foreach (var key in keys) SimulatedInput.Press(key);
        App.RunFrames(frames);
        foreach (var key in keys) SimulatedInput.Release(key);
        App.RunFrames(1);
    }

    /// <summary>Clicks what shows a text.</summary>
    static void Click(string text) {
        if (PlaceOf(text) is not { } at) return;
        SimulatedInput.Click(at.X, at.Y);
        App.RunFrames(3);
    }

    /// <summary>Where one of these texts stands on the screen.</summary>
    public static Vector2? PlaceOf(params string[] texts) {
        var label = Scene.FindAll<Label>().Find(l => texts.Contains(l.Text));
        if (label == null) { Log.Error($"Nothing on the screen says \"{texts[0]}\""); return null; }
        return label.Transform.ToWorld(new(label.Rect.Area.Centre, 0)).AsVector2();
    }
}
