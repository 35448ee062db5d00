using Client.Base;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Client.Stage;

/// <summary>The canvas of what hovers over the world, between the picture of the world and the panels, and the camera that sees nothing else.</summary>
static class HudCanvas {
    const float Below = -20_000;                        // where no camera of the world looks

    /// <summary>Makes both below the root of the world.</summary>
    public static (Canvas Canvas, Camera Camera) Make(Transform root) {
        var eye = new SceneObject("UICamera", root).Add<Camera>();
        eye.Transform.Position = new(0, Below, 0);
        (eye.Orthographic, eye.HalfHeight, eye.Near, eye.Far, eye.Order) = (true, 540, 1, 200, 100);
        (eye.Clear, eye.Layers, eye.PostProcessing, eye.Shadows, eye.FullSize) = (CameraClear.Depth, UT_Layer.MASK_UI, false, false, true);
        var canvas = new SceneObject("HUDNode", root) { Layer = UT_Layer.ID_UI }.Add<Canvas>();
        (canvas.Mode, canvas.Camera, canvas.ReferenceSize) = (CanvasMode.Camera, eye, new(1296, 1080));
        return (canvas, eye);
    }
}
