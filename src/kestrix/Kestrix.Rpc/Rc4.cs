/*
 * Encrypts or decrypts by XOR with a key stream that runs on from one Process call to the next.
 * Both sides therefore need the same key and must process the same bytes in the same order, though
 * they may cut them differently.
 */
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Kestrix.Rpc;

/// <summary>One running RC4 key stream.</summary>
public sealed class Rc4 {
    // Wider than a byte: the processor then needs no partial writes.
    readonly uint[] state = new uint[256];
    byte i, j;

    public Rc4(ReadOnlySpan<byte> key) {
        if (key.IsEmpty) throw new ArgumentException("The key is empty.", nameof(key));
        for (int i = 0; i < 256; i++) state[i] = (uint)i;
        for (int i = 0, j = 0; i < 256; i++) {
            j = (byte)(j + (int)state[i] + key[i % key.Length]);
            (state[i], state[j]) = (state[j], state[i]);
        }
    }

    /// <summary>The output may be the input.</summary>
    public void Process(ReadOnlySpan<byte> input, Span<byte> output) {
        // Throws when the output is shorter than the input, before the key stream has moved.
        output = output[..input.Length];
        ref uint state = ref MemoryMarshal.GetArrayDataReference(this.state);
        byte i = this.i, j = this.j;
        for (int at = 0; at < input.Length; at++) {
            // The byte index wraps from 255 to 0, so it stays within the 256 entries without a
            // bounds check.
            ref uint a = ref Unsafe.Add(ref state, ++i);
            uint x = a;
            ref uint b = ref Unsafe.Add(ref state, j += (byte)x);
            uint y = b;
            a = y;
            b = x;
            output[at] = (byte)(input[at] ^ Unsafe.Add(ref state, (byte)(x + y)));
        }
        (this.i, this.j) = (i, j);
    }
}
