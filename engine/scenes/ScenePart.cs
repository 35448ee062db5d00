using Engine.Assets;

namespace Engine.Scenes;

/// <summary>Scenes, and what happens to them in each frame. Starts first and stops last, since all other parts add steps.</summary>
sealed class ScenePart : EnginePart {
    public override void Start() {
        AssetReader.Register(new ObjectTemplate.Reader());
        Asset.Sweeping = Component.Sweep;
        Scene.StartAll();
    }

    public override void Stop() {
        FrameLoop.Clear();
        Routine.Forget();
        Component.ClearSteps();
        Life.Forget();
        Layers.Reset();
    }
}
