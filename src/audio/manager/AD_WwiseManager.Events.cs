using System.Numerics;
using AK;
using Client.Base;
using Engine;
using Engine.Scenes;
using Engine.Sounds;
using Vexmoor.Base;

namespace Client.Audio;

// Events wait for their bank, hold it while they play, and can be stopped all the way.
public sealed partial class AD_WwiseManager {
    const int MAX_WAIT_EVENT_COUNT = 20, LastPrePlayingID = 9999;
    const float FadeOut = 0.5f, Patience = 5;

    internal static readonly Action<string> PlayGlobal = static name => Instance.PostEvent(name), StopGlobal = static name => Instance.StopEvent(name);

    /// <summary>How scenes play and stop their music and their ambience; scripts may do it otherwise.</summary>
    public static Action<string> PlayBGM = PlayGlobal, PlayAmbient = PlayGlobal, StopBGM = StopGlobal, StopAmbient = StopGlobal;

    readonly PerRun<Queue<EventPostInfo>> waitLoadEvent = new(static () => new(MAX_WAIT_EVENT_COUNT));
    readonly Dictionary<uint, (uint EventID, BankLoadInfo Bank, int Use)> m_kEventPlayingIDDict = [];
    readonly Dictionary<uint, uint> m_kEventPrePlayingIDDict = [];
    readonly Queue<uint> m_kDestroyedEventsQueue = [];
    uint m_PrePlayingID;

    Queue<EventPostInfo> m_kWaitLoadEvent => waitLoadEvent.Value;

    // ---- posting ----

    // Names that the banks don't have, told once each; and those that were asked for before anybody could know.
    readonly HashSet<string> unknownEvents = [], earlyEvents = [];

    bool Knows(string? eventName, out uint id) {
        bool isThere = IdOf(eventName, out id);
        if (eventName == null) return false;
        if (platform == null) earlyEvents.Add(eventName);
        else if (!isThere && !WwiseDefine.IsEmpty && unknownEvents.Add(eventName))
            Log.Warning($"No bank has the sound event \"{eventName}\"{Spelling.Hint(eventName, WwiseDefine.dataRevEvents.Keys)}");
        return isThere;
    }

    // Until the definitions are there, any name may be one of theirs.
    bool IdOf(string? eventName, out uint id) {
        id = 0;
        if (eventName == null || WwiseDefine.dataRevEvents.TryGetValue(eventName, out id)) return eventName != null;
        if (platform == null) id = Sound.IdOf(eventName);
        return id != 0;
    }

    void CheckEarlyEvents() {
        foreach (string eventName in earlyEvents) Knows(eventName, out _);
        earlyEvents.Clear();
    }

    // One text for each name, since the steps of all who walk are events.
    readonly Dictionary<string, string> postLines = [];

    /// <summary>What the log says of a post.</summary>
    internal string PostLine(string? eventName) {
        eventName ??= "";
        if (!postLines.TryGetValue(eventName, out string? line)) postLines.Add(eventName, line = "Post Event : " + eventName);
        return line;
    }

    /// <summary>Gives the number of what plays or waits to play, or 0.</summary>
    public uint PostEvent(string? eventName, SceneObject? go = null, Action? callback = null) =>
        Knows(eventName, out uint id) ? PostEvent(id, go, callback) : 0;

    /// <summary>Gives the number of what plays or waits to play, or 0. It plays at a place without a scene object when it is given one.</summary>
    public uint PostEvent(uint eventId, SceneObject? go = null, Action? callback = null, ulong sceneNodeID = 0) {
        if (!loadedInitBank) return Hold(eventId, go, callback);
        if (WwiseDefine.BankOf(eventId) is not { } of) return 0;
        if (m_kBankInfos.TryGetValue(of.Name, out var bank) && bank.State == BankLoadState.Loaded) {
            uint playingID = PostEventAfterLoadBank(bank, eventId, go, callback, sceneNodeID);
            if (sceneNodeID != 0) Place(playingID, sceneNodeID);
            return playingID;
        }
        var post = Waiting(eventId, go, callback, sceneNodeID);
        uint prePlayingID = post.PrePlayingID;
        if (sceneNodeID != 0) Place(prePlayingID, sceneNodeID);
        LoadBankAsync(of.Name, post);
        return prePlayingID;
    }

    EventPostInfo Waiting(uint eventId, SceneObject? go, Action? callback, ulong sceneNodeID = 0) {
        var post = HObjectPool<EventPostInfo>.Pop();
        post.InitData(eventId, go, callback, sceneNodeID, GetUniqueId());
        return post;
    }

    // Until the first bank is there.
    uint Hold(uint eventId, SceneObject? go, Action? callback, (Vector3, Vector3?, Vector3?)? point = null) {
        if (m_kWaitLoadEvent.Count >= MAX_WAIT_EVENT_COUNT) return 0;
        var held = Waiting(eventId, go, callback);
        held.Point = point;
        m_kWaitLoadEvent.Enqueue(held);
        // Scripts have all of a game around them before they begin, or none.
        bool isAlone = held.By != null && CoreSetting.m_kResourceLoader == null;
        if (m_kWaitLoadEvent.Count == 1) TellIfNobodyBegins(eventId, isAlone ? Now : Now + Patience);
        return held.PrePlayingID;
    }

    // Looks again in each frame, until somebody has started the sounds or nobody will.
    void TellIfNobodyBegins(uint eventId, float until) {
        if (m_bInitedWwise || m_kWaitLoadEvent.Count == 0) return;
        if (Now < until) {
            MainThread.Post(() => TellIfNobodyBegins(eventId, until));
            return;
        }
        string name = earlyEvents.FirstOrDefault(name => Sound.IdOf(name) == eventId) ?? $"{eventId}";
        if (unknownEvents.Add(name))
            Log.Warning($"\"{name}\" isn't heard: nobody has started the game's sounds. "
                + "In a scene that is played alone, write \"GameScripts\" in place of \"SceneScripts\"");
        ClearWaitLoadEvents();
        earlyEvents.Clear();
    }

    uint PostEventAfterLoadBank(BankLoadInfo bank, uint eventId, SceneObject? go, Action? callBack, ulong in_SceneNodeID, uint prePlayingID = 0) {
        var end = HObjectPool<EndOfEvent>.Pop();
        (end.SceneNodeID, end.Callback) = (in_SceneNodeID, callBack);
        uint playingID = in_SceneNodeID != 0 ? Sound.Post(eventId, in_SceneNodeID, end.Told)
            : (go ?? GetGlobalObj()) is { } on ? Sound.Post(eventId, on, end.Told)
            : 0;
        if (playingID == 0) {
            HObjectPool<EndOfEvent>.Push(end);
            if (in_SceneNodeID != 0) UnregisterSceneNodeInternal(in_SceneNodeID);
            bank.LastUsedTime = Now;                    // the next try needs it, too
            return 0;
        }
        Hold(playingID, eventId, bank, prePlayingID);
        if (WwiseDefine.dataAfterEvents.TryGetValue(eventId, out uint[]? after)) foreach (uint next in after) PostEvent(next, go);
        return playingID;
    }

    // As long as it plays, its bank stays.
    void Hold(uint playingID, uint eventId, BankLoadInfo bank, uint prePlayingID) {
        bank.IncRef();
        m_kEventPlayingIDDict[playingID] = (eventId, bank, bank.Use);
        if (prePlayingID != 0) m_kEventPrePlayingIDDict[prePlayingID] = playingID;
    }

    void PostWaiting(BankLoadInfo bank) {
        for (int left = bank.EventInfos.Count; left > 0 && bank.EventInfos.Count > 0; left--) {
            var post = bank.EventInfos[0];
            bank.EventInfos.RemoveAt(0);
            if (post.Go is { } go && !go.Alive() || post.By is { HasEnded: true }) {
                Drop(post);
                bank.LastUsedTime = Now;                // the next one like it comes in time
                continue;
            }
            Calls.DoFor(post.By, () => PostEventAfterLoadBank(bank, post.EventID, post.Go, post.Callback, post.SceneNodeID, post.PrePlayingID));
            HObjectPool<EventPostInfo>.Push(post);
        }
    }

    void PostEventAfterLoadInitBank() {
        for (int left = m_kWaitLoadEvent.Count; left > 0 && m_kWaitLoadEvent.TryDequeue(out var post); left--) {
            Calls.DoFor(post.By, () => {
                if (post.Point is var (position, front, top)) Play3DSound(post.EventID, position, front, top, post.Callback);
                else if (post.Go is not { } go || go.Alive()) PostEvent(post.EventID, post.Go, post.Callback);
            });
            HObjectPool<EventPostInfo>.Push(post);
        }
    }

    /// <summary>1 to 9999; the sound engine's own numbers begin far above.</summary>
    uint GetUniqueId() {
        do m_PrePlayingID = m_PrePlayingID >= LastPrePlayingID ? 1 : m_PrePlayingID + 1;
        while (m_kEventPrePlayingIDDict.ContainsKey(m_PrePlayingID) || m_kAudioInputPending.ContainsKey(m_PrePlayingID));
        return m_PrePlayingID;
    }

    // ---- ends ----

    internal static void EventCallback(EndOfEvent cookie, uint playingID) {
        var callback = cookie.Callback;
        Instance.m_kDestroyedEventsQueue.Enqueue(playingID);
        if (cookie.SceneNodeID != 0) Instance.UnregisterSceneNodeInternal(cookie.SceneNodeID);
        HObjectPool<EndOfEvent>.Push(cookie);
        callback.Tell();
    }

    void UnloadReleasedEventBank() { while (m_kDestroyedEventsQueue.TryDequeue(out uint playingID)) ReleaseEventReference(playingID); }

    // The bank may have been unloaded meanwhile, and come again in another language.
    void ReleaseEventReference(uint playingID) {
        if (!m_kEventPlayingIDDict.Remove(playingID, out var held)) return;
        if (held.Bank.Use == held.Use) held.Bank.DecRef();
        foreach (var (pre, playing) in m_kEventPrePlayingIDDict)
            if (playing == playingID) { m_kEventPrePlayingIDDict.Remove(pre); return; }
    }

    // ---- stopping ----

    /// <summary>Stops an event at an object, also one that still waits; false when nothing can play of it yet.</summary>
    public bool StopEvent(string? eventName, SceneObject? go = null, int? stopTransition = null, bool autoExecute = false) =>
        IdOf(eventName, out uint id) && StopEvent(id, go, stopTransition, autoExecute);

    /// <summary>Stops an event at an object, also one that still waits. With autoExecute an event "X_Start" or "X_Loop" is followed by "X_End".</summary>
    public bool StopEvent(uint eventId, SceneObject? go = null, int? stopTransition = null, bool autoExecute = false) {
        DropWaiting(eventId, go, 0);
        if (!loadedInitBank || (go ?? GetGlobalObj()) is not { } on) return false;
        if (WwiseDefine.BankOf(eventId) is not { } of || !m_kBankInfos.TryGetValue(of.Name, out var bank) || bank.State != BankLoadState.Loaded) return false;
        Sound.StopEvent(eventId, on);
        if (autoExecute && WwiseDefine.dataEvents[eventId].Name is var name
            && (name.EndsWith("_Start", StringComparison.Ordinal) || name.EndsWith("_Loop", StringComparison.Ordinal))) {
            PostEvent(name[..name.LastIndexOf('_')] + "_End", on);
        }
        return true;
    }

    /// <summary>Fades out what one number stands for.</summary>
    public bool StopEventByPlayingId(uint playingId) {
        if (playingId == 0) return false;
        if (DropWaiting(null, null, playingId)) return true;
        if (m_kEventPrePlayingIDDict.TryGetValue(playingId, out uint playing)) playingId = playing;
        if (!m_kEventPlayingIDDict.ContainsKey(playingId)) return false;
        Sound.Stop(playingId, FadeOut);
        return true;
    }

    /// <summary>Stops everything, and forgets what waits.</summary>
    public void StopAll() {
        ClearWaitLoadEvents();
        foreach (var bank in m_kBankInfos.Values) ClearBankEventInfos(bank);
        DropInputs();
        Sound.StopAll();
    }

    public bool StopAll2D() => StopAllEventOnGo();

    /// <summary>Stops everything at an object, or at the global sound object.</summary>
    public bool StopAllEventOnGo(SceneObject? go = null) {
        DropWaiting(null, go, 0);
        if ((go ?? GetGlobalObj()) is not { } on) return false;
        Sound.StopOn(on);
        return true;
    }

    // ---- what waits and will not be heard ----

    // By its number, else at an object: one event, or with none all of them.
    bool DropWaiting(uint? eventId, SceneObject? go, uint prePlayingID) {
        bool found = false;
        foreach (var bank in m_kBankInfos.Values)
            for (int i = bank.EventInfos.Count - 1; i >= 0; i--) {
                if (!IsMeant(bank.EventInfos[i])) continue;
                Drop(bank.EventInfos[i]);
                bank.EventInfos.RemoveAt(i);
                found = true;
            }
        foreach (var (pre, post) in m_kAudioInputPending) if (Fits(pre, post.EventID, post.Go)) found |= m_kAudioInputPending.Remove(pre);
        if (prePlayingID == 0)                          // those that wait for the first bank have no number that lasts
            for (int left = m_kWaitLoadEvent.Count; left > 0; left--)
                if (m_kWaitLoadEvent.Dequeue() is var post && IsMeant(post)) Drop(post);
                else m_kWaitLoadEvent.Enqueue(post);
        return found;

        bool IsMeant(EventPostInfo post) => (prePlayingID != 0 || post.SceneNodeID == 0) && Fits(post.PrePlayingID, post.EventID, post.Go);

        bool Fits(uint number, uint id, SceneObject? on) => prePlayingID != 0
            ? number == prePlayingID
            : (eventId == null || id == eventId) && (on ?? m_kGlobal) == (go ?? m_kGlobal);
    }

    void Drop(EventPostInfo post) {
        if (post.SceneNodeID != 0) UnregisterSceneNodeInternal(post.SceneNodeID);
        HObjectPool<EventPostInfo>.Push(post);
    }

    void ClearWaitLoadEvents() { while (m_kWaitLoadEvent.TryDequeue(out var post)) Drop(post); }

    void DropEvents() {
        m_kEventPlayingIDDict.Clear();
        m_kEventPrePlayingIDDict.Clear();
        m_kDestroyedEventsQueue.Clear();
        m_PrePlayingID = 0;
        DropPlaces();
        DropInputs();
    }
}
