using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;
using Ground = Vexmoor.GPUDrivenTerrain.GPUDrivenTerrainBase;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>Switches the baked ground of a test scene between a camera that looks down and one that looks to the horizon.</summary>
public sealed class SwitchView : Component {
    public SceneObject? buttonView, textObj;
    public int count;
    Action? putBack;

    protected override void OnStart() {
        count = 0;
        putBack = Remember();
        (buttonView, textObj) = (Scene.FindObject("Button"), Scene.FindObject("TextView"));
        buttonView?.Get<Button>()?.Clicked.Add(SwtichTerrainView);
        Ground.EnableASTC = static () => false;
        Ground.RVTTextureFormat = static () => TextureFormat.Rgb565;
        Ground.EnableClipmapTextureArray = static () => false;
    }

    // The switches are those of the whole process: other scenes have their own view again.
    protected override void OnDestroyed() => putBack?.Invoke();

    static Action Remember() {
        var (horizon, asMipmaps, far, mipmaps, farMipmaps) = (Ground.EnableHorizonViewRVT, Ground.EnableClipmapAsMipmaps, Ground.EnableHorizonRVT, Ground.EnableClipmapMipmaps, Ground.EnableHorizonMipmaps);
        var (density, size, levels, limit, farDensity, farSize) = (Ground.ClipmapBasePixelsPerMeter, Ground.ClipmapPatchSize, Ground.ClipmapMaxLevel, Ground.ClipmapScrollingPatchLimit, Ground.HorizonRVTPixelsPerMeter, Ground.HorizonRVTMaxSize);
        var (packs, format, array) = (Ground.EnableASTC, Ground.RVTTextureFormat, Ground.EnableClipmapTextureArray);
        return () => {
            (Ground.EnableHorizonViewRVT, Ground.EnableClipmapAsMipmaps, Ground.EnableHorizonRVT, Ground.EnableClipmapMipmaps, Ground.EnableHorizonMipmaps) = (horizon, asMipmaps, far, mipmaps, farMipmaps);
            (Ground.ClipmapBasePixelsPerMeter, Ground.ClipmapPatchSize, Ground.ClipmapMaxLevel, Ground.ClipmapScrollingPatchLimit, Ground.HorizonRVTPixelsPerMeter, Ground.HorizonRVTMaxSize) = (density, size, levels, limit, farDensity, farSize);
            (Ground.EnableASTC, Ground.RVTTextureFormat, Ground.EnableClipmapTextureArray) = (packs, format, array);
        };
    }

    public void SwtichTerrainView() {
        bool isHorizon = count++ % 2 != 0;
        Ground.EnableHorizonViewRVT = Ground.EnableClipmapAsMipmaps = Ground.EnableHorizonRVT = () => isHorizon;
        Ground.EnableClipmapMipmaps = static () => false;
        Ground.ClipmapBasePixelsPerMeter = static () => 16;
        Ground.ClipmapPatchSize = () => isHorizon ? 12 : 24;
        Ground.ClipmapMaxLevel = () => isHorizon ? 4 : 1;
        Ground.ClipmapScrollingPatchLimit = () => isHorizon ? 0 : 4;
        if (isHorizon) {
            Ground.EnableHorizonMipmaps = static () => true;
            Ground.HorizonRVTPixelsPerMeter = static () => 1;
            Ground.HorizonRVTMaxSize = static () => 4096;
        }
        if (textObj?.Get<Label>() is { } label) label.Text = isHorizon ? "HorizonView" : "QuarterView";
    }
}
