using System.Numerics;
using Engine;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>A part of the map with a look of its own: a box round its object that never turns.</summary>
public sealed partial class RD_PostProcessArea : Component {
    [Stored] public PostProcessAreaData data = new();
    /// <summary>By this number the game switches it on from afar.</summary>
    [Stored] public int triggerIndex = -1;
    /// <summary>One can walk into it.</summary>
    [Stored] public bool isUseArea = true;
    /// <summary>Metres along X and Z.</summary>
    [Stored] public Vector2 size = new(10);
    /// <summary>Only between two heights.</summary>
    [Stored] public bool isUseHeight;
    [Stored] public float height = 10;

    /// <summary>Its edge belongs to it.</summary>
    public bool IsInArea(Vector3 position) {
        if (!isUseArea) return false;
        var away = Vector3.Abs(position - Transform.Position);
        return away.X <= size.X / 2 && away.Z <= size.Y / 2 && (!isUseHeight || away.Y <= height / 2);
    }
}
