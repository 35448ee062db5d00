/*
 * Turns an .ogg or .wav stream into blocks of floats. Open chooses the reader by the first four
 * bytes and checks the channel count and rate it found. Read then goes forward until it gives 0,
 * and Rewind allows another pass, as Samples.Decode needs for loud files. A reader's own position
 * and that of its stream must move together, so nothing else may move the stream meanwhile.
 */
using System.Buffers.Binary;
using NVorbis;
using NVorbis.Ogg;

namespace Engine.Sounds;

/// <summary>Reads the samples of an .ogg or .wav file from beginning to end, as often as wanted.</summary>
abstract class SampleFile : IDisposable {
    public int Channels { get; protected init; }
    public int Rate { get; protected init; }

    /// <summary>Fills whole frames, all channels of a frame beside each other; gives the count of numbers, 0 at the end.</summary>
    public abstract int Read(float[] into, int count);

    /// <summary>Back to the beginning.</summary>
    public abstract void Rewind();

    public abstract void Dispose();

    /// <summary>Throws an <see cref="InvalidDataException"/> when this is no sound. The stream belongs to the result.</summary>
    public static SampleFile Open(Stream file) {
        Span<byte> head = stackalloc byte[4];
        int got = file.ReadAtLeast(head, 4, throwOnEndOfStream: false);
        // Wave reads its header from where the stream stands, so the four bytes must be given
        // back; the stream has to be seekable.
        file.Position = 0;
        SampleFile opened;
        try {
            opened = got == 4 && head.SequenceEqual("OggS"u8) ? new Ogg(file)
                : got == 4 && head.SequenceEqual("RIFF"u8) ? new Wave(file)
                : throw new InvalidDataException("it is neither an .ogg nor a .wav file");
        } catch (Exception e) when (e is not InvalidDataException) {
            // A .wav cut off within its header ends in an EndOfStreamException, which becomes the
            // one type that callers expect.
            throw new InvalidDataException($"the sound can't be read: {e.Message}", e);
        }
        if (opened.Channels is < 1 or > 8 || opened.Rate is < 1000 or > 384_000)
            throw new InvalidDataException($"{opened.Channels} channels at {opened.Rate} Hz are no sound");
        return opened;
    }

    sealed class Ogg : SampleFile {
        readonly Stream file;
        ContainerReader container;
        StreamDecoder reader;
        long at;                                        // in frames

        public Ogg(Stream file) {
            this.file = file;
            (container, reader) = Begin();
            (Channels, Rate) = (reader.Channels, reader.SampleRate);
        }

        (ContainerReader, StreamDecoder) Begin() {
            file.Position = 0;
            // The container must leave the file open: Rewind disposes it and then reads the same
            // file again.
            var opened = new ContainerReader(file, closeOnDispose: false) { NewStreamCallback = static _ => true };
            if (!opened.TryInit()) throw new InvalidDataException("it holds no stream");
            return (opened, new(new OggHead(opened.GetStreams()[0])));
        }

        // Never for more than there is: with blocks of other sizes than the file says, the decoder would look for its end for ever.
        public override int Read(float[] into, int count) {
            long left = reader.TotalSamples - at;
            if (left <= 0) {
                // At the stated end one more frame is tried, so into needs room for it even then.
                // If one comes, the stated length is wrong; a stated length of 0 counts as empty
                // without a try.
                bool goesOn = reader.TotalSamples > 0 && reader.Read(into, 0, Channels) > 0;
                return goesOn ? throw new InvalidDataException("its blocks have other sizes than it says") : 0;
            }
            // With 2 channels, a count of 4096 and 1000 frames left, this asks for 1000 * 2 = 2000
            // numbers.
            int got = reader.Read(into, 0, (int)Math.Min(count / Channels, left) * Channels);
            at += got / Channels;
            return got;
        }

        // The decoder's own way back leaves out the first hundredth of a second.
        public override void Rewind() {
            End();
            (container, reader) = Begin();
            at = 0;
        }

        public override void Dispose() {
            End();
            file.Dispose();
        }

        void End() {
            reader.Dispose();
            container.Dispose();
        }
    }

    sealed class Wave : SampleFile {
        readonly Stream file;
        readonly long start, length;
        readonly int bytes;                             // of one number
        readonly bool isFloat;
        byte[] raw = [];
        /// <summary>
        /// In bytes from start, not in frames as in Ogg.
        /// </summary>
        long at;

        public Wave(Stream file) {
            this.file = file;
            Span<byte> head = stackalloc byte[40];
            file.ReadExactly(head[..12]);
            if (!head[8..12].SequenceEqual("WAVE"u8)) throw new InvalidDataException("it is no .wav file");
            while (true) {
                file.ReadExactly(head[..8]);
                // Chunks begin at even places: one of 5 bytes whose content starts at 20 is
                // followed by the next at 26.
                long size = BinaryPrimitives.ReadUInt32LittleEndian(head[4..]), next = file.Position + size + (size & 1);
                // The search ends here, so the format must come before the data. A size beyond the
                // end of the file is cut to what is there.
                if (head.StartsWith("data"u8)) {
                    (start, length) = (file.Position, Math.Min(size, file.Length - file.Position));
                    break;
                }
                if (head.StartsWith("fmt "u8)) {
                    if (size < 16) throw new InvalidDataException("its format is broken");
                    file.ReadExactly(head[..(int)Math.Min(size, 40)]);
                    int kind = BinaryPrimitives.ReadUInt16LittleEndian(head);
                    // The extensible kind keeps its real one in the two bytes at 24, hence at
                    // least 26.
                    if (kind == 0xFFFE && size >= 26) kind = BinaryPrimitives.ReadUInt16LittleEndian(head[24..]);
                    (Channels, Rate) = (BinaryPrimitives.ReadUInt16LittleEndian(head[2..]), BinaryPrimitives.ReadInt32LittleEndian(head[4..]));
                    (bytes, isFloat) = (BinaryPrimitives.ReadUInt16LittleEndian(head[14..]) / 8, kind == 3);
                    if (kind is not (1 or 3) || bytes is < 1 or > 4 || isFloat && bytes != 4)
                        throw new InvalidDataException("only plain samples of 8 to 32 bits can be read");
                }
                // Also skips unknown chunks and the rest of a long format. Without any data chunk,
                // the next header read fails at the end of the file.
                file.Position = next;
            }
            if (Channels == 0) throw new InvalidDataException("it has no format");
            // Drops a last broken frame: of 1003 bytes in 16-bit stereo, 1000 stay. Read relies on
            // this to give whole frames at the end, too.
            length -= length % (bytes * Channels);
        }

        public override int Read(float[] into, int count) {
            count = (int)Math.Min(count / Channels * Channels, (length - at) / bytes);
            if (raw.Length < count * bytes) raw = new byte[count * bytes];
            file.ReadExactly(raw, 0, count * bytes);
            at += count * bytes;
            var from = raw.AsSpan();
            for (int i = 0; i < count; i++) {
                var one = from[(i * bytes)..];
                // Single bytes are unsigned, with silence at 128. Three bytes go to the top of an
                // int and are shifted back to keep their sign: FF FF FF becomes -256, then -1.
                into[i] = bytes switch {
                    1 => (one[0] - 128) / 128f,
                    2 => BinaryPrimitives.ReadInt16LittleEndian(one) / 32768f,
                    3 => ((one[0] << 8 | one[1] << 16 | one[2] << 24) >> 8) / 8388608f,
                    _ => isFloat ? BinaryPrimitives.ReadSingleLittleEndian(one) : BinaryPrimitives.ReadInt32LittleEndian(one) / 2147483648f
                };
                // Only floats can get here as such; an infinite one would drive the scale in
                // Samples.Decode to its coarsest.
                if (!float.IsFinite(into[i])) into[i] = 0;
            }
            return count;
        }

        public override void Rewind() => (file.Position, at) = (start, 0);
        public override void Dispose() => file.Dispose();
    }
}
