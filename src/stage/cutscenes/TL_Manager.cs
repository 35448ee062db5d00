using Client.Base;
using Engine;
using Engine.Cameras;
using Engine.Graphics;
using Engine.Motion;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>
/// Plays cutscenes. Scripts ask for a number, and load, play, pause and stop by it:
///     local id = TL_Manager.Instance:Apply()
///     TL_Manager.Instance:Load(id, "Arrival_Export.asset", true, function() … it is over … end, nil)
/// Several can play at the same time. However one ends, that is told once, and the camera is then as before.
/// </summary>
public sealed partial class TL_Manager {
    /// <summary>How far a cutscene has come.</summary>
    public enum PlayStatus { WAITING = 1, APPLIED, LOADING, LOADED, INSTANTIATED, PLAYING, PAUSED, FINISHED }

    public enum ErrorCode { SUCCESS, BAD_ID, BAD_NAME, ASSET_FAILED, NOT_READY, STATUS_ERROR }

    public struct PlayInfo {
        public uint m_uId;
        public string m_kName;
        public PlayStatus m_uPlayStatus;
    }

    // What one cutscene is made of: the copy of a template, and the number that it is given back by.
    sealed class Show { public long Load; public SceneObject? Root; public Action? Finished; }

    readonly Dictionary<uint, PlayStatus> m_States = [];
    readonly Dictionary<uint, Show> shows = [];
    readonly HashSet<uint> shown = [];                  // those that the camera shows: it is given back with the last
    SceneObject? m_kManagerRoot;
    Camera? main;                                       // of the player, with the layers that it had before
    uint m_uPlayId;
    int m_uCacheCullingMask;

    public static TL_Manager Instance { get; } = new();

    // ---- what scripts ask for ----

    /// <summary>The number of a new cutscene.</summary>
    public uint Apply() {
        SetStatus(++m_uPlayId, PlayStatus.APPLIED);
        return m_uPlayId;
    }

    /// <summary>
    /// Gets a cutscene by the name of its binding. The first callback comes at its end, also when it can't be had;
    /// the second as soon as it can play.
    /// </summary>
    public void Load(uint playId, string bindingAssetName, bool autoPlay, Action? playFinish, Action? loadFinish) {
        if (GetStatus(playId) != PlayStatus.APPLIED) return;
        SetStatus(playId, PlayStatus.LOADING);
        LoadAndInstantiateAsset(playId, bindingAssetName.Replace("Export.asset", "SceneNode.prefab").ToLowerInvariant(), autoPlay, playFinish, loadFinish);
    }

    /// <summary>Begins, or goes on after a pause.</summary>
    public ErrorCode Play(uint playId) {
        var status = GetStatus(playId);
        if (status is not (PlayStatus.INSTANTIATED or PlayStatus.PAUSED)) return ErrorCode.STATUS_ERROR;
        if (GetPlayDirector(playId) is not { } director) return ErrorCode.NOT_READY;
        if (status == PlayStatus.INSTANTIATED && !(director.Timeline.Alive() && director.EnabledInTree)) return ErrorCode.NOT_READY;
        RaisePriorities(director);
        if (status == PlayStatus.INSTANTIATED) EnterPlayStatus(playId);
        SetStatus(playId, PlayStatus.PLAYING);
        director.Play();
        return ErrorCode.SUCCESS;
    }

    public ErrorCode Pause(uint playId) {
        if (GetStatus(playId) != PlayStatus.PLAYING) return ErrorCode.STATUS_ERROR;
        if (GetPlayDirector(playId) is not { } director) return ErrorCode.NOT_READY;
        SetStatus(playId, PlayStatus.PAUSED);
        director.Pause();
        return ErrorCode.SUCCESS;
    }

    /// <summary>Ends it at any moment. One that hasn't begun goes as well, though the answer is then an error.</summary>
    public ErrorCode Stop(uint playId) {
        switch (GetStatus(playId)) {
            case PlayStatus.PLAYING or PlayStatus.PAUSED when GetPlayDirector(playId) is { } director:
                director.Stop();
                End(playId);                            // in the middle of its own step it stops a little later
                return ErrorCode.SUCCESS;
            case PlayStatus.PLAYING or PlayStatus.PAUSED: return ErrorCode.NOT_READY;
            case PlayStatus.LOADING or PlayStatus.LOADED or PlayStatus.INSTANTIATED: OnFinish(playId); break;
        }
        return ErrorCode.STATUS_ERROR;
    }

    /// <summary>Cutscenes play from their beginning: this changes nothing.</summary>
    public ErrorCode Seek(uint playId) => ErrorCode.SUCCESS;

    /// <summary>Cutscenes move on by themselves: this changes nothing.</summary>
    public ErrorCode Step(uint playId) => ErrorCode.SUCCESS;

    /// <summary>How fast the cutscene plays that was asked for last.</summary>
    public void SetTimeLineSpeed(float speed) { if (GetPlayDirector(m_uPlayId) is { } director) director.Speed = speed; }

    /// <summary>WAITING for a number that was never given out.</summary>
    public PlayStatus GetStatus(uint playId) => m_States.GetValueOrDefault(playId, PlayStatus.WAITING);

    public ErrorCode GetInfo(uint playId, out PlayInfo info) {
        info = new() { m_uId = playId, m_kName = "", m_uPlayStatus = GetStatus(playId) };
        return ErrorCode.SUCCESS;
    }

    /// <summary>The numbers of all that play now.</summary>
    public ErrorCode GetAllPlaying(out List<uint> list) {
        list = [.. m_States.Where(static s => s.Value == PlayStatus.PLAYING).Select(static s => s.Key)];
        return ErrorCode.SUCCESS;
    }

    /// <summary>What plays it; none before it has come, and after its end.</summary>
    public TimelineDirector? GetPlayDirector(uint playId) => GetTimelineRoot().Transform.Find(GetPlayDirectorName(playId))?.SceneObject.Get<TimelineDirector>();

    // ---- coming ----

    void LoadAndInstantiateAsset(uint id, string template, bool autoPlay, Action? playFinish, Action? loadFinish) {
        var show = shows[id] = new() { Finished = playFinish };
        if (CoreSetting.m_kResourceLoader is { } loader) {
            show.Load = loader.LoadUObjectAsync(template, loaded => {
                if (GetStatus(id) == PlayStatus.LOADING) Take(loaded as SceneObject);
            });
        } else Fail("nothing can be loaded yet");

        void Take(SceneObject? root) {
            if (!root.Alive()) { Fail("there is no such object"); return; }
            show.Root = root;
            SetStatus(id, PlayStatus.LOADED);
            TL_Utility.SetLayer(root, UT_Layer.ID_CUTSCENE);
            root.Transform.SetParent(GetTimelineRoot().Transform, keepWorldPose: false);
            root.Active = true;
            if (FindDirector(root) is not { } director) { Fail($"no active \"{TL_Const.kTimelineEditorName}\" with a director is in it"); return; }
            if (director.SceneObject.Get<TL_Receiver>() == null) director.SceneObject.Add<TL_Receiver>();
            TakeDirector(id, director);
            loadFinish.Tell();
            if (autoPlay && GetStatus(id) == PlayStatus.INSTANTIATED && Play(id) != ErrorCode.SUCCESS) Fail("its director is off, or has no timeline");
        }

        void Fail(string why) {
            Log.Error($"The cutscene \"{template}\" can't be shown: {why}");
            End(id);
        }
    }

    static TimelineDirector? FindDirector(SceneObject root) =>
        root.GetAllBelow<TimelineDirector>().Find(static d => d.SceneObject.Name == TL_Const.kTimelineEditorName);

    // From now on it lies below the root under the name of its play, whatever scene the rest of it is in.
    void TakeDirector(uint id, TimelineDirector director) {
        var node = director.SceneObject;
        node.Name = GetPlayDirectorName(id);
        node.Transform.SetParent(GetTimelineRoot().Transform);
        node.Active = false;
        director.PlayOnEnable = false;
        director.Stopped += _ => End(id);
        node.Active = true;
        SetStatus(id, PlayStatus.INSTANTIATED);
    }

    static string GetPlayDirectorName(uint playId) => $"Timeline_{playId}";

    SceneObject GetTimelineRoot() {
        if (m_kManagerRoot.Alive()) return m_kManagerRoot;
        return m_kManagerRoot = Scene.FindObject(TL_Const.kTimelineManagerName) ?? new SceneObject(TL_Const.kTimelineManagerName);
    }

    void SetStatus(uint playId, PlayStatus status) => m_States[playId] = status;

    // ---- the camera of the player ----

    // Its cameras go above all others, and keep their order. The brain may still name one that has just ended.
    static void RaisePriorities(TimelineDirector director) {
        var cameras = director.SceneObject.GetAllBelow<VirtualCamera>();
        if (cameras.Count == 0) return;
        int lowest = cameras.Min(static c => c.Priority), highest = lowest - 1;
        foreach (var other in Scene.FindAll<VirtualCamera>()) if (other.EnabledInTree && !cameras.Contains(other)) highest = Math.Max(highest, other.Priority);
        foreach (var camera in cameras) camera.Priority += highest - lowest + 1;
    }

    void EnterPlayStatus(uint id) {
        if (shown.Count == 0 && (main = TL_Utility.FindMainCamera()) != null) {
            m_uCacheCullingMask = main.Layers.Bits;
            main.Layers = m_uCacheCullingMask | 1 << (UT_Layer.ID_CUTSCENE & 31);
        }
        shown.Add(id);
        // The camera that its author looked through. The player looks through the main one.
        SwitchOffCamera(shows.GetValueOrDefault(id)?.Root);
        SwitchOffCamera(GetPlayDirector(id)?.SceneObject);
    }

    static void SwitchOffCamera(SceneObject? root) {
        if (!root.Alive()) return;
        foreach (var camera in root.GetAllBelow<Camera>())
            if (camera.SceneObject.Name == TL_Const.kTimelineCameraName) camera.Enabled = false;
    }

    void ExitPlayStatus(uint id) {
        if (shown.Remove(id) && shown.Count == 0 && main.Alive())
            main.Layers = main.Layers.Bits & ~UT_Layer.MASK_CUTSCENE | m_uCacheCullingMask & UT_Layer.MASK_CUTSCENE;
    }

    // ---- going ----

    // Once for each.
    void End(uint id) {
        if (GetStatus(id) == PlayStatus.FINISHED) return;
        var finished = shows.GetValueOrDefault(id)?.Finished;
        OnFinish(id);
        finished.Tell();
    }

    void OnFinish(uint id) {
        ExitPlayStatus(id);
        SetStatus(id, PlayStatus.FINISHED);
        if (GetPlayDirector(id) is { } director) {
            foreach (var camera in director.SceneObject.GetAllBelow<VirtualCamera>(true)) camera.Priority = 0;
            Drop(director.SceneObject);
        }
        ReleaseAsset(id);
        TL_Utility.ForgetTimelineCamera(isLast: shown.Count == 0);
    }

    /// <summary>The scripts end: nobody is left who could stop a cutscene.</summary>
    internal void ForgetScripts() { foreach (uint id in shows.Keys.ToArray()) OnFinish(id); }

    /// <summary>Gives back all that was loaded for a cutscene. Always true.</summary>
    public bool ReleaseAsset(uint playId) {
        ReleaseBinding(playId);
        if (shows.TryGetValue(playId, out var show)) {
            Drop(show.Root);                            // it lacks its director: nobody could use it again
            Unload(show.Load);
            (show.Root, show.Load) = (null, 0);
            if (GetStatus(playId) == PlayStatus.FINISHED) shows.Remove(playId);
        }
        return true;
    }

    // At once out of the picture, and gone with the frame.
    static void Drop(SceneObject? node) {
        if (!node.Alive()) return;
        node.Active = false;
        node.Destroy();
    }

    static void Unload(long id) { if (id > 0) CoreSetting.m_kResourceLoader?.UnLoadUObjectByID(id); }
}
