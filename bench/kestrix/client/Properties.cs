/*
 * Sends one property change through the framework and through code written by hand, each on its
 * own Player, and returns value and sum from both sides.
 */
using global::Kestrix.Common.Entity;
using global::Kestrix.Property.Client;
using global::Kestrix.Property.Common;
using MessagePack;

namespace Bench.Kestrix.Client;

/// <summary>One replicated field gets a new value, and a callback hears of it.</summary>
public static class Properties {
    sealed class Player : ClientEntity {
        [Property(PropertyFlag.OWN_CLIENT)] public int Gold = 1;
        public long Sum;

        public Player() : base(null) => PropertyRepo = new PropertyRepo(this);

        [PropertyCallback(nameof(Gold))]
        public void OnGold(Player player, PNotify op, int old, int now, string key) => Sum += now - old;
    }

    [Bench("kestrix/client/property", "a property change with its callback: beside the same written by hand for this one field")]
    public static void Run(BenchReport report) {
        Runtime.Start();
        var player = new Player();
        // MessagePack bytes: 0xA4 opens a string of four letters, then an int32 follows with its
        // highest byte first, here 7.
        byte[] change = [0xA4, .. "Gold"u8, MessagePackCode.Int32, 0, 0, 0, 7];
        var other = new Player();
        report.Compare("change", () => {
            player.HandlePropertyChange(new PropertyChange { OpType = 1, ReadPayload = change }, false);
            return (player.Gold, player.Sum);
        }, "by hand", () => {
            var reader = new MessagePackReader(change);
            if (reader.ReadString() is "Gold" and var name) {
                int old = other.Gold;
                // The assignment sets the field and gives the new value as argument. The first
                // change adds 7 - 1 = 6 to Sum, later ones add 0.
                other.OnGold(other, PNotify.OBJ_MODIFY, old, other.Gold = reader.ReadInt32(), name);
            }
            return (other.Gold, other.Sum);
        });
    }
}
