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
        FileName = reader.ReadUTF8();
        FileSize = reader.ReadUInt32();
        Checksum1 = reader.ReadUInt64();
        Checksum2 = reader.ReadUInt64();
        MainVersion = reader.ReadUInt32();
        HotUpdateVersion = reader.ReadUInt32();
        PackageName = reader.ReadUTF8();
        Offset = reader.ReadInt64();
        CompressedSize = reader.ReadInt64();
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

    public override string ToString() => string.Create(CultureInfo.InvariantCulture,
        $"{FileName},{FileSize},{Checksum1},{Checksum2},{MainVersion},{HotUpdateVersion},{PackageName},{Offset},{CompressedSize}");
}
