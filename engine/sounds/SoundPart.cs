using Engine.Assets;
using Engine.Scenes;

namespace Engine.Sounds;

/// <summary>Moves sounds on with the frames, and closes them at the end.</summary>
sealed class SoundPart : EnginePart {
    public override void Start() {
        AssetReader.Register(new SoundClip.Reader());
        FrameLoop.AddOwn(FrameStage.Requests, static () => Sound.Playback?.Report());
        FrameLoop.AddOwn(FrameStage.LateUpdate, static () => {
            Sound.Playback?.Follow();
            Sound.Playback?.BeginMix();
        });
        FrameLoop.AddOwn(FrameStage.EndOfFrame, static () => Sound.Playback?.EndMix());
        AppState.Quitting += Sound.Close;                    // whoever waits for an end is still there
    }

    public override void Stop() {
        Sound.Close();
        SoundListener.Forget();
        SoundObject.Forget();
    }
}
