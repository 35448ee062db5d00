using Kestrix.Common.Entity;
using Kestrix.Property.Common;

namespace Client.Showcase;

/// <summary>A <see cref="FerryKeeper"/> in sight of the player.</summary>
public class FerryKeeperOnClient(string? id) : ClientArenaEntity(id) {
    [Property(0)] public bool IsLit;
}
