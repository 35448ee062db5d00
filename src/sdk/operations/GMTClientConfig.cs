namespace Client.Sdk;

/// <summary>What the operators' service tells a client.</summary>
public sealed class GMTClientConfig {
    /// <summary>200 for success.</summary>
    public long code;
    public string? message;
    public long current_time;
    public GMTClientConfigData? data;
}

/// <summary>Switches and texts.</summary>
public sealed class GMTClientConfigData {
    public GMTClientConfigDataFeatures? features;
    public GMTClientConfigDataResources? resources;
}

/// <summary>What the game shows.</summary>
public sealed class GMTClientConfigDataFeatures { public bool show_open_id, show_tip; }

/// <summary>Texts of the operators.</summary>
public sealed class GMTClientConfigDataResources { public string? tip_content; }
