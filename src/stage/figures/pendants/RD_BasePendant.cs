using Engine.Scenes;

namespace Game.Pendant;

/// <summary>Something that accompanies a figure. Its component names the pieces of its template for the scripts that move it.</summary>
public class RD_BasePendant : Component;
