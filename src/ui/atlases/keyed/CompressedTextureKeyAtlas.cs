/*
 * Gives keys to a compressed atlas that it makes itself and disposes of together with itself, and
 * can lay a background of equal tiles over the whole texture. The tiles cover whatever is there
 * already, so the background has to come before the pictures.
 */
using Engine;
using Engine.Graphics;

namespace Client.UI;

/// <summary>Keys for an atlas that stays compressed.</summary>
public sealed class CompressedTextureKeyAtlas<T>(string name, BOX_PACKER_TYPE boxPackerType)
    : DynamicKeyAtlas<T>(new CompressedTextureAtlas(name, boxPackerType), true) where T : notnull {
    /// <summary>Fills the whole texture with a square tile, which shows where no picture lies.</summary>
    public void ClearWithTexture(Texture2D? backGround) {
        const string tag = "[CompressedTextureAtlas] ClearWithTexture: ";
        if (!backGround.Alive() || atlas.atlas is not { } target) {
            Log.Error(tag + "Input Texture Is Null");
            return;
        }
        int side = backGround.Width;
        if (backGround.Format != target.Format) Log.Error($"{tag}Incorrect Format Src: {backGround.Format}  Target: {target.Format}");
        else if (backGround.Height != side || target.Width % side != 0)
            Log.Error($"{tag}Invalid Texture Size With Height: {backGround.Height} Width: {side} , TargetSize: {target.Width}");
        else {
            using var commands = CommandList.Take("Background of an atlas");
            // A target 1024 wide and a tile of 256 give columns at x = 0, 256, 512 and 768; a
            // width of 1000 would leave 232 over and is refused above.
            for (int x = 0; x < target.Width; x += side)
                for (int y = 0; y < target.Height; y += side) commands.Copy(backGround, new(0, 0, side, side), target, x, y);
            commands.Run();
        }
    }
}
