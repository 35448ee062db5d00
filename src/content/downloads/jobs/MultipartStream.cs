/*
 * Splits a multipart body into its parts without holding them in memory. The caller alternates:
 * NextPart reads a head and sets how many bytes follow, then ReadAsync gives these until it
 * returns 0. Both share a buffer, because reading a head usually brings in some bytes behind it,
 * and these must be given out before the body is read again. The body stays the caller's to
 * dispose.
 */
using System.Globalization;
using System.Text;

namespace Client.Content;

/// <summary>The body of an answer that has several ranges. Reading gives the bytes of the part that was begun last, and ends with it.</summary>
sealed class MultipartStream(Stream body, string boundary, TimeSpan readTimeout) : Stream {
    const string RangeHeader = "Content-Range: bytes ";
    const int LongestHead = 8192;

    readonly byte[] buffer = new byte[LongestHead];
    /// <summary>
    /// The bytes from next up to filled are still to be given out; when both are equal, the buffer
    /// has nothing left.
    /// </summary>
    int next, filled;                                   // what was read too far
    long left;                                          // of the present part

    /// <summary>Why there is no next part.</summary>
    public string Fault { get; private set; } = "";

    /// <summary>Goes to the next part and gives the range that it has; none when the body can't be read or has ended.</summary>
    public async Task<(long From, long To)?> NextPart(CancellationTokenSource readLimit) {
        // Doesn't skip what is left of the present part, so that must be read to its end first;
        // otherwise its bytes would be taken for a head.
        if (await ReadHead(readLimit).ConfigureAwait(false) is not { } head) return null;
        string[] lines = head.Split("\r\n", StringSplitOptions.RemoveEmptyEntries);
        // The boundary must be a whole line. The line break that ends the part before only gives
        // an empty entry, which the split drops.
        if (!lines.Contains(boundary)) Fault = "Boundary mismatch detected";
        else if (Array.Find(lines, static line => line.StartsWith(RangeHeader, StringComparison.Ordinal)) is not { } range)
            Fault = "Missing Content-Range line";
        else if (range[RangeHeader.Length..].Split('-', '/') is [var first, var last, _]
            && long.TryParse(first, NumberStyles.None, CultureInfo.InvariantCulture, out long from)
            && long.TryParse(last, NumberStyles.None, CultureInfo.InvariantCulture, out long to) && to >= from) {
            // "Content-Range: bytes 100-149/5000" gives 50 bytes. The total behind the slash isn't
            // looked at.
            left = to - from + 1;
            return (from, to);
        } else Fault = "Not a range: " + range;
        return null;
    }

    // Up to the empty line. A head has its end soon, or it is none.
    async Task<string?> ReadHead(CancellationTokenSource readLimit) {
        (buffer.AsSpan(next, filled - next)).CopyTo(buffer);
        (next, filled) = (0, filled - next);
        int end;
        // Leftovers were moved to the front, so a head may use the whole buffer. The search starts
        // at 0 each time, since the four end bytes may be split between two reads.
        while ((end = buffer.AsSpan(0, filled).IndexOf("\r\n\r\n"u8)) < 0) {
            // A count of 0 stands for a full buffer as well as for the end of the body; the fault
            // below tells them apart.
            int count = filled == buffer.Length ? 0 : await body.ReadAsync(buffer.AsMemory(filled), readLimit.Token).ConfigureAwait(false);
            if (count == 0) {
                Fault = filled == buffer.Length ? "The head of a part has no end" : "The body ends before the last part";
                return null;
            }
            // Each read that brings something starts the time limit again, so only a silent server
            // runs into it.
            readLimit.CancelAfter(readTimeout);
            filled += count;
        }
        // Skips the empty line; what follows in the buffer already belongs to the part.
        next = end + 4;
        return Encoding.UTF8.GetString(buffer, 0, end);
    }

    public override ValueTask<int> ReadAsync(Memory<byte> target, CancellationToken cancel = default) {
        // Cuts the request to the present part, so that the next head is never handed out as file
        // data.
        if (target.Length > left) target = target[..(int)left];
        if (target.Length == 0) return new(0);
        // One call draws on the buffer or on the body, never on both, so it may give fewer bytes
        // than asked for.
        if (next == filled) return ReadOn(target, cancel);
        int count = Math.Min(target.Length, filled - next);
        buffer.AsMemory(next, count).CopyTo(target);
        next += count;
        left -= count;
        return new(count);
    }

    [System.Runtime.CompilerServices.AsyncMethodBuilder(typeof(System.Runtime.CompilerServices.PoolingAsyncValueTaskMethodBuilder<>))]
    async ValueTask<int> ReadOn(Memory<byte> target, CancellationToken cancel) {
        int count = await body.ReadAsync(target, cancel).ConfigureAwait(false);
        // If the body ends early, the count is 0 while left stays above 0. The reader has to
        // compare with the size it expects.
        left -= count;
        return count;
    }

    public override bool CanRead => true;
    public override bool CanSeek => false;
    public override bool CanWrite => false;
    public override long Length => throw new NotSupportedException();
    public override long Position { get => throw new NotSupportedException(); set => throw new NotSupportedException(); }
    /// <summary>
    /// Bytes come only through ReadAsync with a Memory; the synchronous way is closed, like seeking
    /// and writing.
    /// </summary>
    public override int Read(byte[] target, int offset, int count) => throw new NotSupportedException();
    public override void Flush() { }
    public override long Seek(long offset, SeekOrigin origin) => throw new NotSupportedException();
    public override void SetLength(long value) => throw new NotSupportedException();
    public override void Write(byte[] data, int offset, int count) => throw new NotSupportedException();
}
