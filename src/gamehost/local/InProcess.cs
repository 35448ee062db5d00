using System.Runtime.CompilerServices;

namespace Kestrix.GameHost.Fake;

/// <summary>A server and its one client in one process have no gates, hubs or other players around them. Whatever needs those ends with this error.</summary>
static class InProcess {
    public static NotImplementedException Lacks([CallerMemberName] string what = "") => new($"A world in one process has no {what}");
}
