using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>The look of a scene. Only how models fade that hide the player is here yet.</summary>
public sealed partial class RD_RenderEffectController : Component {
    /// <summary>Names of values that shaders of the game share.</summary>
    public static class GlobalShaderKeyWords {
        /// <summary>How much is left of a model that fades: 1 all, 0 nothing.</summary>
        public static readonly ValueName OccludeFadeHalfIntansity = "_Occlude_FadeHalf_Intansity";
    }

    static readonly List<RD_RenderEffectController> registered = [];

    /// <summary>That of the scene that came last; none where no scene has one.</summary>
    public static RD_RenderEffectController? Instance => registered.Count > 0 ? registered[^1] : null;

    /// <summary>Models may fade.</summary>
    [Stored] public bool enableModelFade = true;
    /// <summary>They fade when they hide the player.</summary>
    [Stored] public bool enableCheckOcclude = true;
    /// <summary>How much of a model goes or comes back in a second.</summary>
    [Stored] public float occludeFadeSpeed = 3;
    /// <summary>What is left of it.</summary>
    [Stored] public float occludeFadeIntansity = 0.25f;

    public void SetRadialBlurParams(Vector3 kWorldPos, Curve? kIntensityCurve, float fIntensityMax, float m_fDurationTime) { }

    public void SetPostAreaTrigger(int triggerIndex, bool active) { }

    protected override void OnEnabled() => registered.Add(this);

    protected override void OnDisabled() => registered.Remove(this);
}
