/*
 * Packs outgoing data and encrypts the result with RC4. Update passes the bytes to Compress.Final,
 * which stages them in the history, turns them into codes through MppcCodes.Writer and ends the
 * block; arc4 then changes those codes in place. History and key stream both run on from call to
 * call, so the receiver must take the results in the same order, and SetParameter must come before
 * Update.
 */
namespace Brenk.Common.Security;

/// <summary>Compresses, then encrypts.</summary>
public sealed class CompressARCFourSecurity : Security {
    ARCFourSecurity arc4 = new();
    Compress compress = new();

    public override int type => 5;
    public override object Clone() => new CompressARCFourSecurity { arc4 = (ARCFourSecurity)arc4.Clone(), compress = (Compress)compress.Clone() };
    public override void SetParameter(Octets octets) => arc4.SetParameter(octets);
    public override Octets Update(Octets octets) => arc4.Update(compress.Final(octets));

    /// <summary>Finds again what the last 8,192 bytes had, also those of earlier calls.</summary>
    public class Compress {
        byte[] history = new byte[MppcCodes.History];
        int[] hash = new int[256];                      // where each byte was seen last
        /// <summary>
        /// The next block starts at histptr and legacy_in bytes wait there; between calls their sum
        /// stays below 8,192.
        /// </summary>
        int histptr, legacy_in;

        public virtual object Clone() => new Compress { history = [.. history], hash = [.. hash], histptr = histptr, legacy_in = legacy_in };

        /// <summary>Whole blocks; the rest waits.</summary>
        public Octets Update(Octets octets) {
            var output = new List<byte>();
            var input = octets.Span;
            // So room is at least 1 and each round moves on. With histptr 8,000 and 500 new bytes,
            // 192 fill the history and go out as a block; 308 then wait from position 0.
            while (input.Length >= history.Length - histptr - legacy_in) {
                int room = history.Length - histptr - legacy_in;
                Stage(input[..room]);
                input = input[room..];
                compress_block(output);
                histptr = 0;
            }
            Stage(input);
            octets.replace([.. output]);
            return octets;
        }

        /// <summary>All of it, so that the other side can read everything.</summary>
        public Octets Final(Octets octets) {
            if (octets.size() == 0 && legacy_in == 0) return octets;
            Update(octets);
            var output = new List<byte>(octets.getBytes());
            compress_block(output);
            octets.replace([.. output]);
            return octets;
        }

        void Stage(ReadOnlySpan<byte> bytes) {
            bytes.CopyTo(history.AsSpan(histptr + legacy_in));
            legacy_in += bytes.Length;
        }

        void compress_block(List<byte> output) {
            var codes = new MppcCodes.Writer(output);
            int end = histptr + legacy_in;
            for (int at = histptr; at < end;) {
                int before = hash[history[at]], length = 0;
                if (end - at > 2) {
                    hash[history[at]] = at;
                    // An entry from before the history started over does no harm, as the bytes
                    // themselves are compared. A match may overlap its own result: five equal
                    // bytes at the start become one byte and Copy(1, 4).
                    if (before < at) length = history.AsSpan(at, end - at).CommonPrefixLength(history.AsSpan(before, end - before));
                }
                if (length >= 3) codes.Copy(at - before, length); else codes.Byte(history[at]);
                at += length >= 3 ? length : 1;
            }
            codes.End();
            (histptr, legacy_in) = (end, 0);
        }
    }
}
