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
    static readonly ValueName
        ProName_FresnelColor = "_SelectedOutColor", ProName_FresnelOffset = "_FresnelOffset",
        ProName_FresnelScale = "_FresnelScale", ProName_FresnelToggle = "_Selected";

    // As they were before the clip. Parts of a figure may come while the cutscene runs, so they are looked up for each clip.
    readonly List<(Material Material, int Toggle, Colour Colour, float Offset, float Scale)> materials = [];
    readonly List<RD_Renderer> parts = [];
    SceneObject? m_kTargetGo;

    protected override void OnFrame(float delta, EngineObject? target) {
        var node = target as SceneObject;
        if (node != m_kTargetGo) RestoreOriginalState();                    // the model before goes its own way again
        m_kTargetGo = node;
        if (node == null) return;
        foreach (var input in Inputs) {
            if (input.Weight <= 0 || input.Clip is not TL_ClipFresnel clip) continue;
            if (materials.Count == 0) CollectMaterials(node);
            Show(clip, input.Duration > 0.0001 ? Calc.Clamp((float)input.LocalTime / (float)input.Duration, 0, 1) : 0);
            return;
        }
        RestoreOriginalState();
    }

    protected override void OnDestroyed() => RestoreOriginalState();

    void Show(TL_ClipFresnel clip, float share) {
        float offset = At(clip.m_kOffsetCurve), scale = At(clip.m_kScaleCurve);
        ApplyToMaterials(Colour.Lerp(clip.m_kStartColor, clip.m_kEndColor, At(clip.m_kColorCurve)),
            clip.m_fStartOffset + offset * (clip.m_fEndOffset - clip.m_fStartOffset), clip.m_fStartScale + scale * (clip.m_fEndScale - clip.m_fStartScale));

        float At(Curve? curve) => curve == null ? share : Calc.Clamp(curve.At(share), 0, 1);
    }

    void CollectMaterials(SceneObject node) {
        foreach (var part in node.GetAllBelow(true, parts))
            foreach (var material in part.m_kMaterials)
                if (material.Alive() && material.Has(ProName_FresnelToggle))
                    materials.Add((
                        material, material.GetInt(ProName_FresnelToggle), material.GetColour(ProName_FresnelColor),
                        material.GetFloat(ProName_FresnelOffset), material.GetFloat(ProName_FresnelScale)));
    }

    void ApplyToMaterials(Colour colour, float offset, float scale) {
        foreach (var (material, _, _, _, _) in materials) Set(material, 1, colour, offset, scale);
    }

    void RestoreOriginalState() {
        foreach (var (material, toggle, colour, offset, scale) in materials) Set(material, toggle, colour, offset, scale);
        materials.Clear();
    }

    static void Set(Material material, int toggle, Colour colour, float offset, float scale) {
        if (!material.Alive()) return;
        material.SetInt(ProName_FresnelToggle, toggle);
        material.SetColour(ProName_FresnelColor, colour);
        material.SetFloat(ProName_FresnelOffset, offset);
        material.SetFloat(ProName_FresnelScale, scale);
    }
}
