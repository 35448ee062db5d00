using Engine;
using Engine.Motion;
using Engine.Scenes;
using Engine.UI;

namespace Client.Showcase;

/// <summary>Shows words on a plate while a clip runs; the weight of the clip is their strength.</summary>
[Stored]
public sealed partial class WordsTrack : TimelineTrack {
    protected override TimelineBehaviour CreateMixer(TimelineDirector director, int clipCount) => new Mixer();

    sealed class Mixer : TimelineBehaviour {
        protected override void OnFrame(float delta, EngineObject? target) {
            if (target is not SceneObject plate || plate.GetBelow<Label>() is not { } label || plate.Get<UIGroup>() is not { } group) return;
            float strength = 0;
            foreach (var input in Inputs) {
                if (input.Weight <= strength) continue;
                strength = input.Weight;
                label.Text = ((WordsClip)input.Clip!).Words;
            }
            group.Alpha = strength;
        }
    }
}

/// <summary>What is to be read.</summary>
[Stored]
public sealed partial class WordsClip : TimelineClip {
    public string Words = "";
}

/// <summary>A moment at which something is heard, or the scene waits for somebody.</summary>
[Stored]
public sealed partial class CueMarker : TimelineMarker {
    /// <summary>An event of the sound banks.</summary>
    public string Sound = "";
    /// <summary>Seconds of a pause.</summary>
    public float Wait;
}
