namespace Client.Chat;

/// <summary>How well somebody's voice gets through: the way there and back, and what is lost each way.</summary>
public sealed record NetworkQuality(string userID, ITMG_NETWORK_QUALITY quality, int rtt, int upLoss, int downLoss);
