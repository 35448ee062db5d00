/*
 * Flips the process-wide settings of the ground between two views at each click of a button.
 * OnStart keeps the present settings through Remember, hooks the click and fixes three settings
 * that both views share. SwtichTerrainView sets the others by the parity of count, and OnDestroyed
 * puts back what was kept. The settings are functions, not values, so it is the functions that are
 * stored, replaced and restored.
 */
using Engine;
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
        // Has to come before the assignments below, or those would be what is put back at the end.
        putBack = Remember();
        (buttonView, textObj) = (Scene.FindObject("Button"), Scene.FindObject("TextView"));
        buttonView?.Get<Button>()?.Clicked.Add(SwtichTerrainView);
        Ground.EnableASTC = static () => false;
        Ground.RVTTextureFormat = static () => TextureFormat.Rgb565;
        Ground.EnableClipmapTextureArray = static () => false;
    }

    // The switches are those of the whole process: other scenes have their own view again.
    protected override void OnDestroyed() => putBack.Tell();

    /// <summary>
    /// Copies the functions without calling them, so the action brings back the same ones. A
    /// further setting changed by this component needs a line in both halves.
    /// </summary>
    static Action Remember() {
        var horizon = Ground.EnableHorizonViewRVT;
        var asMipmaps = Ground.EnableClipmapAsMipmaps;
        var mipmaps = Ground.EnableClipmapMipmaps;
        var density = Ground.ClipmapBasePixelsPerMeter;
        var size = Ground.ClipmapPatchSize;
        var levels = Ground.ClipmapMaxLevel;
        var limit = Ground.ClipmapScrollingPatchLimit;
        var far = Ground.EnableHorizonRVT;
        var farMipmaps = Ground.EnableHorizonMipmaps;
        var farDensity = Ground.HorizonRVTPixelsPerMeter;
        var farSize = Ground.HorizonRVTMaxSize;
        var packs = Ground.EnableASTC;
        var format = Ground.RVTTextureFormat;
        var array = Ground.EnableClipmapTextureArray;
        return () => {
            Ground.EnableHorizonViewRVT = horizon;
            Ground.EnableClipmapAsMipmaps = asMipmaps;
            Ground.EnableClipmapMipmaps = mipmaps;
            Ground.ClipmapBasePixelsPerMeter = density;
            Ground.ClipmapPatchSize = size;
            Ground.ClipmapMaxLevel = levels;
            Ground.ClipmapScrollingPatchLimit = limit;
            Ground.EnableHorizonRVT = far;
            Ground.EnableHorizonMipmaps = farMipmaps;
            Ground.HorizonRVTPixelsPerMeter = farDensity;
            Ground.HorizonRVTMaxSize = farSize;
            Ground.EnableASTC = packs;
            Ground.RVTTextureFormat = format;
            Ground.EnableClipmapTextureArray = array;
        };
    }

    public void SwtichTerrainView() {
        // The first click sees 0 and gives the quarter view, the second sees 1 and gives the
        // horizon. Each call has its own isHorizon, so functions set by an earlier click keep
        // their answer.
        bool isHorizon = count++ % 2 != 0;
        Ground.EnableHorizonViewRVT = Ground.EnableClipmapAsMipmaps = Ground.EnableHorizonRVT = () => isHorizon;
        Ground.EnableClipmapMipmaps = static () => false;
        Ground.ClipmapBasePixelsPerMeter = static () => 16;
        Ground.ClipmapPatchSize = () => isHorizon ? 12 : 24;
        Ground.ClipmapMaxLevel = () => isHorizon ? 4 : 1;
        Ground.ClipmapScrollingPatchLimit = () => isHorizon ? 0 : 4;
        // Only the horizon view sets these three; a click back to the quarter view leaves them as
        // they are.
        if (isHorizon) {
            Ground.EnableHorizonMipmaps = static () => true;
            Ground.HorizonRVTPixelsPerMeter = static () => 1;
            Ground.HorizonRVTMaxSize = static () => 4096;
        }
        if (textObj?.Get<Label>() is { } label) label.Text = isHorizon ? "HorizonView" : "QuarterView";
    }
}
