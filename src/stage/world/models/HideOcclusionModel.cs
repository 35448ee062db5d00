using System.Numerics;
using Client.Base;
using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>Fades the models that stand between the camera and the player, and those that scripts want faded.</summary>
public sealed class HideOcclusionModel : Singleton<HideOcclusionModel> {
    const float m_fUpdateInterval = 0.1f;               // seconds between two looks
    const float m_fRaycastRadius = 0.35f;               // what is so near to the player hides nobody
    const float Slim = 0.12f;                           // half of what counts of the player: a post hides her, too
    const float Close = 0.8f;                           // what hangs so near to the camera fills half of the picture
    const float Step = 0.5f, Sole = 0.05f;              // over the player's feet: where a look for what they stand on begins, and what still counts as that
    const float Nothing = -1e6f;                        // a height below everything

    static readonly Vector3 BodyOffest = new(0, 2, 0);

    readonly List<CastHit> m_kHitBuffer = new(10);
    readonly List<Collider> m_kOverlapBuffer = new(5);
    readonly HashSet<SceneModelBinding> m_kCustomFadeObjSet = [], m_kTempHitObjSet = [];
    readonly List<SceneModelBinding> m_kTempRemoveList = [];
    readonly Dictionary<SceneModelBinding, OccludeEntry> m_kOccludeMap = [];
    bool m_kPrevOccludeFadeState, follows;
    double m_flastCheckOcclus;
    Transform? m_kPlayer;
    SceneModelBinding? floor;                           // what the player stands on: it stays below the feet
    RD_RenderEffectController? m_kRdEffectCtrl;

    public void OnLocalPlayerCreate() {
        (follows, m_flastCheckOcclus) = (true, 0);      // time may have begun anew
        m_kRdEffectCtrl = RD_RenderEffectController.Instance;
        m_kPlayer = LC_WorldManager.Instance.GetPlayer();
    }

    public void OnLocalPlayerRemove() {
        follows = false;
        (m_kRdEffectCtrl, m_kPlayer) = (null, null);
        ResetOccludeFade();
    }

    internal void ForgetScripts() {
        m_kCustomFadeObjSet.Clear();
        m_kTempHitObjSet.Clear();
    }

    /// <summary>Fades the model that a node belongs to, whether it hides somebody or not.</summary>
    public void AddFadeTrans(Transform node) { if (GetBindingFromTransform(node) is { } model) m_kCustomFadeObjSet.Add(model); }

    public void RemoveFadeTrans(Transform node) {
        if (GetBindingFromTransform(node) is not { } model) return;
        m_kCustomFadeObjSet.Remove(model);
        m_kTempHitObjSet.Remove(model);
    }

    /// <summary>Every frame.</summary>
    public void Update() {
        if (!follows) return;
        if (!m_kRdEffectCtrl.Alive()) m_kRdEffectCtrl = RD_RenderEffectController.Instance;
        if (m_kRdEffectCtrl is not { enableModelFade: true }) {
            if (m_kPrevOccludeFadeState) ResetOccludeFade();
            m_kPrevOccludeFadeState = false;
            return;
        }
        ForgetDestroyed();
        if (Time.Game - m_flastCheckOcclus > m_fUpdateInterval) {
            UpdateOccludeObj();
            m_flastCheckOcclus = Time.Game;
        }
        UpdateFadeIntansity();
        m_kPrevOccludeFadeState = true;
    }

    /// <summary>Looks anew who hides the player.</summary>
    public void UpdateOccludeObj() {
        UpdateRaycast();
        UpdateOccludeMap();
    }

    /// <summary>The chest of somebody; without one, a little above.</summary>
    public static Vector3 GetFocusPos(Transform player) => FindBody(player)?.Position ?? player.Position + BodyOffest;

    /// <summary>The model that a node belongs to.</summary>
    public static SceneModelBinding? GetBindingFromTransform(Transform? node) => node?.SceneObject.GetAbove<SceneModelBinding>(true);

    void UpdateRaycast() {
        if (m_kRdEffectCtrl is not { enableCheckOcclude: true }) return;
        m_kTempHitObjSet.Clear();
        if (!m_kPlayer.Alive() || LC_WorldManager.Instance.m_kMainCameraTr is not { } camera) return;
        Vector3 eye = camera.Position, way = GetFocusPos(m_kPlayer) - eye;
        float length = way.Length() - m_fRaycastRadius;
        if (length > 0) {
            // Also from the player's side: whoever looks out of a bush sees nothing of it that a ray would meet.
            Sweep(new(eye, way), length);
            Sweep(new(eye + Vector3.Normalize(way) * length, -way), length);
        }
        var down = new Ray(m_kPlayer.Position + new Vector3(0, Step, 0), -Vector3.UnitY);
        floor = Physics.RayCast(down, out var below, Step * 2, UT_Layer.MASK_SCENEOBJECT | UT_Layer.MASK_GROUND)
            ? GetBindingFromTransform(below.Collider!.Transform) : null;
        Around(eye, Slim, UT_Layer.MASK_SCENEOBJECT);
        Around(eye, Close, UT_Layer.MASK_OBSTRUCT);
    }

    // Lanterns that hang before the player, too.
    void Sweep(Ray path, float length) {
        int layers = UT_Layer.MASK_SCENEOBJECT | UT_Layer.MASK_OBSTRUCT;
        foreach (var hit in Physics.SweepAll(Probe.Sphere(Slim), path, length, layers, most: 10, into: m_kHitBuffer)) Hits(hit.Collider!);
    }

    void Around(Vector3 eye, float metres, int layers) {
        foreach (var around in Physics.Overlap(Probe.Sphere(metres), eye, layers, most: 5, into: m_kOverlapBuffer)) Hits(around);
    }

    void Hits(Collider collider) { if (GetBindingFromTransform(collider.Transform) is { } model) m_kTempHitObjSet.Add(model); }

    void UpdateOccludeMap() {
        foreach (var model in m_kCustomFadeObjSet) m_kTempHitObjSet.Add(model);
        foreach (var (model, entry) in m_kOccludeMap) {
            entry.m_bResuming |= !m_kTempHitObjSet.Contains(model);
            if (entry.m_bResuming && entry.m_fCurIntensity >= 1) m_kTempRemoveList.Add(model);
        }
        foreach (var model in m_kTempRemoveList) {
            m_kOccludeMap.Remove(model, out var entry);
            entry!.Push();
        }
        m_kTempRemoveList.Clear();
        foreach (var model in m_kTempHitObjSet) {
            if (!model.m_bEnableOcclusionFade) continue;
            if (m_kOccludeMap.TryGetValue(model, out var entry)) entry.m_bResuming = false;
            else if (OccludeEntry.Pop(model) is { } begun) m_kOccludeMap.Add(model, begun);
        }
    }

    void UpdateFadeIntansity() {
        float step = Time.Delta * m_kRdEffectCtrl!.occludeFadeSpeed;
        foreach (var (model, entry) in m_kOccludeMap) {
            float old = entry.m_fCurIntensity, target = model.m_bCustomFade ? model.m_fFadeIntansity : m_kRdEffectCtrl.occludeFadeIntansity;
            float now = entry.m_fCurIntensity = entry.m_bResuming ? MathF.Min(old + step, 1) : MathF.Max(target, old - step);
            float stays = model == floor && m_kPlayer.Alive() ? m_kPlayer.Position.Y + Sole : Nothing;
            if (Calc.Near(old, now) && Calc.Near(entry.Floor, stays)) continue;
            entry.Floor = stays;
            SetSeen(model, now > 0 || stays != Nothing);
            entry.UpdateIntensity();
        }
    }

    void ResetOccludeFade() {
        foreach (var (model, entry) in m_kOccludeMap) {
            if (model.Alive() && entry.m_fCurIntensity <= 0) SetSeen(model, true);
            entry.Push();
        }
        m_kOccludeMap.Clear();
    }

    // One whose number another model has got first is only drawn with nothing left of it.
    static void SetSeen(SceneModelBinding model, bool isSeen) {
        var manager = SceneStaticModelManager.Instance;
        if (manager.FindObjById(model.m_iId) == model.SceneObject)
            manager.SetRendererEnabled(model.m_iId, isSeen, SceneStaticModelManager.enum_EnableFlag.Occlusion);
    }

    void ForgetDestroyed() {
        foreach (var (model, entry) in m_kOccludeMap) {
            if (model.Alive()) continue;
            m_kTempRemoveList.Add(model);
            entry.Push();
        }
        foreach (var model in m_kTempRemoveList) m_kOccludeMap.Remove(model);
        m_kTempRemoveList.Clear();
        m_kTempHitObjSet.RemoveWhere(isGone);
        m_kCustomFadeObjSet.RemoveWhere(isGone);
    }

    static readonly Predicate<SceneModelBinding> isGone = static model => !model.Alive();

    static Transform? FindBody(Transform node) {
        if (node.Find(RD_VisibleBase.DBody) is { } child) return child;
        for (int i = 0; i < node.ChildCount; i++) if (FindBody(node.Child(i)) is { } below) return below;
        return null;
    }

    /// <summary>A model that is not quite there.</summary>
    sealed class OccludeEntry {
        const string m_kFadeKeyword = "_OCCLUDE_FADEHALF_ON";

        static readonly ValueName floorName = "_Occlude_Floor";
        static readonly Pool<OccludeEntry> m_kPool = new(static () => new());

        readonly List<Renderer> m_kRenderers = new(8);
        /// <summary>It comes back.</summary>
        public bool m_bResuming;
        /// <summary>1: all of it is seen.</summary>
        public float m_fCurIntensity = 1;
        /// <summary>What lies lower stays.</summary>
        public float Floor = Nothing;

        /// <summary>Begins to fade a model; none when nothing of it is seen.</summary>
        public static OccludeEntry? Pop(SceneModelBinding model) {
            var entry = m_kPool.Take();
            model.SceneObject.GetAllBelow(into: entry.m_kRenderers);
            entry.SetFadeKeywordEnable(true);
            if (entry.m_kRenderers.Count > 0) return entry;
            entry.Push();
            return null;
        }

        /// <summary>The model is there again as it was.</summary>
        public void Push() {
            (m_bResuming, m_fCurIntensity, Floor) = (false, 1, Nothing);
            SetFadeKeywordEnable(false);
            m_kRenderers.Clear();
            m_kPool.GiveBack(this);
        }

        public void UpdateIntensity() {
            foreach (var renderer in m_kRenderers) {
                if (!renderer.Alive()) continue;
                renderer.Values.SetFloat(RD_RenderEffectController.GlobalShaderKeyWords.OccludeFadeHalfIntansity, m_fCurIntensity);
                renderer.Values.SetFloat(floorName, Floor);
            }
        }

        // With the values of each renderer, so that others with the same material stay as they are.
        void SetFadeKeywordEnable(bool on) {
            UpdateIntensity();
            foreach (var renderer in m_kRenderers) if (renderer.Alive()) renderer.Values.SetKeyword(m_kFadeKeyword, on);
        }
    }
}
