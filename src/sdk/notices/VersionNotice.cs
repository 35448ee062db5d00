/*
 * Holds one notice, which is filled in steps: SetNoticeBaseContent takes the list entry and
 * registers its files by usage, SetNoticeData adds the text, and SetResContent adds the bytes of
 * one file at a time. The file getters read the map that these steps fill. The list entry has to
 * come first, because bytes for a usage that isn't in the map are dropped.
 */
using Utils;

namespace Client.Sdk;

/// <summary>Something that the publisher tells players. Its text and pictures come later than its title.</summary>
public sealed class VersionNotice {
    int m_iType, m_iShowType;
    string? m_sLanguage, m_sChannel, m_sTitle, m_sContent;
    long m_iPriority, m_iStartTime, m_iEndTime, m_iNoticeID;
    bool m_bAutoShow, m_bNoContent = true, m_bSuccess = true;
    readonly Dictionary<int, ResData> m_kResMap = [];

    public long GetNoticeID() => m_iNoticeID;
    /// <summary>
    /// Hides object.GetType, so on this class it gives the notice's type number; the runtime type
    /// needs a cast to object first.
    /// </summary>
    public new int GetType() => m_iType;
    public string? GetLanguage() => m_sLanguage;
    public string? GetChannel() => m_sChannel;
    public string? GetTitle() => m_sTitle;
    /// <summary>The text with the markup of labels.</summary>
    public string? GetContent() => m_sContent;
    public long GetPriority() => m_iPriority;
    /// <summary>From when on it counts, in seconds since 1970.</summary>
    public long GetStartTime() => m_iStartTime;
    /// <summary>Until when.</summary>
    public long GetEndTime() => m_iEndTime;
    public int GetShowType() => m_iShowType;
    public bool GetAutoShow() => m_bAutoShow;
    /// <summary>The text has not come.</summary>
    public bool NoContent() => m_bNoContent;
    /// <summary>
    /// This is the live map and no copy, so a caller's change shows in the file getters.
    /// </summary>
    public Dictionary<int, ResData> GetResMap() => m_kResMap;

    // A mark for scripts.
    public void SetSuccess(bool success) => m_bSuccess = success;
    public bool GetSuccess() => m_bSuccess;

    // ---- files, by their use; see ResUsage

    public bool GetRes(int usage, out ResData res) => m_kResMap.TryGetValue(usage, out res);

    /// <summary>
    /// True means only that the file is registered; content is still null until its bytes have
    /// come.
    /// </summary>
    public bool GetResContent(int usage, out byte[]? content) {
        bool isKnown = GetRes(usage, out var res);
        content = res.content;
        return isKnown;
    }

    public bool GetResUrl(int usage, out string? url) {
        bool isKnown = GetRes(usage, out var res);
        url = res.download_url;
        return isKnown;
    }

    public bool GetResFileType(int usage, out string? fileType) {
        bool isKnown = GetRes(usage, out var res);
        fileType = res.file_type;
        return isKnown;
    }

    public bool GetResUid(int usage, out string uid) {
        bool isKnown = GetRes(usage, out var res);
        uid = res.uid ?? "";
        return isKnown;
    }

    /// <summary>The notice has no such file, or its bytes have not come.</summary>
    public bool CheckResEmpty(int usage) => !GetRes(usage, out var res) || res.content == null;

    // ---- filled by the service

    public void SetNoticeBaseContent(NoticeBaseContent baseContent) {
        m_sTitle = baseContent.title;
        m_iStartTime = baseContent.open_from;
        m_iEndTime = baseContent.open_to;
        m_iPriority = baseContent.priority;
        m_iNoticeID = baseContent.id;
        m_sChannel = baseContent.channel_code;
        m_sLanguage = baseContent.language;
        m_iType = baseContent.notice_type;
        m_bAutoShow = baseContent.auto_show;
        m_iShowType = baseContent.show_type;
        foreach (var res in baseContent.resource_list ?? []) {
            if (res == null) continue;
            // The last entry with a given usage wins, and it starts without bytes even if an
            // earlier one had them.
            m_kResMap[res.usage] = new() { usage = res.usage, file_type = res.file_type, download_url = res.download_url, uid = res.uid };
        }
        // These run after the loop, so a tab_image replaces a listed resource of usage 10001,
        // whose uid then reads as "".
        AddImage(ResUsage.NormalTitle, baseContent.tab_image);
        AddImage(ResUsage.NormalBackground, baseContent.bg_image);
    }

    void AddImage(ResUsage usage, string? url) {
        if (!string.IsNullOrEmpty(url)) m_kResMap[(int)usage] = new() { usage = (int)usage, file_type = "image", download_url = url };
    }

    /// <summary>
    /// A null text is stored by way of "" and still counts as having come.
    /// </summary>
    public void SetNoticeData(NoticeData noticeData) => (m_sContent, m_bNoContent) = (Html2EngineRich.Convert2EngineRich(noticeData.content ?? ""), false);

    /// <summary>
    /// ResData is a struct, so the changed copy must be written back to the map.
    /// </summary>
    public void SetResContent(int usage, byte[]? content) { if (GetRes(usage, out var res)) m_kResMap[usage] = res with { content = content }; }
}
