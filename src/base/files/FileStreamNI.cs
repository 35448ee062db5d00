using System.Text;
using Engine;
using Vexmoor.Base;
using static Vexmoor.NativeFiles;

namespace Vexmoor;

/// <summary>
/// The way to every file outside the engine's own assets. Results tell of a failure, the log says why; nothing throws.
/// Whoever opened, mapped or allocated something gives it back exactly once.
/// </summary>
public static class FileStreamNI {
    public const bool EnableVerboseLog = false;
    public const string LIBNAME = "fsni";

    // One whole-file write at a time, so that two writers never share the file beside the target.
    static readonly Lock replaceLock = new();

    /// <summary>Take the files of the package by its address instead of the folder that it was unpacked to.</summary>
    public static bool EMULATE_ANDROID { get; set; }

    /// <summary>Relative names belong to the engine's folders. They do so from the beginning.</summary>
    public static void Init() {
        if (EMULATE_ANDROID) DoInit($"jar:file://{App.Options.Identifier}.apk!/assets/", "");
        else UseEngineFolders();
    }

    public static void DoInit(string internalPath, string externalPath) => fsni_startup(internalPath, externalPath);
    public static void Destroy() => fsni_cleanup();

    public static nint OpenFile(string filePath, int mode) {
        nint fp = fsni_open(filePath, mode);
        if (fp == 0) GS_Debug.LogError("-----> [FSNI] OpenFile fsni_open Err {0} path: {1}", GetLastError(), filePath);
        return fp;
    }

    /// <summary>Opens for reading and says nothing when it can't.</summary>
    public static nint GetFileIntPtr(string filePath, bool security = false) => fsni_open(filePath, NativeFiles.Read);

    public static int ReadFile(nint fp, byte[] buf, int len) {
        int result = fsni_read(fp, buf, len);
        if (result < 0) GS_Debug.LogError("-----> [FSNI] ReadFile fsni_read Err:{0} size:{1}", GetLastError(), result);
        return result;
    }

    public static int ReadFile(nint fp, nint buf, int len) {
        int result = fsni_read(fp, buf, len);
        if (result < 0) GS_Debug.LogError("-----> [FSNI] ReadFile fsni_read Err: {0} size: {1}", GetLastError(), result);
        return result;
    }

    /// <summary>From a place on, whoever else reads the same file meanwhile.</summary>
    public static int ReadFileAt(nint fp, nint buf, int len, long position) {
        int result = fsni_pread(fp, buf, len, position);
        if (result < 0) GS_Debug.LogError("-----> [FSNI] ReadFileAt fsni_pread Err: {0} size: {1}", GetLastError(), result);
        return result;
    }

    public static int WriteFile(nint fp, byte[] buf, int len) {
        int result = fsni_write(fp, buf, len);
        if (result < 0) GS_Debug.LogError("-----> [FSNI] WriteFile fsni_write Err: {0} size: {1}", GetLastError(), result);
        return result;
    }

    public static int SeekTo(nint fp, int offset, int origin) {
        int result = fsni_seek(fp, offset, origin);
        if (result < 0) GS_Debug.LogError("-----> [FSNI] SeekTo fsni_seek Err: {0} offset:{1}", GetLastError(), result);
        return result;
    }

    public static int CloseFile(nint fp) {
        int result = fsni_close(fp);
        if (result != 0) GS_Debug.LogError("-----> [FSNI] CloseFile fsni_close Err: {0} code:{1}", GetLastError(), result);
        return result;
    }

    public static int GetFilesize(nint fp) {
        int result = fsni_getsize(fp);
        if (result < 0) GS_Debug.LogError("-----> [FSNI] GetFilesize fsni_getsize Err: {0} size:{1}", GetLastError(), result);
        return result;
    }

    public static int RemoveFile(string path) {
        int result = fsni_remove(path);
        if (result != 0) GS_Debug.LogError("-----> [FSNI] RemoveFile fsni_remove Err: {0} code:{1} path:{2}", GetLastError(), result, path);
        return result;
    }

    public static int Rename(string oldName, string newName) {
        int result = fsni_rename(oldName, newName);
        if (result != 0) GS_Debug.LogError("-----> [FSNI] Rename fsni_rename Err: {0} code:{1} from:{2} to:{3}", GetLastError(), result, oldName, newName);
        return result;
    }

    public static bool Exists(string path, int flags = 0) => fsni_exists(path, flags);

    public static nint Alloc(int size) {
        if (size < 1) {
            GS_Debug.LogError($"[FSNI] Alloc failed: invalid size {size}");
            return 0;
        }
        nint block = fsni_alloc(size);
        if (block == 0) GS_Debug.LogError($"[FSNI] Alloc failed: size {size}");
        return block;
    }

    public static void Free(nint block) { if (block != 0) fsni_free(block); }
    public static void Free(nint block, int size) => Free(block);

    public static unsafe string GetLastError() {
        Span<byte> buffer = stackalloc byte[256];
        int code;
        fixed (byte* start = buffer) code = fsni_get_last_error((nint)start, buffer.Length);
        return code == 0 ? TextOf(buffer) : $"Error code: {code}";
    }

    internal static string TextOf(ReadOnlySpan<byte> buffer) {
        int end = buffer.IndexOf((byte)0);
        return Encoding.UTF8.GetString(end < 0 ? buffer : buffer[..end]);
    }

    public static UnmanagedDataView ReadFileData(string fileName, bool security = false) => ReadWhole(fileName, NativeFiles.Read);

    public static UnmanagedDataView OpenPersistentFileWithRW(string fileName, bool security = false) => ReadWhole(fileName, WriteMode(ReadWrite, security));

    static UnmanagedDataView ReadWhole(string fileName, int mode) {
        nint fp = OpenFile(fileName, mode);
        if (fp == 0) return UnmanagedDataView.NullValue;
        try {
            int size = GetFilesize(fp);
            return size > 0 ? ReadBlock(fp, size) : UnmanagedDataView.NullValue;
        } finally { CloseFile(fp); }
    }

    public static UnmanagedDataView ReadFileData(string filePath, int offset, int length) {
        nint fp = OpenFile(filePath, NativeFiles.Read);
        if (fp == 0) return UnmanagedDataView.NullValue;
        try {
            return SeekTo(fp, offset, 0) < 0 ? UnmanagedDataView.NullValue : ReadBlock(fp, length);
        } finally { fsni_close(fp); }
    }

    // All of it or nothing: half a file must never pass for the whole.
    static UnmanagedDataView ReadBlock(nint fp, int size) {
        nint block = Alloc(size);
        if (block == 0) return UnmanagedDataView.NullValue;
        if (ReadFile(fp, block, size) == size) return new UnmanagedDataView(block, size);
        Free(block);
        return UnmanagedDataView.NullValue;
    }

    public static void WriteDataToFile(string fileName, string text, bool security = false) =>
        WriteDataToFile(fileName, Encoding.UTF8.GetBytes(text), security);

    /// <summary>Makes the data the file's whole content. The old content stays until the new one is complete.</summary>
    public static void WriteDataToFile(string fileName, byte[] data, bool security = false) {
        string beside = fileName + ".writing";
        lock (replaceLock) {
            nint fp = OpenFile(beside, WriteMode(Replace, security));
            if (fp == 0) {
                GS_Debug.LogError("-----> [FSNI] write[safe]: {0} failed!", fileName);
                return;
            }
            bool complete = data.Length == 0 || WriteFile(fp, data, data.Length) == data.Length;
            if (CloseFile(fp) == 0 && complete && Rename(beside, fileName) == 0) return;
            GS_Debug.LogError("-----> [FSNI] write[safe]: {0} failed!", fileName);
            RemoveFile(beside);
        }
    }

    static int WriteMode(int mode, bool security) => security ? mode | Secure : mode;

    public static void FreeFileData(ref UnmanagedDataView rawData) {
        if (rawData.pointer == 0) return;
        Free(rawData.pointer);
        rawData = UnmanagedDataView.NullValue;
    }

    public static unsafe string PtrToUTF8String(nint address, int length) =>
        address == 0 || length <= 0 ? "" : Encoding.UTF8.GetString((byte*)address, length);

    /// <summary>
    /// An open file as a block that can only be read, and takes memory only where that is done; the null view when it can't be had so, as on Windows:
    /// nobody could replace the file there.
    /// </summary>
    public static UnmanagedDataView ReadInPlace(nint fp, int size) =>
        !OperatingSystem.IsWindows() && fsni_mmap(fp, 0, size, 1, 1) is var start && start != 0 ? new(start, size) : UnmanagedDataView.NullValue;

    /// <summary>Opens a file and maps it, if asked to. Without a map the caller reads ranges through the handle.</summary>
    public static MMapPtr ApplyMMapPtr(string fileName, bool useMMapPtr) {
        nint fp = OpenFile(fileName, NativeFiles.Read);
        if (fp == 0) return MMapPtr.Zero;
        int size = GetFilesize(fp);
        nint address = useMMapPtr && size > 0 ? fsni_mmap(fp, 0, size, 1, 1) : 0;
        if (size >= 0 && (address != 0 || !useMMapPtr)) return new MMapPtr(fp, address, size);
        CloseFile(fp);
        return MMapPtr.Zero;
    }

    public static void ReleaseMMapPtr(in MMapPtr mmapPtr) {
        if (mmapPtr == MMapPtr.Zero) return;
        if (mmapPtr.mmapPtr != 0 && fsni_munmap(mmapPtr.mmapPtr, mmapPtr.size) < 0) return;
        if (mmapPtr.fileHandlePtr != 0) CloseFile(mmapPtr.fileHandlePtr);
    }

    // This build keeps no statistics of memory and maps.

    public static void GetMemoryStats(out long allocCount, out long freeCount, out long allocBytes, out long freeBytes) =>
        allocCount = freeCount = allocBytes = freeBytes = 0;

    public static void GetMMapStats(out long allocCount, out long freeCount, out long allocBytes, out long freeBytes) =>
        allocCount = freeCount = allocBytes = freeBytes = 0;

    public static long GetLeakedBlockCount() => 0;
    public static long GetLeakedBytes() => 0;
    public static long GetMMapLeakedCount() => 0;
    public static long GetMMapLeakedBytes() => 0;
    public static List<(string path, long size)> GetMMapLeakedFiles() => [];

    /// <summary>Verbose tracing, which <see cref="EnableVerboseLog"/> leaves out.</summary>
    public static void Log(string format, params object?[] args) { }
}
