/*
 * Pins how the framework's MessagePack records look as bytes and how they read back. A value can
 * be written in two ways: by its declared type through MessagePackSerializer, or by its run-time
 * type through Records.WriteExt, which may choose wider numbers. The tests compare hex text from
 * both ways, first for picked examples, then for every record type that reflection finds, with
 * Filled making the values. The rest cover input that is short, too long, unknown or wrong, the
 * lookup of formatters, and the text and equality of Mailbox. The resolvers must be registered
 * before anything is serialized, so each test calls Records.Ready itself or uses a helper that
 * does.
 */
using System.Reflection;
using System.Text;
using Kestrix.Client;
using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Common.Micro;
using Kestrix.Common.Micro.Internal;
using Kestrix.Common.Network;
using Kestrix.GameHost;
using KestrixClient.Resolvers;
using KestrixCommon.Resolvers;
using MessagePack;
using MessagePack.Resolvers;

namespace Kestrix.Tests.Client;

public class RecordTests {
    /// <summary>
    /// Gives a short string as MessagePack hex: one header byte, 0xA0 plus the length, then the
    /// letters. Text("Ret") is A3526574. This header holds lengths up to 31, and ASCII makes one
    /// byte of each letter.
    /// </summary>
    static string Text(string text) => (0xA0 + text.Length).ToString("X2") + Convert.ToHexString(Encoding.ASCII.GetBytes(text));

    /// <summary>
    /// Each row has a value, its bytes by declared type, and its bytes by run-time type, or null
    /// where both are the same. The Mailbox row shows the difference: cluster 1 is 01 by declared
    /// type, but D200000001, a full 32-bit number, by run-time type.
    /// </summary>
    public static TheoryData<object, string, string?> Bytes => new() {
        { new Mailbox("a", "g", 1, false), "94A161A16701C2", "94A161A167D200000001C2" },
        { new ChannelDataPack { Parameters = [], Type = 1 }, "9400C0C40001", "94D30000000000000000C0C400CC01" },
        { new ServerChannelHeartbeatRequest(), "91C0", null },
        { new ServerChannelHeartbeatRequest {
            HeartbeatMap = new() { [new Mailbox("a", "g", 1, true)] = new() { ["c"] = new HeartbeatData { Version = "v" } } },
        }, "918194A161A16701C381A16392A176C0", "918194A161A167D200000001C381A16392A176C0" },
        { new ReliableDataPack { Payload = [7], Una = 300, Sn = 200, ReliableType = ReliableDataPack.ACK },
            "94C40107CD012CCCC801", "94C40107CD012CCD00C8CC01" },
        { new Segment { Ts = 70000, Sn = 5, Message = [] },
            "99CE00011170050000000000C0C400", "99CE00011170CD0005CD0000CE00000000CE00000000CE00000000CE00000000C0C400" },
        { new ReliableQueue(), "9F9090909000000014CD07D0030000002020", "9F90909090CD0000CD0000CD0000CD0014CE000007D0CD0003CD0000CD0000CD0000CD0020CD0020" },
        { new CallByPlayerRequest { ContextId = 7 }, "98C0C0C0C0C0C0C007", "98C0C0C0C0C0C0C0CF0000000000000007" },
        { new EntityMessageRequest { ClusterId = -5, Parameters = new ArraySegment<byte>([9, 8, 7], 1, 2) }, "94FBC0C0C4020807", "94D2FFFFFFFBC0C0C4020807" },
        { new MixedLoginToken { Expired = -300 }, $"83{Text("Username")}C0{Text("Expired")}D1FED4{Text("Sign")}C0", null },
        { ChannelAttachResponseStatus.VERSION_MISMATCH, "03", null },
        { new OnlineInfo { BornClusterId = 1, ClusterId = 2 }, $"82{Text("BornClusterId")}01{Text("ClusterId")}02", null },
        { new RouteOptions(), $"84{Text("hint")}C0{Text("hints")}C0{Text("serviceId")}C0{Text("labels")}C0", null },
        { new CommitAndPushReq { TTL = 300 },
            $"86{Text("Owner")}C0{Text("MsgId")}C0{Text("TTL")}CD012C{Text("Service")}C0{Text("Method")}C0{Text("Params")}C0", null },
        { new GameClient.ClientUnbindRequest(), "80", null },
        { new PropertyChangeSend { ObjectType = 1, OpType = 2, PropertyId = 3, Flag = 4, WritePayload = [9], ReadPayload = [8] },
            "94010203C40109", "94CC01CC02CE00000003C40109" },
        { new PushServiceRegisterRequest { EndpointId = "a" }, "94A161C0C0C0", null },
        { new SoulInfo { Gates = [] }.AddGate("abc", 5),
            $"83{Text("Mailbox")}C0{Text("Auth")}C0{Text("Gates")}9182{Text("PublicIp")}A3616263{Text("PublicPort")}05", null },
        { new StrandMsgPackObject { K = "a", V = 1.5f }, "82A16BA161A176CA3FC00000", null },
        { new MicroResponse(), $"81{Text("Ret")}92C3A0", null },
        { new KickOffEntityResponse { Result = KickOffResult.kEntityAuthNotMatched }, $"82{Text("Result")}03{Text("Ret")}92C3A0", null },
        { new FindLoginInfoResponse { LoginInfo = new LoginInfo { BinaryMailbox = [] } },
            $"82{Text("LoginInfo")}84{Text("BinaryMailbox")}C400{Text("Auth")}C0{Text("OnlineInfo")}C0{Text("isActiveCross")}C2{Text("Ret")}92C3A0", null },
    };

    /// <summary>
    /// Takes the record as object, so the first check has to pass record.GetType() to get the
    /// formatter of the declared class.
    /// </summary>
    [Theory, MemberData(nameof(Bytes))]
    public void Records_have_these_bytes_by_type_and_by_value(object record, string typed, string? byValue) {
        Records.Ready();
        Assert.Equal(typed, Convert.ToHexString(MessagePackSerializer.Serialize(record.GetType(), record)));
        Assert.Equal(byValue ?? typed, Records.WriteExt(record));
    }

    /// <summary>Every record and every field, there and back, on both ways and across.</summary>
    [Fact]
    public void What_one_way_writes_both_ways_read() {
        // Both byte forms go through both readers, which makes four readings for a type. What
        // comes back is written again and compared as bytes, so a record needs no equality of its
        // own.
        Records.Ready();
        foreach (Type type in types) {
            object record = Filled(type, type.Name)!;
            string typed = Convert.ToHexString(MessagePackSerializer.Serialize(type, record));
            string byValue = Records.WriteExt(record);
            foreach (string bytes in new[] { typed, byValue }) {
                object? back = MessagePackSerializer.Deserialize(type, Convert.FromHexString(bytes));
                Assert.Equal(typed, Convert.ToHexString(MessagePackSerializer.Serialize(type, back)));
                Assert.Equal(byValue, Records.WriteExt(Records.ReadExt(type, bytes)));
            }
            // C0 is nil, and a record read from it by run-time type is null, not an empty record.
            Assert.Null(Records.ReadExt(type, "C0"));
        }
    }

    /// <summary>What peers and stores have: each record with the names of its fields as values, or as seeds of them.</summary>
    [Fact]
    public void Every_record_has_the_layout_that_peers_know() {
        Records.Ready();
        // The file lies beside the test assembly and has one line for a type: its name, a space
        // and its JSON. Lines are in ordinal order of names, so a new, renamed or changed record
        // needs its line changed at the right place.
        string[] known = File.ReadAllLines(Path.Combine(AppContext.BaseDirectory, "client", "records.txt"));
        Assert.Equal(known, types.OrderBy(type => type.Name, StringComparer.Ordinal)
            .Select(type => $"{type.Name} {MessagePackSerializer.ConvertToJson(MessagePackSerializer.Serialize(type, Filled(type, type.Name)))}"));
    }

    /// <summary>
    /// Takes the types that carry MessagePackObject themselves, not by inheritance. A new record in
    /// that assembly joins the tests that use this list without being named here.
    /// </summary>
    static readonly Type[] types = [.. typeof(Mailbox).Assembly.GetTypes().Where(type => type.IsDefined(typeof(MessagePackObjectAttribute), false))];

    /// <summary>
    /// Builds a value of the type from the name alone, so each run gives the same bytes and a
    /// swapped field shows up as the wrong name. Order matters: byte[] must come before arrays, and
    /// ArraySegment and Nullable before generic types, or they would be taken for collections. A
    /// record with a field of its own type, not ignored, would recurse without end.
    /// </summary>
    static object? Filled(Type type, string name) {
        if (type == typeof(string)) return name;
        if (type == typeof(byte[])) return Encoding.ASCII.GetBytes(name);
        if (type == typeof(ArraySegment<byte>)) return new ArraySegment<byte>([9, 8, 7], 1, 2);
        if (type == typeof(object)) return true;
        if (type == typeof(object[])) return new object[] { false, "no" };
        if (Nullable.GetUnderlyingType(type) is { } value) return Filled(value, name);
        // The letters' codes are summed and cut to 0 to 99, which fits even a signed byte. "Una"
        // is 85 + 110 + 97 = 292, so 92.
        if (type.IsPrimitive) return type == typeof(bool) ? true : Convert.ChangeType(name.Sum(letter => letter) % 100, type);
        if (type.IsEnum) return Enum.ToObject(type, 3);
        if (type.IsArray) {
            // Two places, of which the second keeps its default, so arrays with a null or zero in
            // them are covered too.
            var array = Array.CreateInstance(type.GetElementType()!, 2);
            array.SetValue(Filled(type.GetElementType()!, name), 0);
            return array;
        }
        object made = Activator.CreateInstance(type)!;
        if (type.IsGenericType) {
            // The type arguments serve as the parameters of the adding method: one for a list, key
            // and value for a dictionary. AddLast is tried for LinkedList, which has no public
            // Add.
            Type[] inner = type.GetGenericArguments();
            (type.GetMethod("AddLast", inner) ?? type.GetMethod("Add", inner))!.Invoke(made, [.. inner.Select(element => Filled(element, name))]);
            return made;
        }
        // Constants, statics and ignored members are left alone. Each other public property needs
        // a setter, or SetValue throws.
        foreach (FieldInfo field in type.GetFields())
            if (!field.IsLiteral && !field.IsStatic && !field.IsDefined(typeof(IgnoreMemberAttribute)))
                field.SetValue(made, Filled(field.FieldType, field.Name));
        foreach (PropertyInfo property in type.GetProperties())
            if (!property.IsDefined(typeof(IgnoreMemberAttribute)))
                property.SetValue(made, Filled(property.PropertyType, property.Name));
        return made;
    }

    [Fact]
    public void Missing_surplus_and_unknown_data_does_no_harm() {
        // Two of four places are given, so the others stay 0 and false. The next line has six
        // places, and the array and the map at the end are skipped whole.
        var mailbox = Records.Read<Mailbox>("92A161A167");
        Assert.Equal(new Mailbox("a", "g", 0, false), mailbox);
        Assert.Equal(mailbox, Records.Read<Mailbox>("96A161A16700C29201C08101C0"));
        Assert.Equal("", Records.Read<RequestOptions>("90").CallerId);

        // Id comes twice, "c" and then "a", and the last one counts. The unknown name More brings
        // an array, which must be skipped whole for the names after it to be read.
        var refresh = Records.Read<ClientRefreshAuthRequest>($"85{Text("OldAuth")}C40107{Text("id")}A162{Text("More")}9201C0{Text("Id")}A163{Text("Id")}A161");
        Assert.Equal(("a", 7), (refresh.Id, refresh.OldAuth![0]));
        var server = Records.Read<LoginAgent.ServerInfo>($"81{Text("StartTime")}CFFFFFFFFFFFFFFFFF");
        Assert.Equal((ulong.MaxValue, 0), (server.StartTime, server.ClusterId));

        // An empty map, a map, an array and a bare 42 all give an object, since this request has
        // no fields to fill.
        foreach (string anything in new[] { "80", "8101C0", "93010203", "2A" }) Assert.NotNull(Records.Read<GameClient.ClientUnbindRequest>(anything));
    }

    /// <summary>
    /// The status is the first place of Ret. Without Ret the reply counts as done; with Ret as nil
    /// or an empty array it counts as not done. A missing message reads as an empty text.
    /// </summary>
    [Theory]
    [InlineData("80", true, "")]
    [InlineData("81A3526574C0", false, "")] // names its status, and has none
    [InlineData("81A352657490", false, "")]
    [InlineData("81A352657491C3", true, "")]
    [InlineData("81A352657492C2A26E6F", false, "no")]
    public void A_reply_tells_whether_it_was_done(string hex, bool done, string message) {
        LogoutResponse reply = Records.Read<LogoutResponse>(hex);
        Assert.Equal((done, message), (reply.Status, reply.Message));
    }

    /// <summary>
    /// The rows are a number one above int.MaxValue, a number where a text belongs, a text cut off
    /// after its header, and nil for an enum, which has no null.
    /// </summary>
    [Theory]
    [InlineData(typeof(OnlineInfo), "81A9436C75737465724964CE80000000")] // more than 32 bits hold
    [InlineData(typeof(Mailbox), "9101")]
    [InlineData(typeof(Mailbox), "94A1")]
    [InlineData(typeof(KickOffResult), "C0")]
    public void What_does_not_fit_is_an_error(Type type, string hex) {
        Records.Ready();
        Assert.Throws<MessagePackSerializationException>(() => MessagePackSerializer.Deserialize(type, Convert.FromHexString(hex)));
    }

    [Fact]
    public void Formatters_are_found_by_type_and_at_run_time() {
        Records.Ready();
        KestrixCommonGeneratedResolver common = KestrixCommonGeneratedResolver.Instance;
        // By type, the resolver gives the same formatter again; at run time it gives a new one for
        // each call.
        Assert.Same(common.GetFormatter<Mailbox>(), common.GetFormatter<Mailbox>());
        Assert.NotSame(common.GetFormatterExt(typeof(Mailbox)), common.GetFormatterExt(typeof(Mailbox)));
        Assert.Null(common.GetFormatterExt(typeof(Dictionary<string, int>)));
        Assert.NotNull(KestrixResolver.Instance.GetFormatterExt(typeof(Dictionary<string, object>)));
        Assert.Null(KestrixResolver.Instance.GetFormatterExt(typeof(object[])));
        Assert.NotNull(KestrixClientGeneratedResolver.Instance.GetFormatterExt(typeof(object[])));
        // Asks twice, because a first failed lookup must not change how the second one ends.
        for (int i = 0; i < 2; i++) {
            var error = Assert.Throws<InvalidOperationException>(() => ResolverRegistry.Instance.GetFormatterExt(typeof(Dictionary<string, int>)));
            Assert.Equal("no formatter found for type: " + typeof(Dictionary<string, int>).FullName, error.Message);
        }
        // The values follow each other with no array around them. A bare 5 takes one byte here,
        // though numbers inside records are written wide.
        Assert.Equal("05C0A16193C3A0CB3FF0000000000000", Records.WriteExt(5, null, "a", new object[] { true, "", 1.0 }));
    }

    [Fact]
    public void A_mailbox_is_equal_by_content_and_has_a_short_text() {
        var mailbox = new Mailbox("a1", "game-1", 3, true);
        Assert.Equal("a1|game-1|3|1", mailbox.IntoString());
        Assert.Equal("MailBox [Id: a1 ClusterId: 3 ServerName: game-1 IsProxy: True]", mailbox.ToString());
        // The last part is 1 for a proxy, and 2 does not count as one. Too few parts give null,
        // while a cluster that is no number throws.
        Assert.True(mailbox == Mailbox.CreateFromString("a1|game-1|3|1"));
        Assert.False(mailbox == Mailbox.CreateFromString("a1|game-1|3|2"));
        Assert.True(new HashSet<Mailbox> { mailbox }.Contains(new Mailbox("a1", "game-1", 3, true)));
        Assert.Null(Mailbox.CreateFromString("a1|game-1|3"));
        Assert.Throws<FormatException>(() => Mailbox.CreateFromString("a1|game-1|x|1"));
    }
}
