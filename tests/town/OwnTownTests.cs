/*
 * Makes one town after the other from Lua, closes none, and checks that the number kept under
 * "visits" still grows by one each time, with a server and without. Visit compares the number with
 * the visits before it and then writes one more, so the calls have to come in order: 0 to 11, 12
 * after a restart of the game, 13 in a new run.
 */
using Client.Game;
using Client.Net;
using Engine;
using static Client.Tests.TownScripts;

namespace Client.Tests;

/// <summary>Scripts of somebody's own make towns, one after the other, and close none.</summary>
public sealed class OwnTownTests {
    const int Scenes = 12;

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Every_visit_counts_though_nobody_closes_a_town(bool isOnServer) {
        using GateProcess? server = isOnServer ? new("fisher 0 0 0 0 0") : null;
        WorldServer.Player = "Mira";
        using var run = new Run();
        run.Start();
        for (int scene = 0; scene < Scenes; scene++) Visit(scene);
        GameMain.Instance!.RestartGame(false);
        App.RunFrames(2);
        Assert.True(App.RunUntil(static () => GameMain.Instance is { IsShown: true }));
        Visit(Scenes);
        run.End();
        run.Start();
        Visit(Scenes + 1);
        run.End();
        Assert.Empty(run.Errors);
    }

    static void Visit(int before) {
        // These are globals, since the later snippets ask for them. The next visit overwrites town
        // without closing it.
        Do("""
            town, isIn, seen = TownWorld "fisher 0 0 0 0 0", false, 0
            town.Arrived:add(function() isIn = true end)
            town.Came:add(function() seen = seen + 1 end)
            """);
        Waiting.Until(static () => Is("isIn and seen > 0"), static () => {
            Do("town:Update(0.02, 2, 1, 0, 0, 0)");
            App.RunFrames(1);
        }, $"she is in for the visit after {before}");
        Assert.Equal($"{before} In", $"{Ask("town:Done 'visits' .. ' ' .. town.Line")[0]}");
        // Written only after the check: the next visit expects this number.
        Do("town:Note('visits', town:Done 'visits' + 1)");
    }
}
