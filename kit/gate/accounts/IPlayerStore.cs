using MongoDB.Bson;

namespace Gate;

/// <summary>Where it is kept who has been here. For any thread.</summary>
interface IPlayerStore {
    /// <summary>What was kept of accounts when the gate was opened.</summary>
    IReadOnlyList<BsonDocument> Accounts { get; }

    /// <summary>Keeps it from now on, under its "_id". Done when it outlives the gate.</summary>
    Task Keep(BsonDocument account);

    /// <summary>Whether somebody plays by that name.</summary>
    Task<bool> Knows(string player);

    /// <summary>Deletes a player and her accounts in one step. Done when nothing of them is left on the disk.</summary>
    Task Forget(string player, IReadOnlyList<string> accounts);
}
