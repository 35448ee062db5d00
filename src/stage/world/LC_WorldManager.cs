using Client;
using Client.Base;
using Engine.Graphics;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>The world that the player is in. Only its camera and its nodes are here yet.</summary>
public sealed class LC_WorldManager : SingletonBehaviour<LC_WorldManager> {
    Camera? mainCamera;
    Transform? poolNode, gfxNode;

    /// <summary>The camera of the player; the scene's main one until another is set.</summary>
    public Camera? m_kMainCamera { get => mainCamera ?? Camera.Main; set => mainCamera = value; }

    public Transform? m_kMainCameraTr => m_kMainCamera?.Transform;

    /// <summary>Idle objects of the pools hang below it.</summary>
    public Transform m_kPoolNode => poolNode ??= new SceneObject("PoolNode", Transform).Transform;

    /// <summary>Effects hang below it.</summary>
    public Transform m_kGfxNode => gfxNode ??= new SceneObject("GfxNode", Transform).Transform;

    /// <summary>Where the player is.</summary>
    public Transform? GetPlayer() => StandIn.Answer<Transform?>("The player in the world", null);

    public void UnInit() => mainCamera = null;
}
