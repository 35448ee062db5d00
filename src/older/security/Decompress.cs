namespace Brenk.Common.Security;

/// <summary>The other side of compression. Data may arrive in any pieces.</summary>
public class Decompress {
    const int BitsBehind = 8;                           // a code counts once so many bits have come after it

    byte[] history = new byte[MppcCodes.History];
    byte[] legacy_in = [];                              // what has come and isn't used up
    int histptr, l;                                     // l: the bits of its first byte that are used

    public virtual object Clone() => new Decompress { history = [.. history], legacy_in = [.. legacy_in], histptr = histptr, l = l };

    public Octets Update(Octets octets) {
        legacy_in = [.. legacy_in, .. octets.Span];
        var output = new List<byte>();
        int start = histptr, at = l, end = legacy_in.Length * 8;
        while (true) {
            int bits = MppcCodes.Read(legacy_in, at, out int offset, out int length);
            if (at + bits + BitsBehind > end) break;
            if (offset == -1) {
                at = (at + bits + 7) & ~7;
                output.AddRange(history.AsSpan(start, histptr - start));
                if (histptr == history.Length) histptr = 0;
                start = histptr;
                continue;
            }
            if (offset > histptr || (offset == 0 ? 1 : length) > history.Length - histptr) {
                at = end;                               // broken: what follows can't be understood, so it isn't kept
                break;
            }
            at += bits;
            if (offset == 0) history[histptr++] = (byte)length;
            else for (; length > 0; length--, histptr++) history[histptr] = history[histptr - offset];
        }
        output.AddRange(history.AsSpan(start, histptr - start));
        legacy_in = legacy_in[(at >> 3)..];
        l = at & 7;
        octets.replace([.. output]);
        return octets;
    }
}
