namespace AK;

/// <summary>A bank of the sound project. One without streamed files has no list of them.</summary>
public sealed record WwiseBankObject(string Name, string Guid, uint Bank, List<WemInfo>? WemInfoList);
