namespace Client.Game;

/// <summary>What the player said about downloads over a phone network.</summary>
public enum EViaCarrierDataCheckResult { NotCheckYet, Allow, Forbid }
