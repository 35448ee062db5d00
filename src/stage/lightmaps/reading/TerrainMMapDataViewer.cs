/*
 * Opens a page file through the resource manager and copies ranges of its bytes into the caller's
 * arrays. SetViewBytePath starts the load, OnResourceComplete stores the pointer it yields, and
 * only then can GetData read, so callers wait for IsReady.
 */
using System.Runtime.InteropServices;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>Reads from a page file of the game's content, which stays open.</summary>
public sealed class TerrainMMapDataViewer : ITerrainBytesViewer, IDisposable {
    /// <summary>Reads from memory that the file is mapped to, not from the file.</summary>
    public bool bUseMMapMethod;

    string m_bytePath = "";
    MMapPtr m_mmapPtr;
    IVexaResHandle? _bytesHandle;

    public bool IsReady => !m_mmapPtr.IsInvalid;

    public void SetViewBytePath(string bytePath) {
        // Lets go of the file before, so that its bytes can't be read under the new path.
        Dispose();
        m_bytePath = bytePath;
        _bytesHandle = ResMgr.Instance.CreateAssetAsync(bytePath, OnResourceComplete, EVexaResType.MMapFile);
    }

    public void OnResourceComplete(IVexaResHandle handle) {
        m_mmapPtr = handle.GetMMapPtr();
        if (m_mmapPtr.IsInvalid) StreamingLog.Log("Failed to get MMapPtr for path: " + m_bytePath, LogLevel.Error);
    }

    public unsafe void GetData(int sourceOffset, int targetOffset, int length, ref byte[] data) {
        // Without the flag or a mapping, the read goes through the file handle instead.
        bool isMapped = bUseMMapMethod && m_mmapPtr.mmapPtr != 0;
        if (!isMapped && m_mmapPtr.fileHandlePtr == 0)
            throw new InvalidOperationException(
                $"No valid data source available: TerrainMMapDataViewer GetData failed:\n  bUseMMapMethod: {bUseMMapMethod}\n"
                + $"  mmapPtr: {m_mmapPtr.mmapPtr}\n  fileHandlePtr: {m_mmapPtr.fileHandlePtr}\n  size:{m_mmapPtr.size}\n  bytePath: {m_bytePath}");
        // Both ranges are checked before any copying, because the file read below writes through a
        // raw pointer that has no bounds of its own.
        ValidateRange(sourceOffset, length, m_mmapPtr.size);
        ValidateRange(targetOffset, length, data.Length);
        if (isMapped) {
            Marshal.Copy(m_mmapPtr.mmapPtr + sourceOffset, data, targetOffset, length);
            return;
        }
        // Pins the array so that the garbage collector can't move it during the native read.
        fixed (byte* to = data) {
            // Others read the same file meanwhile.
            int read = FileStreamNI.ReadFileAt(m_mmapPtr.fileHandlePtr, (nint)(to + targetOffset), length, sourceOffset);
            if (read != length) throw new IOException($"{m_bytePath} gave {read} of {length} bytes at {sourceOffset}");
        }
    }

    public void ValidateRange(int offset, int length, int totalLength) {
        // The sum is made in long, since an offset of 2147483647 plus a length of 1 would turn
        // negative in int and pass.
        if (offset < 0 || length < 0 || offset + (long)length > totalLength)
            throw new ArgumentOutOfRangeException("Invalid range specified.",
                $"Terrain resource={m_bytePath}, offset={offset}, length={length}, available={totalLength}");
    }

    public void Dispose() {
        // The pointer is cleared before the handle that it came from is released.
        m_mmapPtr = MMapPtr.Zero;
        _bytesHandle?.Dispose();
        _bytesHandle = null;
    }
}
