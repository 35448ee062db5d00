/*
 * Moves byte arrays between a free and a used set under one lock: GetBuf takes a free one that is
 * large enough or makes one, and ReleaseBuf puts it back.
 */
namespace Client.Base;

/// <summary>Send buffers by size, reused.</summary>
public class SendBufManager {
    public static readonly SendBufManager Ins = new();
    public const int DefaultSize = 524_288;

    public const int DefaultCapacity = 2;
    public int ObjCount;
    readonly HashSet<byte[]> freshObjects = [], usedObjects = [];
    readonly Lock mutex = new();

    public SendBufManager() {
        for (int i = 0; i < DefaultCapacity; i++) freshObjects.Add(new byte[DefaultSize]);
    }

    public byte[] GetBuf(int size) {
        lock (mutex) {
            byte[]? found = null;
            foreach (byte[] buf in freshObjects) {
                // The first fit wins, not the best, so a caller must remember its own size: 10
                // bytes may come as 524288.
                if (buf.Length < size) continue;
                found = buf;
                break;
            }
            if (found != null) freshObjects.Remove(found);
            else {
                found = new byte[size];
                ObjCount++;
            }
            usedObjects.Add(found);
            return found;
        }
    }

    public void ReleaseBuf(byte[] buf) {
        // Arrays not in use here, or already released, are ignored.
        lock (mutex) if (usedObjects.Remove(buf)) freshObjects.Add(buf);
    }

    public void ReleaseAll() => throw new NotImplementedException();
}
