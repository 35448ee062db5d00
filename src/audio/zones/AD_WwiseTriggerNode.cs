using System.Numerics;
using AK;
using Client.Base;
using Engine;
using Engine.Maths;
using Engine.Scenes;
using Engine.Sounds;

namespace Client.Audio;

/// <summary>
/// What a zone of sound does. Its object has a shape, which tells when the player comes and goes, and an
/// <see cref="AD_WwiseListener"/>, where it is heard from.
/// </summary>
public sealed partial class AD_WwiseTriggerNode : Component {
    const int MostSends = 4;

    /// <summary>Of the zone that was crossed last; whatever can be heard from now on has them, too.</summary>
    static readonly List<SoundSend> _busArray = new(MostSends);

    /// <summary>The events that begin when the player comes are stopped when he goes.</summary>
    [Stored] public bool isExitStop = true;
    [Stored] public List<EventInfo> eventEnterInfo = [], eventExitInfo = [];
    [Stored] public List<BusInfo> busEnterInfo = [], busExitInfo = [];
    /// <summary>Parameters that follow the way between the player and the zone, as long as he is in it.</summary>
    [Stored] public List<RTPCInfo> rtpcInfo = [];

    AD_WwiseICollider? iCollider;
    AD_WwiseListener? iListener;
    bool sounds, isThere;                               // there: the shape says so, also while this rests

    /// <summary>The player is in it.</summary>
    public bool isInCollider { get; private set; }

    protected override void OnCreated() {
        (iCollider, iListener) = (SceneObject.Get<AD_WwiseICollider>(), SceneObject.Get<AD_WwiseListener>());
        if (iCollider == null) return;
        iCollider.triggerEnter += TriggerEnter;
        iCollider.triggerExit += TriggerExit;
        isThere = iCollider.isPlayerInside;             // a script may make the shape first
    }

    protected override void OnDestroyed() {
        if (iCollider == null) return;
        iCollider.triggerEnter -= TriggerEnter;
        iCollider.triggerExit -= TriggerExit;
    }

    protected override void OnEnabled() { if (isThere) Enter(); }

    // The music of a scene goes with it, and its echoes: often only the events of the exit end them.
    protected override void OnDisabled() {
        if (!SceneObject.ActiveInTree) isThere = false; // the shape begins anew, too
        Exit();
    }

    public void TriggerEnter() {
        isThere = true;
        if (EnabledInTree) Enter();
    }

    public void TriggerExit() {
        isThere = false;
        Exit();
    }

    void Enter() {
        if (isInCollider) return;
        isInCollider = true;
        AD_WwiseManager.Instance.CallAfterInit(Begin);  // a scene may come sooner than its sounds
    }

    void Begin() {
        if (!isInCollider || sounds) return;
        sounds = true;
        foreach (var info in eventEnterInfo) PostEvent(info);
        Send(busEnterInfo);
    }

    void Exit() {
        if (!isInCollider) return;
        isInCollider = sounds = false;
        if (isExitStop) foreach (var info in eventEnterInfo) StopEvent(info);
        foreach (var info in eventExitInfo) PostEvent(info);
        Send(busExitInfo);
    }

    protected override void OnUpdate() {
        if (!isInCollider || iListener == null || iCollider?.player is not { } player || !player.Alive()) return;
        float away = Vector3.Distance(player.Transform.Position, iListener.Position);
        foreach (var info in rtpcInfo) {
            if (!(info.distance > 0)) continue;
            float value = info.minValue + info.curve.At(away / info.distance) * (info.maxValue - info.minValue);
            AudioManager.SetRTPCValue(info.rtpcName, value, info.isGlobal ? null : SceneObject);
        }
    }

    // ---- events ----

    void PostEvent(EventInfo info) {
        switch (info.label) {
            case EventLabel.None: AudioManager.PostEvent(info.eventName, Transform); break;
            case EventLabel.SceneBGM: AudioManager.PlayBGM.Tell(info.eventName); break;
            case EventLabel.SceneAmbient: AudioManager.PlayAmbient.Tell(info.eventName); break;
        }
    }

    void StopEvent(EventInfo info) {
        switch (info.label) {
            case EventLabel.None: AudioManager.StopEvent(info.eventName, Transform); break;
            case EventLabel.SceneBGM: AudioManager.StopBGM.Tell(info.eventName); break;
            case EventLabel.SceneAmbient: AudioManager.StopAmbient.Tell(info.eventName); break;
        }
    }

    // ---- buses ----

    static void Send(List<BusInfo> buses) {
        _busArray.Clear();
        foreach (var info in buses) if (_busArray.Count < MostSends) _busArray.Add(new(info.id, info.value));
        if (buses.Count > 0) foreach (var one in AD_WwisePlayer.akGameObjs) if (one.Alive()) SendTo(one);
    }

    static void SendTo(SoundObject one) => AudioManager.SetSceneNodeAuxSendValues(one.SceneObject, _busArray, (uint)_busArray.Count);

    internal static void OnRegister(SoundObject obj) { if (_busArray.Count > 0) SendTo(obj); }

    // ---- what scenes say ----

    /// <summary>Whom an event belongs to.</summary>
    public enum EventLabel { None, SceneBGM, SceneAmbient }

    public sealed partial class EventInfo {
        [Stored] public string eventName = "";
        [Stored] public EventLabel label;
    }

    public sealed partial class BusInfo {
        [Stored] public string busName = "";
        [Stored] public float value;

        /// <summary>0 for a name that no bank has: nobody hears it.</summary>
        public uint id => WwiseDefine.dataRevAuxBuses.GetValueOrDefault(busName);
    }

    public sealed partial class RTPCInfo {
        [Stored] public string rtpcName = "";
        [Stored] public bool isGlobal;
        /// <summary>Where the curve is 0, and where it is 1.</summary>
        [Stored] public float minValue, maxValue;
        /// <summary>Metres to the end of the curve.</summary>
        [Stored] public float distance;
        [Stored] public Curve curve = new(new CurveKey(0, 1), new CurveKey(1, 0));
    }
}
