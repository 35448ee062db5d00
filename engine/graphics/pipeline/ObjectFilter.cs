namespace Engine.Graphics;

/// <summary>Which objects are drawn, and how.</summary>
[Stored]
public sealed partial class ObjectFilter {
    /// <summary>Every pass with one of these tags is drawn; objects without one are not.</summary>
    public List<string> Tags = ["Forward"];
    /// <summary>The first queue.</summary>
    public int MinQueue = 0;
    /// <summary>The last queue. Opaque things have up to 2500.</summary>
    public int MaxQueue = 5000;
    /// <summary>The layers of their objects.</summary>
    public LayerMask Layers = -1;
    /// <summary>The second mask, which renderers have themselves.</summary>
    public uint RenderLayers = uint.MaxValue;
    /// <summary>As transparent objects need it.</summary>
    public bool BackToFront;
    /// <summary>Drawn instead of the objects' own passes.</summary>
    public Material? Material;
    /// <summary>The pass of that material.</summary>
    public int Pass;
    /// <summary>Instead of the state of the passes, in the words of shader files: "depth less-equal on, colour off".</summary>
    public string State = "";
}
