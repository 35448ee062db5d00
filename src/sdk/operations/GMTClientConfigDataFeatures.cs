namespace Client.Sdk;

/// <summary>What the game shows.</summary>
public sealed class GMTClientConfigDataFeatures { public bool show_open_id, show_tip; }
