/*
 * Two independent watches post their looks to the main thread, where each compares the present
 * state with the last one told and passes on only a difference. A timer drives the battery's
 * looks, the system's address event those of the network. Starting a watch again clears its last
 * state, so the first look tells whatever it finds.
 */
using System.Net.NetworkInformation;
using Engine;

namespace Zk;

/// <summary>Watches battery and network, and tells at the beginning and after every change.</summary>
sealed class DeviceMonitors {
    static readonly TimeSpan pause = TimeSpan.FromSeconds(5);

    Timer? batteryTimer;
    Action<string>? tellBattery, tellNetwork;
    Battery? lastBattery;
    NetworkState? lastNetwork;

    /// <summary>None ends it.</summary>
    public void WatchBattery(Action<string>? tell) {
        // A look that is already posted can still run after this; the null check in LookAtBattery
        // stops it.
        batteryTimer?.Dispose();
        (tellBattery, lastBattery) = (tell, null);
        batteryTimer = tell == null ? null : new(_ => MainThread.Post(LookAtBattery), null, TimeSpan.Zero, pause);
    }

    /// <summary>None ends it.</summary>
    public void WatchNetwork(Action<string>? tell) {
        // Taken off first, so that a second call doesn't leave the handler on twice.
        NetworkChange.NetworkAddressChanged -= NetworkChanged;
        (tellNetwork, lastNetwork) = (tell, null);
        if (tell == null) return;
        NetworkChange.NetworkAddressChanged += NetworkChanged;
        NetworkChanged(null, EventArgs.Empty);
    }

    void NetworkChanged(object? sender, EventArgs e) => MainThread.Post(LookAtNetwork);

    void LookAtBattery() {
        var battery = App.Battery;
        if (tellBattery == null || lastBattery == battery) return;
        lastBattery = battery;
        tellBattery.Tell(SdkJson.Write(new BatteryState { level = battery.Level, isCharging = battery.IsCharging ? 1 : 0 }));
    }

    void LookAtNetwork() {
        var network = DeviceFacts.Network;
        if (tellNetwork == null || lastNetwork == network) return;
        lastNetwork = network;
        tellNetwork.Tell(SdkJson.Write(new { type = (int)network }));
    }
}
