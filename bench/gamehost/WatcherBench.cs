/*
 * Times how an update of one entity reaches 100 watchers. Run gives the subject a
 * PushUpdateCollector and ties 100 PushUpdateWatchers to it, with one Listener behind them all.
 * After that a single AddUpdate on the subject stands for a property change or a call, and the
 * Listener adds up the bytes it is given.
 */
using Kestrix.Common;
using Kestrix.GameHost;
using Kestrix.GameHost.AOI;
using Kestrix.Property.Common;

namespace Bench.GameHost;

/// <summary>An entity that a hundred others see changes a property, and calls a method on all their clients.</summary>
public static class WatcherBench {
    sealed class Listener : IWatchListener {
        public long Bytes;

        public void OnNotifiedEntityChanged(string entityId, IUpdates update) => Bytes += update.DataBytes.Length;
        public void OnNotifiedEntityEnter(string entityId, byte[]? cachedProperties, int length) { }
        public void OnNotifiedEntityLeave(string entityId) { }
        public bool CanNotify() => true;
    }

    [Bench("gamehost/watchers", "a property change, and a call with two arguments, to 100 watchers")]
    public static void Run(BenchReport report) {
        var subject = new PushUpdateCollector();
        subject.InitWith("subject");
        var listener = new Listener();
        for (int i = 0; i < 100; i++) {
            var own = new PushUpdateCollector();
            own.InitWith($"watcher{i}");
            var watcher = new PushUpdateWatcher();
            // The watcher gets its name, its own collector and the listener before AddToAOI ties
            // it to the subject.
            watcher.InitWith($"watcher{i}", own, listener);
            watcher.AddToAOI("subject", subject);
        }
        // Payload and change are made once and used again, so the timing of Change covers making
        // the update and passing it on.
        byte[] payload = new byte[12];
        var change = new PropertyChange { PropertyId = 3, Flag = PropertyFlag.OTHER_CLIENTS, WritePayload = payload };
        void Change() => subject.AddUpdate(UpdateCreator.CreatePropertyUpdate(AOINotifyPolicy.PUSH, change));
        // The arguments are built anew in each call, so their cost is part of the time and the
        // garbage reported for it.
        void Call() =>
            subject.AddUpdate(UpdateCreator.CreateRpcCallUpdate(AOINotifyPolicy.PUSH, RpcCallType.CALL_ALL, "Wave", new RpcArguments().And(3).And(0.5f)));
        report.Line($"change {BenchReport.Text(report.Time(Change))}, call {BenchReport.Text(report.Time(Call))}");
        report.Allocated("change", Change, 1000);
        report.Allocated("call", Call, 1000);
    }
}
