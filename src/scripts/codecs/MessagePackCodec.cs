/*
 * Gives Lua scripts functions that turn Lua values into MessagePack bytes and back. Pack sends its
 * arguments through Write, which calls WriteTable for tables, and that calls Write again for what
 * they hold; the bytes gather in a reused buffer and go back as one text. The unpacking functions
 * share Take, which copies the text and lets Value, List and Map push results straight onto the
 * Lua stack. Exceptions are caught in the native entry points and handed to LuaEnv.Raise, because
 * they must not cross into native code.
 */
using System.Buffers;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using MessagePack;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>
/// The module "cmsgpack": <c>pack(…)</c> gives one text for all values, <c>unpack(text)</c> the values again.
/// Tables whose keys count from 1 are lists, others maps.
/// </summary>
static unsafe class MessagePackCodec {
    /// <summary>
    /// Pack takes a buffer off and puts it back in its finally block, so a Pack that starts inside
    /// another finds that buffer gone and uses a different one.
    /// </summary>
    static readonly Stack<ArrayBufferWriter<byte>> free = [];           // a script's finaliser may pack while another call does

    public static void Fill(nint state) {
        CodecModules.Add(state, "pack", &Pack);
        CodecModules.Add(state, "unpack", &Unpack);
        CodecModules.Add(state, "unpack_one", &UnpackOne);
        CodecModules.Add(state, "unpack_limit", &UnpackLimit);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Pack(nint state) {
        var buffer = free.TryPop(out var last) ? last : new(1024);
        try {
            buffer.ResetWrittenCount();
            var writer = new MessagePackWriter(buffer);
            int count = lua_gettop(state);
            for (int i = 1; i <= count; i++) Write(ref writer, state, i, 0);
            // The writer keeps its last bytes to itself until Flush, so WrittenSpan would lack
            // them before this.
            writer.Flush();
            Push.Bytes(state, buffer.WrittenSpan);
            return 1;
        } catch (Exception e) { return LuaEnv.Raise(state, e); }
        finally { free.Push(buffer); }
    }

    /// <summary>
    /// Appends the one value at index and leaves the stack as it was. The index must count from the
    /// bottom, since WriteTable pushes items above it and an index from the top would then point
    /// elsewhere.
    /// </summary>
    static void Write(ref MessagePackWriter writer, nint state, int index, int level) {
        switch (lua_type(state, index)) {
            case Lua.Nil: writer.WriteNil(); break;
            case Lua.Boolean: writer.Write(Read.Bool(state, index)); break;
            case Lua.String: writer.WriteString(CodecModules.Bytes(state, index)); break;
            // Has to stand before the plain Number case, which would read an integer as a double
            // and lose digits above 2^53.
            case Lua.Number when lua_isinteger(state, index) != 0: writer.Write(lua_tointegerx(state, index, null)); break;
            case Lua.Number:
                double number = lua_tonumberx(state, index, null);
                // A float is taken when it gives back the same number: 0.5 takes 5 bytes, while
                // 0.1 needs the double's 9. NaN doesn't equal itself and so goes as a double.
                if ((float)number == number) writer.Write((float)number);
                else writer.Write(number);
                break;
            case Lua.Table: WriteTable(ref writer, state, index, level + 1); break;
            case var type: throw new ArgumentException($"a {TypeName(type)} can't be packed");
        }
    }

    static void WriteTable(ref MessagePackWriter writer, nint state, int table, int level) {
        CodecModules.Descend(state, level);
        int length = CodecModules.ListLength(state, table), top = lua_gettop(state);
        if (length >= 0) {
            writer.WriteArrayHeader(length);
            for (int i = 1; i <= length; i++) {
                lua_rawgeti(state, table, i);
                Write(ref writer, state, top + 1, level);
                Pop(state);
            }
            return;
        }
        // The map header needs the number of entries before the first of them, so the table is
        // walked once to count and again to write. Popping the value leaves the key on top, from
        // which lua_next finds the following entry.
        int count = 0;
        lua_pushnil(state);
        for (; lua_next(state, table) != 0; count++) Pop(state);
        writer.WriteMapHeader(count);
        lua_pushnil(state);
        while (lua_next(state, table) != 0) {
            // The key must keep its type, because lua_next looks it up again. Write chooses by
            // lua_type, so a number key isn't turned into text in place.
            Write(ref writer, state, top + 1, level);
            Write(ref writer, state, top + 2, level);
            Pop(state);
        }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Unpack(nint state) {
        try { return Take(state, int.MaxValue, 0, out _); }
        catch (Exception e) { return LuaEnv.Raise(state, e); }
    }

    /// <summary>unpack_one(text, offset): where to go on, or -1 at the end, and the value.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int UnpackOne(nint state) {
        try { return WithOffset(state, Take(state, 1, Offset(state, 2), out int next), next); }
        catch (Exception e) { return LuaEnv.Raise(state, e); }
    }

    /// <summary>unpack_limit(text, limit, offset): the same with several values.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int UnpackLimit(nint state) {
        try { return WithOffset(state, Take(state, (int)Read.Integer(state, 2), Offset(state, 3), out int next), next); }
        catch (Exception e) { return LuaEnv.Raise(state, e); }
    }

    static int Offset(nint state, int index) => lua_type(state, index) > Lua.Nil ? (int)Read.Integer(state, index) : 0;

    static int WithOffset(nint state, int count, int next) {
        lua_pushinteger(state, next);
        // Moves the offset from the top to below the values: with two values, a, b, next becomes
        // next, a, b, and 3 results are returned.
        lua_rotate(state, -count - 1, 1);
        return count + 1;
    }

    static int Take(nint state, int limit, int offset, out int next) {
        var source = CodecModules.Bytes(state, 1);
        if (offset < 0 || offset > source.Length) throw new ArgumentException($"the text has no byte {offset}");
        byte[] bytes = ArrayPool<byte>.Shared.Rent(source.Length);
        try {
            source.CopyTo(bytes);
            var reader = new MessagePackReader(bytes.AsMemory(offset, source.Length - offset));
            int count = 0;
            for (; count < limit && !reader.End; count++) {
                CodecModules.Descend(state, 0);
                Value(ref reader, state, 0);
            }
            // Consumed counts from where the reader began, hence the added offset. In a text of
            // three one-byte values, reading one at offset 1 gives 2, and reading one at offset 2
            // gives -1.
            next = reader.End ? -1 : offset + (int)reader.Consumed;
            return count;
        } catch (EndOfStreamException) {
            throw new InvalidDataException("the packed text ends too early");
        } finally { ArrayPool<byte>.Shared.Return(bytes); }
    }

    static void Value(ref MessagePackReader reader, nint state, int level) {
        switch (reader.NextMessagePackType) {
            case MessagePackType.Nil: reader.ReadNil(); lua_pushnil(state); break;
            case MessagePackType.Boolean: lua_pushboolean(state, reader.ReadBoolean() ? 1 : 0); break;
            case MessagePackType.Float: lua_pushnumber(state, reader.ReadDouble()); break;
            case MessagePackType.Integer:
                // ReadInt64 would throw for numbers above the largest long, so those are
                // reinterpreted: 18446744073709551615 arrives in Lua as -1.
                lua_pushinteger(state, reader.NextCode == MessagePackCode.UInt64 ? (long)reader.ReadUInt64() : reader.ReadInt64());
                break;
            case MessagePackType.String: Text(state, reader.ReadStringSequence()!.Value); break;
            case MessagePackType.Binary: Text(state, reader.ReadBytes()!.Value); break;
            case MessagePackType.Array: List(ref reader, state, level + 1); break;
            case MessagePackType.Map: Map(ref reader, state, level + 1); break;
            default: throw new InvalidDataException("the packed text holds a type of its own, which scripts don't know");
        }
    }

    /// <summary>
    /// FirstSpan is the whole text, because the reader runs over one unbroken array.
    /// </summary>
    static void Text(nint state, ReadOnlySequence<byte> text) => Push.Bytes(state, text.FirstSpan);

    // A header may promise more than follows; what really comes makes its own room.
    const int mostAtOnce = 256;

    static void List(ref MessagePackReader reader, nint state, int level) {
        CodecModules.Descend(state, level);
        int count = reader.ReadArrayHeader();
        lua_createtable(state, Math.Min(count, mostAtOnce), 0);
        for (int i = 1; i <= count; i++) {
            Value(ref reader, state, level);
            // Takes the value off and stores it in the table below. A nil item leaves a gap, so
            // later items keep their positions.
            lua_rawseti(state, -2, i);
        }
    }

    static void Map(ref MessagePackReader reader, nint state, int level) {
        CodecModules.Descend(state, level);
        int count = reader.ReadMapHeader();
        lua_createtable(state, 0, Math.Min(count, mostAtOnce));
        int table = lua_gettop(state);
        for (int i = 0; i < count; i++) {
            Value(ref reader, state, level);
            Value(ref reader, state, level);
            CodecModules.SetEntry(state, table);
        }
    }
}
