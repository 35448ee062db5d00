/*
 * Lets Lua scripts load protobuf descriptions, then turn tables into messages and back with them.
 * Encode looks up the message in schema and follows its fields through WriteMessage, WriteField
 * and WriteValue, appending to a shared buffer whose filled part is counted by used. Decode goes
 * by the bytes instead: ReadMessage builds a Lua table and ReadValue pushes what a field holds,
 * calling ReadMessage for nested ones. Both work on the Lua stack, so pushes and pops must
 * balance. A type must be loaded before use, and Fill drops loaded types and options.
 */
using System.Buffers.Binary;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Kestrix.Protocol;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>
/// The module "pb": <c>load(description)</c>, then <c>encode("package.Message", table)</c> and
/// <c>decode("package.Message", text)</c>. Enumerations come as names and go as names or numbers.
/// </summary>
static unsafe class ProtobufCodec {
    static readonly ProtoSchema schema = new();
    static byte[] buffer = new byte[1024];
    /// <summary>
    /// End of the bytes written so far. Places in the buffer are remembered as offsets, not spans,
    /// because Room may replace the array.
    /// </summary>
    static int used;
    static bool enumsAsNumbers;
    static bool? fillsDefaults;                         // none: as the message's own syntax wants

    public static void Fill(nint state) {
        Forget();                                       // what earlier scripts have loaded and chosen
        (enumsAsNumbers, fillsDefaults) = (false, null);
        CodecModules.Add(state, "load", &Load);
        CodecModules.Add(state, "clear", &Clear);
        CodecModules.Add(state, "encode", &Encode);
        CodecModules.Add(state, "decode", &Decode);
        CodecModules.Add(state, "enum", &EnumValue);
        CodecModules.Add(state, "type", &TypeOf);
        CodecModules.Add(state, "fields", &Fields);
        CodecModules.Add(state, "defaults", &Defaults);
        CodecModules.Add(state, "option", &Option);
    }

    /// <summary>True, or false and what is wrong.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Load(nint state) {
        try {
            schema.Load(CodecModules.Bytes(state, 1));
            lua_pushboolean(state, 1);
            return 1;
        } catch (Exception e) when (e is InvalidDataException or MessageFormatException) {
            // Damaged bytes are reported as results the script can test; other failures raise a
            // Lua error.
            lua_pushboolean(state, 0);
            Push.Text(state, e.Message);
            return 2;
        } catch (Exception e) { return LuaEnv.Raise(state, e); }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Clear(nint state) {
        Forget();
        return 0;
    }

    static void Forget() {
        schema.Messages.Clear();
        schema.Enums.Clear();
    }

    /// <summary>"enum_as_value", "enum_as_name", "use_default_values", "no_default_values", "auto_default_values".</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Option(nint state) {
        try {
            switch (Read.Text(state, 1)) {
                case "enum_as_value": enumsAsNumbers = true; break;
                case "enum_as_name": enumsAsNumbers = false; break;
                case "use_default_values": fillsDefaults = true; break;
                case "no_default_values": fillsDefaults = false; break;
                case "auto_default_values": fillsDefaults = null; break;
                case var other: throw new ArgumentException($"there is no option \"{other}\"");
            }
            return 0;
        } catch (Exception e) { return LuaEnv.Raise(state, e); }
    }

    // ---- what is known of types

    /// <summary>enum(type, name) gives the number, enum(type, number) the name.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int EnumValue(nint state) {
        try {
            if (!schema.Enums.TryGetValue((Read.Text(state, 1) ?? "").TrimStart('.'), out var values)) lua_pushnil(state);
            else if (lua_type(state, 2) == Lua.Number) Push.Text(state, values.Names.GetValueOrDefault((int)Read.Integer(state, 2)));
            else if (values.Numbers.TryGetValue(Read.Text(state, 2) ?? "", out int number)) lua_pushinteger(state, number);
            else lua_pushnil(state);
            return 1;
        } catch (Exception e) { return LuaEnv.Raise(state, e); }
    }

    /// <summary>Full name, short name and "message", "map" or "enum"; nil for an unknown type.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int TypeOf(nint state) {
        try {
            string name = (Read.Text(state, 1) ?? "").TrimStart('.');
            bool isMessage = schema.Messages.TryGetValue(name, out var message);
            if (!isMessage && !schema.Enums.ContainsKey(name)) {
                lua_pushnil(state);
                return 1;
            }
            Push.Text(state, "." + name);
            Push.Text(state, name[(name.LastIndexOf('.') + 1)..]);
            Push.Text(state, !isMessage ? "enum" : message!.IsMapEntry ? "map" : "message");
            return 3;
        } catch (Exception e) { return LuaEnv.Raise(state, e); }
    }

    /// <summary>The names of a message's fields, with their numbers.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Fields(nint state) {
        try {
            var message = schema.Message(Read.Text(state, 1) ?? "");
            lua_createtable(state, 0, message.Fields.Count);
            foreach (var field in message.Fields) {
                Push.Text(state, field.Name);
                lua_pushinteger(state, field.Number);
                lua_rawset(state, -3);
            }
            return 1;
        } catch (Exception e) { return LuaEnv.Raise(state, e); }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Defaults(nint state) {
        try {
            var message = schema.Message(Read.Text(state, 1) ?? "");
            lua_createtable(state, 0, message.Fields.Count);
            AddDefaults(state, message);
            return 1;
        } catch (Exception e) { return LuaEnv.Raise(state, e); }
    }

    // ---- writing

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Encode(nint state) {
        int start = used;                               // not 0 when the collector runs a script in the middle of another message
        try {
            var message = schema.Message(Read.Text(state, 1) ?? "");
            if (!IsTable(state, 2)) throw Read.Wrong(state, 2, "a table");
            WriteMessage(state, message, 2, 0);
            // The text is handed to Lua before used goes back to start, after which these bytes
            // may be overwritten. A half-written message is dropped the same way.
            Push.Bytes(state, buffer.AsSpan(start, used - start));
            return 1;
        } catch (Exception e) { return LuaEnv.Raise(state, e); }
        finally { used = start; }
    }

    static void WriteMessage(nint state, ProtoMessage message, int table, int level) {
        CodecModules.Descend(state, level);
        // Goes by the description, not the table: fields come out in the description's order, and
        // keys of the table that name no field are ignored.
        foreach (var field in message.Fields) {
            Push.Text(state, field.Name);
            if (lua_rawget(state, table) != Nil) WriteField(state, field, lua_gettop(state), level);
            Pop(state);
        }
    }

    static void WriteField(nint state, ProtoField field, int index, int level) {
        // Asked before IsRepeated because a map field is described as a repeated one too, a list
        // of entries.
        if (field.IsMap) WriteMap(state, field, index, level);
        else if (!field.IsRepeated) {
            // Without presence, zero is the same as absent: 0 in a plain proto3 number writes no
            // bytes, while in an optional one it writes the tag and 0.
            if (field.HasPresence || !IsZero(state, field, index)) WriteOne(state, field, index, level);
        } else WriteList(state, field, index, level);
    }

    static void WriteList(nint state, ProtoField field, int index, int level) {
        if (!IsTable(state, index)) throw Mistake(state, field, index, "a list");
        int length = (int)lua_rawlen(state, index);
        // An empty list writes nothing, not even a tag with length 0. Texts, bytes and messages
        // can't be packed and get a tag apiece below.
        bool isPacked = field.IsPackable && field.Packed == true && length > 0;
        // Packed values share one tag of wire type 2: field 4 with 1, 2 and 300 becomes 22 04 01
        // 02 AC 02 in hex.
        if (isPacked) Varint((uint)(field.Number << 3 | 2));
        int start = used;
        for (int i = 1; i <= length; i++) {
            lua_rawgeti(state, index, i);
            if (isPacked) WriteValue(state, field, lua_gettop(state), level);
            else WriteOne(state, field, lua_gettop(state), level);
            Pop(state);
        }
        if (isPacked) InsertLength(start);
    }

    static void WriteMap(nint state, ProtoField field, int index, int level) {
        if (!IsTable(state, index)) throw Mistake(state, field, index, "a table");
        ProtoField key = field.Message!.ByNumber[1], value = field.Message.ByNumber[2];
        int top = lua_gettop(state);
        lua_pushnil(state);
        while (lua_next(state, index) != 0) {
            Varint((uint)(field.Number << 3 | 2));
            int start = used;
            // WriteOne skips the zero test of WriteField, so zero keys and values are written out.
            // The key is read without changing it in place, which lua_next depends on.
            WriteOne(state, key, top + 1, level);
            WriteOne(state, value, top + 2, level);
            InsertLength(start);
            Pop(state);
        }
    }

    static void WriteOne(nint state, ProtoField field, int index, int level) {
        Varint((uint)(field.Number << 3 | field.Wire));
        WriteValue(state, field, index, level);
        // A group has no length; this tag of wire type 4 ends it.
        if (field.Kind == ProtoKind.Group) Varint((uint)(field.Number << 3 | 4));
    }

    /// <summary>
    /// Writes the value without its tag, as packed lists need. The index must count from the
    /// bottom, since nested messages push above it.
    /// </summary>
    static void WriteValue(nint state, ProtoField field, int index, int level) {
        switch (field.Kind) {
            case ProtoKind.Double: BinaryPrimitives.WriteDoubleLittleEndian(Room(8), Number(state, field, index)); break;
            case ProtoKind.Float: BinaryPrimitives.WriteSingleLittleEndian(Room(4), (float)Number(state, field, index)); break;
            case ProtoKind.Fixed64 or ProtoKind.SFixed64: BinaryPrimitives.WriteInt64LittleEndian(Room(8), Whole(state, field, index)); break;
            case ProtoKind.Fixed32 or ProtoKind.SFixed32: BinaryPrimitives.WriteInt32LittleEndian(Room(4), Half(state, field, index)); break;
            case ProtoKind.Bool: Varint(Read.Bool(state, index) ? 1u : 0u); break;
            // The int is widened with its sign, so -1 takes ten bytes, as the wire format demands
            // of negative int32 values.
            case ProtoKind.Int32: Varint((ulong)Half(state, field, index)); break;
            // Half gives 4294967295 as -1; the cast to uint brings it back and keeps it to five
            // bytes.
            case ProtoKind.UInt32: Varint((uint)Half(state, field, index)); break;
            case ProtoKind.SInt32 or ProtoKind.SInt64:
                long signed = field.Kind == ProtoKind.SInt32 ? Half(state, field, index) : Whole(state, field, index);
                // Zigzag keeps small negative numbers short: 0, -1, 1, -2 become 0, 1, 2, 3.
                // Shifts bind tighter than ^, and signed >> 63 is 0 or -1.
                Varint((ulong)(signed << 1 ^ signed >> 63));
                break;
            case ProtoKind.Enum: Varint((ulong)EnumNumber(state, field, index)); break;
            case ProtoKind.Text or ProtoKind.Bytes:
                if (lua_type(state, index) != Lua.String) throw Mistake(state, field, index, "a text");
                var text = CodecModules.Bytes(state, index);
                Varint((ulong)text.Length);
                text.CopyTo(Room(text.Length));
                break;
            case ProtoKind.Message or ProtoKind.Group:
                if (!IsTable(state, index)) throw Mistake(state, field, index, "a table");
                int start = used;
                WriteMessage(state, field.Message ?? throw new ArgumentException($"there is no message \"{field.TypeName}\""), index, level + 1);
                if (field.Kind == ProtoKind.Message) InsertLength(start);
                break;
            default: Varint((ulong)Whole(state, field, index)); break;
        }
    }

    /// <summary>
    /// Decides what WriteField may leave out: 0, false, an empty text or the enumeration name whose
    /// number is 0. Tables count as present even when empty.
    /// </summary>
    static bool IsZero(nint state, ProtoField field, int index) => lua_type(state, index) switch {
        Lua.Number => lua_tonumberx(state, index, null) == 0,
        Lua.Boolean => !Read.Bool(state, index),
        Lua.String => field.Kind == ProtoKind.Enum ? EnumNumber(state, field, index) == 0 : lua_rawlen(state, index) == 0,
        _ => false
    };

    /// <summary>
    /// Names must be known to the enumeration, but numbers are checked just for the 32-bit range,
    /// so values newer than the description can be sent.
    /// </summary>
    static long EnumNumber(nint state, ProtoField field, int index) {
        if (lua_type(state, index) != Lua.String) return Half(state, field, index);
        string name = Read.Text(state, index)!;
        if (field.Enum != null && field.Enum.Numbers.TryGetValue(name, out int number)) return number;
        throw new ArgumentException($"\"{field.Name}\": {field.TypeName} has no \"{name}\"");
    }

    static double Number(nint state, ProtoField field, int index) {
        int isNumber;
        // lua_tonumberx returns 0 on failure, so the flag is needed to tell a real 0 from a wrong
        // type. Texts that read as numbers, such as "12", are accepted.
        double value = lua_tonumberx(state, index, &isNumber);
        return isNumber != 0 ? value : throw Mistake(state, field, index, "a number");
    }

    static long Whole(nint state, ProtoField field, int index) {
        double number = Number(state, field, index);
        // The double serves as a range check; the result is read afresh, since a double would
        // round integers above 2^53. NaN fails both comparisons and is refused.
        if (number >= long.MinValue && number <= ulong.MaxValue) return Read.Integer(state, index);
        throw new ArgumentException($"\"{field.Name}\" must be a whole number, not {number}");
    }

    /// <summary>For fields of 32 bits, with a sign or without.</summary>
    static int Half(nint state, ProtoField field, int index) {
        long value = Whole(state, field, index);
        // Accepts -2147483648 to 4294967295. The upper half wraps: 4294967295 returns -1, whose 32
        // bits are the same, while 4294967296 throws.
        return value == (int)value || value == (uint)value ? (int)value : throw new ArgumentException($"\"{field.Name}\" has no room for {value}");
    }

    static ArgumentException Mistake(nint state, ProtoField field, int index, string wanted) =>
        new($"\"{field.Name}\" must be {wanted}, not a {TypeName(lua_type(state, index))}");

    static void Varint(ulong value) {
        // Seven bits go out at a time, lowest first, with the top bit set while more follow: 300
        // becomes AC 02.
        for (; value >= 0x80; value >>= 7) Room(1)[0] = (byte)(value | 0x80);
        Room(1)[0] = (byte)value;
    }

    /// <summary>Puts the length of what was written since then before it.</summary>
    static void InsertLength(int start) {
        int length = used - start, size = 1;
        // Counts the bytes the length will take: 127 needs one, 128 and 300 need two.
        for (int rest = length >> 7; rest > 0; rest >>= 7) size++;
        Room(size);
        // The content moves up by size to open a gap for the length; BlockCopy copes with the
        // overlap. The buffer field is read after Room, which may have put a bigger array there.
        Buffer.BlockCopy(buffer, start, buffer, start + size, length);
        int end = used;
        used = start;
        Varint((ulong)length);
        used = end;
    }

    /// <summary>
    /// Hands out the next count bytes. The span holds good until the next call, which may swap the
    /// array, and it may contain old bytes, so the caller must fill it whole.
    /// </summary>
    static Span<byte> Room(int count) {
        if (used + count > buffer.Length) Array.Resize(ref buffer, Math.Max(buffer.Length * 2, used + count));
        used += count;
        return buffer.AsSpan(used - count, count);
    }

    // ---- reading

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Decode(nint state) {
        try {
            var message = schema.Message(Read.Text(state, 1) ?? "");
            ReadMessage(state, message, lua_type(state, 2) <= Nil ? default : CodecModules.Bytes(state, 2), 0);
            return 1;
        } catch (MessageFormatException e) { return LuaEnv.Raise(state, new InvalidDataException($"these bytes are no whole protobuf message: {e.Message}"));
        } catch (Exception e) { return LuaEnv.Raise(state, e); }
    }

    static void ReadMessage(nint state, ProtoMessage message, ReadOnlySpan<byte> bytes, int level) {
        CodecModules.Descend(state, level);
        lua_createtable(state, 0, message.Fields.Count);
        int table = lua_gettop(state);
        // Defaults go in first so that what was sent replaces them.
        if (fillsDefaults ?? message.IsProto3) AddDefaults(state, message);
        var reader = new CodedInput(bytes);
        while (reader.ReadTag(out int number, out int wire) is var tag and not 0) {
            // Fields unknown to the description are skipped, and so are groups, which thus don't
            // reach the script.
            if (!message.ByNumber.TryGetValue(number, out var field) || field.Kind == ProtoKind.Group) {
                reader.SkipField(tag);
                continue;
            }
            if (field.IsMap && wire == 2) ReadEntry(state, field, reader.ReadBlock(), table, level);
            else if (field.IsRepeated) {
                PushList(state, field, table);
                // Repeated numbers are accepted packed or one by one, whatever field.Packed says,
                // and both forms add to the same list. Packed values have no tags, so field.Wire
                // is passed as their wire type.
                if (wire == 2 && field.IsPackable) {
                    var packed = new CodedInput(reader.ReadBlock());
                    while (!packed.IsAtEnd) Append(state, ref packed, field, field.Wire, level);
                } else Append(state, ref reader, field, wire, level);
                Pop(state);
            } else {
                Push.Text(state, field.Name);
                ReadValue(state, ref reader, field, wire, level);
                lua_rawset(state, table);
            }
        }
    }

    static void PushList(nint state, ProtoField field, int table) {
        Push.Text(state, field.Name);
        // Leaves the field's list on top: the one already there from AddDefaults or an earlier
        // element, else a new one.
        if (lua_rawget(state, table) == Lua.Table) return;
        Pop(state);
        lua_createtable(state, 0, 0);
        Push.Text(state, field.Name);
        // The second reference goes into the message's table with the name, while the first stays
        // on top for the caller.
        lua_pushvalue(state, -2);
        lua_rawset(state, table);
    }

    static void Append(nint state, ref CodedInput reader, ProtoField field, int wire, int level) {
        ReadValue(state, ref reader, field, wire, level);
        lua_rawseti(state, -2, (long)lua_rawlen(state, -2) + 1);
    }

    static void ReadEntry(nint state, ProtoField field, ReadOnlySpan<byte> bytes, int table, int level) {
        PushList(state, field, table);
        int map = lua_gettop(state);
        ProtoField key = field.Message!.ByNumber[1], value = field.Message.ByNumber[2];
        // Either half of an entry may be left out on the wire, so both places start with their
        // defaults, at map + 1 and map + 2.
        Push.Any(state, ProtoSchema.Default(key));
        if (value.Kind == ProtoKind.Message) lua_createtable(state, 0, 0);
        else PushDefault(state, value);
        var reader = new CodedInput(bytes);
        while (reader.ReadTag(out int number, out int wire) is var tag and not 0) {
            if (number is not (1 or 2)) { reader.SkipField(tag); continue; }
            ReadValue(state, ref reader, number == 1 ? key : value, wire, level);
            // For a key the stack goes from map, k0, v0, k to map, k, k0, v0, and Remove then
            // drops k0 at map + 2.
            lua_rotate(state, map + number, 1);         // in place of the default
            Remove(state, map + number + 1);
        }
        CodecModules.SetEntry(state, map);
        Pop(state);
    }

    static void ReadValue(nint state, ref CodedInput reader, ProtoField field, int wire, int level) {
        // Reading on with the wrong wire type would take the wrong number of bytes and lose the
        // following fields.
        if (wire != field.Wire) throw new InvalidDataException($"\"{field.Name}\" was sent as another type");
        switch (field.Kind) {
            case ProtoKind.Double: lua_pushnumber(state, BitConverter.UInt64BitsToDouble(reader.ReadFixed64())); break;
            case ProtoKind.Float: lua_pushnumber(state, BitConverter.UInt32BitsToSingle(reader.ReadFixed32())); break;
            // Values above the largest long wrap to negative, as Lua integers have a sign.
            case ProtoKind.Fixed64 or ProtoKind.SFixed64: lua_pushinteger(state, (long)reader.ReadFixed64()); break;
            case ProtoKind.Fixed32: lua_pushinteger(state, reader.ReadFixed32()); break;
            case ProtoKind.SFixed32: lua_pushinteger(state, (int)reader.ReadFixed32()); break;
            case ProtoKind.Bool: lua_pushboolean(state, reader.ReadUInt64() != 0 ? 1 : 0); break;
            case ProtoKind.UInt32: lua_pushinteger(state, (uint)reader.ReadUInt64()); break;
            // Cutting to 32 bits brings back the sign: the ten bytes of -1 give -1.
            case ProtoKind.Int32: lua_pushinteger(state, (int)reader.ReadUInt64()); break;
            case ProtoKind.SInt32 or ProtoKind.SInt64:
                ulong zigzag = reader.ReadUInt64();
                // Undoes the zigzag: 1 gives 0 ^ -1 = -1, 2 gives 1, 3 gives -2.
                lua_pushinteger(state, (long)(zigzag >> 1) ^ -(long)(zigzag & 1));
                break;
            case ProtoKind.Enum:
                int number = (int)reader.ReadUInt64();
                // A number without a known name comes as a number even when names are wanted.
                if (!enumsAsNumbers && field.Enum?.Names.GetValueOrDefault(number) is { } name) Push.Text(state, name);
                else lua_pushinteger(state, number);
                break;
            case ProtoKind.Text or ProtoKind.Bytes: Push.Bytes(state, reader.ReadBlock()); break;
            case ProtoKind.Message:
                ReadMessage(state, field.Message ?? throw new ArgumentException($"there is no message \"{field.TypeName}\""), reader.ReadBlock(), level + 1);
                break;
            default: lua_pushinteger(state, (long)reader.ReadUInt64()); break;
        }
    }

    // ---- values that were not sent

    static void AddDefaults(nint state, ProtoMessage message) {
        int table = lua_gettop(state);
        foreach (var field in message.Fields) {
            // Single messages and groups, and proto3 fields with presence, are left absent, so a
            // script can see that they weren't sent. Maps and lists of messages aren't held back
            // by the first test and get an empty table.
            if (field.Kind is ProtoKind.Message or ProtoKind.Group && !field.IsRepeated || message.IsProto3 && field.HasPresence) continue;
            Push.Text(state, field.Name);
            if (field.IsRepeated) lua_createtable(state, 0, 0);
            else PushDefault(state, field);
            lua_rawset(state, table);
        }
    }

    static void PushDefault(nint state, ProtoField field) {
        object value = ProtoSchema.Default(field);
        // Default gives an enumeration's value as a name where it has one, so it is turned into
        // the number here to match what ReadValue pushes under the same option.
        if (enumsAsNumbers && value is string name && field.Enum != null) value = field.Enum.Numbers.GetValueOrDefault(name);
        Push.Any(state, value);
    }
}
