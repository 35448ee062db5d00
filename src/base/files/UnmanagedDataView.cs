namespace Vexmoor.Base;

/// <summary>Borrowed bytes in native memory: whoever made them frees them.</summary>
public struct UnmanagedDataView(nint pointer, int length) {
    public static readonly UnmanagedDataView NullValue;

    public nint pointer = pointer;
    public int length = length;

    public readonly bool IsNull() => pointer == 0 || length == 0;

    public void SetPointer(nint pointer, int length) {
        this.pointer = pointer;
        this.length = length;
    }
}
