namespace Client.Sdk;

/// <summary>The platform of a desktop.</summary>
public sealed class PCSdkWrap : QorvSDKProxy;
