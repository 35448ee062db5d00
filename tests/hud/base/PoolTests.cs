/*
 * Checks that pools hand their objects out again, last in first out, and that a released list
 * gives back its nodes as well. The first test goes from the plain pool through the list and
 * common pools to the singleton; the second follows one node through its list's release to its
 * reuse.
 */
using Client.Hud;
using Engine.Tests;

namespace Hud.Tests;

public sealed class PoolTests : EngineTest {
    sealed class Thing { }
    sealed class OnlyOne : MSingleton<OnlyOne> { }

    [Fact]
    public void The_last_one_given_back_comes_first() {
        int made = 0;
        var pool = new MObjectPool<string>(() => $"{++made}", null, null, null);
        var (a, b, c) = (pool.Get(), pool.Get(), pool.Get());
        foreach (string one in (string[])[a, b, c]) pool.Release(one);
        // The factory ran just for 1, 2 and 3, so countAll is still 3 after six calls of Get.
        Assert.Equal((c, b, a, 3), (pool.Get(), pool.Get(), pool.Get(), pool.countAll));

        var list = MListPool<int>.Get();
        list.Add(1);
        MListPool<int>.Release(list);
        Assert.Empty(MListPool<int>.Get());

        MCommonObjectPool<Thing>.Release(null);
        Assert.Equal("Release Object is null", TakeError());
        Assert.NotNull(MCommonObjectPool<Thing>.Get());
        Assert.NotNull(OnlyOne.singleton);
        Assert.Throws<Exception>(static () => new OnlyOne());
    }

    [Fact]
    public void A_list_gives_its_nodes_back() {
        var list = MActionObjectPool<MDoublyList<string>>.Get();
        Assert.True(list.Empty() && list.Begin() == list.End());
        var (a, b) = (list.AddTail("a"), list.AddTail("b"));
        Assert.Equal(["a", "b"], All(list));
        list.Delete(a);
        Assert.Equal((1, false, true), (list.Count, a.isValid, b.isValid));
        Assert.Equal(["b"], All(list));
        MActionObjectPool<MDoublyList<string>>.Release(list);
        Assert.Equal((0, false), (list.Count, b.isValid));
        // The release emptied the list: a had gone back earlier and b just now, so b is the newest
        // free node and serves the next AddTail.
        Assert.Same(b, list.AddTail("c"));
    }

    static List<string?> All(MDoublyList<string> list) {
        var all = new List<string?>();
        for (var at = list.Begin(); at != list.End(); at = list.Next(at)) all.Add(at.data);
        return all;
    }
}
