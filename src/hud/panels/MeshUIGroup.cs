using System.Numerics;
using Client.Hud;
using Engine;
using Engine.Scenes;

namespace HUDUber;

/// <summary>A panel, and what it follows; where that was last, once it has gone.</summary>
sealed partial class MeshUIGroup : IGivesWay, IRenewed {
    public Transform? m_kRoot;
    public Panel m_kPanel = null!;
    public Vector3 m_kPrePos;

    // Of the last frame that has worked out its scale; 0: there was none.
    public float Distance, Scale;
    /// <summary>Less than 1 while it is behind a wall, or would lie under the interface or over names and faces.</summary>
    public float Shown { get; set; } = 1;
    /// <summary>The same of its marks, which don't give way to names and faces.</summary>
    public float MarksShown = 1;
    public float Wanted { get; set; } = 1;
    public float Rest { get; set; }
    public bool IsBehindWall { get; set; }
    public CanvasWay Way { get; set; }

    public partial void Renew();
}

/// <summary>How panels shrink with their distance from the player, and where they end.</summary>
public readonly record struct Hud3DDistanceConfig(float scaleMin, float scaleMax, float maxDisplayDist);
