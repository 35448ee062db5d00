using System.Globalization;

namespace Vexmoor.Tidecore;

/// <summary>One file of a code update: what it must be, and where its bytes lie on the delivery network.</summary>
public sealed class HotfixUpdateMeta {
    public string FileName = "";

    /// <summary>Unpacked.</summary>
    public uint FileSize;

    /// <summary>The two halves of its MD5 digest.</summary>
    public ulong Checksum1, Checksum2;

    public uint MainVersion, HotUpdateVersion;
    public string PackageName = "";

    /// <summary>The file's part of the package. It is packed when its length differs from that of the file.</summary>
    public long Offset, CompressedSize;

    public string GetMD5() => string.Create(CultureInfo.InvariantCulture, $"{Checksum1:x16}{Checksum2:x16}");

    public void ReadBuffer(ByteBufferReader reader) {
        (FileName, FileSize, Checksum1, Checksum2) = (reader.ReadUTF8(), reader.ReadUInt32(), reader.ReadUInt64(), reader.ReadUInt64());
        (MainVersion, HotUpdateVersion, PackageName, Offset, CompressedSize) = (reader.ReadUInt32(), reader.ReadUInt32(), reader.ReadUTF8(), reader.ReadInt64(), reader.ReadInt64());
    }

    public void WriteBuffer(ByteBufferWriter writer) {
        writer.WriteAscii(FileName);
        writer.WriteUInt32(FileSize);
        writer.WriteUInt64(Checksum1);
        writer.WriteUInt64(Checksum2);
        writer.WriteUInt32(MainVersion);
        writer.WriteUInt32(HotUpdateVersion);
        writer.WriteAscii(PackageName);
        writer.WriteInt64(Offset);
        writer.WriteInt64(CompressedSize);
    }

    public override string ToString() => string.Create(CultureInfo.InvariantCulture, $"{FileName},{FileSize},{Checksum1},{Checksum2},{MainVersion},{HotUpdateVersion},{PackageName},{Offset},{CompressedSize}");
}
