namespace AK;

/// <summary>An event, parameter or bus of the sound project, and the bank that holds it.</summary>
public sealed record WwiseObject(string Name, string Guid, uint Bank);
