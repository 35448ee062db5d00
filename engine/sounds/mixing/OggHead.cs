using NVorbis.Contracts;

namespace Engine.Sounds;

/// <summary>
/// The packets of an .ogg file. The first three say how the others are to be read; where they are damaged, the decoder could read on
/// behind their end for ever.
/// </summary>
sealed class OggHead(IPacketProvider packets) : IPacketProvider {
    const int HeadPackets = 3, MostBeyond = 10_000;

    int read;

    public bool CanSeek => packets.CanSeek;
    public int StreamSerial => packets.StreamSerial;
    public IPacket? GetNextPacket() {
        if (packets.GetNextPacket() is not { } packet) return null;
        return read++ switch { 1 => new NoComments(), < HeadPackets => new Packet(packet), _ => packet };
    }
    public IPacket PeekNextPacket() => packets.PeekNextPacket();
    public long SeekTo(long granulePos, int preRoll, GetPacketGranuleCount getPacketGranuleCount) => packets.SeekTo(granulePos, preRoll, getPacketGranuleCount);
    public long GetGranuleCount() => packets.GetGranuleCount();

    // Nobody reads what an author wrote there, and room for as many as a broken file says would take all memory.
    sealed class NoComments : NVorbis.DataPacket {
        static readonly byte[] bytes = [3, .. "vorbis"u8, 0, 0, 0, 0, 0, 0, 0, 0, 1];
        int at;

        protected override int TotalBits => bytes.Length * 8;
        protected override int ReadNextByte() => at < bytes.Length ? bytes[at++] : -1;
        public override void Reset() { at = 0; base.Reset(); }
    }

    sealed class Packet(IPacket packet) : IPacket {
        int beyond;

        public bool IsResync => packet.IsResync;
        public bool IsShort => packet.IsShort;
        public long? GranulePosition => packet.GranulePosition;
        public bool IsEndOfStream => packet.IsEndOfStream;
        public int BitsRead => packet.BitsRead;
        public int BitsRemaining => packet.BitsRemaining;
        public int ContainerOverheadBits => packet.ContainerOverheadBits;

        public ulong ReadBits(int count) {
            if (packet.IsShort && ++beyond > MostBeyond) throw new InvalidDataException("its head ends too early");
            return packet.ReadBits(count);
        }

        public ulong TryPeekBits(int count, out int bitsRead) => packet.TryPeekBits(count, out bitsRead);
        public void SkipBits(int count) => packet.SkipBits(count);
        public void Done() => packet.Done();
        public void Reset() => packet.Reset();
    }
}
