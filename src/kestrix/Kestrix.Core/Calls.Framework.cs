using Kestrix.Base;
using Kestrix.Core;
using Kestrix.Rpc;

namespace Engine;

static partial class Calls {
    public static partial bool HasEnded(Delegate? callback) => false;

    private static partial bool IsOwn(Exception e) => !HostileMessageException.IsBehind(e);

    private static partial void Report(Exception e, object? by) => ExceptionHandler.Default.HandleException(e);

    private static partial void Later(Action answer) => IOManager.Instance.ExecuteAsync(() => Answer(answer));
}
