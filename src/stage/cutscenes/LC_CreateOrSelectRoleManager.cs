using Client.Base;
using Engine.Graphics;
using Engine.Maths;
using Engine.Motion;
using Engine.Scenes;
using Engine;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>
/// Serves the scene in which characters are made and chosen: plays its timelines and films, and fades all but the chosen one. The characters stand in
/// places, which count from 1.
/// </summary>
public sealed partial class LC_CreateOrSelectRoleManager : Component {
    /// <summary>How a material fades, and how much it shows when it is whole.</summary>
    public readonly record struct MaterialFadeInfo(Material? material, bool isParticle, float initialAlpha);

    const int FilmChannel = (int)VideoChannel.Secondary;
    const string ParticleShaderName = "Vexmoor/UberFx/Particle";
    static readonly ValueName _Alpha = "_Alpha", _BaseColor = "_BaseColor";

    /// <summary>The places of the characters lie below it.</summary>
    [Stored] public SceneObject? selectRoleNodeSceneNode;

    readonly List<List<MaterialFadeInfo>> roleMaterialList = [];
    readonly Dictionary<Material, float> initialAlphaCache = [];
    readonly List<RD_VisibleBase> figures = [];
    readonly List<float> seen = [], seenAtFirst = [];   // how much shows of each character, now and when the fading began
    bool isPlayingTimeline, hasFilm;
    double timelineTotalTime;
    Action? timelineFinishAction;
    TimelineDirector? timelineDirector;
    int selectedRoleIndex;
    float roleFadeOutTime, m_fInitialFadeOutTime;

    // ---- timelines and films ----

    /// <summary>Plays the first timeline below an object from its start, and calls back at its end.</summary>
    public void PlayTimeline(SceneObject? sceneNode, Action? finishCallback) {
        if (!sceneNode.Alive()) {
            Log.Error("PlayTimeline SceneNode Null", this);
            return;
        }
        sceneNode.Active = true;
        if (sceneNode.GetBelow<TimelineDirector>(true) is not { } director) return;
        timelineDirector = director;
        timelineDirector.Time = 0;
        if (!timelineDirector.PlayOnEnable || !timelineDirector.IsPlaying) timelineDirector.Play();
        (timelineTotalTime, timelineFinishAction, isPlayingTimeline) = (timelineDirector.Duration, finishCallback, true);
    }

    /// <summary>In seconds; 0 without a timeline.</summary>
    public float GetTimelineDuration(SceneObject? sceneNode) => sceneNode.Alive() ? (float)(sceneNode.GetBelow<TimelineDirector>(true)?.Duration ?? 0) : 0;

    /// <summary>The films of this scene are seen on this mesh.</summary>
    public void SetDisplayTargetToMesh(SceneObject? sceneNode) {
        if (!sceneNode.Alive()) Log.Error("PlayVideo Target Display Null", this);
        else VideoManager.Instance.SetDisplayTargetToMeshByChannel(FilmChannel, sceneNode.Transform);
    }

    /// <summary>Plays a film by the name of its file. The last callback also comes when it can't be shown.</summary>
    public void PlayVideo(string fileName, string md5, Action? startedCallback, Action? finishedCallback) {
        hasFilm = true;
        VideoManager.Instance.PlayByChannel(FilmChannel, fileName, md5, startedCallback, finishedCallback, false, true);
    }

    public void StopVideo() {
        hasFilm = false;
        VideoManager.Instance.StopByChannel(FilmChannel);
    }

    // ---- who is seen ----

    /// <summary>Fades all but one of the characters; 0 fades all. The one comes back if another one was chosen before.</summary>
    public void RoleFadeOut(int rootIndex, float fadeOutTime) {
        selectedRoleIndex = rootIndex;
        roleFadeOutTime = m_fInitialFadeOutTime = fadeOutTime;
        roleMaterialList.Clear();
        for (int i = 0; i < PlaceCount; i++) {
            roleMaterialList.Add([]);
            Collect(i, false);
            if (i == seen.Count) seen.Add(1);
            if (i == rootIndex - 1 && seen[i] < 1) Show(i, 0, 1);
        }
        seenAtFirst.Clear();
        seenAtFirst.AddRange(seen);
    }

    /// <summary>Takes in what has come to the characters since the fading began.</summary>
    public void RefreshRoleRenderers() {
        for (int i = 0; i < Math.Min(PlaceCount, roleMaterialList.Count); i++) {
            int known = roleMaterialList[i].Count;
            Collect(i, true);
            if (m_fInitialFadeOutTime > 0 && known < roleMaterialList[i].Count) Fade(i, known);
        }
    }

    /// <summary>Shows all of one character.</summary>
    public void SetRoleVisible(SceneObject? sceneNode) {
        if (!sceneNode.Alive()) return;
        foreach (var renderer in sceneNode.GetAllBelow<Renderer>())
            for (int i = 0; i < renderer.Materials.Count; i++)
                if (renderer.OwnMaterial(i) is { } material) Apply(InfoOf(material), 1);
        FadeShadows(sceneNode, 1);
        for (int i = 0; i < Math.Min(PlaceCount, seen.Count); i++) if (selectRoleNodeSceneNode!.Transform.Child(i) == sceneNode.Transform) seen[i] = 1;
    }

    /// <summary>Shows all characters.</summary>
    public void ResetRoleFade() {
        roleFadeOutTime = m_fInitialFadeOutTime = 0;
        seen.Clear();
        foreach (var place in roleMaterialList) foreach (var info in place) Apply(info, 1);
        if (selectRoleNodeSceneNode.Alive()) FadeShadows(selectRoleNodeSceneNode, 1);
    }

    int PlaceCount => selectRoleNodeSceneNode.Alive() ? selectRoleNodeSceneNode.Transform.ChildCount : 0;
    float AlphaNow => m_fInitialFadeOutTime > 0 ? Math.Clamp(roleFadeOutTime / m_fInitialFadeOutTime, 0, 1) : 0;

    // All shadows are drawn together, whatever the materials of a figure are like.
    void FadeShadows(SceneObject below, float alpha) { foreach (var figure in below.GetAllBelow(true, figures)) figure.FadeShadow(alpha); }

    void Fade(int place, int first) { if (place != selectedRoleIndex - 1) Show(place, first, seenAtFirst[place] * AlphaNow); }

    void Show(int place, int first, float alpha) {
        for (int i = first; i < roleMaterialList[place].Count; i++) Apply(roleMaterialList[place][i], alpha);
        FadeShadows(selectRoleNodeSceneNode!.Transform.Child(place).SceneObject, alpha);
        seen[place] = alpha;
    }

    void Collect(int place, bool onlyNew) {
        var character = selectRoleNodeSceneNode!.Transform.Child(place).SceneObject;
        if (!character.Active) return;
        var into = roleMaterialList[place];
        foreach (var renderer in character.GetAllBelow<Renderer>())
            for (int i = 0; i < renderer.Materials.Count; i++)
                if (renderer.OwnMaterial(i) is { } material && !(onlyNew && into.Exists(m => m.material == material))) into.Add(InfoOf(material));
    }

    MaterialFadeInfo InfoOf(Material material) {
        if (material.Shader.Name != ParticleShaderName) return new(material, false, 1);
        if (!initialAlphaCache.TryGetValue(material, out float alpha)) {
            alpha = material.GetColour(_BaseColor).A is > 0 and var own ? own : 1;
            initialAlphaCache.Add(material, alpha);
        }
        return new(material, true, alpha);
    }

    static void Apply(in MaterialFadeInfo info, float alpha) {
        if (!info.material.Alive()) return;
        if (info.isParticle) info.material.SetColour(_BaseColor, info.material.GetColour(_BaseColor) with { A = info.initialAlpha * alpha });
        else info.material.SetFloat(_Alpha, info.initialAlpha * alpha);
    }

    // ---- every frame ----

    protected override void OnUpdate() {
        // The callback may play the next one. A player that is gone has ended.
        if (isPlayingTimeline && timelineFinishAction is { } finished && (!timelineDirector.Alive() || timelineDirector.Time >= timelineTotalTime)) {
            (isPlayingTimeline, timelineFinishAction) = (false, null);
            finished.Tell(this);
        }
        if (roleFadeOutTime <= 0) return;
        roleFadeOutTime -= Time.Delta;
        for (int i = 0; i < Math.Min(PlaceCount, roleMaterialList.Count); i++) Fade(i, 0);
    }

    protected override void OnDestroyed() {
        if (timelineDirector.Alive()) timelineDirector.Stop();
        if (hasFilm && !VideoManager.IsDestroy()) StopVideo();
        (timelineDirector, roleFadeOutTime, m_fInitialFadeOutTime) = (null, 0, 0);
        roleMaterialList.Clear();
        initialAlphaCache.Clear();
    }
}
