using System.Numerics;
using Client.Base;
using Engine;
using Engine.Assets;
using Engine.Maths;
using Engine.Motion;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>
/// Stands beside the director of a cutscene whose parts are still free: scripts give each to a model, such as the figure of the player. It also brings the
/// effects of the cutscene. What is bound belongs to the scripts and stays theirs.
/// </summary>
public sealed partial class TL_SceneDynamicModelChange : Component {
    /// <summary>A free part: its track, and where its model stands.</summary>
    [Stored]
    public sealed partial class DynamicSlotBinding {
        public string kTrackName = "";
        public Transform? kSlot;
        public int iNpcConfigId;
    }

    /// <summary>Effects, and where they play.</summary>
    [Stored]
    public sealed partial class GfxSlotBinding {
        public Transform? kSlot;
        /// <summary>Only their names count.</summary>
        public List<ObjectTemplate> kGfxPrefabs = [];
    }

    [Stored] public List<DynamicSlotBinding> m_kSlotBindings = [];
    [Stored] public List<GfxSlotBinding> m_kGfxSlotBindings = [];
    [Stored] public LayerMask m_kHideLayerMask;

    TimelineDirector? m_kDirector;
    TimelineTrack?[] m_kDynamicTracks = [];
    SceneObject?[] m_kBoundModels = [];
    Scene?[] homes = [];                                // where they came from, and go back to
    (SceneObject? Part, bool Active)[] switched = [];   // what activation tracks switch, as it was before
    long[][] m_kBoundGfxHandles = [];
    int[][] boundGfxNumbers = [];                       // of those that play; an object may serve others by the time that it is let go
    Dictionary<string, int> m_tNameToIndex = [];

    /// <summary>Layers that scripts hide meanwhile.</summary>
    public int HideLayerMaskValue => m_kHideLayerMask.Bits;
    public int DynamicSlotCount => m_kDynamicTracks.Length;

    protected override void OnCreated() {
        m_kDirector = SceneObject.Get<TimelineDirector>();
        Init();
    }

    protected override void OnDestroyed() => UnbindAll();

    /// <summary>Looks anew which parts are free, and gets the effects. What was bound goes first.</summary>
    public void Init() {
        UnbindAll();
        int count = m_kSlotBindings.Count;
        (m_kBoundModels, homes, switched) = (new SceneObject?[count], new Scene?[count], new (SceneObject?, bool)[count]);
        if (m_kDirector.Alive() && m_kDirector.Timeline is { } timeline && timeline.Alive()) FindTracks(m_kDirector, timeline); else m_kDynamicTracks = [];
        _loadGfxSlots();
    }

    void FindTracks(TimelineDirector director, Timeline timeline) {
        var free = new Dictionary<string, TimelineTrack>();
        foreach (var track in timeline.Tracks) {
            if (track is not (MotionTrack or TL_TrackFresnel or ActivationTrack) || track.Name.Length == 0) continue;
            if (director.GetTarget(track.Name) == null) free[track.Name] = track;
        }
        m_kDynamicTracks = new TimelineTrack?[m_kSlotBindings.Count];
        m_tNameToIndex = [];
        for (int i = 0; i < m_kDynamicTracks.Length; i++)
            if (free.TryGetValue(m_kSlotBindings[i].kTrackName, out m_kDynamicTracks[i])) m_tNameToIndex[m_kSlotBindings[i].kTrackName] = i;
    }

    // ---- models ----

    /// <summary>Gives a part, counted from 0, to a model. False when there is no such part, or the model can't play it.</summary>
    public bool BindModel(int iSlotIndex, SceneObject? kModelRoot) {
        if (!kModelRoot.Alive() || !m_kDirector.Alive()) return false;
        if ((uint)iSlotIndex >= (uint)m_kDynamicTracks.Length || m_kDynamicTracks[iSlotIndex] is not { } track) return false;
        UnbindModel(iSlotIndex);
        EngineObject? target;
        if (track is MotionTrack) {
            target = kModelRoot.GetBelow<Animator>(true);
            if (target == null) {
                Log.Error($"[TL_SceneDynamicModelChange] no Animator on model at slot {iSlotIndex}", this);
                return false;
            }
        } else target = kModelRoot.Transform.ChildCount > 0 ? kModelRoot.Transform.Child(0).SceneObject : null;
        if (track is ActivationTrack && target is SceneObject part) switched[iSlotIndex] = (part, part.Active);
        m_kDirector.SetTarget(track.Name, target);
        int other = Array.IndexOf(m_kBoundModels, kModelRoot);          // it has another part already
        homes[iSlotIndex] = other < 0 ? kModelRoot.Scene : homes[other];
        if (m_kSlotBindings[iSlotIndex].kSlot is { } slot && slot.Alive()) Attach(kModelRoot.Transform, slot);
        m_kBoundModels[iSlotIndex] = kModelRoot;
        return true;
    }

    /// <summary>By the name of its track.</summary>
    public bool BindModelByName(string kTrackName, SceneObject? kModelRoot) =>
        m_tNameToIndex.TryGetValue(kTrackName, out int index) && BindModel(index, kModelRoot);

    /// <summary>Lets a model go where it stands, in the scene that it came from.</summary>
    public void UnbindModel(int iSlotIndex) {
        if ((uint)iSlotIndex >= (uint)m_kBoundModels.Length || m_kBoundModels[iSlotIndex] is not { } model) return;
        if (m_kDirector.Alive() && m_kDynamicTracks[iSlotIndex] is { } track) m_kDirector.SetTarget(track.Name, null);
        if (switched[iSlotIndex] is { Part: { } part, Active: var active } && part.Alive()) part.Active = active;
        switched[iSlotIndex] = default;
        if (model.Alive()) {
            model.Transform.SetParent(null);
            if (homes[iSlotIndex] is { IsLoaded: true } home) model.Scene = home;
        }
        m_kBoundModels[iSlotIndex] = null;
    }

    /// <summary>Lets all models go, and ends all effects.</summary>
    public void UnbindAll() {
        for (int i = 0; i < m_kBoundModels.Length; i++) UnbindModel(i);
        for (int i = 0; i < m_kBoundGfxHandles.Length; i++) for (int j = 0; j < m_kBoundGfxHandles[i].Length; j++) _unbindGfx(i, j);
    }

    // ---- places ----

    public Transform? GetSlotGenderTrans(int slotIndex) =>
        (uint)slotIndex < (uint)m_kSlotBindings.Count && m_kSlotBindings[slotIndex].kSlot is { } slot && slot.Alive() ? slot : null;

    public Vector3 GetSlotWorldPosition(int iSlotIndex) => GetSlotGenderTrans(iSlotIndex)?.Position ?? default;

    public Quaternion GetSlotWorldRotation(int iSlotIndex) => GetSlotGenderTrans(iSlotIndex)?.Rotation ?? Quaternion.Identity;

    static void Attach(Transform what, Transform slot) {
        what.SetParent(slot, keepWorldPose: false);
        (what.LocalPosition, what.LocalRotation) = (default, Quaternion.Identity);
    }

    // ---- effects ----

    void _loadGfxSlots() {
        m_kBoundGfxHandles = new long[m_kGfxSlotBindings.Count][];
        boundGfxNumbers = new int[m_kGfxSlotBindings.Count][];
        for (int i = 0; i < m_kGfxSlotBindings.Count; i++) {
            var templates = m_kGfxSlotBindings[i].kGfxPrefabs;
            m_kBoundGfxHandles[i] = new long[templates.Count];
            Array.Fill(m_kBoundGfxHandles[i], -1);
            boundGfxNumbers[i] = new int[templates.Count];
            for (int j = 0; j < templates.Count; j++) {
                if (!templates[j].Alive()) continue;
                _bindGfx(i, j, templates[j].Name.ToLowerInvariant() + ".prefab", (int)RD_GfxManager.Instance.m_eGfxLevel);
            }
        }
    }

    void _bindGfx(int iSlotIndex, int iGfxIndex, string kGfxName, int iLevel) {
        _unbindGfx(iSlotIndex, iGfxIndex);
        var (handles, numbers) = (m_kBoundGfxHandles[iSlotIndex], boundGfxNumbers[iSlotIndex]);
        handles[iGfxIndex] = RD_Utils.AllocGfx(kGfxName, (gfx, handle) => {
            if (!gfx.Alive()) { handles[iGfxIndex] = -1; return; }          // the log says why
            if (!this.Alive() || handles[iGfxIndex] != handle) return;
            if (m_kGfxSlotBindings[iSlotIndex].kSlot is { } slot && slot.Alive()) Attach(gfx.Transform, slot);
            gfx.Active(false);
            numbers[iGfxIndex] = gfx.gfxHandleId;
        }, iLevel);
    }

    void _unbindGfx(int iSlotIndex, int iGfxIndex) {
        ref var handle = ref m_kBoundGfxHandles[iSlotIndex][iGfxIndex];
        ref int number = ref boundGfxNumbers[iSlotIndex][iGfxIndex];
        if (number > 0) RD_GfxManager.Instance.UnRegisterGfx(number);
        else if (handle > 0 && RD_RenderSetting.DeallocByID != null) RD_Utils.DeallocGfxHandle(handle);     // at the end of the program their pool goes first
        (handle, number) = (-1, 0);
    }
}
