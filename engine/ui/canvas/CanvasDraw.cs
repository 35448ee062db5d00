using Engine.Graphics;

namespace Engine.UI;

/// <summary>One draw of a canvas: all triangles that share texture, material, mask and clip. Or a canvas below, which draws itself.</summary>
sealed class CanvasDraw {
    static readonly ValueName mainTexture = "_MainTex";

    public Canvas? Child;
    public Texture? Texture;
    public Material? Material;
    public MaskStep Step;
    public int Level, Mask, Clip;
    public bool IsHidden;
    public int Users, Length;                           // graphics in it, and indices that they take
    public readonly List<int> Triangles = [];           // when it was gathered; the mesh has them as they are now
    public readonly BoxList Boxes = new();

    readonly ShaderValues values = new();
    Texture? given;
    bool isShape;

    public void Begin() {
        (Child, Texture, Material, IsHidden, Users) = (null, null, null, false, 0);
        Triangles.Clear();
        Boxes.Clear();
    }

    public bool Fits(Texture? texture, Material material, MaskStep step, int mask, int clip) =>
        Material == material && Texture == texture && Step == step && Mask == mask && Clip == clip && Child == null;

    /// <summary>What the shader gets for this draw alone; none when the material has it all.</summary>
    public ShaderValues? Values {
        get {
            bool shape = Step is MaskStep.Raise or MaskStep.Lower;
            if (given != Texture) values.SetTexture(mainTexture, given = Texture);
            if (shape != isShape) values.SetKeyword("MASK_SHAPE", isShape = shape);
            return Texture == null && !shape ? null : values;
        }
    }
}
