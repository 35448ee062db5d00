using Kestrix.Rpc;

namespace Brenk.Common.Security;

/// <summary>RC4: the same on both sides. All calls together are one key stream.</summary>
public sealed class ARCFourSecurity : Security {
    byte[]? key;
    Rc4? stream;

    public override int type => 2;

    /// <summary>With the same key, from its beginning.</summary>
    public override object Clone() => new ARCFourSecurity { key = key, stream = key == null ? null : new Rc4(key) };

    /// <summary>The key, of one byte at least.</summary>
    public override void SetParameter(Octets octets) => stream = new Rc4(key = octets.getBytes());

    public override Octets Update(Octets octets) {
        if (stream == null) throw new InvalidOperationException("There is no key");
        var bytes = octets.buffer().AsSpan(0, octets.size());
        stream.Process(bytes, bytes);
        return octets;
    }
}
