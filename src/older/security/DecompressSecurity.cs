/*
 * Unpacks data that come without encryption; Decompress keeps history and unused bits between
 * calls, so their order counts.
 */
namespace Brenk.Common.Security;

/// <summary>Only decompresses.</summary>
public sealed class DecompressSecurity : Security {
    Decompress decompress = new();

    public override int type => 7;
    public override object Clone() => new DecompressSecurity { decompress = (Decompress)decompress.Clone() };
    public override Octets Update(Octets octets) => decompress.Update(octets);
}
