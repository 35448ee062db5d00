/*
 * Connects the interface animations to the game by filling the hooks of
 * UIAnimationExternalDependency with functions for sound, Lua events, the camera, quality and
 * puppets. Init sets them, and the hooks work only after it has run. The puppet hooks find the
 * PuppetGraphic on an object, start or reuse an entry on one of its tracks, set the entry's time
 * and redraw. They note their entries in played, which EndAt consults so that it sets the time of
 * those alone.
 */
using System.Runtime.CompilerServices;
using Client.Audio;
using Client.Scripts;
using Client.Stage;
using Engine;
using Engine.Graphics;
using Engine.Motion;
using Engine.Scenes;
using UIAnimation;
using Vexmoor;
using ZkQS;
using Hooks = UIAnimation.UIAnimationExternalDependency;
using Level = UIAnimation.UIAnimationExternalDependency.EffectQualityLevel;

namespace Client.UI;

/// <summary>What the game gives to the animations of its interface: sounds, scripts, puppets, the camera, and how much the machine can take.</summary>
public static class UIAnimationExtend {
    /// <summary>
    /// Serves as a set; the values are null. Its keys are weak, so an entry can be collected once
    /// nothing else holds it.
    /// </summary>
    static readonly ConditionalWeakTable<PuppetEntry, object?> played = [];          // by triggers; what else plays on a track isn't theirs

    static bool isInit;

    /// <summary>Once, at the start. Scripts may put others in their places later.</summary>
    public static void Init() {
        // A second run would overwrite the hooks that scripts have replaced since.
        if (isInit) return;
        isInit = true;
        Hooks.PlaySound = static (eventName, isPlaying) => AudioManager.PostEvent(eventName);
        Hooks.StopSound = static eventName => AudioManager.StopEvent(eventName);
        Hooks.GetAudioLength = static eventName => 1;
        Hooks.GetUICamera = static () => LC_WorldManager.Instance.m_kUICamera is { } camera && camera.Alive() ? camera : Camera.Main;
        Hooks.PostAnimEvent = PostAnimEvent;
        Hooks.GetSpineLength = GetSpineLength;
        Hooks.SpineSimulate = SpineSimulate;
        Hooks.SpinePlay = SpinePlay;
        Hooks.SpineReset = static (puppet, trackIndex) => SpineEnd(puppet, trackIndex, PuppetStill.Start);
        Hooks.SpineFinish = static (puppet, trackIndex) => SpineEnd(puppet, trackIndex, PuppetStill.End);
        Hooks.SpineClear = static puppet => {
            if (puppet is null) Log.Error("[UIAnimationExtend] SpineClear: skeletonObject is null, check UIAnimTrigger_Skeleton config");
        };
        // Numbers other than 0, 1 and 2 count as High. Low makes UIParticle.Play return at once
        // and SpinePlay hold a still pose.
        Hooks.GetEffectQualityLevel = static () => QS_QualitySystem.Instance.GetDriverDetialLevel() switch {
            0 or 1 => Level.Low,
            2 => Level.Medium,
            _ => Level.High
        };
    }

    /// <summary>Ends the frame of the cost meter.</summary>
    public static void Update() => PerformanceMonitor.UpdatePerformance();

    static void PostAnimEvent(int eventId, string eventName, SceneObject? currentObject) {
        // Without a Lua environment the event is dropped silently.
        if (LA_LuaManager.Instance is not { } lua || lua.GetLuaGlobalEnv() == null) return;
        bool wasMeasured = PerformanceMonitor.IsProfiling();            // the time of the scripts doesn't count
        if (wasMeasured) PerformanceMonitor.EndProfiling();
        try {
            if (currentObject is null) lua.DoLuaFunc("LC_Event", "_DispatchEvent", true, false, eventId);
            else lua.DoLuaFunc("LC_Event", "_DispatchEvent", true, false, eventId, currentObject.Id);
        } finally { if (wasMeasured) PerformanceMonitor.StartProfiling(); }
    }

    // ---- puppets ----

    static PuppetGraphic? GraphicOf(SceneObject? puppet) => puppet.Alive() ? puppet.Get<PuppetGraphic>() : null;

    /// <summary>
    /// Reads the puppet's data only, so the graphic needn't be ready; an unknown animation has the
    /// length 0.
    /// </summary>
    static float GetSpineLength(SceneObject? puppet, int trackIndex, string animationName) =>
        GraphicOf(puppet)?.Puppet is { } known && known.Alive() ? known.Find(animationName)?.Duration ?? 0 : 0;

    static void SpineSimulate(SceneObject? puppet, int trackIndex, bool isLoop, string animationName, float mixDuration, float fTime) {
        // Unlike SpinePlay, this neither resets a graphic that isn't ready nor logs; it just
        // leaves everything as it is.
        if (fTime < 0 || GraphicOf(puppet) is not { IsReady: true } graphic || graphic.Puppet!.Find(animationName) is not { } animation) return;
        // An entry that already plays this animation is kept and only gets a new time; any other
        // is replaced below.
        var entry = graphic.GetEntry(trackIndex) is { } playing && playing.Animation == animationName ? playing : null;
        // With a duration of 2 and a time of 2.5, a loop shows 0.5. Without a loop the pose of 2
        // stays and the track is freed, so the next call past the end finds no entry and does
        // nothing.
        if (fTime > animation.Duration) {
            if (!isLoop) {
                if (entry != null) EndAt(graphic, trackIndex, animation.Duration);
                return;
            }
            // A remainder by a duration of 0 would be NaN.
            fTime = animation.Duration > 0 ? fTime % animation.Duration : 0;
        }
        if (entry == null) {
            graphic.Clear(trackIndex);
            entry = graphic.Play(trackIndex, animationName, isLoop)!;
            entry.Fade = mixDuration;
        }
        // Repeated calls meet the same entry, and Add would throw on one that is noted already.
        played.TryAdd(entry, null);
        Show(graphic, entry, fTime);
    }

    static void SpinePlay(SceneObject? puppet, int trackIndex, bool isLoop, string animationName, float mixDuration) {
        if (ReadyGraphicOf(puppet) is not { } graphic) return;
        if (graphic.Play(trackIndex, animationName, isLoop) is { } entry) {
            entry.Fade = mixDuration;
            played.Add(entry, null);
        }
        var level = Hooks.GetEffectQualityLevel();
        // Both settings are written at each play, so a changed quality level takes effect with the
        // next one, and None lifts a still that an earlier play on Low has set.
        graphic.UpdateRate = level == Level.Medium ? 15 : 0;
        graphic.Still = level == Level.Low ? PuppetStill.End : PuppetStill.None;
    }

    static void SpineEnd(SceneObject? puppet, int trackIndex, PuppetStill at) {
        if (ReadyGraphicOf(puppet) is not { } graphic) return;
        // On Low the pose comes from Still, so only that changes and the track is left alone.
        if (Hooks.GetEffectQualityLevel() == Level.Low) graphic.Still = at;
        else EndAt(graphic, trackIndex, at == PuppetStill.Start ? 0 : graphic.GetEntry(trackIndex)?.End ?? 0);
    }

    /// <summary>
    /// Gives a graphic that can play, or logs an error and returns null, upon which the callers do
    /// nothing. One that isn't ready but has a living puppet gets one Reset before it is given up.
    /// </summary>
    static PuppetGraphic? ReadyGraphicOf(SceneObject? puppet) {
        if (GraphicOf(puppet) is not { } graphic) {
            GS_Debug.LogError("SpinePlay: skeleton is null");
            return null;
        }
        if (!graphic.IsReady && graphic.Puppet.Alive()) graphic.Reset();
        if (graphic.IsReady) return graphic;
        GS_Debug.LogError($"SpinePlay: AnimationState is null {graphic.Name} data={(graphic.Puppet.Alive() ? graphic.Puppet.Name : "null")}");
        return null;
    }

    // The pose stays; the track is free.
    static void EndAt(PuppetGraphic graphic, int trackIndex, float time) {
        // The pose must be drawn before Clear takes the entry off the track. An entry that isn't
        // in played keeps its time, but its track is cleared all the same.
        if (graphic.GetEntry(trackIndex) is { } entry && played.TryGetValue(entry, out _)) Show(graphic, entry, time);
        graphic.Clear(trackIndex);
    }

    static void Show(PuppetGraphic graphic, PuppetEntry entry, float time) {
        entry.Time = time;
        // Draws at once, so the new time shows without waiting for the graphic's own update.
        graphic.Draw();
    }
}
