/*
 * Turns a result code of the version service into one logged error.
 */
using Vexmoor;

namespace Version;

/// <summary>What the numbers of the version service mean.</summary>
public static class UpdateErrorHandleUtil {
    /// <summary>
    /// Zero comes here too, when an answer has no data, and is logged by its number like other
    /// unlisted codes.
    /// </summary>
    public static void ReqVersionErrorLog(int result, string region) => GS_Debug.LogError("UpdateSystem expection: " + result switch {
        1 => "SignVerify Failed ",
        2 => "QueryBody Error, InvalidArg" + region,
        3 => "Not Find Region " + region,
        4 => "This Region Not Include Version " + region,
        5 => "Not Find CdnList " + region,
        6 => "Server InnerFailed",
        7 => "Server DBDataFailed",
        _ => $"VUV Request Error {result}"
    });
}
