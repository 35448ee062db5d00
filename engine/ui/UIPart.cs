/*
 * Ties the UI's static services to the engine: Start hooks their work into the stages of the frame
 * loop and into pointer input, and Stop makes them forget the state they keep.
 */
using Engine.Scenes;

namespace Engine.UI;

/// <summary>Starts the UI: pointer events, layout, meshes, and the canvases over all cameras.</summary>
internal sealed class UIPart : EnginePart {
    public override void Start() {
        BuiltInSprites.Start();
        Screen.Changed += CanvasStack.Fit;              // first: others go by the scale of their canvas
        PointerPart.Source = DevicePointers.Read;
        PointerPart.PanelAt = GuiPasses.Covers;
        // Pointers run last, so they meet canvases and boxes that are already fitted and laid out.
        FrameLoop.AddOwn(FrameStage.Input, static () => { CanvasStack.Fit(); LayoutPass.RunAll(); PointerPart.Run(); });
        FrameLoop.AddOwn(FrameStage.Requests, Gestures.Run);
        // The second layout takes in what ScrollView.FollowSizes has changed; only then are
        // graphics refilled, so they are filled for their final sizes.
        FrameLoop.AddOwn(FrameStage.Layout, static () => {
            CanvasStack.Fit();
            LayoutPass.RunAll();
            ScrollView.FollowSizes();
            LayoutPass.RunAll();
            Graphic.RefillMarked();
            CanvasStack.Follow();
        });
        FrameLoop.AddOwn(FrameStage.Render, CanvasStack.DrawOverlays);
        FrameLoop.AddOwn(FrameStage.Gui, GuiPasses.Run);
    }

    public override void Stop() {
        Gestures.Forget();
        PointerPart.Forget();
        GuiPasses.Forget();
        GuiPainter.Forget();
        Gui.Forget();
        GuiSkin.Forget();
        Pointer.Forget();
        CanvasStack.Forget();
        LayoutPass.Forget();
        ScrollView.Forget();
        Graphic.Forget();
        RawImage.ForgetHooks();
        Image.AtlasBound = null;
        LateAtlases.Forget();
    }
}
