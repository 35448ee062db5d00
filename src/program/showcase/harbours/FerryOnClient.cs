using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Property.Client;
using Kestrix.Property.Common;

namespace Client.Showcase;

/// <summary>The player's own boat, with all that its host replicates to it.</summary>
public class FerryOnClient(string? id) : BaseClientAvatar(id) {
    [Property(0)] public string? Flag;
    [Property(0)] public int Trips;
    [Property(0)] public PropertyDict<string, int>? Visits;

    public FerryHoldOnClient Hold { get; } = new();

    public override void OnConstruction() {
        base.OnConstruction();
        AddComponent(nameof(FerryHold), Hold);
    }
}
