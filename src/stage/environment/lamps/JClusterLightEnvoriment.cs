using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>The light without a lamp, for shaders that read the lamps of clusters.</summary>
public sealed partial class JClusterLightEnvoriment : Component {
    static readonly ValueName _AmbientColorID = "_TQCAmbientColor";

    [Stored] public Colour ambientColor = new(120 / 255f, 120 / 255f, 120 / 255f);

    protected override void OnUpdate() => ShaderValues.Global.SetColour(_AmbientColorID, ambientColor);

    /// <summary>Its light goes with it.</summary>
    protected override void OnDisabled() => ShaderValues.Global.SetColour(_AmbientColorID, Colour.Black);
}
