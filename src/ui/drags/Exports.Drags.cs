using Client.Scripts;

namespace Client.UI;

// What players pull out of its place.
[Export(typeof(Draggable), typeof(Draggable.DragMode), typeof(UI_Comm_Drag), typeof(PressDragButton), typeof(PressDragMovement),
    typeof(MouseFollowMovement), typeof(ExtendButton))]
[Export(typeof(UIDragButton), typeof(UIDragButton.DragType), typeof(UIClickPickButton), typeof(UIDragRoot), typeof(UIDragTrigger), typeof(UIEmpty))]
static partial class Exports;
