using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Scenes;
using Engine.UI;
using GlobalEvent;

namespace Client.Game;

/// <summary>Small things that scripts do with plain numbers. Objects that are missing or destroyed are left alone.</summary>
public static class LA_LuaFunction {
    const int qualityChange = 7, alertRise = 60, plateDrop = 36;

    /// <summary>Added to a point of the screen: it then counts from the middle, and stands a little above.</summary>
    public static Vector3 originOff => new(-Screen.Width / 2, -Screen.Height / 2 + alertRise, 0);

    /// <summary>A little below "originOff".</summary>
    public static Vector3 originOff2 => new(-Screen.Width / 2, -Screen.Height / 2 - plateDrop, 0);

    /// <summary>Puts an element of the UI above where a place in the world is seen.</summary>
    public static void SetMonsAlertPos(UIRect? rect, float x, float y, float z) {
        if (!rect.Alive()) return;
        var point = OnScreen(x, y, z);
        if (rect.FromScreen(new(point.X, point.Y + alertRise)) is { } at) rect.Position = rect.ToWorld(new(at, 0));
    }

    public static void GetNPCScreenPos(float x, float y, float z, out float screenX, out float screenY, out float screenZ) =>
        GetScreenPos(x, y, z, originOff2.X, originOff2.Y, originOff2.Z, out screenX, out screenY, out screenZ);

    public static void GetScreenPos(float x, float y, float z, float offX, float offY, float offZ, out float screenX, out float screenY, out float screenZ) {
        var point = OnScreen(x, y, z) + new Vector3(offX, offY, offZ);
        (screenX, screenY, screenZ) = (point.X, point.Y, point.Z);
    }

    static Vector3 OnScreen(float x, float y, float z) => LC_WorldManager.Instance.m_kMainCamera?.WorldToScreen(new(x, y, z)) ?? default;

    public static void SetComponentWorldEulerAngles(Component? component, float x, float y, float z) {
        if (component.Alive()) component.Transform.EulerAngles = new(x, y, z);
    }

    public static void SetComponentLocalEulerAngles(Component? component, float x, float y, float z) {
        if (component.Alive()) component.Transform.LocalEulerAngles = new(x, y, z);
    }

    public static void SetSceneNodeLocalEulerAngles(SceneObject? sceneNode, float x, float y, float z) {
        if (sceneNode.Alive()) sceneNode.Transform.LocalEulerAngles = new(x, y, z);
    }

    public static void SetComponentWorldPosition(Component? component, float x, float y, float z) {
        if (component.Alive()) component.Transform.Position = new(x, y, z);
    }

    public static void SetComponentLocalPosition(Component? component, float x, float y, float z) {
        if (component.Alive()) component.Transform.LocalPosition = new(x, y, z);
    }

    public static void SetSceneNodeLocalPosition(SceneObject? sceneNode, float x, float y, float z) {
        if (sceneNode.Alive()) sceneNode.Transform.LocalPosition = new(x, y, z);
    }

    public static void SetText(Label? label, string? text) {
        if (label.Alive()) label.Text = text ?? "";
    }

    public static void SetTMPText(Label? label, string? text) => SetText(label, text);

    /// <summary>Tells everyone that the picture quality has changed.</summary>
    public static void PostQualityChangeEvent() => GlobalEventManager.DispatchEvent(GlobalEventManager.GetReuseArg(qualityChange));
}
