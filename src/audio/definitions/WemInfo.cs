namespace AK;

/// <summary>A streamed file. Its path counts from the folder of the platform.</summary>
public sealed record WemInfo(uint Id, string Language, string ShortName, string Path);
