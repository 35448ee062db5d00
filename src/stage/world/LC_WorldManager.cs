using Client.Base;
using Client.Content;
using Client.Video;
using Engine;
using Engine.Cameras;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>The root of the world: where its cameras and its main nodes are, and who the player is. The scenes own what it names.</summary>
public sealed partial class LC_WorldManager : SingletonBehaviour<LC_WorldManager> {
    /// <summary>Hears each time that input in the world is blocked or free again.</summary>
    public delegate void OnBlockInputChanged(bool state);

    Camera? mainCamera, uiCamera;
    Transform? mainCameraTr, poolNode, gfxNode, audioNode, uiNode, hudNode, player;
    UIRect? hudRect;
    (Canvas Canvas, Camera Camera)? ownHud;
    CameraBrain? cameraBrain;
    OnBlockInputChanged? onBlockInputChanged;
    bool inited, inputBlocked;

    // ---- its places ----

    /// <summary>Idle objects of the pools hang below it.</summary>
    [Stored] public Transform? m_kPoolNode { get => Node(ref poolNode, "PoolNode"); set => poolNode = value; }
    /// <summary>Effects hang below it.</summary>
    [Stored] public Transform? m_kGfxNode { get => Node(ref gfxNode, "GfxNode"); set => gfxNode = value; }
    /// <summary>What is heard hangs below it.</summary>
    [Stored] public Transform? m_kAudioNode { get => Node(ref audioNode, "AudioNode"); set => audioNode = value; }
    /// <summary>Panels hang below it.</summary>
    [Stored] public Transform? m_kUINode { get => Node(ref uiNode, "UINode"); set => uiNode = value; }
    /// <summary>What hovers over the world hangs below it: a canvas that <see cref="m_kUICamera"/> sees.</summary>
    [Stored] public Transform? m_kUIHUDNode { get => hudNode.Alive() ? hudNode : OwnHud?.Canvas.Transform; set => hudNode = value; }
    /// <summary>How large that is; the same node, unless another is set.</summary>
    [Stored] public UIRect? m_kUIHUDRect { get => hudRect.Alive() ? hudRect : m_kUIHUDNode as UIRect; set => hudRect = value; }
    /// <summary>The pointers that scenes show hang below it.</summary>
    [Stored] public Transform? m_kCursorDisplayNode { get; set; }
    /// <summary>What panels show of people and things hangs below it.</summary>
    [Stored] public Transform? m_kModelDisplayNode { get; set; }

    // ---- its cameras ----

    /// <summary>The camera of the player; the scene's main one until another is set.</summary>
    [Stored] public Camera? m_kMainCamera { get => mainCamera.Alive() ? mainCamera : Camera.Main; set => mainCamera = value; }
    [Stored] public Transform? m_kMainCameraTr { get => mainCameraTr.Alive() ? mainCameraTr : m_kMainCamera?.Transform; set => mainCameraTr = value; }
    /// <summary>Draws what hovers over the world, after the world and before all panels.</summary>
    [Stored] public Camera? m_kUICamera { get => uiCamera.Alive() ? uiCamera : OwnHud?.Camera; set => uiCamera = value; }
    /// <summary>Draws what panels show of people and things, when they ask for it.</summary>
    [Stored] public Camera? m_kModelDisplayCamera { get; set; }
    /// <summary>The canvas whose size counts for all; it has its scaler in it.</summary>
    [Stored] public Canvas? m_kReferenceCanvas { get; set; }
    public Canvas? m_kReferenceCanvasScaler { get => m_kReferenceCanvas; set => m_kReferenceCanvas = value; }
    /// <summary>Pointers find panels by themselves; a game may keep here what it has for that.</summary>
    public Component? m_kUIEventSystem { get; set; }
    /// <summary>Shows the films of the scene.</summary>
    [Stored] public VD_VideoPlayer? m_kVideoPlayer { get; set; }

    /// <summary>Moves the player's camera, if that is one with virtual cameras.</summary>
    [Stored] public CameraBrain? m_kCameraBrain {
        get => cameraBrain.Alive() ? cameraBrain : cameraBrain = m_kMainCameraTr?.SceneObject.Get<CameraBrain>();
        set => cameraBrain = value;
    }

    /// <summary>What <see cref="m_kModelDisplayCamera"/> draws into, and the number of its load.</summary>
    internal RenderTexture? m_kModelDisplayTexture;
    internal long m_iModelDisplayTextureId;

    /// <summary>The scenery that comes as messages, while a scene with it is there.</summary>
    internal UM_SceneStreamManager? m_streamscene;

    /// <summary>Tells whether a key can have a meaning now; the input of the game sets it.</summary>
    internal Func<bool>? CanHandleInput;
    /// <summary>Ends whatever keys have begun; the input of the game sets it.</summary>
    internal Action? CancelAllProcessAction;

    public override void Init() {
        if (inited) {
            Log.Info("Repeat Init LC_WorldManager");
            return;
        }
        inited = true;
        if (m_kModelDisplayCamera.Alive()) m_kModelDisplayCamera.Enabled = false;
    }

    /// <summary>Every second frame.</summary>
    public void UpdateLogic() { if (GetPlayer() is { } here && m_streamscene.Alive()) m_streamscene.SetPlayerPos(here); }

    public void UnInit() {
        if (m_iModelDisplayTextureId == 0) return;
        NewResourceManager.Instance.DisposeHandle(m_iModelDisplayTextureId);
        (m_iModelDisplayTextureId, m_kModelDisplayTexture) = (0, null);
    }

    // ---- the player ----

    /// <summary>Where the player is; null while there is none.</summary>
    public Transform? GetPlayer() => player.Alive() ? player : null;

    public void SetPlayer(Transform? node) {
        player = node;
        SC_SceneStreamingParticleSystemController.SetPlayer(node);
        RD_GfxLodManager.Instance.SetPlayerTransform(node);
    }

    public void ClearPlayer() => SetPlayer(null);

    internal void SetStreamScene(UM_SceneStreamManager? manager) => m_streamscene = manager;

    // ---- whether keys reach the world ----

    /// <summary>There is one listener: the next takes its place.</summary>
    internal void AddListenerForBlockInputChanged(Action<bool> listener) => onBlockInputChanged = new(listener);

    /// <summary>Blocked, or keys have another meaning just now.</summary>
    public bool GetInputBlock() => inputBlocked || !CanHandleInput.Ask(true);

    /// <summary>Blocked by <see cref="SetInputBlock"/>, whatever else keys are for.</summary>
    internal bool RecoveryRawInputBlock => inputBlocked;

    public void SetInputBlock(bool state) {
        if (state != inputBlocked) {
            string asked = $"previousRaw={inputBlocked} requested={state} canHandle={CanHandleInput.Ask(false)}";
            Log.Warning($"[RecoveryInputTrace] kind=world-block frame={Time.Frame} {asked} caller={Environment.StackTrace}");
        }
        if (state && !GetInputBlock()) CancelAllProcessAction.Tell();
        inputBlocked = state;
        onBlockInputChanged.Each(one => one(state));
    }

    /// <summary>What scripts have blocked is free when they end: the next ones know nothing of it.</summary>
    internal void ForgetScripts() { if (inputBlocked) SetInputBlock(false); }

    // ---- what lies under a ray ----

    /// <summary>The nearest thing; empty when there is none.</summary>
    public static CastHit TryRayCast(Ray ray) {
        Physics.RayCast(ray, out var hit);
        return hit;
    }

    /// <summary>The ground; empty when there is none.</summary>
    public static CastHit TryGroundRayCast(Ray ray) {
        Physics.RayCast(ray, out var hit, layers: UT_Layer.MASK_GROUND);
        return hit;
    }

    // Made when there is neither, so also for whoever comes after a scene that had its own.
    (Canvas Canvas, Camera Camera)? OwnHud => ownHud ??= hudNode.Alive() || uiCamera.Alive() ? null : HudCanvas.Make(Transform);

    Transform Node(ref Transform? node, string name) => node.Alive() ? node : node = new SceneObject(name, Transform).Transform;
}
