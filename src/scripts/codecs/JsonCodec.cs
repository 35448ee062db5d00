/*
 * Fills a Lua table with functions that turn Lua values into JSON and back. Encoding walks the
 * value on the Lua stack, with Write and WriteTable calling each other for each level, and
 * collects the bytes in a pooled buffer. Decoding pulls tokens from a reader and builds the same
 * value on the stack. Both sides share the mark, a metatable field that tells lists from objects,
 * and a null light userdata for JSON's null, since a Lua table can't hold nil.
 */
using System.Buffers;
using System.Buffers.Text;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text.Encodings.Web;
using System.Text.Json;
using System.Text.Unicode;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>
/// The module "rapidjson": <c>encode(value, { pretty = true })</c> and <c>decode(text)</c>. A list keeps a mark, so that
/// an empty one is written as a list again; <c>null</c> stands for a value that is there but empty.
/// </summary>
static unsafe class JsonCodec {
    /// <summary>
    /// Both writers fill the one buffer, so a call must use just one of them, and must reset the
    /// buffer and that writer first.
    /// </summary>
    sealed class Output {
        public readonly ArrayBufferWriter<byte> Buffer = new(1024);
        public readonly Utf8JsonWriter Plain, Pretty;

        public Output() => (Plain, Pretty) = (new(Buffer, Options(false)), new(Buffer, Options(true)));
    }

    static readonly Stack<Output> free = [];            // a script's finaliser may encode while another call does
    static readonly JsonReaderOptions reading = new() { MaxDepth = CodecModules.MostLevels };

    /// <summary>
    /// The writer may go one level deeper than Descend allows, so that Descend is the one to refuse
    /// a table at level 101.
    /// </summary>
    static JsonWriterOptions Options(bool indented) =>
        new() { Indented = indented, IndentSize = 4, MaxDepth = CodecModules.MostLevels + 1, Encoder = JavaScriptEncoder.UnsafeRelaxedJsonEscaping };

    public static void Fill(nint state) {
        CodecModules.Add(state, "encode", &Encode);
        CodecModules.Add(state, "decode", &Decode);
        CodecModules.Add(state, "array", &MarkList);
        CodecModules.Add(state, "object", &MarkObject);
        Push.Text(state, "null");
        lua_pushlightuserdata(state, 0);
        lua_rawset(state, -3);
    }

    // ---- writing

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Encode(nint state) {
        // The output is off the stack while in use, so a nested call gets another one. It goes
        // back even after a failure, which may leave half a text in it; the resets below clear
        // that.
        var output = free.TryPop(out var last) ? last : new();
        var writer = output.Plain;
        try {
            if (IsTable(state, 2) && Read.Field(state, 2, "pretty", 1)) {
                if (Read.Bool(state, -1)) writer = output.Pretty;
                Pop(state);
            }
            output.Buffer.ResetWrittenCount();
            writer.Reset();
            Write(writer, state, 1, 0);
            writer.Flush();
            Push.Bytes(state, output.Buffer.WrittenSpan);
            return 1;
        } catch (Exception e) { return LuaEnv.Raise(state, e); }
        finally { free.Push(output); }
    }

    /// <summary>
    /// Leaves the stack as it found it. The index must count from the bottom, because a negative
    /// one would point elsewhere as soon as WriteTable pushes something.
    /// </summary>
    static void Write(Utf8JsonWriter writer, nint state, int index, int level) {
        switch (lua_type(state, index)) {
            case Nil or None or LightUserData: writer.WriteNullValue(); break;
            case Lua.Boolean: writer.WriteBooleanValue(Read.Bool(state, index)); break;
            case Lua.String: writer.WriteStringValue(Characters(state, index)); break;
            case Lua.Number when lua_isinteger(state, index) != 0: writer.WriteNumberValue(lua_tointegerx(state, index, null)); break;
            case Lua.Number: WriteFraction(writer, lua_tonumberx(state, index, null)); break;
            case Lua.Table: WriteTable(writer, state, index, level + 1); break;
            case var type: throw new ArgumentException($"a {TypeName(type)} can't be written as JSON");
        }
    }

    /// <summary>
    /// The span points into Lua's own memory, so the text has to stay on the stack until the writer
    /// has taken it.
    /// </summary>
    static ReadOnlySpan<byte> Characters(nint state, int index) {
        var text = CodecModules.Bytes(state, index);
        return Utf8.IsValid(text) ? text : throw new ArgumentException("a text that isn't UTF-8 can't be written as JSON");
    }

    /// <summary>5.0 stays a fraction when it is read again.</summary>
    static void WriteFraction(Utf8JsonWriter writer, double number) {
        if (!double.IsFinite(number)) throw new ArgumentException($"{number} can't be written as JSON");
        // Whole numbers below 1e17 would lose their fraction in the writer's shortest form: 5.0
        // would become 5 and be read as an integer. With one forced decimal they take at most 20
        // characters, so 32 bytes are enough.
        if (number != Math.Floor(number) || Math.Abs(number) >= 1e17) {
            writer.WriteNumberValue(number);
            return;
        }
        Span<byte> text = stackalloc byte[32];
        Utf8Formatter.TryFormat(number, text, out int length, new('F', 1));
        writer.WriteRawValue(text[..length], skipInputValidation: true);
    }

    static void WriteTable(Utf8JsonWriter writer, nint state, int table, int level) {
        CodecModules.Descend(state, level);
        int top = lua_gettop(state);
        // The mark decides first; without one, a table is a list only if its length is above 0 and
        // its keys are all integers from 1 to that length. So an unmarked {} becomes an object,
        // and gaps within a list are written as null. In a table marked as a list, named keys are
        // left out.
        if (IsList(state, table) ?? CodecModules.ListLength(state, table, mayMiss: true) > 0) {
            writer.WriteStartArray();
            for (int i = 1, length = (int)lua_rawlen(state, table); i <= length; i++) {
                lua_rawgeti(state, table, i);
                Write(writer, state, top + 1, level);
                Pop(state);
            }
            writer.WriteEndArray();
            return;
        }
        writer.WriteStartObject();
        lua_pushnil(state);
        // Each turn has the key at top + 1 and the value at top + 2. Only the value is popped,
        // because lua_next needs the key to find the next entry.
        while (lua_next(state, table) != 0) {
            if (lua_type(state, top + 1) == Lua.String) writer.WritePropertyName(Characters(state, top + 1));
            else if (lua_type(state, top + 1) == Lua.Number) writer.WritePropertyName(Read.Text(state, top + 1)!);
            else throw new ArgumentException($"a {TypeName(lua_type(state, top + 1))} can't be a key in JSON");
            Write(writer, state, top + 2, level);
            Pop(state);
        }
        writer.WriteEndObject();
    }

    // ---- marks

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int MarkList(nint state) => Marked(state, true);

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int MarkObject(nint state) => Marked(state, false);

    /// <summary>
    /// Marks the given table itself and returns it; anything else is replaced by a new empty table.
    /// Further arguments are dropped so that the table lies on top, where Mark expects it.
    /// </summary>
    static int Marked(nint state, bool isList) {
        if (!IsTable(state, 1)) {
            lua_settop(state, 0);
            lua_createtable(state, 0, 0);
        }
        lua_settop(state, 1);
        Mark(state, isList);
        return 1;
    }

    /// <summary>
    /// Replaces any metatable that the table on top had, and leaves the table there.
    /// </summary>
    static void Mark(nint state, bool isList) {
        lua_createtable(state, 0, 1);
        Push.Text(state, "__jsontype");
        Push.Text(state, isList ? "array" : "object");
        lua_rawset(state, -3);
        lua_setmetatable(state, -2);
    }

    /// <summary>
    /// Null means that there is no mark and the content must decide. The raw read keeps metamethods
    /// of a script's own metatable from running.
    /// </summary>
    static bool? IsList(nint state, int table) {
        if (lua_getmetatable(state, table) == 0) return null;
        Push.Text(state, "__jsontype");
        lua_rawget(state, -2);
        bool? found = lua_type(state, -1) == Lua.String ? Read.Text(state, -1) == "array" : null;
        Pop(state, 2);
        return found;
    }

    // ---- reading

    /// <summary>The value; for a bad text nil and what is wrong.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Decode(nint state) {
        int top = lua_gettop(state);
        try {
            var text = CodecModules.Bytes(state, 1);
            // The reader doesn't accept a byte order mark, so its three bytes are skipped. The
            // text stays at place 1 throughout, as the reader works directly on its bytes.
            var reader = new Utf8JsonReader(text.StartsWith("\uFEFF"u8) ? text[3..] : text, reading);
            reader.Read();
            Value(ref reader, state, 0);
            if (reader.Read()) throw new JsonException("more follows the value");
            return 1;
        } catch (Exception e) when (e is JsonException or InvalidOperationException) {      // the latter for half a character
            // Drops the tables that were half built, so that just nil and the message are
            // returned.
            lua_settop(state, top);
            lua_pushnil(state);
            Push.Text(state, e.Message);
            return 2;
        } catch (Exception e) { return LuaEnv.Raise(state, e); }
    }

    static void Value(ref Utf8JsonReader reader, nint state, int level) {
        switch (reader.TokenType) {
            case JsonTokenType.Null: lua_pushlightuserdata(state, 0); break;
            case JsonTokenType.True: lua_pushboolean(state, 1); break;
            case JsonTokenType.False: lua_pushboolean(state, 0); break;
            case JsonTokenType.String: Text(ref reader, state); break;
            case JsonTokenType.Number:
                // 5 becomes an integer, while 5.0 and 1e3 fail both integer attempts and become
                // floats. 18446744073709551615 fits only the unsigned one and arrives as -1.
                if (reader.TryGetInt64(out long whole)) lua_pushinteger(state, whole);
                else if (reader.TryGetUInt64(out ulong large)) lua_pushinteger(state, (long)large);      // as everywhere: the bits count
                else lua_pushnumber(state, reader.GetDouble());
                break;
            case JsonTokenType.StartArray:
                CodecModules.Descend(state, level);
                lua_createtable(state, 0, 0);
                for (int i = 1; reader.Read() && reader.TokenType != JsonTokenType.EndArray; i++) {
                    Value(ref reader, state, level + 1);
                    lua_rawseti(state, -2, i);
                }
                // Without the mark an empty list would be written back as {}. Objects need none:
                // an empty one is written as {} anyway, and their keys are texts, even "1", which
                // ListLength doesn't count as a list.
                Mark(state, true);
                break;
            default:
                CodecModules.Descend(state, level);
                lua_createtable(state, 0, 0);
                int table = lua_gettop(state);
                // The name is pushed before the value, as lua_rawset wants them. If a name comes
                // twice, the later value wins.
                while (reader.Read() && reader.TokenType != JsonTokenType.EndObject) {
                    Text(ref reader, state);
                    reader.Read();
                    Value(ref reader, state, level + 1);
                    lua_rawset(state, table);
                }
                break;
        }
    }

    static void Text(ref Utf8JsonReader reader, nint state) {
        if (!reader.ValueIsEscaped) {
            Push.Bytes(state, reader.ValueSpan);
            return;
        }
        byte[] text = ArrayPool<byte>.Shared.Rent(reader.ValueSpan.Length);
        Push.Bytes(state, text.AsSpan(0, reader.CopyString(text)));
        ArrayPool<byte>.Shared.Return(text);
    }
}
