namespace Client.Chat;

/// <summary>How good voices sound in a room, and how much they weigh.</summary>
public enum ITMGRoomType { Fluency = 1, Standard, HighQuality }
