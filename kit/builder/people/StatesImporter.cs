/*
 * Turns a states file, in which each member is one state, into assets for figures. Import goes
 * through the states once: it reads the clip that a state names, adds it in two forms, and fills
 * two maps under the same state name, one for playback and one for effects and sounds. Sound and
 * Effect build the events of the second map, and CurveOf the curves of an effect. Both maps are
 * serialized after the last state.
 */
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Maths;
using Engine.Motion;
using MemoryPack;
using Vexmoor.DOTSAnimation;

namespace Builder;

/// <summary>
/// What figures can do. "human.states.json" gives human_controllerdata.bytes with the clips of the states, human_additionaldata.bytes with
/// the effects and sounds that come while they play, and the clips themselves, also as jobs read them.
/// </summary>
sealed class StatesImporter : IImporter {
    const string Target = "game/people_bundle/", DataTarget = "game/people/";

    /// <summary>
    /// Allow gets these lists before a node is read, so a key that the code is to read must be
    /// named here too.
    /// </summary>
    internal static readonly string[]
        Names = ["clip", "speed", "preload", "effects", "sounds"], SoundNames = ["play", "at", "lasts", "always"],
        EffectNames = ["show", "bone", "at", "lasts", "stays", "repeats", "curves"];

    public int Version => 2;
    /// <summary>
    /// The path plays no part: the key comes from the stored forms alone, and is the same for all
    /// states files.
    /// </summary>
    public string KeyOf(string path) => StoredForms.Records + StoredForms.Figures;
    public bool Takes(string path) => path.EndsWith(".states.json", StringComparison.Ordinal);

    public void Import(Source file) {
        string name = AssetData.NameOf(file.Path);
        var (states, happenings) = (new RD_AnimationControllerData(), new RD_AnimationStateAdditionalDataMap());
        var clips = new HashSet<string>();
        foreach (var (state, node) in file.Node.Members) {
            node.Allow(Names);
            var clip = node.Get("clip") ?? throw node.Fault("expected the \"clip\" of this state");
            // A figure "human" with a clip named "Run" gives "human_run", which names both files
            // of the clip and its path in the state.
            string called = $"{name}_{AssetData.NameOf(clip.Text)}".ToLowerInvariant();
            // Read even if an earlier state has the same clip, because each state takes its length
            // from it.
            var motion = ContentNode.Read(clip.Text, file.Open(clip.Text) ?? throw clip.Fault($"there is no \"{clip.Text}\""));
            // Add is false for a name that is already in the set, so states that share a clip add
            // its files once.
            if (clips.Add(called)) {
                file.AddFor($"{Target}{called}.motion.json", typeof(MotionClip), MotionImporter.Import(motion), compress: true);
                file.AddFor(DataTarget + called + DOTSAnimatorConst.Ext.AnimationClip, typeof(TextAsset),
                    ClipCurves.Write(MotionImporter.Read(motion), called));
            }
            states.m_kStateDataMap![state] = new() {
                m_iStateNameHash = Animator.IdOf(state), m_kClipPath = called + ".anim",
                m_kClipLength = motion.Get("duration")?.Number ?? throw clip.Fault($"\"{clip.Text}\" has no \"duration\""),
                m_iSpeedMultiplier = node.Get("speed") is { } speed ? Animator.IdOf(speed.Text) : 0, m_bPreloadClip = node.Get("preload")?.Bool ?? false
            };
            // A state without effects or sounds still gets its entry, with null for the missing
            // list.
            happenings.m_kMap![state] = new() {
                m_kGfxEventList = node.Get("effects")?.List.ConvertAll(Effect), m_kAudioEventList = node.Get("sounds")?.List.ConvertAll(Sound)
            };
        }
        file.AddFor($"{DataTarget}{name}_controllerdata.bytes", typeof(TextAsset), MemoryPackSerializer.Serialize(states));
        file.AddFor($"{DataTarget}{name}_additionaldata.bytes", typeof(TextAsset), MemoryPackSerializer.Serialize(happenings));
    }

    static RD_Animation_Event_AttachAudio? Sound(ContentNode node) {
        node.Allow(SoundNames);
        return new() {
            m_kAudioResNameList = [(node.Get("play") ?? throw node.Fault("expected what to \"play\"")).Text], m_fTriggerStartTime = node.Get("at")?.Number ?? 0,
            m_fTriggerLength = node.Get("lasts")?.Number ?? 1, m_bLoopTrigger = true, m_bBindModel = node.Get("always")?.Bool ?? false
        };
    }

    /// <summary>
    /// By default an effect is bound and cleared when the animation ends; "stays" changes both
    /// together, since the clearing follows from the mode.
    /// </summary>
    static RD_Animation_Event_AttachGFX? Effect(ContentNode node) {
        node.Allow(EffectNames);
        var mode = RD_GfxAttachedConfig.AttachMode.AM_BIND;
        if (node.Get("stays")?.Bool == true) mode = RD_GfxAttachedConfig.AttachMode.AM_ROTATE;
        return new() {
            m_fTriggerStartTime = node.Get("at")?.Number ?? 0, m_fTriggerLength = node.Get("lasts")?.Number ?? 1,
            m_bClearWhenAnimationEnd = mode == RD_GfxAttachedConfig.AttachMode.AM_BIND,
            m_kAttachedConfig = new() {
                m_kGfxResName = (node.Get("show") ?? throw node.Fault("expected an effect to \"show\"")).Text,
                m_kDummyNodeName = node.Get("bone")?.Text ?? "", m_uiAttachMode = (uint)mode, m_bLoop = node.Get("repeats")?.Bool ?? false
            },
            m_kAnimationDataList_1D = [.. (node.Get("curves")?.Members ?? []).Select(static c =>
                new RD_AnimationData_1DCurve { m_kDataName = "Transform|" + c.Name, m_k1DCurveData = CurveOf(c.Value) })]
        };
    }

    /// <summary>
    /// Each key is a pair of numbers: [0.5, 2] becomes CurveKey(0.5, 2), in the order of the file.
    /// </summary>
    static Curve CurveOf(ContentNode keys) => new([.. keys.List.Select(static k => k.Numbers(2)).Select(static k => new CurveKey(k[0], k[1]))]);
}
