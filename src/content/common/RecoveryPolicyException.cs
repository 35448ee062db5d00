namespace Client.Content;

/// <summary>Content is refused. The code says why, and is the message too.</summary>
public class RecoveryPolicyException(string code) : InvalidOperationException(code) {
    public string Code => Message;
}
