namespace Client.UI;

/// <summary>Kinds of elements that a player arranges.</summary>
public enum UILayoutTag { Persistent, Hint, Combat }
