using Engine.Scenes;

namespace Engine.UI;

/// <summary>Tells canvases that something below them came, went, moved in the tree, or is masked in another way.</summary>
static class CanvasTree {
    public static void Mark(Transform from, bool moved = false) {
        if (moved && from is UIRect top) top.IsTreeMarked = false;
        // What was switched off has told it, and being switched on tells it again; also what has just come into something switched off.
        if (!from.SceneObject.ActiveInTree || from.Parent is { SceneObject.ActiveInTree: false }) return;
        for (Transform? at = from; at != null; at = at.Parent) {
            if (at is UIRect rect) {
                if (rect.IsTreeMarked) return;
                rect.IsTreeMarked = true;
            }
            if (Canvas.On(at) is { } canvas) { canvas.Content.MarkTree(); return; }
        }
    }
}
