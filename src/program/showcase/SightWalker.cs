/*
 * Turns the entity's enter and leave calls into Sees, with its own Number first, the other's
 * second and true for entering.
 */
using Engine;
using Kestrix.GameHost;

namespace Client.Showcase;

/// <summary>Somebody in a <see cref="SightField"/>.</summary>
public sealed class SightWalker(string? id) : ArenaEntity(id) {
    internal int Number { get; set; }
    internal bool Looks { get; set; }
    internal Action<int, int, bool>? Sees { get; set; }

    public override void OnEnterView(ArenaEntity other) => Sees.Tell(Number, ((SightWalker)other).Number, true);

    public override void OnLeaveView(ArenaEntity? other) {
        // Nothing is told when other is null.
        if (other is SightWalker walker) Sees.Tell(Number, walker.Number, false);
    }
}
