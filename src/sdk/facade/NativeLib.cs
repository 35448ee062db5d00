using System.Runtime.InteropServices;
using Client.Base;
using Engine;
using Engine.Assets;
using Vexmoor;
using Zk;

namespace Client.Sdk;

/// <summary>
/// The platform's library of bytes. It writes into one folder and reads there and from what came with the program. A buffer that
/// it hands out is its own until it is given back.
/// </summary>
static unsafe class NativeLib {
    /// <summary>Hears how far a download of the platform is.</summary>
    public static QorvSDKProxy.DownProgressCall? DownProgress;

    static QorvSDKUtil.ReadByteDelegate? host;

    static string Folder => AppConst.ExternalDataPath + "/native";

    /// <summary>Writes the bytes into a file from the offset on; at 0 the file begins anew.</summary>
    public static void SendBytesToNative(byte[]? bytes, int size, string fileName, int offset) {
        if (FileTools.PathInside(Folder, fileName) is not { } path || offset < 0 || size < 0 || size > (bytes?.Length ?? 0)) {
            GS_Debug.LogError($"[QorvSDKUtil] {fileName} can't be written: its name, size or offset is wrong");
            return;
        }
        try {
            Directory.CreateDirectory(Path.GetDirectoryName(path)!);
            using var file = new FileStream(path, offset == 0 ? FileMode.Create : FileMode.OpenOrCreate, FileAccess.Write);
            file.Position = offset;
            file.Write(bytes.AsSpan(0, size));
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            GS_Debug.LogError($"[QorvSDKUtil] {fileName} can't be written: {e.Message}");
        }
    }

    /// <summary>A file that was sent here, or came with the program. Its length; 0 and no buffer when there is none.</summary>
    public static int ReadBytesFromNative(string fileName, out nint buffer) => Lend(Read(Folder, fileName) ?? Shipped(fileName), out buffer);

    /// <summary>A file that came with the program.</summary>
    public static int NativeReadReadAssetsBytes(string file, out nint buffer) => Lend(Shipped(file), out buffer);

    /// <summary>Gives a buffer back.</summary>
    public static void FreeNativeMemory(nint buffer) => NativeMemory.Free((void*)buffer);

    /// <summary>Who hears what is said to the host.</summary>
    public static void InitHostDelegate(QorvSDKUtil.ReadByteDelegate? log) => host = log;

    /// <summary>Says something to the host, as UTF-8.</summary>
    public static void HelloNativeToHost(string msg) {
        byte[] bytes = System.Text.Encoding.UTF8.GetBytes(msg);
        fixed (byte* at = bytes) {
            nint place = (nint)at;
            host.Each(one => one(place, bytes.Length));
        }
    }

    static byte[]? Shipped(string name) => Read(Folders.Shipped, name) ?? Asset.BuiltIn<TextAsset>(Path.GetFileNameWithoutExtension(name))?.Bytes;

    static byte[]? Read(string folder, string name) {
        try {
            return FileTools.PathInside(folder, name) is { } path && File.Exists(path) ? File.ReadAllBytes(path) : null;
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            GS_Debug.LogError($"[QorvSDKUtil] {name} can't be read: {e.Message}");
            return null;
        }
    }

    static int Lend(byte[]? bytes, out nint buffer) {
        buffer = 0;
        if (bytes is not { Length: > 0 }) return 0;
        buffer = (nint)NativeMemory.Alloc((nuint)bytes.Length);
        bytes.CopyTo(new Span<byte>((void*)buffer, bytes.Length));
        return bytes.Length;
    }
}
