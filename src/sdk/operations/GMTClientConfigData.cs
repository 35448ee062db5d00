namespace Client.Sdk;

/// <summary>Switches and texts.</summary>
public sealed class GMTClientConfigData {
    public GMTClientConfigDataFeatures? features;
    public GMTClientConfigDataResources? resources;
}
