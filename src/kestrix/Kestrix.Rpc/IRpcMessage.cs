namespace Kestrix.Rpc;

/// <summary>What the frame encoder needs of a message: its size, then its bytes.</summary>
public interface IRpcMessage {
    int CalculateSize();

    /// <summary>Fills the span, which is exactly as long as <see cref="CalculateSize"/> said.</summary>
    void WriteTo(Span<byte> output);
}
