/*
 * Runs several TownWorld clients against one GateProcess and checks what Line says when a player
 * comes in twice under one name and when the server goes away. Join adds a client, and Until
 * updates all of them until a condition holds.
 */
using Client.Bay;
using Client.Net;

namespace Client.Tests;

/// <summary>Whoever isn't in a town on a server hears why, and comes in again.</summary>
public sealed class WayBackTests : IDisposable {
    readonly GateProcess server = new("fisher 0 0 0 0 0");
    readonly List<TownWorld> towns = [];

    public void Dispose() {
        foreach (var town in towns) town.Close();
        server.Dispose();
    }

    TownWorld Join(string name) {
        // The name is static, so it has to be set before the TownWorld is made.
        WorldServer.Player = name;
        towns.Add(new TownWorld(""));
        return towns[^1];
    }

    void Until(Func<bool> so, string what) => Waiting.Until(so, () => { foreach (var town in towns) town.Update(0.02f, 1, 1, 0, 0, 0); }, what);

    [Fact]
    public void She_takes_her_place_back_from_another_game_and_waits_for_a_lost_town() {
        var first = Join("Mira");
        Assert.Equal("Seeking", first.Line);
        Until(() => first is { Line: "In", Ping: >= 0 }, "she is in");
        var second = Join("Mira");
        Until(() => first.Line == "Elsewhere" && second.Line == "In", "she has come in from somewhere else");
        first.Return();
        Until(() => first.Line == "In" && second.Line == "Elsewhere", "she is back");

        server.Quit();
        Until(() => first.Line == "Lost", "the town is gone");
        Assert.Equal(("Elsewhere", -1), (second.Line, first.Ping));
        server.StartAgain();
        Until(() => first.Line == "In", "the town is there again");
        // Only the game that was in when the town was lost comes in again by itself; the other
        // stays out.
        Assert.Equal("Elsewhere", second.Line);
    }
}
