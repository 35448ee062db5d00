using Client.Scripts;
using Engine;

namespace Client.Tests;

/// <summary>People who miss something, and what becomes of it. The tour of the game plays all of it on foot.</summary>
public sealed class EveningTests : IDisposable {
    readonly Run run = new();

    public void Dispose() => run.Dispose();

    [Fact]
    public void What_was_found_and_lit_is_there_the_next_time_and_the_last_lantern_begins_the_feast() {
        run.Start();
        Assert.True(Is("#wishes() >= 12"));
        // Each thing can be taken from a place to which she can walk from where the boats put in, or from the pier.
        Assert.Equal("", LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString(means + """
            local out = {}
            for _, who in ipairs(wishes()) do
                local one = folk.of[who]
                local stop, lies = coast.stops[one.where], one.lies
                local from = Vector3(stop[1], TqSpace.GetHighestWalkHeight(stop[1], stop[2]), stop[2])
                local isThere, _, y = TqSpace.FindReachable(from, Vector3(lies.x, lies.y, lies.z), one.thing.reach)
                if not isThere or math.abs(y - lies.y) >= 3 then out[#out + 1] = who end
            end
            return table.concat(out, " ")
            """)![0]);
        // Over the bridge, not round the mountain.
        Assert.True(Is("TqSpace.EstimateWalkablePathLength(Vector3(25.5, 1.1, 33.5), Vector3(1.2, 1.33, -18.6)) < 120"));
        Do("evening.travel 'feast'");
        Assert.True(Is("not coast.isAway()"));          // it waits
        Assert.True(Is("say('angler') == 'asks' and say('angler') == 'waits' and find('angler') "
            + "and say('keeper') == 'asks' and find('keeper') and say('keeper') == 'thanks'"));
        App.RunFrames(30);
        run.End();

        run.Start();
        Do("require('bay.menu').onStart()");
        Assert.True(Is("say('keeper') == 'after' and say('angler') == 'thanks' and select(2, evening.goal()) == 2"));
        Do("for _, who in ipairs(wishes()) do if say(who) == 'asks' then find(who) say(who) end end");
        Do("evening.travel 'feast'");
        Assert.True(App.RunUntil(static () => Is("require('bay.arrival').isOpen"), 60), "nothing happens at the feast");
        Do("require('bay.arrival').leave()");
        App.RunFrames(30);
        Assert.True(Is("evening.isOver() and not require('bay.arrival').isOpen"));

        Assert.True(FindsShell());
        string first = Next();
        Do("require('bay.deeds').set('task ' .. require('bay.tasks').next(), 1) evening.anew()");
        Assert.True(Next() != first && Is("evening.isOver()"));         // who leaves now has lost nothing of it
        Assert.True(App.RunUntil(static () => Is("not coast.isAway()"), 60));
        Assert.True(Is("not evening.isOver() and select(2, evening.goal()) == 0 and say('keeper') == 'asks' and find('keeper')"));
        Assert.Equal(first, Next());
        Assert.True(FindsShell(), "what lay about is gone on the second evening");
        // Who has it before he asks still hears the whole story.
        Do("find('angler') require('bay.hero').stand(1.2, 1.35, -17, 0)");
        Do("asks, more = evening.greet 'angler'");
        Assert.True(Is("asks == folk.of.angler.asks[1] and more() == folk.of.angler.thanks[1]"));
        run.End();
        Assert.Empty(run.Errors);
    }

    /// <summary>Greets somebody and gives which of his answers it was; picks up what he misses; names all who miss something.</summary>
    const string means = """
        local evening, folk, coast = require "bay.evening", require "bay.folk", require "bay.coast"
        local function wishes()
            local all = {}
            for _, one in ipairs(folk.all) do if one.wants then all[#all + 1] = one.who end end
            return all
        end
        local function say(who)
            local says = evening.greet(who)
            for _, key in ipairs { "asks", "waits", "thanks", "after" } do if folk.of[who][key][1] == says then return key end end
        end
        local function find(who)
            local thing = folk.of[who].thing
            if thing then thing:use() end
            return thing ~= nil
        end

        """;

    /// <summary>The only one: it lies on the pier, and the bag was empty of them.</summary>
    static bool FindsShell() {
        Do("require('bay.hero').stand(1.3, 1.35, -5.2, 0)");
        App.RunFrames(30);
        return Is("require('bay.bag').count 'Shell' == 1");
    }

    static string Next() => (string)LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString("return (require('bay.tasks').next())")![0]!;
    static void Do(string line) => LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString(means + line);
    static bool Is(string condition) => LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString(means + "return " + condition) is [true, ..];
}
