using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Hud;

/// <summary>An object below the canvas of the HUD that shows one mesh, written anew as often as needed.</summary>
public sealed class MMeshGraphic {
    public SceneObject? gameObj;
    public Mesh? mesh;
    public MeshRenderer? meshRenderer;

    /// <summary>Lower depths lie nearer to the eye. Layer and order are those of the canvas.</summary>
    public MMeshGraphic(Transform parent, string name, Material? mat, int deepZ, int layerID) {
        gameObj = new(name, parent) { Layer = layerID };
        gameObj.Transform.SetLocalPose(new(0, 0, deepZ), Quaternion.Identity);
        mesh = new() { Name = name };
        meshRenderer = gameObj.Add<MeshRenderer>();
        (meshRenderer.Mesh, meshRenderer.Material, meshRenderer.Shadows, meshRenderer.TakesShadows) = (mesh, mat, ShadowMode.Off, false);
        if (parent.SceneObject.Get<Canvas>() is { } canvas) (meshRenderer.SortingLayer, meshRenderer.SortingOrder) = (canvas.SortingLayer, canvas.SortingOrder);
    }

    public void OnRelease() {
        gameObj.Destroy();
        mesh.Destroy();
        (gameObj, mesh, meshRenderer) = (null, null, null);
    }
}
