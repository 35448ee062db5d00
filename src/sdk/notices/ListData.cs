namespace Client.Sdk;

/// <summary>The notices of a list.</summary>
public sealed class ListData { public List<NoticeBaseContent>? notice_list; }
