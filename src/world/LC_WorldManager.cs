using Engine.Graphics;
using Vexmoor.Base;

/// <summary>The world that the player is in. Only its camera is here yet.</summary>
public sealed class LC_WorldManager : SingletonBehaviour<LC_WorldManager> {
    Camera? mainCamera;

    /// <summary>The camera of the player; the scene's main one until another is set.</summary>
    public Camera? m_kMainCamera { get => mainCamera ?? Camera.Main; set => mainCamera = value; }
}
