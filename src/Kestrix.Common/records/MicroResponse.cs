using MessagePack;

namespace Kestrix.Common.Micro.Internal;

/// <summary>Base of every reply: whether the service did it, and why not.</summary>
[MessagePackObject(keyAsPropertyName: true)]
public class MicroResponse {
    /// <summary>Success and message. A reply that comes without them counts as a success.</summary>
    public object?[]? Ret = [true, ""];

    [IgnoreMember]
    public bool Status {
        get => Ret == null || Ret[0] is true;
        set => Ret![0] = value;
    }

    [IgnoreMember]
    public string Message {
        get => (string?)Ret?[1] ?? "";
        set => Ret![1] = value;
    }
}
