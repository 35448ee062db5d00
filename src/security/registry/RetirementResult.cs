namespace Tq5.Security;

/// <summary>Saved means that the record was read back and has exactly the names that it should. The receipt says why, or why not.</summary>
public sealed record RetirementResult(int Retired = 0, bool Saved = false, string Receipt = "");
