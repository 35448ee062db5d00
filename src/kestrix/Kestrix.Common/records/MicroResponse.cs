using MessagePack;

namespace Kestrix.Common.Micro.Internal;

/// <summary>Base of every reply: whether the service did it, and why not.</summary>
[MessagePackObject(keyAsPropertyName: true)]
public class MicroResponse {
    /// <summary>Success and message. A reply that doesn't name them counts as a success, one that names none as a failure.</summary>
    public object?[]? Ret = [true, ""];

    [IgnoreMember]
    public bool Status {
        get => Ret is [true, ..];
        set => Ret![0] = value;
    }

    [IgnoreMember]
    public string Message {
        get => Ret is [_, string message, ..] ? message : "";
        set => Ret![1] = value;
    }
}
