using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.UI;

/// <summary>An atlas that pictures are drawn into, for whoever shows a part of a texture.</summary>
public class RenderTextureAtlas(string name, BOX_PACKER_TYPE boxPackerType) : DynamicAtlasBase<RenderTexture>(name, boxPackerType) {
    static readonly ValueName MVP = "_ImageMVP";
    static Material? drawTextureMaterial;

    public GpuDrawType drawType = GpuDrawType.Blit;

    /// <summary>Once, before anything is drawn: the shader that places a picture.</summary>
    public static void Init(Shader? shader) {
        drawTextureMaterial.DestroyNow();
        drawTextureMaterial = new(shader) { Name = "Into an atlas" };
    }

    /// <summary>Where a cell lies in the texture, 0 to 1; none for an unknown cell.</summary>
    public Rect? GetUvRect(int index) => AtlasPlaces.Uv(GetCell(index), width, height);

    protected override RenderTexture Make(int width, int height) {
        var made = new RenderTexture(width, height);
        using var commands = CommandList.Take("Empty atlas");
        commands.SetTarget(made);
        commands.ClearTarget(default(Colour));
        commands.Run();
        return made;
    }

    protected override bool CanTake(Texture texture) {
        if (drawType == GpuDrawType.Blit && !drawTextureMaterial.Alive()) throw new InvalidOperationException("未初始化，请通过 RenderTextureAtlas.Init() 完成初始化");
        return base.CanTake(texture);
    }

    public override bool Draw(int index, Texture? texture) {
        if (texture.Alive() && GetCell(index) is { } cell && (cell.Width != texture.Width || cell.Height != texture.Height))
            Log.Warning($"装箱矩形:{index}>{cell} 与绘制图片的大小 {texture.Width}*{texture.Height} 不一致");
        return base.Draw(index, texture);
    }

    protected override bool DrawTexture(Texture texture, RectInt cell) {
        if (drawType == GpuDrawType.CopyTextures) CommandList.Now.Copy(texture, new(0, 0, cell.Width, cell.Height), _atlas!, cell.X, cell.Y);
        else {
            // From the square of a blit to the cell.
            float left = 2f * cell.X / width - 1, bottom = 2f * cell.Y / height - 1;
            var place = Matrix4.Identity;
            (place[0, 0], place[0, 3]) = (2f * cell.Width / width, left);
            (place[1, 1], place[1, 3]) = (2f * cell.Height / height, bottom);
            drawTextureMaterial!.SetMatrix(MVP, place);
            CommandList.Now.Blit(texture, _atlas!, drawTextureMaterial);
        }
        return true;
    }
}

/// <summary>Places in atlases.</summary>
static class AtlasPlaces {
    public static Rect? Uv(RectInt? cell, int width, int height) =>
        cell is { } at && width > 0 ? new((float)at.X / width, (float)at.Y / height, (float)at.Width / width, (float)at.Height / height) : null;
}
