/*
 * Chooses a path for a picture and carries out those that need a texture in between. Plan asks
 * DynAtlasCopyPolicy, and Texture2DAtlasBase hands the result to Run unless it draws the picture
 * itself. Run ends in one log line, whether it worked or not.
 */
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.UI;

/// <summary>Brings a picture into an atlas by way of a texture in between.</summary>
public static class DynAtlasDraw {
    /// <summary>
    /// A source that is no Texture2D, such as a render texture, counts as format -1 and as not
    /// readable.
    /// </summary>
    public static DynAtlasPath Plan(Texture source, TextureFormat atlasFormat, out bool readable) {
        var flat = source as Texture2D;
        readable = flat is { IsReadable: true };
        return DynAtlasCopyPolicy.Decide(DynAtlasCopyPolicy.DeviceFlags, flat == null ? -1 : DynAtlasCopyPolicy.NumberOf(flat.Format),
            DynAtlasCopyPolicy.NumberOf(atlasFormat), readable, OperatingSystem.IsAndroid());
    }

    /// <summary>Scales it to the cell. What came of it stands in the log.</summary>
    public static bool Run(DynAtlasPath plan, bool readable, Texture source, Texture2D atlas, RectInt cell) {
        // This text is both logged and compared at the end: anything but "ok" makes Run return
        // false.
        string result = "ok";
        if (plan == DynAtlasPath.Skip) result = "fail:atlas-format-not-writable";
        else if (!Gpu.IsPresent) result = "fail:no-argb32-rt";
        else {
            // As large as the cell, so the blit does the scaling and the copy below can take the
            // whole of it.
            var drawn = RenderTexture.Rent(cell.Width, cell.Height);
            Texture2D? read = null;
            try {
                CommandList.Now.Blit(source, drawn);
                // For RtThenCopy this stays null, and the copy below takes the drawn texture
                // itself.
                if (plan != DynAtlasPath.RtThenCopy) read = Texture2D.CopyOf(drawn);
                CommandList.Now.Copy((Texture?)read ?? drawn, new(0, 0, cell.Width, cell.Height), atlas, cell.X, cell.Y);
            } catch (Exception e) { result = "fail:" + DynAtlasDiag.ShortReason(e); } finally {
                drawn.Return();
                read.DestroyNow();
            }
        }
        DynAtlasDiag.LogAdd(source, readable, DynAtlasDiag.PathName(plan), result, cell.Width, cell.Height);
        return result == "ok";
    }
}
