namespace Zk;

/// <summary>How a request ended.</summary>
public sealed class AsyncResult(long code, string? message, string? data) {
    public string? Data = data, ErrorMessage = message;
    /// <summary>A status of the web, or a <see cref="ResultCode"/>: whoever gives it says which.</summary>
    public long Code = code;

    /// <summary>True for the status 200.</summary>
    public bool IsSuccess() => Code == 200;

    /// <summary>The same without the data, which may be secret: for the log.</summary>
    public string Outcome() => $"Code :  {Code} Message: {ErrorMessage}";

    public string Description() => $"Code :  {Code} Message: {ErrorMessage} Data : {Data}";
}
