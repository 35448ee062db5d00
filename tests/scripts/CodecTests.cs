/*
 * Drives the protobuf, JSON and MessagePack modules from Lua chunks and checks the bytes, texts,
 * values and errors that come back. The constructor requires the modules into the globals pb, json
 * and pack and defines helpers there, so later chunks rely on globals that earlier ones left in
 * the same environment. The protobuf tests run the description text first, since it loads the
 * types that pb.encode and pb.decode look up by name.
 */
using Client.Scripts;
using Engine.Tests;

namespace Client.Tests.Lua;

public unsafe class CodecTests : EngineTest {
    readonly LuaEnv env = new();

    public CodecTests() {
        env.AddBuiltIn("pb", CodecModules.Protobuf);
        env.AddBuiltIn("rapidjson", CodecModules.Json);
        env.AddBuiltIn("cmsgpack", CodecModules.MessagePack);
        // same compares math.type too, so 5 and 5.0 differ, and it walks the keys of both tables,
        // so an extra key on either side fails. deep and circle are there to reach the depth
        // limits.
        env.DoString("""
            pb, json, pack = require "pb", require "rapidjson", require "cmsgpack"
            function same(a, b)
                if type(a) ~= "table" or type(b) ~= "table" then return a == b and math.type(a) == math.type(b) end
                for k, v in pairs(a) do if not same(v, b[k]) then return false end end
                for k in pairs(b) do if a[k] == nil then return false end end
                return true
            end
            function hex(s) return (s:gsub(".", function(c) return ("%02x"):format(c:byte()) end)) end
            deep = {} local t = deep for i = 1, 200 do t[1] = {} t = t[1] end
            circle = {} circle[1] = circle
            """);
    }

    public override void Dispose() {
        env.Dispose();
        base.Dispose();
    }

    /// <summary>
    /// The chunk name is what expected positions such as test.lua:1: refer to. The code has to
    /// return something.
    /// </summary>
    object? First(string code) => env.DoString(code, "test.lua")[0];

    string Error(string code) => Assert.Throws<LuaException>(() => env.DoString(code, "test.lua")).Message;

    /// <summary>
    /// The expression is pasted into the script as source. A writer that drops the fraction of 5.0
    /// fails here, because same would then see an integer.
    /// </summary>
    [Theory]
    [InlineData("pack.unpack(pack.pack(value))")]
    [InlineData("json.decode(json.encode(value))")]
    [InlineData("json.decode(json.encode(value, { pretty = true }))")]
    public void Values_come_back_as_they_were(string there) => Assert.Equal(true, First($$"""
        value = { 1, -5, 2.5, 5.0, math.maxinteger, math.mininteger, "täxt \"\\ \n", true, false,
            { list = { 1, 2, { 3 } }, name = "x", nested = { { a = 1 }, { a = 2 } }, empty = {} } }
        return same(value, {{there}})
        """));

    [Fact]
    public void Packed_texts_are_the_common_ones() {
        Assert.Equal("0193020381a161c3c0cb3fb999999999999aca3f800000", First("return hex(pack.pack(1, { 2, 3, { a = true } }, nil, 0.1, 1.0))"));
        Assert.Equal("[1,{\"a\":null}]", First("return json.encode({ 1, { a = json.null } })"));
        Assert.Equal("[1,null,false]", First("return json.encode({ 1, nil, false })"));
        // The largest unsigned 64-bit number wraps to -1 in Lua's signed integers. Half a
        // surrogate pair is no text, so decode gives nil for it; the range cuts off whatever
        // follows that nil.
        Assert.Equal([-1, null], env.DoString("local t = json.decode('[18446744073709551615]') return t[1], json.decode('\"\\\\ud83d\"')")[..2]);
        Assert.Equal("[[],{}]", First("return json.encode({ json.array(), {} })"));
        Assert.Equal("[]", First("return json.encode(json.decode('[]'))"));
        // unpack_one takes an offset from zero and returns the next offset and the value. Reading
        // at 0 gives 1 and 7, reading at 1 gives 2, and the added 1 makes 3. After the last value
        // the offset is -1.
        Assert.Equal([3, 7, -1, 9], env.DoString("""
            local s = pack.pack(7, 8, 9)
            local at, v = pack.unpack_one(s, 0)
            at = pack.unpack_one(s, at) + 1
            return at, v, pack.unpack_one(s, 2)
            """));
        Assert.Equal([null, true], env.DoString("local v, why = json.decode('{\"a\":}') return v, #why > 10"));
    }

    // syntax = "proto3"; package t; enum Kind { None = 0; Boat = 1; }
    // message Part { int32 id = 1; } message Thing { string name = 1; repeated int32 n = 2; Kind kind = 3; Part part = 4;
    // map<string, Part> parts = 5; sint64 far = 6; double size = 7; optional int32 maybe = 8; repeated Part all = 9; fixed32 mark = 10; }
    const string description = """
        local function field(name, number, kind, label, type, optional)
            return "\x12" .. len("\x0a" .. len(name) .. "\x18" .. string.char(number) .. "\x20" .. string.char(label or 1) .. "\x28" .. string.char(kind)
                .. (type and "\x32" .. len(type) or "") .. (optional and "\x88\x01\x01" or ""))
        end
        function len(s) return (#s < 128 and string.char(#s) or string.char(#s % 128 + 128, #s // 128)) .. s end
        local entry = "\x1a" .. len("\x0a" .. len("PartsEntry") .. field("key", 1, 9) .. field("value", 2, 11, 1, ".t.Part") .. "\x3a\x02\x38\x01")
        local part = "\x22" .. len("\x0a" .. len("Part") .. field("id", 1, 5))
        local thing = "\x22" .. len("\x0a" .. len("Thing") .. field("name", 1, 9) .. field("n", 2, 5, 3) .. field("kind", 3, 14, 1, ".t.Kind")
            .. field("part", 4, 11, 1, ".t.Part") .. field("parts", 5, 11, 3, ".t.Thing.PartsEntry") .. field("far", 6, 18) .. field("size", 7, 1)
            .. field("maybe", 8, 5, 1, nil, true) .. field("all", 9, 11, 3, ".t.Part") .. field("mark", 10, 7) .. entry)
        local none, boat = len("\x0a" .. len("None") .. "\x10\x00"), len("\x0a" .. len("Boat") .. "\x10\x01")
        local kind = "\x2a" .. len("\x0a" .. len("Kind") .. "\x12" .. none .. "\x12" .. boat)
        file = "\x0a" .. len("\x12" .. len("t") .. thing .. part .. kind .. "\x62" .. len("proto3"))
        assert(pb.load(file))

        """;

    [Fact]
    public void Messages_follow_their_description() {
        // far is written in zigzag form, where -2 becomes 3. maybe is written although it is 0,
        // because it is optional, while the id 0 in all leaves an empty part. mark goes in as -1
        // and comes back as 0xffffffff, so value is changed before the comparison.
        Assert.Equal([
            "0a01781202010218012202080a2a07" + "0a016112020807" + "3003" + "39000000000000f83f" + "4000" + "4a020801" + "4a00" + "55ffffffff",
            true, "Boat", 1, 0, null, true
        ], env.DoString(description + """
            value = {
                name = "x", n = { 1, 2 }, kind = "Boat", part = { id = 10 }, parts = { a = { id = 7 } },
                far = -2, size = 1.5, maybe = 0, all = { { id = 1 }, { id = 0 } }, mark = -1
            }
            local bytes = pb.encode("t.Thing", value)
            local back = pb.decode(".t.Thing", bytes)
            value.mark = 0xffffffff
            local none = pb.decode("t.Thing", "")
            return hex(bytes), same(value, back), back.kind, pb.enum("t.Kind", "Boat"), none.far, none.maybe, same(none.n, {})
            """));
        // The types are still loaded from the chunk above, so these calls need no description.
        Assert.Contains("\"far\" must be a number, not a table", Error("pb.encode('t.Thing', { far = {} })"));
        Assert.Contains("t.Kind has no \"Ship\"", Error("pb.encode('t.Thing', { kind = 'Ship' })"));
        Assert.Contains("\"mark\" has no room for 4294967296", Error("pb.encode('t.Thing', { mark = 1 << 32 })"));
        // Zigzag doubles a positive number: the largest integer becomes 2^64 - 2 and fills ten
        // bytes.
        Assert.Equal("30feffffffffffffffff01", First("return hex(pb.encode('t.Thing', { far = math.maxinteger }))"));
        // Fields of a later version.
        Assert.Equal(true, First("return same(pb.decode('t.Thing', '\\x30\\x03\\xf8\\x07\\x05\\xfa\\x07\\x01a'), pb.decode('t.Thing', '\\x30\\x03'))"));
        Assert.Contains("there is no message \"t.Nothing\"", Error("pb.encode('t.Nothing', {})"));
        // The text announces 80 bytes and holds three. decode raises for it, while load returns
        // false.
        Assert.Contains("no whole protobuf message", Error("pb.decode('t.Thing', '\\x0a\\x50abc')"));
        Assert.Equal(false, First("return pb.load('\\x0a\\x50abc')"));
    }

    /// <summary>
    /// The two environments share one translator but neither types nor options. before is asked
    /// ahead of the description and must be nil, and kind is a name although enum_as_value was set
    /// in the first environment.
    /// </summary>
    [Fact]
    public void A_restart_begins_without_messages_and_options() {
        env.DoString(description + "pb.option 'enum_as_value'");
        using var next = new LuaEnv(env.Translator);
        next.AddBuiltIn("pb", CodecModules.Protobuf);
        Assert.Equal([null, "Boat"], next.DoString("pb = require 'pb' local before = pb.type('t.Thing')\n" + description
            + "return before, pb.decode('t.Thing', '\\x18\\x01').kind"));
    }

    /// <summary>
    /// Each case has to end as an ordinary Lua error, among them an array that announces far more
    /// elements than the text holds, and nil and NaN as keys.
    /// </summary>
    [Theory]
    [InlineData("pack.pack(deep)", "too deep")]
    [InlineData("pack.pack(circle)", "too deep")]
    [InlineData("json.encode(circle)", "too deep")]
    [InlineData("pack.pack(print)", "a function can't be packed")]
    [InlineData("json.encode(0/0)", "can't be written as JSON")]
    [InlineData("pack.unpack(('\\x91'):rep(5000))", "too deep")]
    [InlineData("pack.unpack('\\xdd\\xff\\xff\\xff\\xff')", "test.lua:1:")]
    [InlineData("pack.unpack('\\x81\\xc0\\x01')", "can't be keys")]
    [InlineData("pack.unpack('\\x81\\xcb\\x7f\\xf8\\0\\0\\0\\0\\0\\0\\x01')", "can't be keys")]
    [InlineData("pack.unpack('\\xd9')", "test.lua:1:")]
    public void Bad_values_are_errors_in_the_script(string code, string message) => Assert.Contains(message, Error(code));

    /// <summary>
    /// The fixed seed repeats the same texts in each run. A round changes one byte of a good text
    /// and keeps a random part of the rest, perhaps nothing. pcall swallows errors, so reaching the
    /// return is what counts.
    /// </summary>
    [Fact]
    public void Random_bytes_never_do_harm() => Assert.Equal(true, First(description + """
        math.randomseed(7)
        local seeds = {
            pb.encode("t.Thing", { name = "x", n = { 1, 2 }, parts = { a = { id = 7 } } }),
            pack.pack({ 1, { a = "b" }, 2.5 }), json.encode({ 1, { a = "b" } }), file
        }
        for i = 1, 20000 do
            local s = seeds[i % 4 + 1]
            local at = math.random(#s)
            s = s:sub(1, at - 1) .. string.char(math.random(0, 255)) .. s:sub(at + 1, math.random(at, #s))
            pcall(pb.decode, "t.Thing", s) pcall(pack.unpack, s) pcall(json.decode, s)
            if i % 50 == 0 then pcall(pb.load, s) end
        end
        return true
        """));

    /// <summary>
    /// Each finaliser writes a text of its own and leaves the next piece of litter, so the
    /// collector calls into the codec while the long list is at work. State overwritten by the
    /// inner call would show in the list read back, and ran proves that finalisers ran at all.
    /// </summary>
    [Theory]
    [InlineData("require 'rapidjson'", "encode", "decode")]
    [InlineData("require 'cmsgpack'", "pack", "unpack")]
    public void A_finaliser_may_write_while_another_text_is_written(string module, string write, string read) => Assert.Equal(true, First($$"""
        local codec, list, ran = {{module}}, {}, 0
        for i = 1, 3000 do list[i] = { name = "lamp" .. i } end
        local function litter() setmetatable({}, { __gc = function() ran = ran + 1 codec.{{write}}({ ran, { "x" } }) litter() end }) end
        litter()
        for i = 1, 20 do
            local back = codec.{{read}}(codec.{{write}}(list))
            assert(#back == 3000 and back[3000].name == "lamp3000")
        end
        return ran > 5
        """));

    /// <summary>
    /// Lua integers are signed, so -1 stands for 18446744073709551615 here: it is greater than 1,
    /// and half of it is 9223372036854775807.
    /// </summary>
    [Fact]
    public void Whole_numbers_without_a_sign() => Assert.Equal(["18446744073709551615", -1, 1, 9223372036854775807L, null],
        env.DoString("return uint64.tostring(-1), uint64.parse('18446744073709551615'), uint64.compare(-1, 1), uint64.divide(-1, 2), uint64.parse('x')"));
}
