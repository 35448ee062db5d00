using Engine.UI;

namespace Client.UI;

/// <summary>Shows nothing, but pointers meet it.</summary>
public sealed class UIEmpty : Graphic {
    protected override void FillMesh(UIMesh mesh) { }
}
