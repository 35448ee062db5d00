namespace Zk;

/// <summary>How the device is connected.</summary>
public enum NetworkState { Unavailable = -1, Unknown = 0, Ethernet = 1, Wifi = 2, Mobile = 3 }
