namespace Client.Chat;

/// <summary>What an element is. Others are passed over.</summary>
public enum ImElementKind { kTIMElem_Text = 0, kTIMElem_Sound = 2 }
