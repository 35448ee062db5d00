/*
 * Writes single shader values into a renderer's own value set, and does nothing for a renderer
 * that is null or no longer alive, so callers need no check of their own.
 */
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Stage;

// Values that one renderer has for itself, over those of its materials.
public static partial class RD_Utils {
    public static void SetIntPropertyBlock(Renderer? kRender, int iPropertyID, int fVal) { if (kRender.Alive()) kRender.Values.SetInt(iPropertyID, fVal); }

    public static void SetFloatPropertyBlock(Renderer? kRender, int iPropertyID, float fVal) { if (kRender.Alive()) kRender.Values.SetFloat(iPropertyID, fVal); }

    public static void SetColorPropertyBlock(Renderer? kRender, int iPropertyID, Colour colour) { if (kRender.Alive()) kRender.Values.SetColour(iPropertyID, colour); }
}
