namespace Client.Chat;

/// <summary>How the connection to the messaging service is.</summary>
public enum TIMNetworkStatus { kTIMConnected, kTIMDisconnected, kTIMConnecting, kTIMConnectFailed }
