namespace Kestrix.Net;

/// <summary>What the game around the framework may have a say in. Set once, before the first connect.</summary>
public static class NetworkHooks {
    public delegate bool EndpointCheck(string ip, int port);

    public delegate void FrameObserver(ushort methodIndex, byte[] frame, int messageOffset, int messageLength);

    /// <summary>Whether a connection to this endpoint may be made. By default every one may.</summary>
    public static EndpointCheck AdmitEndpoint { get; set; } = (_, _) => true;

    /// <summary>Sees each pooled call's message just before it is sent; must neither change nor keep the bytes, nor throw.</summary>
    public static FrameObserver FrameEncoded { get; set; } = (_, _, _, _) => { };
}
