namespace Client.Chat;

/// <summary>A part of a message: a text, or a voice.</summary>
public sealed class ImElement {
    public ImElementKind elem_type;
    public string? text_elem_content;
    /// <summary>Only for recordings of this device.</summary>
    public string? sound_elem_file_path;
    public string? sound_elem_url;
    public int sound_elem_file_size, sound_elem_file_time;
}
