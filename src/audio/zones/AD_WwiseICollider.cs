using Engine.Scenes;

namespace Client.Audio;

/// <summary>The shape of a zone: tells when the player comes in and goes out.</summary>
public interface AD_WwiseICollider {
    delegate void TriggerEnterHandler();
    delegate void TriggerExitHandler();

    /// <summary>Whom it looks at.</summary>
    SceneObject? player { get; }
    /// <summary>He is in it now.</summary>
    bool isPlayerInside { get; }

    event TriggerEnterHandler? triggerEnter;
    event TriggerExitHandler? triggerExit;
}
