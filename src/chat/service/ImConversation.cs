namespace Client.Chat;

/// <summary>Who talks: two people, or a group.</summary>
public enum ImConversation { kTIMConv_Invalid, kTIMConv_C2C, kTIMConv_Group, kTIMConv_System }
