using System.Numerics;
using Engine;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;

namespace Client;

/// <summary>Plays the game from the title to the end as a player would, with keys and clicks, and keeps pictures of the way.</summary>
sealed class Tour(string folder) {
    public void Play() {
        Directory.CreateDirectory(folder);
        App.RunFrames(90);
        Keep("title");
        Click("Go ashore");
        App.RunFrames(150);
        Keep("pier");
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
        var label = Scene.FindAll<Label>().Find(l => l.Text == text);
        if (label == null) { Log.Error($"Nothing on the screen says \"{text}\""); return; }
        var area = label.Rect.Area;
        var at = label.Transform.ToWorld(new Vector3(area.X + area.Width / 2, area.Y + area.Height / 2, 0));
        SimulatedInput.Click(at.X, at.Y);
        App.RunFrames(3);
    }
}
