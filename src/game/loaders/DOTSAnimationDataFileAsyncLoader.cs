/*
 * Copies bytes from an open file handle into memory. ReadByte and ReadInt go through the virtual
 * ReadBytes with the address of a local, so overriding that one changes all three.
 */
using Engine;
using Format;
using Vexmoor.Base;

namespace Vexmoor;

/// <summary>Reads pieces of open data files for animation by jobs.</summary>
public unsafe class DOTSAnimationDataFileAsyncLoader : IDataFileAsyncImpl, IDisposable {
    public virtual void Dispose() => GC.SuppressFinalize(this);

    /// <summary>
    /// The buffer must hold length bytes. A short read only logs a warning.
    /// </summary>
    public virtual void ReadBytes(nint file, int offset, nint buffer, int length) {
        int read = FileHandleBufferUtils.ReadToBuffer(file, offset, buffer, length);
        if (read != length) Log.Warning($"读取文件数据不完整: 期望 {length} 字节，实际读取 {read} 字节");
    }

    public virtual byte ReadByte(nint file, int offset) {
        byte value = 0;
        ReadBytes(file, offset, (nint)(&value), sizeof(byte));
        return value;
    }

    public virtual int ReadInt(nint file, int offset) {
        // Starts at zero, so bytes that a short read leaves out stay zero.
        int value = 0;
        ReadBytes(file, offset, (nint)(&value), sizeof(int));
        return value;
    }
}
