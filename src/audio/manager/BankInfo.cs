namespace Client.Audio;

/// <summary>A bank as the panels for developers show it.</summary>
public readonly record struct BankInfo(string Name, uint BankID, int RefCount, BankLoadState State,
    float LastUsedTime, float LoadStartTime, List<uint> EventIDs, uint LastUsedEventID);
