using Engine;
using Engine.Scenes;
using Engine.UI;
using Vexmoor.GPUDrivenTerrain;

namespace Client.Showcase;

/// <summary>What test scenes have beside their terrain: a list of its kinds, and a button for how far one looks.</summary>
public sealed partial class TerrainSwitches : Component {
    [Stored] public SceneObject? Terrain { get; set; }
    [Stored] public SceneObject? Mesh { get; set; }

    bool isThere;

    // The list begins with who chooses the terrain, which is known as soon as it is there.
    protected override void OnUpdate() {
        if (isThere || Terrain is { Active: false }) return;
        isThere = true;
        var canvas = new SceneObject("Canvas").Add<Canvas>();
        canvas.ReferenceSize = new(1920, 1080);
        var panel = Pieces.Plate(canvas.Transform, Pieces.Panel, "Panel");
        panel.Rect.At(32, 32, 304, 208);
        Pieces.Text(panel.Transform, "Drawn by").Rect.At(24, 16, 256, 32);
        var kinds = Pieces.Control<DropDown>(panel.Transform).SceneObject.Add<ButtonSwitch>();
        ((UIRect)kinds.Transform).At(24, 56, 256, 48);
        (kinds.GPUDrivenTerrain, kinds.MeshTerrain) = (Terrain, Mesh);
        var button = Pieces.Control<Button>(panel.Transform, "Change the view");
        button.Rect().At(24, 120, 256, 48);
        button.SceneObject.Name = "Button";
        var view = Pieces.Text(panel.Transform, "");
        view.Rect.At(24, 172, 256, 28);
        view.SceneObject.Name = "TextView";
        SceneObject.Add<SwitchView>();
    }
}
