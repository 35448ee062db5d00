using Client.Net;
using Client.Sdk;
using ZkQS;

namespace Client.Game;

/// <summary>What scripts ask about the device.</summary>
public static class LC_OnHookHelper {
    public static bool IsMobile() => QorvSDKUtil.IsMobile();

    /// <summary>-1 when nobody knows.</summary>
    public static float BatteryLevel() => QorvSDKUtil.GetBatteryLevel();

    public static bool IsBatteryCharge() => QorvSDKUtil.GetBatteryIsCharging();

    /// <summary>Called at once with whether the battery is charged, and at every change.</summary>
    public static void RegisterBatteryChargingCallback(Action<bool>? fChargingStateChanged) => QorvSDKUtil.RegisterBatteryStateCallback(fChargingStateChanged);

    public static void UnRegisterBatteryChargingCallback() => QorvSDKUtil.UnRegisterBatteryStateCallback();

    public static bool IsGlobalPackage() => QorvSDKUtil.IsGlobalPackage();

    /// <summary>Milliseconds of the last heartbeat to the game server and back.</summary>
    public static float GetNetWorkSpeed() => NW_VUVNetworkManager.Instance.m_iHeartTime;

    public static int GetFPS() => QS_ProfilerRecord.Instance.fps;
}
