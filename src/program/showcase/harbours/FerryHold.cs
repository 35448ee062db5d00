using Kestrix.Common;
using Kestrix.GameHost;
using Kestrix.Property.Common;

namespace Client.Showcase;

/// <summary>What a <see cref="Ferry"/> carries: a part with a property and a call of its own.</summary>
public partial class FerryHold : BaseAvatarComponent {
    [Property(PropertyFlag.PERSISTENT | PropertyFlag.OWN_CLIENT)] public partial int Crates { get; set; } = 1;

    [RpcMethod(RpcKind.CLIENT_ONLY)] public void Load(int crates) => Crates = Math.Clamp(Crates + crates, 0, 9);
}
