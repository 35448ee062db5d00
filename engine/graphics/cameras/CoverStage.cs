/*
 * Draws the images that Camera.Cover has put into the list, in the order they were added, and
 * empties the list in Finish, so each has to be added again for the next picture. The list belongs
 * to one stage, while material and values are shared by all.
 */
using Engine.Assets;

namespace Engine.Graphics;

/// <summary>Images that lie over the finished picture of a camera for one frame.</summary>
internal sealed class CoverStage : RenderPass {
    static readonly ValueName image = "_MainTex", colour = "_Color";
    static readonly ShaderValues values = new();
    static Material? material;

    public readonly List<(Texture? Image, Colour Colour, Rect Area)> Covers = [];

    public CoverStage() => Position = 990;

    protected internal override void Draw(RenderView view, CommandList commands) {
        if (!material.Alive()) material = new(Asset.BuiltIn<Shader>("Cover")) { Name = "Cover" };
        foreach (var cover in Covers) {
            values.SetTexture(image, cover.Image);
            values.SetColour(colour, cover.Colour);
            var place = Matrix4.Pose(new(cover.Area.X, cover.Area.Y, 0), Quaternion.Identity, new(cover.Area.Width, cover.Area.Height, 1));
            commands.Draw(BuiltInGraphics.Square, place, material, values: values);
        }
        // The values are static and would otherwise hold on to the last image.
        values.SetTexture(image, null);
    }

    protected internal override void Finish(RenderView view) => Covers.Clear();

    public static void Forget() => material = null;
}
