using System.Numerics;
using Client.Game;
using Engine;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;

namespace Client;

/// <summary>Plays the game from the title to the end as a player would, with keys and clicks or with fingers, and keeps pictures of the way.</summary>
sealed class Tour(string folder) {
    public void Play() {
        Directory.CreateDirectory(folder);
        SaveWork();
        App.RunFrames(90);
        Keep("title");
        if (App.Device.IsPhone) Click("Go ashore");
        else {
            Settings.SetInt("arrived", 0);
            Press(Key.Down);
            Press(Key.Enter);
            App.RunFrames(240);
            Keep("arrival");
            Press(Key.Escape);
        }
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
        Click("Bag");
        App.RunFrames(20);
        Keep("bag");
        Click("×");
        App.RunFrames(5);
        Click("Menu");
        App.RunFrames(20);
        Click("Leave");
        End();
    }

    void PlayWithKeys() {
        SimulatedInput.Press(Key.Q);
        App.RunFrames(30);
        Keep("aim");
        SimulatedInput.Release(Key.Q);
        App.RunFrames(5);
        Press(Key.I);
        App.RunFrames(20);
        Press(Key.Down);
        Keep("bag");
        OpenWindows();
        OpenKeys();

        // A jump off the pier ends where she stood.
        Hold(20, Key.A, Key.Space);
        Hold(50, Key.A);
        App.RunFrames(85);
        if (Scene.FindObject("Hero")!.Transform.Position.Y < 1) Log.Error("Nobody helps her out of the sea");
        Walk(2, -7);
        Hold(130, Key.W);
        Hold(20, Key.W, Key.Space);
        Keep("quay");
        Hold(75, Key.W, Key.A);
        Press(Key.E);
        App.RunFrames(40);
        Keep("town");
        Walk(6.8f, 2.2f);
        Press(Key.E);
        App.RunFrames(50);
        Keep("greeting");
        Walk(1.5f, 3.5f, 1.5f, 15, 2, 26);
        Keep("terrace");
        Walk(2, 16, 15.5f, 14, 18.6f, 25, 25, 36);
        Keep("lighthouse");
        Travel("Mill on the hill", "mill");
        Travel("Cove under the cliff", "cove");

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
        Click("回到标题");
        App.RunFrames(5);
        if (!App.RunUntil(() => GameMain.Instance is { IsShown: true }, 60)) Log.Error("The game did not come back after a restart");
        App.RunFrames(60);
        Keep("again");
        Click("离开");
        End();
    }

    /// <summary>From the bar below the bag, one over the other, until Escape has closed them all.</summary>
    void OpenWindows() {
        foreach (string name in (ReadOnlySpan<string>)["Shells", "Quests", "Shop", "Almanac"]) {
            Click(name);
            App.RunFrames(20);
            Keep(name.ToLowerInvariant());
        }
        for (int i = 0; i < 5; i++) Press(Key.Escape);        // the first one closes the guide
        App.RunFrames(5);
        Keep("closed");
    }

    void OpenKeys() {
        Press(Key.Escape);
        App.RunFrames(15);
        Click("Settings");
        App.RunFrames(15);
        Click("Keys");
        App.RunFrames(15);
        Keep("keys");
        foreach (string first in (ReadOnlySpan<string>)["Sound", "Go on"]) {        // one page back each time
            Press(Key.Escape);
            App.RunFrames(15);
            PlaceOf(first);
        }
        Press(Key.Escape);
        App.RunFrames(15);
    }

    /// <summary>To another place of the coast, which must be whole when the picture comes back.</summary>
    void Travel(string place, string name) {
        var before = Scene.FindObject("Hero")!.Transform.Position;
        Press(Key.Escape);
        App.RunFrames(20);
        Click("Travel");
        App.RunFrames(20);
        Click(place);
        if (!App.RunUntil(() => Vector3.Distance(before, Scene.FindObject("Hero")!.Transform.Position) > 100, 60)) Log.Error($"She never came to {place}");
        App.RunFrames(60);
        Keep(name);
    }

    /// <summary>Goes from place to place with the stick of a pad, and looks where it goes.</summary>
    static void Walk(params ReadOnlySpan<float> places) {
        var hero = Scene.FindObject("Hero")!.Transform;
        for (int i = 0; i < places.Length; i += 2) {
            var to = new Vector2(places[i], places[i + 1]);
            int frames = 0;
            for (; frames < 900 && Vector2.Distance(to, Flat(hero.Position)) > 0.8f; frames++) {
                var ahead = Vector2.Normalize(Flat(Camera.Main!.Transform.Forward));
                var way = Vector2.Normalize(to - Flat(hero.Position));
                var stick = new Vector2(way.X * ahead.Y - way.Y * ahead.X, Vector2.Dot(way, ahead));
                SimulatedInput.MoveSticks(stick, new(Math.Clamp(stick.X * 2, -1, 1), 0));
                App.RunFrames(1);
            }
            if (frames == 900) Log.Error($"The way to {to} is blocked at {hero.Position}");
        }
        SimulatedInput.MoveSticks(default, default);
        App.RunFrames(20);

        static Vector2 Flat(Vector3 v) => new(v.X, v.Z);
    }

    static void End() {
        App.RunFrames(5);
        if (Scene.All.Count > 0) Log.Error("The game did not end when it was told to");
    }

    void Keep(string name) {
        if (!App.IsStarted) throw new OperationCanceledException("There is no picture of a game that has ended");
        (Gpu.SaveWork, RenderPipeline.Current.Scale) = (false, 1);
        App.RunFrames(2);
        PictureFile.Save(Path.Combine(folder, name + ".png"));
        SaveWork();
    }

    /// <summary>Nobody looks until the next picture.</summary>
    static void SaveWork() => (Gpu.SaveWork, RenderPipeline.Current.Scale) = (true, 0.2f);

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
