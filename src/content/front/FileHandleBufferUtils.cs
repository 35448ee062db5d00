using Engine;
using Vexmoor.Base;

namespace Vexmoor;

/// <summary>Brings open files into native memory.</summary>
public static class FileHandleBufferUtils {
    /// <summary>The first bytes of a file in a new block; the null view when they are not all there.</summary>
    public static UnmanagedDataView CreateUnmanagedDataView(nint fileHandlePtr, int fileSize) {
        nint block = FileStreamNI.Alloc(fileSize);
        if (block == 0) return UnmanagedDataView.NullValue;
        if (ReadToBuffer(fileHandlePtr, 0, block, fileSize) == fileSize) return new UnmanagedDataView(block, fileSize);
        FileStreamNI.Free(block);
        return UnmanagedDataView.NullValue;
    }

    public static void CreateUnmanagedDataViewSync(nint fileHandlePtr, int fileSize, Action<UnmanagedDataView>? callback) {
        var view = CreateUnmanagedDataView(fileHandlePtr, fileSize);
        if (callback != null) callback(view);
        else ReleaseUnmanagedDataView(ref view);
    }

    /// <summary>Reads on from where the file stands; the bytes read, or a negative code.</summary>
    public static int ReadToBuffer(nint fileHandlePtr, nint bufferPtr, int fileSize) => FileStreamNI.ReadFile(fileHandlePtr, bufferPtr, fileSize);

    public static int ReadToBuffer(nint fileHandlePtr, int sourceOffset, nint bufferPtr, int fileSize) {
        int place = FileStreamNI.SeekTo(fileHandlePtr, sourceOffset, 0);
        return place < 0 ? place : ReadToBuffer(fileHandlePtr, bufferPtr, fileSize);
    }

    /// <summary>Reads on a worker, which also runs the callback. Until then the buffer and the file must stay.</summary>
    public static void ReadToBufferAsync(nint fileHandlePtr, nint bufferPtr, int fileSize, Action<bool> onComplete) =>
        ThreadPool.QueueUserWorkItem(_ => {
            bool whole = ReadWhole(fileHandlePtr, bufferPtr, fileSize);
            try { onComplete(whole); } catch (Exception e) { Log.Exception(e); }        // on a worker it would end the program
        });

    static bool ReadWhole(nint fileHandlePtr, nint bufferPtr, int fileSize) {
        try {
            int count = ReadToBuffer(fileHandlePtr, bufferPtr, fileSize);
            if (count > 0 && count != fileSize) Log.Warning($"读取文件数据不完整: 期望 {fileSize} 字节，实际读取 {count} 字节");
            return count > 0 && count == fileSize;
        } catch (Exception e) {
            Log.Error($"读取文件数据到BufferPtr失败: {e.Message}");
            return false;
        }
    }

    public static void ReleaseUnmanagedDataView(ref UnmanagedDataView view) { if (!view.IsNull()) FileStreamNI.FreeFileData(ref view); }
}
