/*
 * Plays events whose samples a delegate supplies, and stops them again by number. A post whose
 * bank is loaded goes straight to DoPostAudioInputEvent; otherwise it waits in
 * m_kAudioInputPending under a provisional number, and the callback of the bank load posts it.
 * StopAudioInputEvent accepts the provisional number as well as the real one.
 */
using AK;
using Engine;
using Engine.Scenes;
using Engine.Sounds;
using Vexmoor;

namespace Client.Audio;

// Events whose samples somebody else makes, such as a film.
public sealed partial class AD_WwiseManager {
    readonly Dictionary<uint, AudioInputPostInfo> m_kAudioInputPending = [];

    /// <summary>
    /// Plays samples that are asked for on another thread, until <see cref="StopAudioInputEvent"/>. Gives a number, or 0.
    /// Whoever has to wait for the bank first hears when it is refused after all.
    /// </summary>
    public uint PostAudioInputEvent(string? eventName, SceneObject? sceneNode, SampleSource? sampleDelegate,
        Action<uint, SampleFormat>? formatDelegate = null, Action? refused = null) {
        if (sampleDelegate == null || string.IsNullOrEmpty(eventName) || !loadedInitBank) return 0;
        if (!WwiseDefine.dataRevEvents.TryGetValue(eventName, out uint eventId)) return Refuse("[AD_WwiseManager] Audio Input 事件名不存在: {0}", eventName);
        if (!WwiseDefine.dataEvents.TryGetValue(eventId, out var known)) return Refuse("[AD_WwiseManager] Audio Input 事件 ID 不存在: {0}", eventId);
        if (!WwiseDefine.dataBanks.TryGetValue(known.Bank, out var of)) return Refuse("[AD_WwiseManager] Audio Input 事件所属 Bank ID 不存在: {0}", known.Bank);
        var post = new AudioInputPostInfo(eventId, sceneNode, sampleDelegate, formatDelegate, refused);
        if (m_kBankInfos.TryGetValue(of.Name, out var bank) && bank.State == BankLoadState.Loaded) return DoPostAudioInputEvent(post, bank, 0);
        uint pre = GetUniqueId();
        // Entered before the load is asked for, since the callback takes a missing entry for a
        // stop.
        m_kAudioInputPending.Add(pre, post);
        LoadBankAsync(of.Name, null, (success, name) => {
            if (!m_kAudioInputPending.TryGetValue(pre, out var waiting) || waiting != post) return;      // stopped meanwhile
            m_kAudioInputPending.Remove(pre);
            if (!success || !m_kBankInfos.TryGetValue(name, out var loaded) || loaded.State != BankLoadState.Loaded
                || DoPostAudioInputEvent(post, loaded, pre) == 0) post.Refused.Tell();
        });
        // When the load has failed before LoadBankAsync returns, the entry is gone already and the
        // caller gets 0.
        return m_kAudioInputPending.ContainsKey(pre) ? pre : 0;

        static uint Refuse(string why, object what) {
            GS_Debug.LogError(why, what);
            return 0;
        }
    }

    /// <summary>
    /// The bank must be loaded. prePlayingID is the number the caller already has, or 0 when there
    /// was no wait.
    /// </summary>
    uint DoPostAudioInputEvent(AudioInputPostInfo post, BankLoadInfo bank, uint prePlayingID) {
        if ((post.Go ?? GetGlobalObj()) is not { } on) return 0;
        uint playingID = Sound.PostInput(post.EventID, on, post.SampleDelegate, post.FormatDelegate);
        if (playingID != 0) Hold(playingID, post.EventID, bank, prePlayingID);
        else {
            bank.LastUsedTime = Now;
            GS_Debug.LogError("[AD_WwiseManager] Audio Input 事件播放失败: eventId={0}", post.EventID);
        }
        return playingID;
    }

    /// <summary>Ends the samples; also those that still wait for their bank.</summary>
    public bool StopAudioInputEvent(uint playingId, int fadeTimeMs = 0) {
        if (playingId == 0) return false;
        // Taking the entry out is the whole stop: the load runs on, and its callback finds nothing
        // to post. Refused is not told.
        if (m_kAudioInputPending.Remove(playingId)) return true;
        // A caller who had to wait knows only the provisional number, so it is exchanged before
        // the lookup below.
        if (m_kEventPrePlayingIDDict.TryGetValue(playingId, out uint playing)) playingId = playing;
        if (!m_kEventPlayingIDDict.ContainsKey(playingId)) return false;
        // Milliseconds become seconds here: 250 gives 0.25.
        Sound.Stop(playingId, fadeTimeMs / 1000f);
        ReleaseEventReference(playingId);
        return true;
    }

    /// <summary>
    /// Loads still under way find no entry afterwards, so they neither post nor tell Refused.
    /// </summary>
    void DropInputs() => m_kAudioInputPending.Clear();
}
