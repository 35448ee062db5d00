/*
 * Passes parameters, switches and states to the sound engine, and keeps the player's volumes and
 * mutes. Names are turned into ids first, and most calls do nothing until the first bank is
 * loaded. Volumes live in an RTPCInfo that is read from Settings; Apply turns one into a parameter
 * for everybody, and each change by the player is saved. InitRTPC sends them all once the first
 * bank is there, which makes up for changes that came too early to be heard.
 */
using AK;
using Engine;
using Engine.Scenes;
using Engine.Sounds;

namespace Client.Audio;

// Parameters, choices and the player's volumes.
public sealed partial class AD_WwiseManager {
    /// <summary>
    /// From the name of a volume to the key its mute is saved under. Loading and saving both go
    /// through this table, so a volume added to RTPCInfo's defaults is saved as well.
    /// </summary>
    static readonly Dictionary<string, string> rtpcMuteKeys = new RTPCInfo().rtpcValues.Keys.ToDictionary(static name => name, static name => name + "_Mute");

    RTPCInfo? volumeData;

    RTPCInfo Volumes => volumeData ??= LoadVolumeData();

    // ---- parameters: for everybody, or for one object, whose own value counts there ----

    public void SetRTPCValue(string? rtpcName, float value, SceneObject? go = null) {
        // A name without a definition is passed over silently.
        if (rtpcName != null && WwiseDefine.dataRevGameParameters.TryGetValue(rtpcName, out uint id)) SetRTPCValue(id, value, go);
    }

    public void SetRTPCValue(uint rtpcId, float value, SceneObject? go = null) {
        if (loadedInitBank) Sound.SetParameter(rtpcId, value, go.Alive() ? go : null);
    }

    public bool GetRTPCValue(string? rtpcName, out float value, SceneObject? go = null) {
        value = 0;
        return rtpcName != null && WwiseDefine.dataRevGameParameters.TryGetValue(rtpcName, out uint id) && GetRTPCValue(id, out value, go);
    }

    public bool GetRTPCValue(uint rtpcId, out float value, SceneObject? go = null) {
        // Set first, because the call below is skipped before the first bank is loaded.
        value = 0;
        return loadedInitBank && Sound.GetParameter(rtpcId, out value, go);
    }

    /// <summary>For everybody.</summary>
    public void SetRTPCGlobalValue(string? rtpcName, float value) => SetRTPCValue(rtpcName, value);

    /// <summary>The value for everybody; false and 0 when there is none.</summary>
    public bool GetRTPCGlobalValue(string? rtpcName, out float value) => GetRTPCValue(rtpcName, out value);

    // ---- choices, and buses that hear an object besides its own ----

    public bool SetSwitch(string switchGroup, string switchTarget, SceneObject? go = null) => SetSwitch(Sound.IdOf(switchGroup), Sound.IdOf(switchTarget), go);

    /// <summary>
    /// Without an object the choice is made on the global one; false when there is none yet.
    /// SetState has no object at all.
    /// </summary>
    public bool SetSwitch(uint switchGroup, uint switchTarget, SceneObject? go = null) =>
        loadedInitBank && (go ?? GetGlobalObj()) is { } on && Sound.Choose(switchGroup, switchTarget, on);

    public bool SetState(string stateGroup, string stateTarget) => SetState(Sound.IdOf(stateGroup), Sound.IdOf(stateTarget));

    public bool SetState(uint stateGroup, uint stateTarget) => loadedInitBank && Sound.Choose(stateGroup, stateTarget);

    /// <summary>
    /// The smaller number counts: 2 of a list of 4 sends the first two, 6 of 4 sends the list as it
    /// is.
    /// </summary>
    public void SetSceneNodeAuxSendValues(SceneObject sceneNode, IReadOnlyList<SoundSend> in_aAuxSendValues, uint in_uNumSendValues) =>
        Sound.SetSends(sceneNode, in_uNumSendValues < in_aAuxSendValues.Count ? [.. in_aAuxSendValues.Take((int)in_uNumSendValues)] : in_aAuxSendValues);

    // ---- volumes ----

    /// <summary>0 to 100; 70 for a name that is no volume.</summary>
    public float GetVolume(string rtpcName) => Volumes.rtpcValues.GetValueOrDefault(rtpcName, 70);

    public void SetVolume(string rtpcName, float value) {
        // NaN or infinity would otherwise be saved and come back with the next start.
        if (!Volumes.rtpcValues.ContainsKey(rtpcName) || !float.IsFinite(value)) return;
        Volumes.rtpcValues[rtpcName] = value;
        Apply(rtpcName);
        SaveVolumeData();
    }

    public bool GetMuteState(string rtpcName) => Volumes.rtpcMuteStates.GetValueOrDefault(rtpcName);

    public void SetMuteState(string rtpcName, bool isMuted) {
        if (!Volumes.rtpcMuteStates.ContainsKey(rtpcName)) return;
        Volumes.rtpcMuteStates[rtpcName] = isMuted;
        // Unmuting sends the stored volume again: at 80, muting sends 0 and unmuting 80. A volume
        // changed while muted is stored but not heard until then.
        Apply(rtpcName);
        SaveVolumeData();
    }

    /// <summary>Silence for a while; what the player has set stays.</summary>
    public void SetMuteWithoutSave(bool isMute) { foreach (string name in Volumes.rtpcValues.Keys) Apply(name, isMute); }

    /// <summary>
    /// Comes after loadedInitBank is set, since SetRTPCValue would drop the values before.
    /// </summary>
    void InitRTPC() {
        volumeData = LoadVolumeData();
        SetMuteWithoutSave(false);
    }

    /// <summary>
    /// The name must be in both tables. Either kind of mute sends 0 and leaves the stored volume as
    /// it is.
    /// </summary>
    void Apply(string name, bool isMute = false) => SetRTPCGlobalValue(name, isMute || Volumes.rtpcMuteStates[name] ? 0 : Volumes.rtpcValues[name]);

    /// <summary>
    /// Starts from RTPCInfo's defaults, which stay where Settings has no volume. A saved 1 means
    /// muted.
    /// </summary>
    static RTPCInfo LoadVolumeData() {
        var data = new RTPCInfo();
        foreach (var (name, muteKey) in rtpcMuteKeys) {
            data.rtpcValues[name] = Settings.GetFloat(name, data.rtpcValues[name]);
            data.rtpcMuteStates[name] = Settings.GetInt(muteKey) == 1;
        }
        return data;
    }

    void SaveVolumeData() {
        // Writes all volumes and mutes, whichever of them changed.
        foreach (var (name, muteKey) in rtpcMuteKeys) {
            Settings.SetFloat(name, Volumes.rtpcValues[name]);
            Settings.SetInt(muteKey, Volumes.rtpcMuteStates[name] ? 1 : 0);
        }
    }
}
