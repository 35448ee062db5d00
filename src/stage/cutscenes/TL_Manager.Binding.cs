/*
 * Builds a cutscene from a binding list in two steps. LoadBinding fetches the list, its timeline
 * and then the templates, chained through the callbacks of Get, while the status goes from APPLIED
 * over LOADING to LOADED. InstantiateAsset then copies the templates into the scene, finds a
 * director among the copies and connects tracks and cameras to it by name. Four dictionaries hold
 * what each play id has loaded or placed, and ReleaseBinding empties them for that id.
 */
using System.Numerics;
using Client.Base;
using Engine;
using Engine.Assets;
using Engine.Cameras;
using Engine.Motion;
using Engine.Scenes;
using TL_Timeline;
using Vexmoor.Base;

namespace Client.Stage;

// The other way to make a cutscene: out of several templates, by a list that says who takes which part.
//     TL_Manager.Instance:LoadBinding(id, "feast_export.asset", function(isThere) … InstantiateAsset(id, true, nil) … end)
public sealed partial class TL_Manager {
    readonly Dictionary<uint, TL_ContainerAssetInfo<TL_Binding>> m_Binding = [];
    readonly Dictionary<uint, TL_ContainerAssetInfo<Timeline>> m_Timeline = [];
    readonly Dictionary<uint, Dictionary<string, TL_ContainerAssetInfo<SceneObject>>> m_Asset = [];
    /// <summary>
    /// Keyed by play id, then by the GUID of the template, then by the index of the copy, since one
    /// template may stand in the scene several times.
    /// </summary>
    readonly Dictionary<uint, Dictionary<string, Dictionary<int, SceneObject>>> m_PrefabInstance = [];

    // ---- coming ----

    /// <summary>Gets a binding and all that it names. Tells whether everything has come; what was missing is in the log.</summary>
    public void LoadBinding(uint playId, string bindingAssetName, Action<bool>? callBack) {
        // Only an id in APPLIED may begin; a call in any other status does nothing, and its
        // callback never comes.
        if (GetStatus(playId) != PlayStatus.APPLIED) return;
        SetStatus(playId, PlayStatus.LOADING);
        shows[playId] = new();
        Get<TL_Binding>(playId, bindingAssetName.ToLowerInvariant(), Done, (id, binding) => {
            m_Binding[playId] = new(id, binding);
            LoadAsset(playId, Done);
        });

        void Done(bool isThere) {
            // A cutscene that was stopped while loading gets no callback. Otherwise the status is
            // set before the callback runs, so that it can call InstantiateAsset at once.
            if (GetStatus(playId) != PlayStatus.LOADING) return;
            if (isThere) SetStatus(playId, PlayStatus.LOADED); else OnFinish(playId);
            callBack.Tell(isThere);
        }
    }

    void LoadAsset(uint playId, Action<bool> callBack) {
        if (m_Binding.ContainsKey(playId)) LoadTimelineAsset(playId, callBack); else callBack(false);
    }

    void LoadTimelineAsset(uint playId, Action<bool> callBack) =>
        Get<Timeline>(playId, NameOf(m_Binding[playId].m_kContainerAsset.m_kTimelineAssetPath), callBack, (id, timeline) => {
            m_Timeline[playId] = new(id, timeline);
            LoadPrefabAsset(playId, callBack);
        });

    // One after the other, each template once.
    void LoadPrefabAsset(uint playId, Action<bool> callBack) {
        if (!m_Asset.TryGetValue(playId, out var templates)) m_Asset.Add(playId, templates = []);
        // Items with the GUIDs A, A and B cause two loads, one per template. When no item is left
        // without its template the chain ends with true; a failed load ends it with false, and the
        // rest is not asked for.
        if (m_Binding[playId].m_kContainerAsset.m_kAssets.Find(a => !templates.ContainsKey(a.m_kPrefabGuid)) is not { } next) { callBack(true); return; }
        Get<SceneObject>(playId, NameOf(next.m_kPrefabPath), callBack, (id, template) => {
            // The template itself takes no part; Place switches on the copies.
            template.Active = false;
            templates[next.m_kPrefabGuid] = new(id, template);
            LoadPrefabAsset(playId, callBack);
        });
    }

    // The loads of a cutscene that was stopped meanwhile go at once.
    void Get<T>(uint playId, string name, Action<bool> callBack, Action<long, T> take) where T : EngineObject {
        if (CoreSetting.m_kResourceLoader is not { } loader) { callBack(false); return; }
        loader.LoadUObjectToID(name, id => {
            // A load is kept only while the cutscene still waits for it and the type fits.
            // Otherwise its number goes back at once, because no dictionary would hold it for
            // ReleaseBinding.
            if (GetStatus(playId) == PlayStatus.LOADING && loader.GetIDObject(id) is T found) { take(id, found); return; }
            Unload(id);
            if (GetStatus(playId) != PlayStatus.LOADING) return;
            Log.Error($"A cutscene lacks \"{name}\", or it is no {typeof(T).Name}");
            callBack(false);
        });
    }

    /// <summary>
    /// The folder must match letter for letter, as lowering comes after the cut: Feast/Hall.prefab
    /// below that folder becomes feast/hall.prefab, while a path from elsewhere keeps its whole
    /// length.
    /// </summary>
    static string NameOf(string path) => path.Replace(TL_Const.kTimelineBindingAssetPathStr, "").ToLowerInvariant();

    // ---- taking part ----

    /// <summary>Puts everybody in place and gives them their tracks. False when it hasn't come, or has no director.</summary>
    public bool InstantiateAsset(uint playId, bool autoPlay, Action? playFinish) {
        if (GetStatus(playId) != PlayStatus.LOADED) return false;
        if (!m_Binding.TryGetValue(playId, out var binding) || !m_Timeline.TryGetValue(playId, out var timeline)) return false;
        var (list, tracks) = (binding.m_kContainerAsset, timeline.m_kContainerAsset);
        // The copies have to stand first, because the director is searched for among them; the
        // first one found plays the whole timeline.
        foreach (var item in list.m_kAssets) Place(playId, item);
        if (Instances(playId).Select(FindDirector).FirstOrDefault(static d => d != null) is not { } director) return false;
        director.Timeline = tracks;
        foreach (var track in tracks.Tracks) if (track.Name.Length > 0) director.SetTarget(track.Name, TargetOf(playId, list, track));
        foreach (var item in list.m_kReferences) {
            var instance = FindInstance(playId, item.m_kReferenceTargetPrefabGuid, item.m_iReferenceTargetPrefabIndex);
            var target = TL_Utility.FindChildThroughPath(instance, item.m_kReferenceTargetInsidePath);
            // An entry whose path leads to no virtual camera is passed over, and the others still
            // get theirs.
            if (target?.Get<VirtualCamera>() is { } camera) director.SetTarget(item.m_kName, camera);
        }
        shows[playId].Finished = playFinish;
        TakeDirector(playId, director);
        if (autoPlay) Play(playId);
        return true;
    }

    void Place(uint playId, TL_Binding.AssetItem item) {
        if (!m_Asset[playId].TryGetValue(item.m_kPrefabGuid, out var template) || !template.m_kContainerAsset.Alive()) return;
        if (!m_PrefabInstance.TryGetValue(playId, out var all)) m_PrefabInstance.Add(playId, all = []);
        if (!all.TryGetValue(item.m_kPrefabGuid, out var copies)) all.Add(item.m_kPrefabGuid, copies = []);
        // The same template and index once more replaces the earlier copy, which would otherwise
        // stay in the scene with nothing pointing to it.
        if (copies.TryGetValue(item.m_iPrefabIndex, out var before)) Drop(before);
        var copy = copies[item.m_iPrefabIndex] = template.m_kContainerAsset.Copy();
        copy.Name = template.m_kContainerAsset.Name.Replace("(Clone)", "");
        // With any count but nine, the copy keeps the transform it came with.
        if (item.m_kTransform is [var x, var y, var z, var pitch, var yaw, var roll, var wide, var tall, var deep]) {
            copy.Transform.Position = new(x, y, z);
            copy.Transform.EulerAngles = new Vector3(pitch, yaw, roll);
            copy.Transform.LocalScale = new(wide, tall, deep);
        }
        TL_Utility.SetLayer(copy, UT_Layer.ID_CUTSCENE);
        copy.Active = true;
    }

    // Without an entry only cameras find what they need: the brain of the main one.
    EngineObject? TargetOf(uint playId, TL_Binding list, TimelineTrack track) {
        // The name alone decides, so two tracks of the same name share the first entry that fits.
        if (list.m_kBindings.Find(b => b.m_kKeyTrack == track.Name) is not { } item)
            return track is CameraTrack ? TL_Utility.FindMainCamera()?.SceneObject.Get<CameraBrain>() : null;
        var instance = FindInstance(playId, item.m_kBindTargetPrefabGuid, item.m_iBindTargetPrefabIndex);
        if (TL_Utility.FindChildThroughPath(instance, item.m_kBindTargetInsidePath) is not { } target) return null;
        // A motion track needs an Animator, so a target without one gets it here. Kinds that
        // aren't listed get null, even if their object was found.
        return track switch {
            MotionTrack => target.Get<Animator>() ?? target.Add<Animator>(),
            ActivationTrack or TL_TrackCamera or ControlTrack => target,
            _ => null
        };
    }

    IEnumerable<SceneObject> Instances(uint playId) =>
        m_PrefabInstance.TryGetValue(playId, out var all) ? all.Values.SelectMany(static copies => copies.Values) : [];

    SceneObject? FindInstance(uint playId, string guid, int index) =>
        m_PrefabInstance.GetValueOrDefault(playId)?.GetValueOrDefault(guid)?.GetValueOrDefault(index);

    // ---- going ----

    void ReleaseBinding(uint playId) {
        // Instances walks the dictionaries themselves, not a list made beforehand, so the entry
        // may be removed only after this loop. Each step copes with a missing entry, which lets a
        // cutscene that came only halfway be cleared too.
        foreach (var copy in Instances(playId)) Drop(copy);
        m_PrefabInstance.Remove(playId);
        if (m_Asset.Remove(playId, out var templates)) foreach (var template in templates.Values) Unload(template.m_uId);
        if (m_Timeline.Remove(playId, out var timeline)) Unload(timeline.m_uId);
        if (m_Binding.Remove(playId, out var binding)) Unload(binding.m_uId);
    }
}
