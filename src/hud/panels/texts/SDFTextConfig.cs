using Engine;
using Engine.Assets;
using Engine.Maths;

namespace HUDUber;

/// <summary>Outlines and shadows for the texts of panels, by name. Lengths are fractions of the margin around a letter.</summary>
public sealed partial class SDFTextConfig : Asset { [Stored] public List<SDF_Conifg> configList = []; }

[Stored]
public sealed partial class SDF_Conifg { public string cfgName = ""; public SDF_OutLine outline = new(); public SDF_Underlay underlay = new(); }

[Stored]
public sealed partial class SDF_OutLine { public Colour color; public float thickness, dilate; }

[Stored]
public sealed partial class SDF_Underlay { public Colour color; public float offsetX, offsetY, dilate, softness; }
