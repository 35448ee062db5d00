using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>Switches the baked ground of a test scene between a camera that looks down and one that looks to the horizon.</summary>
public sealed class SwitchView : Component {
    public SceneObject? buttonView, textObj;
    public int count;

    protected override void OnStart() {
        count = 0;
        (buttonView, textObj) = (Scene.FindObject("Button"), Scene.FindObject("TextView"));
        buttonView?.Get<Button>()?.Clicked.Add(SwtichTerrainView);
        GPUDrivenTerrainBase.EnableASTC = static () => false;
        GPUDrivenTerrainBase.RVTTextureFormat = static () => TextureFormat.Rgb565;
        GPUDrivenTerrainBase.EnableClipmapTextureArray = static () => false;
    }

    public void SwtichTerrainView() {
        bool isHorizon = count++ % 2 != 0;
        GPUDrivenTerrainBase.EnableHorizonViewRVT = GPUDrivenTerrainBase.EnableClipmapAsMipmaps = GPUDrivenTerrainBase.EnableHorizonRVT = () => isHorizon;
        GPUDrivenTerrainBase.EnableClipmapMipmaps = static () => false;
        GPUDrivenTerrainBase.ClipmapBasePixelsPerMeter = static () => 16;
        GPUDrivenTerrainBase.ClipmapPatchSize = () => isHorizon ? 12 : 24;
        GPUDrivenTerrainBase.ClipmapMaxLevel = () => isHorizon ? 4 : 1;
        GPUDrivenTerrainBase.ClipmapScrollingPatchLimit = () => isHorizon ? 0 : 4;
        if (isHorizon) {
            GPUDrivenTerrainBase.EnableHorizonMipmaps = static () => true;
            GPUDrivenTerrainBase.HorizonRVTPixelsPerMeter = static () => 1;
            GPUDrivenTerrainBase.HorizonRVTMaxSize = static () => 4096;
        }
        if (textObj?.Get<Label>() is { } label) label.Text = isHorizon ? "HorizonView" : "QuarterView";
    }
}
