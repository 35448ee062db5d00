namespace Client.Sdk;

/// <summary>What a notice uses a picture for.</summary>
public enum ResUsage { NormalTitle = 10001, NormalBackground = 10002, Background = 20001 }
