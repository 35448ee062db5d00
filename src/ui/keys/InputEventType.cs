namespace Client.UI;

/// <summary>What an action goes through.</summary>
public enum InputEventType {
    /// <summary>Its keys went down.</summary>
    Start = 1,
    /// <summary>It was done as it has to be.</summary>
    Performed = 2,
    /// <summary>It is over.</summary>
    Canceled = 3
}
