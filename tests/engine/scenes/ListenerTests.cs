/*
 * Adds and removes listeners at random on a UIEvent and on a plain list alike, and compares the
 * order of calls every hundred rounds. Boxes write their number, or its negative, into one shared
 * list, which is cleared between the two runs.
 */
using Engine.Scenes;

namespace Engine.Tests;

public sealed class ListenerTests : EngineTest {
    sealed class Box(int number, List<int> heard) {
        public void First() => heard.Add(number);
        public void Second() => heard.Add(-number);
    }

    /// <summary>The same happens to a plain list, from which the last of equal ones goes.</summary>
    [Fact]
    public void Many_listeners_come_and_go_and_are_called_in_the_order_they_came() {
        List<int> heard = [], expected = [];
        List<Action> list = [];
        var trigger = new UIEvent();
        var random = new Random(3);
        Box[] boxes = [.. Enumerable.Range(1, 300).Select(i => new Box(i, heard))];
        for (int round = 0; round < 8000; round++) {
            var box = boxes[random.Next(boxes.Length)];
            Action listener = random.Next(2) == 0 ? box.First : box.Second;      // each time another object, which equals the earlier ones
            // Even thousands of rounds mostly add, odd ones mostly remove, so the lists grow and
            // shrink in turn. Removing an absent listener must change nothing.
            if (random.Next(100) < (round / 1000 % 2 == 0 ? 70 : 25)) {
                trigger.Add(listener);
                list.Add(listener);
            } else {
                trigger.Remove(listener);
                int last = list.LastIndexOf(listener);
                if (last >= 0) list.RemoveAt(last);
            }
            if (round % 100 != 0) continue;
            heard.Clear();
            trigger.Raise();
            expected = [.. heard];
            heard.Clear();
            foreach (var one in list) one();
            Assert.Equal(heard, expected);
        }
        // Makes sure the last comparison was not between two empty lists.
        Assert.NotEmpty(expected);
    }
}
