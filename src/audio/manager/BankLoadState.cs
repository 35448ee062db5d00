namespace Client.Audio;

/// <summary>How far a bank is.</summary>
public enum BankLoadState { None, Downloading, Loading, Loaded, Unloading, Failed }
