namespace Client.Sdk;

/// <summary>The platform of an iPhone.</summary>
public sealed class IOSSdkWrap : QorvSDKProxy;
