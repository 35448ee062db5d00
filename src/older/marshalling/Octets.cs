/*
 * Keeps a growing run of bytes in one array, of which the first count are in use. replace copies
 * what it is given, while wrap and the text setters take an array over as the storage. push_back,
 * insert and replace go through reserve, which may put a longer array in place of the present one,
 * so what buffer() gave earlier can go stale. Equality, order and text look at the used part, not
 * at the storage behind it.
 */
using System.Text;

namespace Brenk.Common;

/// <summary>Bytes that grow. Its storage may be longer than what is in use. For one thread at a time.</summary>
public class Octets : ICloneable, IComparable {
    public const int DEFAULT_SIZE = 128;

    /// <summary>
    /// Shared by the whole process; changing it also changes how bytes already held are read as
    /// text.
    /// </summary>
    protected static Encoding DEFAULT_CHARSET = Encoding.UTF8;

    protected byte[] _buffer = [];
    protected int count;

    static Octets() => Encoding.RegisterProvider(CodePagesEncodingProvider.Instance);           // such as GBK

    public Octets() => reserve(DEFAULT_SIZE);
    /// <summary>
    /// The size is only room: count stays 0.
    /// </summary>
    public Octets(int size) => reserve(size);
    public Octets(byte[] bytes) => replace(bytes);
    public Octets(Octets octets) => replace(octets);
    public Octets(string text, Encoding encoding) => replace(encoding.GetBytes(text));
    public Octets(string text) : this(text, DEFAULT_CHARSET) { }
    public Octets(byte[] bytes, int pos, int size) => replace(bytes, pos, size);
    public Octets(Octets octets, int pos, int size) => replace(octets, pos, size);

    /// <summary>Uses this array itself.</summary>
    public Octets(byte[] bytes, int count) => (_buffer, this.count) = (bytes, count);

    /// <summary>
    /// Writes reach the caller's array until the bytes outgrow it; then reserve moves them to a new
    /// one.
    /// </summary>
    public static Octets wrap(byte[] bytes, int size) => new(bytes, size);
    public static Octets wrap(byte[] bytes) => new(bytes, bytes.Length);
    public static Octets wrap(string text, string charset) => wrap(Encoding.GetEncoding(charset).GetBytes(text));

    /// <summary>The encoding of texts that name none.</summary>
    public static void setDefaultCharset(string name) => DEFAULT_CHARSET = Encoding.GetEncoding(name);

    public void reserve(int size) {
        if (size <= _buffer.Length && _buffer.Length > 0) return;
        // Doubling from 16 keeps repeated push_back cheap: 100 bytes get 128. Past 2^30 the
        // checked product throws instead of turning negative.
        int capacity = 16;
        while (capacity < size) capacity = checked(capacity * 2);
        Array.Resize(ref _buffer, capacity);
    }

    public void replace(byte[] bytes, int pos, int size) {
        // The range is checked and copied before count changes, so a bad one throws and leaves the
        // content as it was.
        var copy = bytes.AsSpan(pos, size).ToArray();
        resize(size);
        copy.CopyTo(_buffer, 0);
    }

    public void replace(Octets octets, int pos, int size) => replace(octets._buffer, pos, size);
    public void replace(byte[] bytes) => replace(bytes, 0, bytes.Length);
    public void replace(Octets octets) => replace(octets._buffer, 0, octets.count);

    /// <summary>
    /// Bytes gained this way aren't zeroed: they hold whatever the storage had there, until the
    /// caller fills them.
    /// </summary>
    public void resize(int size) {
        reserve(size);
        count = size;
    }

    public int size() => count;
    /// <summary>
    /// Moves the count alone, so n must lie between 0 and capacity().
    /// </summary>
    public void SetSize(int n) => count = n;
    public int capacity() => _buffer.Length;
    public void clear() => count = 0;

    public Octets swap(Octets other) {
        (_buffer, other._buffer, count, other.count) = (other._buffer, _buffer, other.count, count);
        return this;
    }

    public Octets push_back(byte b) {
        reserve(count + 1);
        _buffer[count++] = b;
        return this;
    }

    /// <summary>Takes out what lies from one index up to another.</summary>
    public Octets erase(int from, int to) {
        // The tail slides down over the gap: erase(1, 3) on 5 bytes moves bytes 3 and 4 to 1 and
        // 2, and leaves 3.
        _buffer.AsSpan(to, count - to).CopyTo(_buffer.AsSpan(from));
        count -= to - from;
        return this;
    }

    public Octets insert(int pos, byte[] bytes, int from, int len) {
        // Copied first, since the bytes may come from this very storage, where moving the tail
        // would overwrite them.
        var copy = bytes.AsSpan(from, len).ToArray();
        reserve(count + len);
        _buffer.AsSpan(pos, count - pos).CopyTo(_buffer.AsSpan(pos + len));
        copy.CopyTo(_buffer, pos);
        count += len;
        return this;
    }

    public Octets insert(int pos, Octets octets, int from, int len) => insert(pos, octets._buffer, from, len);
    public Octets insert(int pos, byte[] bytes) => insert(pos, bytes, 0, bytes.Length);
    public Octets insert(int pos, Octets octets) => insert(pos, octets._buffer, 0, octets.count);

    public virtual object Clone() => new Octets(this);

    public override bool Equals(object? other) => other is Octets octets && (ReferenceEquals(this, octets) || CompareTo(octets) == 0);

    public override int GetHashCode() {
        if (_buffer.Length == 0) return 0;
        int hash = 1;
        for (int i = 0; i < count; i++) hash = unchecked(31 * hash + _buffer[i]);
        return hash;
    }

    /// <summary>Shorter ones first, then by the first byte that differs.</summary>
    public virtual int CompareTo(object? other) {
        var octets = (Octets)other!;
        // Length decides first, so {9} comes before {1, 1}; with equal lengths, {1, 5} against {1,
        // 3} gives 5 - 3 = 2.
        if (count != octets.count) return count - octets.count;
        int same = Span.CommonPrefixLength(octets.Span);
        return same == count ? 0 : _buffer[same] - octets._buffer[same];
    }

    public byte[] getBytes() => Span.ToArray();
    public byte[] array() => getBytes();
    /// <summary>
    /// A negative len means up to the end.
    /// </summary>
    public byte[] array(int pos, int len) => (len < 0 ? Span[pos..] : Span.Slice(pos, len)).ToArray();

    /// <summary>The storage itself.</summary>
    public byte[] buffer() => _buffer;

    public byte getByte(int i) => _buffer[i];
    public void setByte(int i, byte b) => _buffer[i] = b;

    public string getString() => getString(DEFAULT_CHARSET);
    public string getString(Encoding encoding) => encoding.GetString(Span);
    public string getString(string charset) => getString(Encoding.GetEncoding(charset));
    public string getString(int pos, int len) => DEFAULT_CHARSET.GetString(Span.Slice(pos, len));
    public string getStringUnicode() => getString(Encoding.Unicode);
    public override string ToString() => getString();

    public void setString(string text) => Take(DEFAULT_CHARSET.GetBytes(text));
    public void setStringUnicode(string text) => Take(Encoding.Unicode.GetBytes(text));

    /// <summary>Each byte as a number, to the console.</summary>
    public void dump() => Console.WriteLine(string.Concat(getBytes().Select(static b => $"{b} ")));

    internal ReadOnlySpan<byte> Span => _buffer.AsSpan(0, count);

    /// <summary>
    /// The new array fits the text exactly, so the next byte added makes reserve allocate.
    /// </summary>
    void Take(byte[] bytes) => (_buffer, count) = (bytes, bytes.Length);
}
