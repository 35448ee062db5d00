using System.Numerics;
using Engine;

namespace Client.Hud;

/// <summary>Something to write on over a head. It gives way by itself, so that a name beside somebody who speaks stays.</summary>
sealed partial class PlateSign(HUDBaseHelper.CellIndexRecorder ground, HUDBaseHelper.CellIndexRecorder text) : IGivesWay, IRenewed {
    /// <summary>Its room around the anchor: left, bottom, right, top. None while nothing stands there.</summary>
    public Vector4 Extent;

    public float Shown { get; set; }
    public float Wanted { get; set; }
    public float Rest { get; set; }
    public bool IsBehindWall { get; set; }
    public CanvasWay Way { get; set; }

    public partial void Renew();

    public bool IsThere => Extent != default;
    public bool Has(HUDBaseHelper.CellIndexRecorder? cell) => cell == ground || cell == text;
}
