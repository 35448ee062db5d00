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
    /// <summary>Of whoever casts it: a camera that leaves him out shows no shadow of him.</summary>
    int ShadowLayer() => GetShadowTransform()!.SceneObject.Layer;
    /// <summary>Its place among the shadows.</summary>
    void SetShadowIndex(int index);
}
