using System.Numerics;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Something whose soft shadow is drawn together with those of all others.</summary>
public interface IRoleShadowObject {
    Vector3 ShadowPosition { get; }
    Vector3 ShadowScale { get; }
    Vector3 ShadowEularAngles { get; }
    Quaternion ShadowRotation { get; }
    float ShadowAlpha { get; }
    /// <summary>The shadow lies under it.</summary>
    Transform? GetShadowTransform();
    /// <summary>Its place among the shadows, -1 without one.</summary>
    void SetShadowIndex(int index);
}
