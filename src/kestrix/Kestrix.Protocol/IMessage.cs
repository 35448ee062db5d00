using Kestrix.Rpc;

namespace Kestrix.Protocol;

/// <summary>A message of the gate protocol. The classes are generated from the .proto files beside this one.</summary>
public interface IMessage : IRpcMessage {
    MessageDescriptor Descriptor { get; }

    void WriteTo(ref CodedOutput output);

    /// <summary>Reads fields until the input ends. Unknown ones are kept, missing ones never reported.</summary>
    void MergeFrom(ref CodedInput input);
}

public interface IMessage<T> : IMessage, IEquatable<T> where T : class, IMessage<T> {
    /// <summary>Takes over what is present in the other message; lists are appended.</summary>
    void MergeFrom(T? other);

    T Clone();
}
