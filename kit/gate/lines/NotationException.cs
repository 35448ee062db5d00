namespace Gate;

/// <summary>A command or script that cannot be understood. The message is for whoever wrote it.</summary>
sealed class NotationException(string message) : FormatException(message);
