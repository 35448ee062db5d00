using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Stage;

// Values that one renderer has for itself, over those of its materials.
public static partial class RD_Utils {
    static ShaderValues? materialPropertyBlock;

    public static void SetIntPropertyBlock(Renderer? kRender, int iPropertyID, int fVal) {
        if (!kRender.Alive()) return;
        kRender.Values.SetInt(iPropertyID, fVal);
        GetMaterialPropertyBlock().CopyFrom(kRender.Values);
    }

    public static void SetFloatPropertyBlock(Renderer? kRender, int iPropertyID, float fVal) {
        if (!kRender.Alive()) return;
        kRender.Values.SetFloat(iPropertyID, fVal);
        GetMaterialPropertyBlock().CopyFrom(kRender.Values);
    }

    public static void SetColorPropertyBlock(Renderer? kRender, int iPropertyID, Colour colour) {
        if (!kRender.Alive()) return;
        kRender.Values.SetColour(iPropertyID, colour);
        GetMaterialPropertyBlock().CopyFrom(kRender.Values);
    }

    /// <summary>All that the renderer changed last has for itself, to be given to others like it: <c>other.Values.CopyFrom(…)</c>.</summary>
    public static ShaderValues GetMaterialPropertyBlock() =>
        materialPropertyBlock.Alive() ? materialPropertyBlock : materialPropertyBlock = new() { Name = "Shared" };
}
