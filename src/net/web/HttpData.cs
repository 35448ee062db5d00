namespace Client.Net;

/// <summary>One request that waits its turn, and then its answer.</summary>
public sealed class HttpData(
    string id, int index, string path, string callBackKey, string? js, Dictionary<string, string>? header, Dictionary<string, string>? body, bool isBytes) {
    string? kJsonData = js;
    byte[]? kBytesData;

    /// <summary>0: answered; 1: failed.</summary>
    public int result;

    /// <summary>What asked for it, as its caller says.</summary>
    public string FuncID { get; } = id;

    /// <summary>How many waited before it.</summary>
    public int Index { get; } = index;

    public string Path { get; } = path;

    /// <summary>Who is called back.</summary>
    public string CallBackKey { get; } = callBackKey;

    /// <summary>What is sent, then the answer as text; none when it failed.</summary>
    public string? JsonData => kJsonData;

    /// <summary>The answer to a request for bytes.</summary>
    public byte[]? BytesData => kBytesData;

    public bool IsBytes { get; } = isBytes;

    /// <summary>What stands behind the "?" of the address.</summary>
    public Dictionary<string, string>? Body { get; } = body;

    public Dictionary<string, string>? AddtionHeader { get; } = header;

    public void SetJsonData(string? text) => kJsonData = text;
    public void SetBytesData(byte[]? bytes) => kBytesData = bytes;
}
