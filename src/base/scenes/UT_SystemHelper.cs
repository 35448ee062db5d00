using Engine;

namespace Client.Base;

/// <summary>Who this device says it is.</summary>
public class UT_SystemHelper {
    public static string DeviceId => App.Device.DeviceId;

    public static string DeviceModel => App.Device.Model;
}
