/*
 * Builds icon files in memory, byte by byte, and checks which of their pictures SdlWindow.ReadIcon
 * picks.
 */
using Engine.Graphics;
using SDL;
using static SDL.SDL3;

namespace Engine.Tests;

public sealed unsafe class IconTests {
    // A plain bitmap as icons have it: no head of a file, twice as high, with a mask below.
    static byte[] Bitmap(int size, uint colour) {
        using var file = new MemoryStream();
        using var to = new BinaryWriter(file);
        // Ten numbers make the header of 40 bytes. The fourth packs two short ones: one plane and
        // 32 bits per pixel.
        foreach (int number in new[] { 40, size, size * 2, 1 | 32 << 16, 0, 0, 0, 0, 0, 0 }) to.Write(number);
        for (int i = 0; i < size * size; i++) to.Write(colour);
        // The mask has one bit per pixel, with rows filled up to four bytes: 64 bytes for size 16.
        to.Write(new byte[(size + 31) / 32 * 4 * size]);
        return file.ToArray();
    }

    static byte[] Icon(params (int Size, byte[] Picture)[] all) {
        using var file = new MemoryStream();
        using var to = new BinaryWriter(file);
        to.Write(1 << 16);
        to.Write((short)all.Length);
        // Pictures begin after 6 bytes of head and 16 per entry, so at 38 when there are two.
        int at = 6 + 16 * all.Length;
        foreach (var (size, picture) in all) {
            // Width and height have one byte each; 256 becomes 0, which the format reads as 256.
            foreach (int number in new[] { (byte)size | (byte)size << 8, 1 | 32 << 16, picture.Length, at }) to.Write(number);
            at += picture.Length;
        }
        foreach (var (_, picture) in all) to.Write(picture);
        return file.ToArray();
    }

    [Fact]
    public void The_largest_picture_of_an_icon_is_taken_in_either_form() {
        byte[] png = Png.Write([32, 255, 32, 255], 1, 1);
        // The larger picture is green in both files and the smaller one red. The second file calls
        // its PNG 256 wide although it has one pixel, so the choice goes by the entry.
        foreach (var (file, side) in new[] {
            (Icon((16, Bitmap(16, 0xFFFF0000)), (32, Bitmap(32, 0x8000FF00))), 32), (Icon((16, Bitmap(16, 0xFFFF0000)), (256, png)), 1)
        }) {
            var picture = SdlWindow.ReadIcon(file);
            Assert.True(picture != null, SDL_GetError());
            byte r, g, b, a;
            Assert.True(SDL_ReadSurfacePixel(picture, 0, 0, &r, &g, &b, &a));
            Assert.Equal((side, side, true), (picture->w, picture->h, g > r));
            SDL_DestroySurface(picture);
        }
    }
}
