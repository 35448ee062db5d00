namespace Client.Sdk;

/// <summary>Texts of the operators.</summary>
public sealed class GMTClientConfigDataResources { public string? tip_content; }
