namespace Brenk.Common.Security;

/// <summary>Leaves everything as it is.</summary>
public sealed class NullSecurity : Security {
    public override int type => 1;
    public override object Clone() => this;
}
