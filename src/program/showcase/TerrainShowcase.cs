/*
 * Loads one terrain from its data file and lets scripts question and change it. OnStart points the
 * static centre of the terrain code at the camera and starts Load, which opens the files, reads
 * the data and registers it; once the terrain is made, Place hands it to the placed component, if
 * there is one. The script functions that touch the terrain go through Controller and do nothing,
 * or answer 0 or false, while it is null. OnDestroyed puts the static delegates back.
 */
using System.Collections;
using System.Numerics;
using Client.Scripts;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Format;
using Vexmoor;
using Vexmoor.Base;
using Vexmoor.CustomScene.Runtime;
using Vexmoor.GPUDrivenTerrain;

namespace Client.Showcase;

/// <summary>A terrain and nothing else, for scripts to fly over. They can ask how it is chosen and drawn, and change that.</summary>
public sealed partial class TerrainShowcase : SceneScripts {
    /// <summary>The name of the terrain's files.</summary>
    [Stored] public string Terrain { get; set; } = "";

    /// <summary>Inactive until then: it draws the terrain as one of the scene, with this shader and layers of its own.</summary>
    [Stored] public GPUDrivenTerrainComponent? Placed { get; set; }
    [Stored] public Shader? Surface { get; set; }

    readonly GPUDrivenTerrainCustomFormatManager terrains = new(false);
    /// <summary>
    /// Read while the object is being made, before OnStart or SwitchChooser replaces the static
    /// delegates, so that OnDestroyed can put back what was there.
    /// </summary>
    readonly Func<GPUComputeMode>? chosen = GPUDrivenTerrainBase.SelectedComputeMode;
    readonly Func<Vector3>? centre = GPUDrivenTerrainBase.CenterPositionDel;
    DataLayer? data;
    UnmanagedDataView view;
    readonly ShowcaseFiles files = new();

    /// <summary>
    /// The placed component's controller comes first; without one it is the first the manager has
    /// made, and null until there is such a terrain.
    /// </summary>
    GPUDrivenTerrainController? Controller =>
        Placed != null ? Placed.terrainController
        : terrains.componentControllerList.Count > 0 ? terrains.componentControllerList[0]
        : null;

    protected override void Prepare(LuaTable globals) {
        globals.Set<Action<string>>("ShowTerrain", what => {
            if (Controller is not { } controller) return;
            var shown = controller.renderParams;
            (shown.mipDebug, shown.patchDebug, shown.nodeDebug) = (what == "levels", what == "patches", what == "nodes");
            shown.nodeBoundsDebug = shown.patchBoundsDebug = what == "boxes";
            controller.ApplySettings();
            controller.terrainAsset.terrainMaterial!.SetKeyword("ENABLE_BAKE_DEBUG", what == "baked");
        });
        globals.Set<Action<float>>("StretchTerrain", tall => {
            if (Controller?.GetTerrainBase() is not { renderParams: { } shown } terrain) return;
            // Only the position is kept. Rotation and scale are set anew, so tall is absolute: 2
            // given twice still means twice the height, not four times.
            var place = shown.localToWorldTransform.C3;
            terrain.UpdateTerrainTransform(Matrix4.Pose(new(place.X, place.Y, place.Z), Quaternion.Identity, new(1, tall, 1)));
        });
        globals.Set<Action>("SwitchChooser", () => {
            if (Controller is not { } controller) return;
            // Any mode other than GPU leads to GPU. The delegate and the controller get the same
            // answer.
            var other = controller.computeMode == GPUComputeMode.GPU ? GPUComputeMode.CPUInstance : GPUComputeMode.GPU;
            GPUDrivenTerrainBase.SelectedComputeMode = () => other;     // over what the game has chosen
            controller.computeMode = other;
        });
        globals.Set<Action<bool>>("ShowAtlas", isShown =>
            (SceneObject.Get<GPUDrivenTerrainAtlasUIView>() ?? SceneObject.Add<GPUDrivenTerrainAtlasUIView>()).Enabled = isShown);
        // Rock and paths after a shower, and stones that one could touch.
        globals.Set<Action<bool>>("WetLayers", isWet => {
            if (Controller?.terrainAsset.terrainMaterial is not { } material) return;
            // Sixteen values, zero where none is given. When isWet is false all are zero, so
            // drying clears the arrays and doesn't bring back earlier values.
            float[] Of(params ReadOnlySpan<(int Layer, float Value)> values) {
                float[] all = new float[16];
                if (isWet) foreach (var (layer, value) in values) all[layer] = value;
                return all;
            }
            material.SetKeyword("_LAYER_SURFACE", isWet);
            material.SetFloats("_TerrainNormalScale", Of((4, 0.7f), (5, 1), (7, 1)));
            material.SetFloats("_TerrainSmoothness", Of((4, 0.3f), (7, 0.5f)));
            material.SetFloats("_TerrainHasMask", Of((5, 1)));
            material.SetFloats("_TerrainHeightAOEnd", Of((4, 0.7f), (5, 0.8f), (7, 0.7f)));
            GPUDrivenTerrainManager.Instance?.RefreshBakeOnce();
        });
        globals.Set<Func<bool>>("IsChosenByCard", () => Controller?.GetTerrainBase() is GPUDrivenTerrain);
        globals.Set<Func<float, float, float>>("GroundAt", GroundAt);
        globals.Set<Func<int>>("CountPatches", () => (Controller?.GetTerrainBase() as GPUDrivenTerrainCPUMock)?.VisiblePatches.Length ?? 0);
    }

    protected override void OnStart() {
        GPUDrivenTerrainBase.CenterPositionDel = static () => Camera.Main?.Transform.Position ?? default;
        StartRoutine(Load());
        base.OnStart();
    }

    IEnumerator Load() {
        yield return files.Open();
        view = ResMgr.Instance.LoadUnmanagedDataView(Terrain + ".vgdf");
        if (view.IsNull()) {
            Log.Error($"There is no terrain \"{Terrain}.vgdf\"");
            yield break;
        }
        // The file object is disposed at once, but the layer stays in data and the buffer in view
        // until OnDestroyed, which lets go of the layer first.
        using (var file = DataFile.FromUnmanagedBuffer(view.pointer, view.length, false)) data = file.GetDataLayer(0);
        terrains.RegisterGPUDrivenTerrainResources(Terrain, data.GetRootObject<GPUDrivenTerrainData>(), _ => Place());
    }

    void Place() {
        if (Placed == null || terrains.componentControllerList is not [{ } made, ..]) return;
        (Placed.terrainController.terrainAsset, Placed.terrainController.renderParams) = (made.terrainAsset, made.renderParams);
        if (Surface != null) made.terrainAsset.terrainMaterial!.Shader = Surface;
        // Comes last, so that the object wakes with its asset, parameters and shader in place.
        Placed.SceneObject.Active = true;
    }

    // In the world; 0 as long as there is no ground.
    float GroundAt(float x, float z) {
        if (Controller?.GetTerrainBase() is not { RenderParams: { } shown } terrain
            || terrain.GetTextureFromMaterial("_HeightMap") is not { IsReadable: true } heights) return 0;
        var (size, local) = (terrain.TerrainAsset.terrainSize, shown.localToWorldTransform.Inverse.Point(new(x, 0, z)));
        // The share of the size becomes a pixel, cut to a whole number and not blended: 250 of
        // 1000 on a map 513 wide is 0.25 * 512 = pixel 128. Red is the share of the full height,
        // and the way back to the world adds the stretch: 0.5 of 100, stretched by 2, lies 100
        // above the terrain's place.
        float part = heights.GetPixel((int)(local.X / size.X * (heights.Width - 1)), (int)(local.Z / size.Z * (heights.Height - 1))).R;
        return shown.localToWorldTransform.Point(new(local.X, part * size.Y, local.Z)).Y;
    }

    protected override void OnUpdate() {
        files.Update();
        base.OnUpdate();
        if (Placed == null) terrains.Update();
    }

    protected override void OnDestroyed() {
        base.OnDestroyed();
        (GPUDrivenTerrainBase.SelectedComputeMode, GPUDrivenTerrainBase.CenterPositionDel) = (chosen, centre);
        terrains.Dispose();
        data?.Dispose();
        if (!view.IsNull()) ResMgr.Instance.RecycleUnmanagedDataView(view);
        files.Close();
    }
}
