using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Client;

/// <summary>Tells whoever made a scene why nothing of it can be seen.</summary>
static class SceneHints {
    const int FramesToSetUp = 10;                       // scenes may build themselves first

    /// <summary>What to say about a scene that isn't there: those with a name like it, or all.</summary>
    public static string Missing(string name) {
        const string ending = ".scene";
        var all = Bundle.All.Where(static b => b.HasScene && b.Name.EndsWith(ending, StringComparison.Ordinal)).Select(static b => b.Name[..^ending.Length]).ToList();
        string word = Path.GetFileName(name).Split('.')[0];
        var like = all.FindAll(s => word.Length > 0 && s.Contains(word, StringComparison.OrdinalIgnoreCase));
        return $"There is no scene \"{name}\"; there {(like.Count == 1 ? "is" : "are")} {string.Join(", ", like.Count > 0 ? like : all)}";
    }

    /// <summary>Looks at the scene once it had the time to set itself up.</summary>
    public static void LookAt(string name) {
        int left = FramesToSetUp;
        void Step() {
            if (--left > 0) return;
            FrameLoop.Remove(FrameStage.EndOfFrame, Step);
            if (Scene.Find<Camera>() == null && Scene.Find<Canvas>() == null) Log.Warning($"\"{name}\" has no camera: nothing of it can be seen");
            foreach (var renderer in Scene.FindAll<MeshRenderer>())
                if (renderer.Mesh.Alive() && renderer.Materials.TrueForAll(static m => !m.Alive())) Log.Warning($"\"{renderer.Transform.Path}\" has no material: its mesh isn't drawn");
        }
        FrameLoop.Add(FrameStage.EndOfFrame, Step);
    }
}
