/*
 * Draws a box at each shadow that RoleShadowManager lists and, while RD_Utils.ShowGUILog is on,
 * shows their count and paths in a scrolled list; AutoStart puts it into the persistent scene.
 */
using System.Numerics;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Stage;

/// <summary>Lists all soft shadows over the picture, and frames them.</summary>
public sealed class RoleShadowDebuger : Component, IDebugShapes {
    Vector2 scroll;

    public static void AutoStart() => new SceneObject("RoleShadowDebuger") { Scene = Scene.Persistent }.Add<RoleShadowDebuger>();

    void IDebugShapes.DrawShapes() {
        foreach (var shadow in RoleShadowManager.Instance.GetOrderedShadowList())
            DebugDraw.Box(new(shadow.ShadowPosition(), new(0.5f)), new(0.3f, 0.5f, 1));
    }

    protected override void OnGui() {
        if (!RD_Utils.ShowGUILog) return;
        var all = RoleShadowManager.Instance.GetOrderedShadowList();
        Gui.Label($"RoleShadowDebuger\nTOTAL Count = {all.Count}");
        using var list = Gui.Scroll(ref scroll);
        // A shadow without a transform gets no row but still counts: if the second of three has
        // none, the rows are 0 and 2 under a total of 3.
        for (int i = 0; i < all.Count; i++) if (all[i].GetShadowTransform() is { } transform) Gui.Label($"{i}: {transform.Path}");
    }
}

/// <summary>Marks the object that a shadow follows.</summary>
public sealed class RoleShadowTransform : Component;
