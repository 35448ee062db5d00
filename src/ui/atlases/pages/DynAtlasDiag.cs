/*
 * Logs how pictures reach atlases: the device once, at the first LogInitOnce, then a line for each
 * picture reported to LogAdd until the cap. DynAtlasDraw.Run and Texture2DAtlasBase.CanTake report
 * here. Both limits rest on static fields, so all atlases share them.
 */
using Engine;
using Engine.Graphics;

namespace Client.UI;

/// <summary>Tells of the first pictures that take a long way into an atlas, and what the device can do.</summary>
public static class DynAtlasDiag {
    const int Cap = 20;

    static int _lines;
    static bool _initDone;

    /// <summary>
    /// Only the first caller's format is logged; a later atlas with another format adds nothing.
    /// </summary>
    public static void LogInitOnce(TextureFormat atlasFormat) {
        if (_initDone) return;
        _initDone = true;
        int flags = DynAtlasCopyPolicy.DeviceFlags;
        string ways = flags == 0 ? "None" : "Basic, Copy3D, DifferentTypes, TextureToRT, RTToTexture";
        Log.Warning($"[DynAtlas] copy={flags} ({ways}) atlasFmt={atlasFormat} rtFmtOk={YN(Gpu.IsPresent)} "
            + $"gles={App.Device.GraphicsVersion} gpu={App.Device.GraphicsName}");
    }

    public static void LogAdd(Texture? texture, bool readable, string path, string result, int w, int h) {
        if (_lines > Cap) return;
        // Counts 0 to 19 pass and are logged, count 20 writes the notice instead, and from 21 on
        // the check above returns at once.
        if (_lines++ == Cap) {
            Log.Warning($"[DynAtlas] add log cap {Cap} reached, further lines suppressed");
            return;
        }
        string format = texture is Texture2D flat ? flat.Format.ToString() : texture?.GetType().Name ?? "null";
        Log.Warning($"[DynAtlas] add name={texture?.Name ?? "null"} fmt={format} readable={YN(readable)} size={w}x{h} path={path} result={result}");
    }

    public static string PathName(DynAtlasPath plan) => plan switch {
        DynAtlasPath.DirectCopy => "gpu-copy",
        DynAtlasPath.RtThenCopy => "rt-blit",
        DynAtlasPath.RtReadback => "rt-readback",
        DynAtlasPath.CpuGetPixels => "cpu-read",
        _ => "skip"
    };

    /// <summary>The kind of an error with the beginning of what it says.</summary>
    public static string ShortReason(Exception error) {
        // Cut at the first line break and at 80 characters, so that one error stays one short log
        // line; Math.Min keeps the range valid for shorter messages.
        string line = error.Message.Split('\n', 2)[0].TrimEnd('\r');
        return $"{error.GetType().Name}:{line[..Math.Min(80, line.Length)]}";
    }

    static string YN(bool flag) => flag ? "y" : "n";
}
