namespace Brenk.Common.Security;

/// <summary>Fills the storage with numbers that are good for games, not for secrets.</summary>
public sealed class Random : Security {
    public override int type => 0;
    public override object Clone() => this;

    public override Octets Update(Octets octets) {
        System.Random.Shared.NextBytes(octets.buffer());
        return octets;
    }
}
