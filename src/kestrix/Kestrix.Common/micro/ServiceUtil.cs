using Kestrix.Common.Micro.Internal;

namespace Kestrix.Common.Micro;

public static class ServiceUtil {
    /// <summary>Whether the service did what it was asked; the message says what it answered, or why there is no answer.</summary>
    public static bool IsResponseOk(RpcStatus status, MicroResponse? response, out string message) {
        message = status != RpcStatus.SUCCESS ? $"service rpc not success: {status}" : response == null ? "rpc service relay timeout" : response.Message;
        return status == RpcStatus.SUCCESS && response is { Status: true };
    }
}
