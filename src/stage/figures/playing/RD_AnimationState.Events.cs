/*
 * Starts, moves and ends the effects and sounds of a state as its seconds pass. Play calls
 * BeginEvents, Tick calls UpdateEvents with the seconds of the pass, a loop's end calls
 * RepeatEvents, and Stop calls EndEvents. What became of an event stands in the dynamic data at
 * the same index as the event, so the lists must keep their order during a play. Effects load in
 * the background: m_kLoadingGfx holds their handles until OnEffectLoaded places them or EndEvents
 * gives them back. ReleaseEffects removes what may outlive a state.
 */
using System.Numerics;
using Client.Audio;
using Engine;
using Engine.Maths;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Stage;

// Effects and sounds that belong to moments of a state.
public partial class RD_AnimationState {
    const float ForEver = 0.001f;                       // a length up to this has no end

    /// <summary>
    /// Grows to the longest event list met and is used again by later plays, so it can be longer
    /// than the present list.
    /// </summary>
    readonly List<RD_Animation_Event_GfxDynamicData> m_kGfxDynamicData = [];
    readonly List<RD_Animation_Event_DynamicDataBase> m_kAudioDynamicData = [];
    /// <summary>
    /// From the handle of a load to the index of its event.
    /// </summary>
    readonly Dictionary<long, int> m_kLoadingGfx = [];
    readonly List<long> outlasting = [];                // effects on bones that go on after their state
    List<RD_Animation_Event_AttachGFX?>? m_kGfxEventList;
    List<RD_Animation_Event_AttachAudio?>? m_kAudioEventList;
    float looked;                                       // seconds of the pass that have been looked at

    void BeginEvents() {
        (m_kGfxEventList, m_kAudioEventList) = (m_kConfig.m_kStateAdditionalData?.m_kGfxEventList, m_kConfig.m_kStateAdditionalData?.m_kAudioEventList);
        // Before any start from 0 on, so that an event at the very beginning doesn't count as
        // missed.
        looked = -1;
        while (m_kGfxDynamicData.Count < m_kGfxEventList?.Count) m_kGfxDynamicData.Add(new());
        while (m_kAudioDynamicData.Count < m_kAudioEventList?.Count) m_kAudioDynamicData.Add(new());
        foreach (var data in m_kGfxDynamicData) data.Reset();
        foreach (var data in m_kAudioDynamicData) data.Reset();
        foreach (var gfx in m_kGfxEventList ?? []) gfx?.Init();
    }

    /// <summary>Whatever begins up to this second of the pass begins now.</summary>
    void UpdateEvents(float seconds) {
        // Without a living figure nothing begins, yet the time still counts as looked at.
        if (m_kVisibleComponent.Alive()) {
            // The list is tested again on each round because EndEvents sets it to null, should a
            // call in here stop the state.
            for (int i = 0, count = m_kGfxEventList?.Count ?? 0; i < count && m_kGfxEventList != null; i++) UpdateEffect(i, seconds);
            for (int i = 0, count = m_kAudioEventList?.Count ?? 0; i < count && m_kAudioEventList != null; i++) UpdateSound(i, seconds);
        }
        looked = seconds;
    }

    /// <summary>The state begins again.</summary>
    void RepeatEvents() {
        looked = -1;
        // Only these sounds are posted again in the new pass; others keep their trigger and sound
        // once for a play.
        for (int i = 0; i < m_kAudioEventList?.Count; i++) if (m_kAudioEventList[i] is { m_bLoopTrigger: true }) m_kAudioDynamicData[i].Reset();
        for (int i = 0; i < m_kGfxEventList?.Count; i++) {
            bool isLoop = m_kGfxEventList[i]?.m_kAttachedConfig is { m_bLoop: true };
            // Effects keep their trigger, so none is loaded twice; those that loop are started
            // over instead.
            if (isLoop && m_kGfxDynamicData[i].m_bIsTrigger) RD_GfxManager.Instance.ReStart(m_kGfxDynamicData[i].m_iGfxID);
        }
    }

    void EndEvents() {
        for (int i = 0; i < m_kGfxEventList?.Count; i++) if (m_kGfxEventList[i] is { } gfx) EndEffect(gfx, m_kGfxDynamicData[i]);
        // Effects still on their way have no id for EndEffect to work with, so their handles are
        // given back here. With the map empty, OnEffectLoaded ignores a late answer.
        foreach (long id in m_kLoadingGfx.Keys) RD_Utils.DeallocGfxHandle(id);
        m_kLoadingGfx.Clear();
        for (int i = 0; i < m_kAudioEventList?.Count; i++) {
            if (m_kAudioEventList[i] is not { } audio) continue;
            bool sounded = m_kAudioDynamicData[i].m_bIsTrigger;
            m_kAudioDynamicData[i].Reset();
            // A sound that is posted again with each pass isn't cut off here; it rings out.
            if (!sounded || audio.m_bLoopTrigger) continue;
            if (audio.Sound is { } name && m_kVisibleComponent.Alive()) AudioManager.StopEvent(name, m_kVisibleComponent.Transform);
        }
        (m_kGfxEventList, m_kAudioEventList) = (null, null);
    }

    // ---- effects ----

    void UpdateEffect(int index, float seconds) {
        if (m_kGfxEventList![index] is not { } gfx) {
            FigureLog.Error("null event data");
            return;
        }
        if (gfx.m_kAttachedConfig is not { } attached) {
            FigureLog.Error("null event attach config");
            return;
        }
        var data = m_kGfxDynamicData[index];
        float start = gfx.m_fTriggerStartTime, length = gfx.m_fTriggerLength;
        // Strictly later than its start: an effect at 0 waits for the second tick, as the first
        // one looks at second 0. A sound at 0 begins at once.
        if (!(seconds > start)) return;
        bool isOpen = length <= ForEver || seconds <= start + length;
        if (!data.m_bIsTrigger) {
            // A window that fell between two looks still counts. With start 0.5 and length 0.1,
            // looks at 0.45 and 0.65 begin it; had the last look been at 0.55, it would be left
            // out.
            if (!isOpen && start < looked) return;
            data.m_bIsTrigger = true;
            (data.m_kTranslate, var turn, data.m_fScale) = Sample(gfx, seconds);
            // Kept before the load is asked for, because OnEffectLoaded places the effect by these
            // values when it arrives.
            data.m_kRotate = Quaternion.Euler(turn.X, turn.Y, turn.Z);
            long id = RD_Utils.AllocGfx(attached.m_kGfxResName, OnEffectLoaded, (int)RD_GfxManager.Instance.m_eGfxLevel);
            if (id > 0) m_kLoadingGfx[id] = index;
        } else if (isOpen && attached.HaveAttachMode(RD_GfxAttachedConfig.AttachMode.AM_BIND) && data.m_iGfxID > 0) {
            if (RD_GfxManager.Instance.FindGfxRegisterEntity(data.m_iGfxID) is not { } shown) return;
            var (place, turn, scale) = Sample(gfx, seconds);
            shown.Transform.SetLocalPose(place, Quaternion.Euler(turn.X, turn.Y, turn.Z));
            shown.Transform.LocalScale = new(scale);
        }
    }

    static (Vector3 Place, Vector3 Turn, float Scale) Sample(RD_Animation_Event_AttachGFX gfx, float seconds) {
        // Share of the effect's own time: start 1, length 2 and second 2 give 0.5. Without a
        // length it stays at the beginning of the curves.
        float part = gfx.m_fTriggerLength > 0 ? (seconds - gfx.m_fTriggerStartTime) / gfx.m_fTriggerLength : 0;
        float At(RD_AnimationData_1DCurve? curve, float otherwise) => curve?.SampleData(part) ?? otherwise;
        return (
            new(At(gfx.m_kAnimationData_PosX, 0), At(gfx.m_kAnimationData_PosY, 0), At(gfx.m_kAnimationData_PosZ, 0)),
            new(At(gfx.m_kAnimationData_RotX, 0), At(gfx.m_kAnimationData_RotY, 0), At(gfx.m_kAnimationData_RotZ, 0)),
            At(gfx.m_kAnimationData_ScaleUniform, 1));
    }

    void OnEffectLoaded(RD_Gfx? gfx, long handlerID) {
        if (!m_kLoadingGfx.Remove(handlerID, out int index) || !gfx.Alive()) return;
        // With no list the comparison is false, so this also catches a state that has ended.
        if (!m_kVisibleComponent.Alive() || !(index < m_kGfxEventList?.Count)) {
            RD_Utils.DeallocGfxHandle(handlerID);
            return;
        }
        var (data, happens) = (m_kGfxDynamicData[index], m_kGfxEventList[index]!);
        var (attached, place) = (happens.m_kAttachedConfig!, gfx.Transform);
        var bone = m_kVisibleComponent.GetBoneTrans(attached.m_kDummyNodeName ?? "");
        bool isBound = attached.HaveAttachMode(RD_GfxAttachedConfig.AttachMode.AM_BIND);
        if (isBound) {
            // Bound effects hang on the bone and move with it; the others take its place once and
            // then stay in the world.
            place.SetParent(bone, false);
            place.SetLocalPose(Vector3.Zero, Quaternion.Identity);
        } else {
            place.SetParent(RD_RenderSetting.m_kGfxNode, false);
            place.Position = bone.Position;
            place.LocalRotation = attached.HaveAttachMode(RD_GfxAttachedConfig.AttachMode.AM_ROTATE) ? bone.Rotation : Quaternion.Identity;
        }
        // The offset is turned by the bone's rotation, or by none. This has to come before the
        // effect's own turn, which would otherwise swing the offset too.
        if (data.m_kTranslate.LengthSquared() >= 1e-10f) place.Position += place.Rotation.Turn(data.m_kTranslate);
        if (!Calc.Same(data.m_kRotate, Quaternion.Identity)) place.Rotation = data.m_kRotate * place.Rotation;
        place.LocalScale = new(data.m_fScale);
        gfx.Active();
        m_kVisibleComponent.Own(gfx, isBound, isStill: !isBound);
        gfx.m_fPlaySpeed = attached.m_fPlaySpeed;
        // An effect that clears with the state or loops keeps its handle, so that EndEffect can
        // end it. Any other is registered now to end by itself.
        data.m_iGfxID = happens.m_bClearWhenAnimationEnd || attached.m_bLoop ? gfx.gfxHandleId : LetEnd(gfx);
    }

    // It outlives the state, so it has to end by itself: after its own seconds.
    static int LetEnd(RD_Gfx gfx) => RD_GfxManager.Instance.RegisterGfx(gfx, true, 0, gfx.m_fPlaySpeed);

    void EndEffect(RD_Animation_Event_AttachGFX gfx, RD_Animation_Event_GfxDynamicData data) {
        // Not begun, or still loading; EndEvents deals with the latter.
        if (!data.m_bIsTrigger || data.m_iGfxID < 1) return;
        if (gfx.m_bClearWhenAnimationEnd) {
            RD_GfxManager.Instance.UnRegisterGfx(data.m_iGfxID);
            data.Reset();
            return;
        }
        // A looping effect gets its end only now; the others got theirs when they were loaded.
        if (gfx.m_kAttachedConfig!.m_bLoop && RD_GfxManager.Instance.FindGfxRegisterEntity(data.m_iGfxID) is { } shown) data.m_iGfxID = LetEnd(shown);
        // The next play resets the dynamic data, so the id is remembered here for ReleaseEffects;
        // the effect still hangs on a bone of the figure.
        if (gfx.m_kAttachedConfig.HaveAttachMode(RD_GfxAttachedConfig.AttachMode.AM_BIND)) outlasting.Add(data.m_iGfxID);
    }

    void ReleaseEffects() {
        foreach (var data in m_kGfxDynamicData) {
            if (data.m_iGfxID > 0) RD_GfxManager.Instance.UnRegisterGfx(data.m_iGfxID, false);
            data.Reset();
        }
        foreach (long id in outlasting) RD_GfxManager.Instance.UnRegisterGfx(id, false);
        outlasting.Clear();
    }

    // ---- sounds ----

    void UpdateSound(int index, float seconds) {
        if (m_kAudioEventList![index] is not { Sound: { } name } audio) return;
        var data = m_kAudioDynamicData[index];
        float start = audio.m_fTriggerStartTime;
        bool isOver = seconds > start + audio.m_fTriggerLength;
        // A sound bound to the model begins with the first look, whatever its start, and isn't
        // stopped by its length but by EndEvents.
        if (audio.m_bBindModel ? data.m_bIsTrigger : seconds < start) return;
        if (data.m_bIsTrigger) {
            // IsOver lets the stop happen once, not with each later tick.
            if (!isOver || data.IsOver) return;
            data.IsOver = true;
            AudioManager.StopEvent(name, m_kVisibleComponent!.Transform);
        } else if (audio.m_bBindModel || !isOver || start >= looked) {
            data.m_bIsTrigger = true;
            AudioManager.PostEvent(name, m_kVisibleComponent!.Transform);
        }
    }
}
