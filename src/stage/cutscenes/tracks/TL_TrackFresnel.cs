using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Motion;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Gives the figure below the track's object a bright rim while a clip runs, and takes it away again.</summary>
[Stored]
public sealed class TL_TrackFresnel : TimelineTrack {
    protected override TimelineBehaviour CreateMixer(TimelineDirector director, int clipCount) => new TL_MixerFresnel();
}

sealed class TL_MixerFresnel : TimelineBehaviour {
    // Parts of a figure may come while the cutscene runs, so they are looked up for each clip.
    readonly List<(RD_Renderer Part, LentRims Rims)> borrowed = [];
    readonly List<RD_Renderer> parts = [];
    SceneObject? m_kTargetGo;

    protected override void OnFrame(float delta, EngineObject? target) {
        var node = target as SceneObject;
        if (node != m_kTargetGo) GiveBack();         // the model before goes its own way again
        m_kTargetGo = node;
        if (node == null) return;
        foreach (var input in Inputs) {
            if (input.Weight <= 0 || input.Clip is not TL_ClipFresnel clip) continue;
            if (borrowed.Count == 0) Borrow(node);
            Show(clip, input.Duration > 0.0001 ? Calc.Clamp((float)input.LocalTime / (float)input.Duration, 0, 1) : 0);
            return;
        }
        GiveBack();
    }

    protected override void OnDestroyed() => GiveBack();

    void Show(TL_ClipFresnel clip, float share) {
        float offset = At(clip.m_kOffsetCurve), scale = At(clip.m_kScaleCurve);
        var rim = new Rim(1, Colour.Lerp(clip.m_kStartColor, clip.m_kEndColor, At(clip.m_kColorCurve)),
            clip.m_fStartOffset + offset * (clip.m_fEndOffset - clip.m_fStartOffset), clip.m_fStartScale + scale * (clip.m_fEndScale - clip.m_fStartScale));
        foreach (var (_, rims) in borrowed) rims.Show(rim);

        float At(Curve? curve) => curve == null ? share : Calc.Clamp(curve.At(share), 0, 1);
    }

    void Borrow(SceneObject node) { foreach (var part in node.GetAllBelow(true, parts)) borrowed.Add((part, part.LendRims())); }

    void GiveBack() {
        foreach (var (part, rims) in borrowed) part.TakeRimsBack(rims);
        borrowed.Clear();
    }
}
