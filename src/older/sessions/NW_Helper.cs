namespace Client.Older;

public static class NW_Helper {
    /// <summary>Writes the bytes from an offset on.</summary>
    public static void SerializeToStream(Stream kStream, int iOffset, byte[] kBytes) => kStream.Write(kBytes.AsSpan(iOffset));
}
