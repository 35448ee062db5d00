/*
 * Decrypts incoming data with the key from SetParameter and unpacks the result. Both steps carry
 * state between calls, so pieces must come in the order they were sent.
 */
namespace Brenk.Common.Security;

/// <summary>Decrypts, then decompresses.</summary>
public sealed class DecompressARCFourSecurity : Security {
    ARCFourSecurity arc4 = new();
    Decompress decompress = new();

    public override int type => 6;
    public override object Clone() => new DecompressARCFourSecurity { arc4 = (ARCFourSecurity)arc4.Clone(), decompress = (Decompress)decompress.Clone() };
    public override void SetParameter(Octets octets) => arc4.SetParameter(octets);
    public override Octets Update(Octets octets) => decompress.Update(arc4.Update(octets));
}
