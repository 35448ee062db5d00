using Kestrix.GameHost;

namespace Client.Showcase;

/// <summary>The water of one host.</summary>
public class FerryQuay(string? id) : BaseSpace(id) {
    /// <summary>Where boats lie, in metres from the middle of the bay.</summary>
    public float Berth { get; set; }

    /// <summary>The quay on the other host.</summary>
    public Kestrix.Common.Mailbox? Neighbour { get; set; }

    public override void OnUpdate(float seconds) {
        foreach (Ferry ferry in GetEntities<Ferry>()) ferry.Sail(this, seconds);
    }
}
