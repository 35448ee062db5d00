/*
 * Computes a keyed digest from two MD5 runs. SetParameter starts the inner run with the padded
 * key, Update adds the message, and Final hashes the second pad together with the inner digest.
 */
namespace Brenk.Common.Security;

/// <summary>HMAC-MD5. Each message needs its key again.</summary>
public sealed class HMAC_MD5Hash : Security {
    const int Block = 64;

    Octets k_opad = new();
    MD5Hash md5hash = new();

    public override int type => 4;
    public override object Clone() => new HMAC_MD5Hash { k_opad = new(k_opad), md5hash = (MD5Hash)md5hash.Clone() };

    public override void SetParameter(Octets key) {
        if (key.size() > Block) key = MD5Hash.Digest(key);
        md5hash = new();
        md5hash.Update(Pad(key, 0x36));
        k_opad = Pad(key, 0x5C);
    }

    static Octets Pad(Octets key, byte with) {
        var pad = new byte[Block];
        // The rest stays zero before the XOR: a key of the single byte 0x0B gives 0x3D and then 63
        // times 0x36.
        key.Span.CopyTo(pad);
        for (int i = 0; i < Block; i++) pad[i] ^= with;
        return new(pad);
    }

    public override Octets Update(Octets octets) => md5hash.Update(octets);

    public override Octets Final(Octets digest) {
        // This also empties the inner run, padded key included.
        md5hash.Final(digest);
        var outer = new MD5Hash();
        outer.Update(k_opad);
        outer.Update(digest);
        return outer.Final(digest);
    }
}
