using Engine;
using Engine.Motion;
using Engine.Scenes;

namespace Client.UI;

/// <summary>Lets scripts play the animations of the puppet on its object.</summary>
public sealed class SpineAniamtionPlayer : Component {
    PuppetGraphic? _skeletonGraphic;

    PuppetGraphic? Graphic {
        get {
            if (!_skeletonGraphic.Alive()) _skeletonGraphic = SceneObject.Get<PuppetGraphic>();
            return _skeletonGraphic is { IsReady: true } ? _skeletonGraphic : null;
        }
    }

    /// <summary>Begins anew.</summary>
    public void OnReset() {
        _ = Graphic;
        _skeletonGraphic?.Reset();
    }

    /// <summary>Plays an animation by its name, on the track that has its number in the puppet.</summary>
    public void OnPlaySkeletonAnimationByIndex(int index, string animaName, bool loop, bool overwrite) {
        if (Graphic is not { } graphic) return;
        if (overwrite) graphic.Reset();
        int known = graphic.Puppet!.Animations.FindIndex(animation => animation.Name == animaName);
        graphic.Play(known >= 0 ? known : index, animaName, loop);
    }

    /// <summary>Plays an animation in place of another one, and takes seconds to get there.</summary>
    public void PlayAnimationWithFade(string animName, bool loop, float fadeDuration, int trackIndex) {
        if (Graphic is not { } graphic) { Log.Error("SkeletonAnimation 或 AnimationState 为空！", this); return; }
        if (graphic.GetEntry(trackIndex) is { } before) graphic.SetFade(before.Animation, animName, fadeDuration);
        graphic.Play(trackIndex, animName, loop);
    }

    /// <summary>Plays an animation in place of another one.</summary>
    public void SetAnimation(int trackIndex, string animName, bool loop) => Graphic?.Play(trackIndex, animName, loop);
    /// <summary>Plays an animation after those that are waiting.</summary>
    public void AddAnimation(int trackIndex, string animName, bool loop, float delay) => Graphic?.Queue(trackIndex, animName, loop, delay);
    /// <summary>Makes its rectangle as large as the puppet.</summary>
    public void MatchRectTransformWithBounds() => Graphic?.FitRect();
}
