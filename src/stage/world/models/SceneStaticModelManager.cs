using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>The models of the scenes, by the numbers that scripts know them by. A model is seen while nobody has a reason to hide it.</summary>
public sealed class SceneStaticModelManager : Singleton<SceneStaticModelManager> {
    /// <summary>Who hides a model.</summary>
    [Flags]
    public enum enum_EnableFlag : uint { LuaLogic = 1, Occlusion = 2 }

    public const int SkyboxModelID = 7777777;

    /// <summary>Scripts hear of models that come and go.</summary>
    public Action<int>? OnModelRegister, OnModelUnRegister;

    readonly Dictionary<int, ISceneStaticModelBinding> m_kObjMap = [];
    readonly List<ISceneStaticModelBinding> late = [];  // their numbers were taken: those of the next scene may come before the last one goes
    readonly HashSet<Transform> m_kModelTransSet = [];
    readonly Dictionary<int, enum_EnableFlag> m_kHideMaskMap = [];
    readonly Dictionary<int, List<Renderer>> hidden = [];               // only those that were seen before
    HideOcclusionModel? m_kOcclusionModelHandler;
    Transform? m_kSkyboxModelTrans;

    public override bool Init() {
        m_kOcclusionModelHandler = HideOcclusionModel.Instance;
        m_kOcclusionModelHandler.Init();
        return base.Init();
    }

    public override void Uninit() {
        OnLocalPlayerRemove();
        OnModelRegister = OnModelUnRegister = null;
        base.Uninit();
    }

    public void Register(int id, ISceneStaticModelBinding binding) {
        if (!m_kObjMap.TryAdd(id, binding)) {
            Log.Error($"多个SceneNode注册同一个ID:{id} [Scene]{Scene.Active.Name} [1]{NameOf(m_kObjMap[id])}, [2]{NameOf(binding)}");
            late.Add(binding);
            return;
        }
        if (binding is Component component) m_kModelTransSet.Add(component.Transform);
        if (binding is SceneModelBinding { m_kModelType: SceneModelType.SkyboxForRoll } sky) {
            m_kSkyboxModelTrans = sky.Transform;
            MoveSky();
        }
        OnModelRegister.Tell(id);
    }

    /// <summary>The number is free again, whoever gives it back.</summary>
    public void UnRegister(int id) {
        if (m_kObjMap.Remove(id, out var binding) && binding is Component component) {
            m_kModelTransSet.Remove(component.Transform);
            if (m_kSkyboxModelTrans == component.Transform) m_kSkyboxModelTrans = null;
        }
        if (m_kHideMaskMap.Remove(id)) Show(id);
        OnModelUnRegister.Tell(id);
    }

    /// <summary>A model goes. If it had a number, which may have been changed meanwhile, one that came too late for that gets it.</summary>
    internal void Leave(ISceneStaticModelBinding model) {
        int id = model.ModelId;
        foreach (var (number, known) in m_kObjMap) if (known == model) id = number;
        bool wasOwn = m_kObjMap.GetValueOrDefault(id) == model;
        late.Remove(model);
        if (id < 1) return;
        UnRegister(id);
        for (int i = 0; wasOwn && i < late.Count; i++) {
            if (late[i].ModelId != id) continue;
            var next = late[i];
            late.RemoveAt(i);
            Register(id, next);
            break;
        }
    }

    /// <summary>The scripts end: what they have hidden or faded is seen again, and nobody is followed.</summary>
    internal void ForgetScripts() {
        foreach (int id in m_kHideMaskMap.Keys.ToArray()) SetRendererEnabled(id, true, enum_EnableFlag.LuaLogic);
        OnLocalPlayerRemove();
        m_kOcclusionModelHandler?.ForgetScripts();
    }

    public bool IsExist(int id) => m_kObjMap.ContainsKey(id);

    public SceneObject? FindObjById(int id) => Find(id)?.SceneObject;

    /// <summary>Whether it is the node of a model that scripts know.</summary>
    public bool IsBindingModelTrans(Transform node) => m_kModelTransSet.Contains(node);

    /// <summary>Tells of all that are there, for who listens late.</summary>
    public void ExecRegisteredModelHandler() {
        if (OnModelRegister == null) return;
        foreach (int id in m_kObjMap.Keys.ToArray()) if (IsExist(id)) OnModelRegister.Tell(id);
    }

    public void PlayGPUSkiningAnim(int id, string clipName) => (Find(id) as GPUSkinningPlayerMonoWithBinding)?.Play(clipName, 0, 1);

    /// <summary>Fades a model, or lets it come back.</summary>
    public void ModelFade(int id, bool fadeOut) {
        if (Find(id) is not { } model || m_kOcclusionModelHandler == null) return;
        if (fadeOut) m_kOcclusionModelHandler.AddFadeTrans(model.Transform); else m_kOcclusionModelHandler.RemoveFadeTrans(model.Transform);
    }

    /// <summary>Adds a reason to hide a model, or takes it away.</summary>
    public void SetRendererEnabled(int id, bool enable, enum_EnableFlag reason) {
        var old = m_kHideMaskMap.GetValueOrDefault(id);
        var now = m_kHideMaskMap[id] = enable ? old & ~reason : old | reason;
        if (now == 0) Show(id); else if (!hidden.ContainsKey(id)) Hide(id);         // also one that wasn't there yet the last time
    }

    public void SetColiderEnabled(int id, bool enable) {
        if (Find(id) is { } model) foreach (var collider in model.SceneObject.GetAllBelow<Collider>()) collider.Enabled = enable;
    }

    public void LateUpdate() {
        m_kOcclusionModelHandler?.Update();
        MoveSky();
    }

    public void OnLocalPlayerCreate() => m_kOcclusionModelHandler?.OnLocalPlayerCreate();

    public void OnLocalPlayerRemove() => m_kOcclusionModelHandler?.OnLocalPlayerRemove();

    Component? Find(int id) => m_kObjMap.GetValueOrDefault(id) is Component component && component.Alive() ? component : null;

    void Hide(int id) {
        if (Find(id) is not { } model) return;
        var seen = model.SceneObject.GetAllBelow<Renderer>();
        seen.RemoveAll(static renderer => !renderer.Enabled);
        foreach (var renderer in seen) renderer.Enabled = false;
        hidden[id] = seen;
    }

    void Show(int id) {
        if (!hidden.Remove(id, out var renderers)) return;
        foreach (var renderer in renderers) if (renderer.Alive()) renderer.Enabled = true;
    }

    void MoveSky() {
        if (m_kSkyboxModelTrans.Alive() && LC_WorldManager.Instance.m_kMainCameraTr is { } camera) m_kSkyboxModelTrans.Position = camera.Position;
    }

    static string NameOf(ISceneStaticModelBinding binding) => (binding as Component)?.SceneObject.Name ?? "null";
}
