using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Client.Net;

/// <summary>
/// Bodies of messages, each at an address that holds until its last message is done with. The framework only lends them, so they are copied
/// here, one after the other into blocks that are used again and again.
/// </summary>
sealed unsafe class ReceivedBodies {
    const int BlockBytes = 1 << 18;

    sealed class Block(int length) {
        public readonly byte[] Bytes = GC.AllocateUninitializedArray<byte>(length, pinned: true);
        public int Used, Waiting;

        public long Address => (long)Unsafe.AsPointer(ref MemoryMarshal.GetArrayDataReference(Bytes));
    }

    readonly List<Block> blocks = [new(BlockBytes)];
    int current;

    /// <summary>While scripts read, nothing is overwritten.</summary>
    public bool AreRead { get; set; }

    /// <summary>Copies a body and says in which block it lies. It stays only if somebody holds it.</summary>
    public int Add(ReadOnlySpan<byte> body, out long address) {
        int room = Math.Max(1, body.Length);            // an empty one has an address, too
        if (!HasRoom(blocks[current], room)) {
            for (current = 0; current < blocks.Count && !HasRoom(blocks[current], room);) current++;
            if (current == blocks.Count) blocks.Add(new(Math.Max(BlockBytes, room)));
        }
        var chosen = blocks[current];
        address = chosen.Address + chosen.Used;
        body.CopyTo(chosen.Bytes.AsSpan(chosen.Used));
        chosen.Used += room;
        return current;
    }

    bool HasRoom(Block block, int room) {
        if (block.Waiting == 0 && !AreRead) block.Used = 0;
        return block.Bytes.Length - block.Used >= room;
    }

    public void Hold(int block) {
        if (block >= 0) blocks[block].Waiting++;
    }

    public void Release(int block) {
        if (block >= 0) blocks[block].Waiting--;
    }

    public bool Holds(long address, int length) => Find(address, length) >= 0;

    /// <summary>The block in which these bytes lie; -1 for those of somebody else.</summary>
    public int Find(long address, int length) {
        for (int i = 0; i < blocks.Count; i++) {
            if (address >= blocks[i].Address && address - blocks[i].Address <= blocks[i].Used - length) return i;
        }
        return -1;
    }
}
