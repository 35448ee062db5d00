using Engine.Assets;
using Engine.Scenes;

namespace Engine.Videos;

/// <summary>Brings pictures of films to their textures in every frame, and waits for the last film at the end.</summary>
sealed class VideoPart : EnginePart {
    public override void Start() {
        AssetReader.Register(new VideoClip.Reader());
        FrameLoop.AddOwn(FrameStage.Requests, VideoPlayer.StepAll);
        Graphics.Camera.Drawing += VideoDisplay.Cover;
    }

    public override void Stop() {
        VideoPlayer.Forget();
        VideoDisplay.Forget();
        Film.WaitForAll();
    }
}
