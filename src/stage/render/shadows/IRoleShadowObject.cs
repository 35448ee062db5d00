using System.Numerics;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Somebody who may have a shadow of his own.</summary>
public interface IRoleShadowObject {
    Vector3 ShadowPosition();
    Vector3 ShadowScale();
    Vector3 ShadowEularAngles();
    Quaternion ShadowRotation();
    float ShadowAlpha();
    Transform? GetShadowTransform();
    /// <summary>Its place among the shadows.</summary>
    void SetShadowIndex(int index);
}
