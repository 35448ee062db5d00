using Kestrix.Common;
using Kestrix.Common.Entity;

namespace Kestrix.GameHost;

/// <summary>A world as its player has it: in this process, or on a server elsewhere. <see cref="LocalWorld"/> is the first kind.</summary>
public interface IWorld : IDisposable {
    /// <summary>Its entities are what the player sees.</summary>
    BaseGameClient Client { get; }

    /// <summary>The player's own entity, once it is there.</summary>
    ClientAvatarEntity? Player { get; }

    /// <summary>Once a frame, with the seconds that have passed in the game.</summary>
    void Update(float seconds);
}
