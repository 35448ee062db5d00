using System.Reflection;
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

    [Bench("kestrix/client/property", "a property change with its callback: through code compiled for the class, and through reflection")]
    public static void Run(BenchReport report) {
        Runtime.Start();
        var player = new Player();
        byte[] change = [0xA4, .. "Gold"u8, MessagePackCode.Int32, 0, 0, 0, 7];
        report.Compare("change", () => player.HandlePropertyChange(new PropertyChange { OpType = 1, ReadPayload = change }, false), "reflection", () => {
            var reader = new MessagePackReader(change);
            string name = reader.ReadString()!;
            FieldInfo field = player.GetType().GetField(name)!;
            if (field.GetCustomAttribute<PropertyAttribute>() == null) return;
            object? old = field.GetValue(player), now = KestrixPropertyFormatter.Instance.Deserialize(ref reader, KestrixPropertyResolver.Options);
            field.SetValue(player, now);
            TypePropertyCallbackCache.GetPropertyCallbacks(player.GetType()).OnMethodDescriptorMap[name].Method.Invoke(player, [player, PNotify.OBJ_MODIFY, old, now, name]);
        });
    }
}
