/*
 * Collects the whole message in memory and hashes it only in Final, which then clears it so that
 * the next message can begin. Digest does it in one step without keeping anything.
 */
using System.Security.Cryptography;

namespace Brenk.Common.Security;

/// <summary>MD5 of all that it was given.</summary>
public sealed class MD5Hash : Security {
    readonly Octets context = new();

    public override int type => 3;

    public override object Clone() {
        var copy = new MD5Hash();
        // The copy goes on from the bytes given so far.
        copy.Update(context);
        return copy;
    }

    public override Octets Update(Octets octets) {
        context.insert(context.size(), octets);
        return octets;
    }

    public override Octets Final(Octets digest) {
        digest.replace(MD5.HashData(context.Span));
        context.clear();
        return digest;
    }

    public static Octets Digest(Octets octets) => new(MD5.HashData(octets.Span));
}
