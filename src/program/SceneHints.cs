using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Client;

/// <summary>Tells whoever made a scene why nothing of it can be seen.</summary>
static class SceneHints {
    const int FramesToSetUp = 50;                       // scenes may build themselves first, and load what they need

    /// <summary>Looks at the scene once it had the time to set itself up.</summary>
    public static void LookAt(string name) {
        int left = FramesToSetUp;
        void Step() {
            if (--left > 0) return;
            FrameLoop.Remove(FrameStage.EndOfFrame, Step);
            if (Scene.Find<Camera>() == null && Scene.Find<Canvas>() == null) Log.Warning($"\"{name}\" has no camera: nothing of it can be seen");
            foreach (var renderer in Scene.FindAll<MeshRenderer>())
                if (renderer.Mesh.Alive() && renderer.Materials.TrueForAll(static m => !m.Alive()))
                    Log.Warning($"\"{renderer.Transform.Path}\" has no material: its mesh isn't drawn");
            if (Scene.FindAll<Graphic>().Find(static g => g.Canvas == null) is { } lost)
                Log.Warning($"\"{lost.Transform.Path}\" lies on no Canvas: it isn't drawn");
        }
        FrameLoop.Add(FrameStage.EndOfFrame, Step);
    }
}
