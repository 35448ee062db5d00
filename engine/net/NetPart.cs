namespace Engine.Net;

/// <summary>Connections open with the first question.</summary>
sealed class NetPart : EnginePart {
    public override void Start() { }
    public override void Stop() => Connections.ForgetRoutes();
}
