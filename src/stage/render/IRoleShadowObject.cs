using System.Numerics;
using Client.Base;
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

/// <summary>Draws the shadows of figures; they are not built yet.</summary>
public static class RoleShadowManager {
    /// <summary>Its place among the shadows, or -1.</summary>
    public static int AddTransform(IRoleShadowObject shadowObject) => StandIn.Answer(nameof(RoleShadowManager), -1);

    public static void RemoveTransform(IRoleShadowObject shadowObject) { }

    public static void UpdateAlpha(int index, float alpha) { }
}
