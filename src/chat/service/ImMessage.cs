namespace Client.Chat;

/// <summary>One message of a conversation, as the messaging service has it.</summary>
public sealed class ImMessage {
    /// <summary>The group, or the other one of two.</summary>
    public string message_conv_id = "";
    public ImConversation message_conv_type;
    public string? message_sender, message_msg_id, message_cloud_custom_str;
    /// <summary>Seconds since 1970.</summary>
    public ulong message_server_time;
    public bool message_is_from_self;
    public List<ImElement> message_elem_array = [];
}
