using System.Runtime.InteropServices;
using Client.Game;
using Engine;
using Engine.Assets;
using Vexmoor.Base;

namespace Vexmoor;

/// <summary>Gives the fonts their characters that were drawn beforehand: a few before there is content, then all.</summary>
public static class VexaTMPEntrance {
    /// <summary>Those that the launcher itself needs.</summary>
    public static void LoadPatchTMPData() {
        const string name = CustomTMPConst.DataPatchShortName;
        if (LauncherAssetLoader.LoadAsset(name) is not TextAsset file) {
            Log.Error("[VexaTMPEntrance] LoadPatchTMPData error! textAsset is null, file: " + name);
            return;
        }
        byte[] bytes = file.Bytes;
        nint block = FileStreamNI.Alloc(bytes.Length);
        if (block == 0) {
            Log.Error($"[VexaTMPEntrance] Unable to allocate {bytes.Length} bytes for {name}.");
            return;
        }
        Marshal.Copy(bytes, 0, block, bytes.Length);
        Log.Info($"[VexaTMPEntrance] Successfully loaded patch TMP data. Size: {bytes.Length} bytes, File: {name}");
        VexaTMPUtility.OnCustomTMPDataLoaded(new UnmanagedDataView(block, bytes.Length), true);
    }

    /// <summary>All of them, read in place.</summary>
    public static void LoadMMapTMPData() => VexaTMPUtility.TryLoadCustomTMPDataInMMap();
}
