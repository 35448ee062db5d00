using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>
/// The light of a level, worked out when its content was made: when the sun reaches a place, how much of the sky is seen there,
/// and the lamps, in sets.
/// </summary>
public sealed partial class LevelLight : Asset {
    /// <summary>The names of the sets.</summary>
    [Stored] public List<string> sets = [];
    /// <summary>Of each set, for what moves.</summary>
    [Stored] public List<LightProbes?> lightProbes = [];
    /// <summary>Where the sun goes; see <see cref="SunWay"/>.</summary>
    [Stored] public List<Vector2> sun = [];
    [Stored] public LevelStreamingTerrainLightmapSets terrain;
}
