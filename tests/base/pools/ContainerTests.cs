/*
 * Pins down what callers may rely on in the linked list, the LRU cache, the keyed switch and the
 * array and text helpers. The tests share no state, as the containers under test are made inside
 * the test that uses them. Within a test the order of calls matters, since later checks build on
 * what earlier calls left behind.
 */
using System.Collections;
using Client.Base;
using Vexmoor.Base;

namespace Base.Tests;

public sealed class ContainerTests {
    [Fact]
    public void A_linked_list_uses_its_nodes_again() {
        var list = new LinkedListNoGC<string>();
        foreach (var value in (string[])["a", "b", "a"]) list.AddLast(value);
        Assert.True(list.Remove("a"));
        Assert.Equal(["b", "a"], list);
        Assert.True(list.Remove("a"));
        Assert.False(list.Remove("a"));

        // Two removals have left just "b", so this is its node. Clear empties the node's value and
        // keeps the node for later; three additions follow so that the check holds whichever spare
        // node is taken first.
        var first = list.First!;
        list.Clear();
        Assert.Null(first.Value);
        Assert.Equal("First is invalid.", Assert.Throws<Exception>(list.RemoveFirst).Message);
        var reused = new[] { list.AddLast("x"), list.AddLast("y"), list.AddLast("z") };
        Assert.Contains(first, reused);
        list.RemoveFirst();
        Assert.Equal(["y", "z"], list);

        // Two steps reach "z", so landing on "y" after one more step proves that Reset went back
        // to the start.
        IEnumerator steps = list.GetEnumerator();
        steps.MoveNext();
        steps.MoveNext();
        steps.Reset();
        steps.MoveNext();
        Assert.Equal("y", steps.Current);
    }

    [Fact]
    public void A_cache_drops_what_was_not_used_for_longest() {
        var cache = new LRUCache<string, int>(2);
        cache.Set("a", 1);
        cache.Set("b", 2);
        // Reading counts as use: "b" is now the one unused for longest, and the third key pushes
        // it out of the two places.
        Assert.True(cache.TryGetValue("a", out int a));
        cache.Set("c", 3);
        Assert.Equal((1, false, true), (a, cache.TryGetValue("b", out _), cache.TryGetValue("c", out _)));
        cache.Clear();
        Assert.False(cache.TryGetValue("a", out _));
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_shared_switch_stays_over_until_the_last_owner_lets_go(bool rest) {
        var shared = new KeyBool<string>(rest);
        Assert.Equal(rest, shared.GetValueIgnore("a"));
        shared.SetValue("a", !rest);
        Assert.Equal((!rest, !rest, rest), (shared.GetValue(), shared.GetValueByKey("a"), shared.GetValueByKey("b")));
        // Without the vote of "a" nobody holds the switch over; without that of "b", "a" still
        // does.
        Assert.Equal((rest, !rest), (shared.GetValueIgnore("a"), shared.GetValueIgnore("b")));
        shared.SetValue("b", !rest);
        shared.SetValue("a", rest);
        Assert.Equal(!rest, shared.GetValue());
        shared.ResetValue();
        Assert.Equal(rest, shared.GetValue());
    }

    [Fact]
    public void Arrays_are_joined_and_cut() {
        int[,] a = { { 1, 2 }, { 3, 4 } }, b = { { 5, 6 } };
        Assert.Equal(new[,] { { 1, 2 }, { 3, 4 }, { 5, 6 } }, Extend.Concat0(a, b));
        Assert.Equal(new[,] { { 1, 2, 1, 2 }, { 3, 4, 3, 4 } }, Extend.Concat1(a, a));
        Assert.Equal("两个数组第二维不一致", Assert.Throws<Exception>(() => Extend.Concat0(a, new int[4, 3])).Message);

        // Joined along the third dimension the lengths add up, 1 + 2 = 3. Along the second the
        // same pair is refused, because there the third lengths must match.
        int[,,] c = { { { 1 }, { 2 } } }, d = { { { 3, 4 }, { 5, 6 } } };
        Assert.Equal(new[,,] { { { 1, 3, 4 }, { 2, 5, 6 } } }, Extend.Concat2(c, d));
        Assert.Equal("两个数组一三维的长度要相等", Assert.Throws<Exception>(() => Extend.Concat1(c, d)).Message);

        Assert.Equal(new[,] { { 4 } }, Extend.GetPart(a, 1, 1, 1, 1));
        Assert.Equal("索引超出范围", Assert.Throws<Exception>(() => Extend.GetPart(a, 1, 1, 2, 1)).Message);
        Assert.Equal("[IList]超出索引范围", Assert.Throws<Exception>(() => Extend.Take<int>([1, 2], 1, 2)).Message);
        Assert.Equal("Close All A B", Extend.AddSpace("closeAllAB", true));
    }
}
