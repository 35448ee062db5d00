using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Graphics;

namespace Client;

/// <summary>An upright mirror that looks along the X of its object: whoever stands before it, and what is behind them, in _Seen.</summary>
public sealed partial class LookingGlass : RD_MirrorCamera {
    /// <summary>What is to be seen in it.</summary>
    [Stored] public LayerMask Layers { get; set; } = -1;

    /// <summary>Whether the sky is behind that; else the glass has to know what is.</summary>
    [Stored] public bool Sky { get; set; } = true;

    protected override (bool, MirrorQuality, LayerMask, float) Wanted => (true, MirrorQuality.High, Layers, 1);
    protected override ValueName TextureName { get; } = "_Seen";
    protected override string CameraName => "Looking glass";
    protected override bool ShowsSky => Sky;

    protected override (Vector4, Vector4) Planes {
        get {
            var plane = new Vector4(Transform.Right, -Vector3.Dot(Transform.Right, Transform.Position));
            return (plane, plane);
        }
    }
}
