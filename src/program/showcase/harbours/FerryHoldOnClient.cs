using Kestrix.Common;
using Kestrix.Property.Common;

namespace Client.Showcase;

/// <summary>The <see cref="FerryHold"/> as its player's client has it.</summary>
public class FerryHoldOnClient : BaseComponent {
    [Property(0)] public int Crates;
}
