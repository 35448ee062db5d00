using System.Numerics;
using Engine;

namespace Client.Stage;

/// <summary>The draw distance of one layer of the world.</summary>
public struct LayerSettings {
    public bool IsActive;
    /// <summary>Metres within which sectors are loaded.</summary>
    public float ViewRange;
    /// <summary>Counts instead, while a scene says so.</summary>
    public float? ViewRangeOverride;
    /// <summary>X times the range and Y metres more: beyond that, sectors go.</summary>
    public Vector2 UnloadScaleBias;
    public Func<object?, bool>? OverrideTestFunc;

    public readonly float GetViewRange() => ViewRangeOverride ?? ViewRange;
    public void ClearViewRangeOverride() => ViewRangeOverride = null;
}

/// <summary>A place round which the world is there.</summary>
public sealed class StreamingWorldView(bool isMainView) {
    const float LeastUnloadRange = 20;                  // of a view that sees nothing

    public bool IsMainView = isMainView;
    /// <summary>Where it is; at the origin without one.</summary>
    public Func<Vector3>? ViewPositionFunc;
    public float ViewRangeScale = 1;
    /// <summary>One for each layer.</summary>
    public LayerSettings[] LayerSettings = [];
    /// <summary>Where the world was last worked out for it; null makes that happen again.</summary>
    public Vector3? prevPosition;
    /// <summary>The scripts that have asked for it, if any have: it goes with them.</summary>
    internal ICanEnd? Owner;

    Vector3 lastPlace;

    public int NumLayers => LayerSettings.Length;

    /// <summary>Where it is now; where it was last while that can't be said.</summary>
    public Vector3 GetViewPosition() {
        if (ViewPositionFunc == null) return default;
        var place = ViewPositionFunc.Ask(lastPlace);
        return float.IsFinite(place.X + place.Y + place.Z) ? lastPlace = place : lastPlace;
    }

    public float GetLayerViewRange(int layerIdx) => NumLayers == 0 ? 0 : ViewRangeScale * Settings(layerIdx).GetViewRange();

    public float GetLayerUnloadRange(int layerIdx) {
        if (NumLayers == 0) return LeastUnloadRange;
        var more = Settings(layerIdx).UnloadScaleBias;
        return GetLayerViewRange(layerIdx) * more.X + more.Y;
    }

    public bool IsLayerActive(int layerIdx) => (uint)layerIdx < (uint)NumLayers && LayerSettings[layerIdx].IsActive;

    // The last one stands for all that aren't there.
    ref readonly LayerSettings Settings(int layerIdx) => ref LayerSettings[(uint)layerIdx < (uint)NumLayers ? layerIdx : NumLayers - 1];
}
