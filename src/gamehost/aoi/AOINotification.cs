namespace Kestrix.GameHost.AOI.Internal;

/// <summary>One actor begins to see another, or no longer does. Waits in the world's queue.</summary>
sealed class AOINotification {
    public string observer = "";
    public string subject = "";
    public bool isEnter;
}
