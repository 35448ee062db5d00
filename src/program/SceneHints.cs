using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Client;

/// <summary>Tells whoever makes a scene why something of it can't be seen, once for each name.</summary>
sealed class SceneHints {
    const int Pause = 25;                               // frames between two looks: only what is so at both of them is told

    readonly List<MeshRenderer> meshes = [];
    readonly List<Graphic> graphics = [];
    readonly HashSet<string> told = [];
    HashSet<Component> before = [], now = [];
    int frames;

    /// <summary>Looks at whatever is there, as long as the program runs.</summary>
    public static void Start() {
        var hints = new SceneHints();
        FrameLoop.Add(FrameStage.EndOfFrame, () => { if (++hints.frames % Pause == 0) hints.Look(); });
    }

    /// <summary>Looks whether the scene has a camera, once it had the time to set itself up.</summary>
    public static void ExpectCamera(string name) {
        int left = 2 * Pause;
        void Step() {
            if (--left > 0) return;
            FrameLoop.Remove(FrameStage.EndOfFrame, Step);
            if (Scene.Find<Camera>() == null && Scene.Find<Canvas>() == null) Log.Warning($"\"{name}\" has no camera: nothing of it can be seen");
        }
        FrameLoop.Add(FrameStage.EndOfFrame, Step);
    }

    void Look() {
        (before, now) = (now, before);
        now.Clear();
        foreach (var renderer in Scene.FindAll(into: meshes))
            if (renderer.EnabledInTree && renderer.Mesh.Alive() && renderer.Materials.TrueForAll(static m => !m.Alive()))
                Doubt(renderer, "has no material: its mesh isn't drawn");
        foreach (var graphic in Scene.FindAll(into: graphics))
            if (graphic.EnabledInTree && graphic.Canvas == null) Doubt(graphic, "lies on no Canvas: it isn't drawn");
    }

    void Doubt(Component one, string text) {
        now.Add(one);
        if (before.Contains(one) && told.Add(one.Transform.Path)) Log.Warning($"\"{one.Transform.Path}\" {text}");
    }
}
