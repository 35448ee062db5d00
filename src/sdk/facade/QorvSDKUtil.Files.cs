using System.Runtime.InteropServices;
using Client.Base;
using Engine;

namespace Client.Sdk;

// Files of the platform's library, and work on files that the platform does.
public sealed partial class QorvSDKUtil {
    /// <summary>Hears what the library says: UTF-8 bytes that belong to it.</summary>
    public delegate void ReadByteDelegate(nint message, int iSize);

    /// <summary>A file that was sent to the library, or came with the program; none when it isn't there or is empty.</summary>
    public static byte[]? ReadBytesFromNative(string fileName) {
        int length = NativeLib.ReadBytesFromNative(fileName, out nint buffer);
        if (length < 1) return null;
        byte[] bytes = new byte[length];
        Marshal.Copy(buffer, bytes, 0, length);
        NativeLib.FreeNativeMemory(buffer);
        return bytes;
    }

    /// <summary>The same in the library's own memory, which goes back with <see cref="FreeNativeMemory"/>.</summary>
    public static int ReadBytesFromNative(string fileName, out nint buffer) => NativeLib.ReadBytesFromNative(fileName, out buffer);
    public static void FreeNativeMemory(nint buffer) => NativeLib.FreeNativeMemory(buffer);
    public static int NativeReadReadAssetsBytes(string file, out nint buffer) => NativeLib.NativeReadReadAssetsBytes(file, out buffer);
    public static void NativeReadReleaseBytes(nint buffer) => NativeLib.FreeNativeMemory(buffer);
    public static void SendBytesToNative(byte[] bytes, int size, string fileName, int offset) => NativeLib.SendBytesToNative(bytes, size, fileName, offset);
    public static void InitHostDelegate(ReadByteDelegate log) => NativeLib.InitHostDelegate(log);
    public static void HelloNativeToHost(string msg) => NativeLib.HelloNativeToHost(msg);

    /// <summary>Keeps bytes in a file of the library, from the offset on.</summary>
    public void SaveFileToLocalExternal(byte[] fileData, string fileName, int offset) {
        Log.Info("[QorvSDKUtil] do save file to local");
        SendBytesToNative(fileData, fileData.Length, fileName, offset);
    }

    /// <summary>Keeps bytes in a file of the library.</summary>
    public void SaveFileToExternalStorage(byte[] fileData, string fileName) {
        Log.Info("[QorvSDKUtil] do save file");
        SendBytesToNative(fileData, fileData.Length, fileName, 0);
    }

    // ---- by the platform; false at once without it

    public static void ReqDownFile(string url, string savePath, string hash, Action<float, float>? progressCallback, Action<bool>? callback) {
        if (TryGetProxy() is { } proxy) proxy.ReqStartDownFile(url, savePath, hash, progressCallback, callback); else callback.Answer(false);
    }

    public static void StartVerifyZipFile(string filePath, string hash, Action<bool>? callback) {
        if (TryGetProxy() is { } proxy) proxy.VerifyZipFile(filePath, hash, callback); else callback.Answer(false);
    }

    public static void StartReqUnzipFile(string savePath, string zipPath, Action<bool>? callback) {
        if (TryGetProxy() is { } proxy) proxy.ReqUnzipFile(savePath, zipPath, callback); else callback.Answer(false);
    }

    /// <summary>Whether there is room for so many megabytes.</summary>
    public bool CheckFreeDisk(int size) => TryGetProxy()?.CheckFreeDisk(size) ?? false;

    /// <summary>For developers: says in the log what is missing for a download.</summary>
    public static void TestCheck() {
        if (Instance.CheckStoragePermission()) Log.Info("[QorvSDKUtil] has permission");
        else {
            Log.Info("[QorvSDKUtil] no permission");
            Instance.ReqStoragePermission();
        }
        if (!Instance.CheckFreeDisk(30)) LogError("[QorvSDKUtil] disk is full", true);
    }
}
