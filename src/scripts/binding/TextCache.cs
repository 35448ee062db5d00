/*
 * Turns UTF-8 bytes into strings through a table of 1024 places: the hash of a text picks its
 * place, and a newcomer overwrites what was there, so the memory stays bounded.
 */
using System.Text;

namespace Client.Scripts;

/// <summary>Short texts that scripts use again and again, such as names, are decoded once. Main thread only.</summary>
static class TextCache {
    const int longest = 48;

    static readonly string?[] texts = new string?[1024];
    static readonly byte[] bytes = new byte[1024 * longest];
    static readonly byte[] lengths = new byte[1024];

    public static string Get(ReadOnlySpan<byte> text) {
        if (text.Length == 0) return "";
        if (text.Length > longest) return Encoding.UTF8.GetString(text);
        uint hash = 2166136261;
        foreach (byte b in text) hash = (hash ^ b) * 16777619;
        int place = (int)(hash ^ hash >> 15) & 1023;
        var known = bytes.AsSpan(place * longest, longest);
        // Length and bytes decide, not the hash, so two texts that share a place displace each
        // other but are never mixed up.
        if (lengths[place] == text.Length && known[..text.Length].SequenceEqual(text)) return texts[place]!;
        text.CopyTo(known);
        lengths[place] = (byte)text.Length;
        return texts[place] = Encoding.UTF8.GetString(text);
    }
}
