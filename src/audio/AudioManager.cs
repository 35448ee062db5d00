using System.Numerics;
using Client.Base;
using Client.Scripts;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Sounds;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Audio;

/// <summary>
/// Where scripts and other areas make sounds: AudioManager.PostEvent("Play_Bell", transform). Events are named in the banks
/// of the content; without an object they are heard as they are.
/// </summary>
public sealed class AudioManager : Singleton<AudioManager> {
    /// <summary>Set by the world; else the main camera of the scene counts.</summary>
    public static Camera? _kCamera;

    static AD_WwiseManager Manager => AD_WwiseManager.Instance;

    /// <summary>Who hears, when nobody else is set.</summary>
    public static Camera? m_kMainCamera { get => _kCamera.Alive() && _kCamera.EnabledInTree ? _kCamera : Camera.Main; set => _kCamera = value; }

    // ---- life ----

    /// <summary>The game's sounds are there. What is asked for sooner is heard as soon as they are.</summary>
    public override bool IsInited => Manager.CheckWwiseInit();

    public override bool Init() => Init(true);

    /// <summary>Starts the sound engine, if it doesn't run. False is for tools, which bring their own.</summary>
    public bool Init(bool isGamePlaying) {
        InitWwise(isGamePlaying);
        return true;
    }

    public override void Uninit() {
        base.Uninit();
        Manager.Dispose();
    }

    public static void InitWwise(bool isGamePlaying = true) {
        if (Manager.InitWwise(isGamePlaying)) Manager.SetLanguage(LanguageMain.GetCurrentLanguage());      // what was chosen since then stays
    }

    public static void Update() => Manager.Update();

    // ---- events ----

    /// <summary>Does what an event says, at an object or as it is. Gives a number to stop it with, or 0.</summary>
    public static uint PostEvent(string eventName, Transform? tra = null, bool delayPost = false,
        int duration = -1, Action? callBack = null, Vector3? offset = null) {
        if (GS_Debug.m_bShowLog) GS_Debug.Log(Manager.PostLine(eventName));
        return Manager.PostEvent(eventName, tra.Alive() ? tra.SceneObject : null, callBack);
    }

    /// <summary>Makes an event heard, by its id.</summary>
    public static uint PostEvent(uint eventId, Transform? tra = null, bool delayPost = false,
        int duration = -1, Action? callBack = null, Vector3? offset = null) {
        if (GS_Debug.m_bShowLog) GS_Debug.LogFormat(LogKind.Info, false, "Post Event : {0}", eventId);
        return Manager.PostEvent(eventId, tra?.SceneObject, callBack);
    }

    /// <summary>Heard as it is.</summary>
    public static uint PostEvent2D(string eventName, Action? callback = null) => PostEvent(eventName, null, false, -1, callback);
    /// <summary>Heard as it is.</summary>
    public static uint PostEvent2D(uint eventId, Action? callback = null) => PostEvent(eventId, null, false, -1, callback);

    /// <summary>Heard from a point of the world.</summary>
    public static uint Play3DSound(string eventName, Vector3 position, int duration = 0, Action? callBack = null,
        Vector3? forward = null, Vector3? up = null) =>
        Manager.Play3DSound(eventName, position, forward, up, callBack);
    /// <summary>Heard from a point of the world, in a direction.</summary>
    public static uint Play3DSound(string eventName, Vector3 position, Quaternion quaternion, int duration = 0, Action? callBack = null) =>
        Manager.Play3DSound(eventName, position, quaternion, callBack);
    /// <summary>Heard from a point of the world.</summary>
    public static uint Play3DSound(uint eventId, Vector3 position, int duration = 0, Action? callBack = null,
        Vector3? forward = null, Vector3? up = null) =>
        Manager.Play3DSound(eventId, position, forward, up, callBack);
    /// <summary>Heard from a point of the world, in a direction.</summary>
    public static uint Play3DSound(uint eventId, Vector3 position, Quaternion quaternion, int duration = 0, Action? callBack = null) =>
        Manager.Play3DSound(eventId, position, quaternion, callBack);

    /// <summary>Moves what <see cref="Play3DSound(string, Vector3, int, Action?, Vector3?, Vector3?)"/> has begun.</summary>
    public static void SetObjectPosition(uint playingId, Vector3 position, Vector3? forward = null, Vector3? up = null) =>
        Manager.SetObjectPosition(playingId, position, forward, up);
    /// <summary>Moves and turns it.</summary>
    public static void SetObjectPosition(uint playingId, Vector3 position, Quaternion quaternion) => Manager.SetObjectPosition(playingId, position, quaternion);

    /// <summary>Stops an event at an object, or those that were posted without one.</summary>
    public static void StopEvent(string eventName, SceneObject? go) => Manager.StopEvent(eventName, go.Alive() ? go : null);
    /// <summary>Stops an event at an object, or those that were posted without one.</summary>
    public static void StopEvent(string eventName, Transform? tr = null) => Manager.StopEvent(eventName, tr.Alive() ? tr.SceneObject : null);
    /// <summary>Stops an event at an object, or those that were posted without one.</summary>
    public static void StopEvent(uint eventId, SceneObject? go) => Manager.StopEvent(eventId, go);
    /// <summary>Stops an event at an object, or those that were posted without one.</summary>
    public static void StopEvent(uint eventId, Transform? tr = null) => Manager.StopEvent(eventId, tr?.SceneObject);

    /// <summary>Fades out what a post has given the number of.</summary>
    public static bool StopEventByPlayingId(uint playingId) => Manager.StopEventByPlayingId(playingId);

    /// <summary>Stops every sound.</summary>
    public static void StopAll() => Manager.StopAll();
    /// <summary>Stops every sound.</summary>
    public static void StopAll3D() => Manager.StopAll();
    /// <summary>Stops what was posted without an object.</summary>
    public static void StopAll2D() => Manager.StopAll2D();

    /// <summary>Always 0: nobody counts them.</summary>
    public static int Get3DPlayingNum() => 0;
    /// <summary>Without an effect.</summary>
    public static void Stop3DObject(int ins_id) { }

    // ---- how it sounds ----

    /// <summary>Sets a parameter for an object, or for everybody.</summary>
    public static void SetRTPCValue(string rtpcName, float value, SceneObject? go = null) => Manager.SetRTPCValue(rtpcName, value, go);
    /// <summary>Sets a parameter for an object, or for everybody.</summary>
    public static void SetRTPCValue(uint rtpcId, float value, SceneObject? go = null) => Manager.SetRTPCValue(rtpcId, value, go);

    /// <summary>The value that counts at an object, or for everybody; 0 when there is none.</summary>
    public static float GetRTPCValue(string rtpcName, SceneObject? go = null) => Manager.GetRTPCValue(rtpcName, out float value, go) ? value : 0;
    /// <summary>The value that counts at an object, or for everybody; 0 when there is none.</summary>
    public static float GetRTPCValue(uint rtpcId, SceneObject? go = null) => Manager.GetRTPCValue(rtpcId, out float value, go) ? value : 0;

    /// <summary>Chooses one of a group for an object, such as the ground under its feet.</summary>
    public static void SetSwitch(uint switchGroup, uint switchTarget, SceneObject? Go = null) => Manager.SetSwitch(switchGroup, switchTarget, Go);
    /// <summary>Chooses one of a group for an object, such as the ground under its feet.</summary>
    public static void SetSwitch(string switchGroup, string switchTarget, SceneObject? Go = null) => Manager.SetSwitch(switchGroup, switchTarget, Go);

    /// <summary>Chooses one of a group for everybody.</summary>
    public static void SetState(uint stateGroup, uint stateTarget) => Manager.SetState(stateGroup, stateTarget);
    /// <summary>Chooses one of a group for everybody.</summary>
    public static void SetState(string stateGroup, string stateTarget) => Manager.SetState(stateGroup, stateTarget);

    /// <summary>Buses that hear an object besides its own; they replace those it had.</summary>
    public static void SetSceneNodeAuxSendValues(SceneObject sceneNode, IReadOnlyList<SoundSend> in_aAuxSendValues, uint in_uNumSendValues) =>
        Manager.SetSceneNodeAuxSendValues(sceneNode, in_aAuxSendValues, in_uNumSendValues);

    // ---- the player's settings ----

    /// <summary>Lets everybody speak another language.</summary>
    public static void SetLanguage(string languageName) => Manager.SetLanguage(languageName);

    /// <summary>0 to 100, of "RPTC_Volume_Master", "_BGM", "_SFX" or "_VO".</summary>
    public static float GetVolume(string rtpcName) => Manager.GetVolume(rtpcName);
    /// <summary>0 to 100; kept between runs.</summary>
    public static void SetVolume(string rtpcName, float volume) => Manager.SetVolume(rtpcName, volume);
    public static bool GetMuteState(string rtpcName) => Manager.GetMuteState(rtpcName);
    /// <summary>Kept between runs, beside the volume.</summary>
    public static void SetMuteState(string rtpcName, bool state) => Manager.SetMuteState(rtpcName, state);
    /// <summary>Silence for a while; what the player has set stays.</summary>
    public static void SetMuteWithoutSave(bool isMute) => Manager.SetMuteWithoutSave(isMute);

    /// <summary>From now on the game is heard from there.</summary>
    public static void SetListenerTarget(SceneObject? go) => Manager.SetListenerTarget(go);
    /// <summary>The target before counts again.</summary>
    public static void RemoveListenerTarget() => Manager.RemoveListenerTarget();

    // ---- banks ----

    /// <summary>These banks stay loaded, and those of the last call no longer.</summary>
    public static void PreloadBank(List<string> preloadbankList) => Manager.PreloadBank(preloadbankList);
    /// <summary>Ends all sounds and loads every bank anew when it is needed.</summary>
    public static void ReloadBank() => Manager.ReloadBank();
    /// <summary>Unloads the banks that nobody has used for a while.</summary>
    public static void UnloadBankAll() => Manager.UnloadUnusedBank();

    // ---- music and ambience of scenes ----

    // Scripts that have ended play nothing any more.
    static Action<string> Living(Action<string> hook, Action<string> usual) => Calls.HasEnded(hook) ? usual : hook;

    /// <summary>Plays the music of a scene. None brings the usual way back.</summary>
    public static Action<string>? PlayBGM {
        get => Living(AD_WwiseManager.PlayBGM, AD_WwiseManager.PlayGlobal);
        set => AD_WwiseManager.PlayBGM = value ?? AD_WwiseManager.PlayGlobal;
    }
    /// <summary>Plays the ambience of a scene. None brings the usual way back.</summary>
    public static Action<string>? PlayAmbient {
        get => Living(AD_WwiseManager.PlayAmbient, AD_WwiseManager.PlayGlobal);
        set => AD_WwiseManager.PlayAmbient = value ?? AD_WwiseManager.PlayGlobal;
    }
    /// <summary>Stops the music of a scene. None brings the usual way back.</summary>
    public static Action<string>? StopBGM {
        get => Living(AD_WwiseManager.StopBGM, AD_WwiseManager.StopGlobal);
        set => AD_WwiseManager.StopBGM = value ?? AD_WwiseManager.StopGlobal;
    }
    /// <summary>Stops the ambience of a scene. None brings the usual way back.</summary>
    public static Action<string>? StopAmbient {
        get => Living(AD_WwiseManager.StopAmbient, AD_WwiseManager.StopGlobal);
        set => AD_WwiseManager.StopAmbient = value ?? AD_WwiseManager.StopGlobal;
    }
}
