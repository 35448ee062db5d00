using Kestrix.Core;
using Kestrix.Protocol;
using Void = Kestrix.Protocol.Void;

namespace Kestrix.Tests.Protocol;

/// <summary>What goes over the wire, byte for byte, and what comes back from it.</summary>
public class MessageBytesTests {
    static ByteString Hex(string hex) => ByteString.CopyFrom(Convert.FromHexString(hex.Replace(" ", "")));

    static ByteString Text(string text) => ByteString.CopyFromUtf8(text);

    const string Minus1 = "FF FF FF FF FF FF FF FF FF 01";

    public static TheoryData<IMessage, string> Written => new() {
        { new Void(), "" },
        { new EntityMessage { EntityId = Text("ab"), Parameters = Hex("930102") }, "0A 02 61 62 22 03 93 01 02" },
        { new EntityMessage { MethodName = Text("Hi"), Parameters = ByteString.Empty }, "12 02 48 69 22 00" },
        { new EntityMessage { Index = -1 }, "18 " + Minus1 },
        { new EncryptToken { Token = -1 }, "08 " + Minus1 },
        { new EntityMailbox { EntityId = Text("abc"), ServerName = "s1", ClusterId = 3 }, "0A 03 61 62 63 12 02 73 31 18 03" },
        { new EntityMailbox { ClusterId = 0 }, "18 00" },
        { new ConnectServerReq { Type = ConnectServerReq.ReqType.NewConnection, Token = Hex("AABBCC") }, "08 00 3A 03 AA BB CC" },
        { new ConnectServerReq { Type = ConnectServerReq.ReqType.BindAvatar, IsCross = false, IsActive = true }, "08 03 40 00 48 01" },
        { new ChannelEntityInfo { ChannelId = -1 }, "28 " + Minus1 },
        { new ChannelMessage { Type = ChannelMessageType.KeepAlive, ChannelId = 5, Version = "v" }, "08 01 10 05 32 01 76" },
        { new ChannelMessage { Type = ChannelMessageType.Data, ChannelId = 9999999, Message = Hex("930102"), Version = "" },
            "08 00 10 FF AC E2 04 1A 03 93 01 02 32 00" },
        { new ReliableQueue { SndQueue = { new ReliableQueue.Segment { Sn = 1, Message = Hex("01") } }, NsndQue = 1 }, "0A 05 10 01 4A 01 01 28 01" },
        { new ChannelHeartBeatMessage { EntityMailboxes = { Hex("01"), ByteString.Empty } }, "0A 01 01 0A 00" },
        { new PropertySyncClientMessage { Ownerid = Text("e1"), Propertyid = 0, Optype = 0, Name = Text("f"), Value = Hex("01") },
            "0A 02 65 31 10 00 18 00 22 01 66 2A 01 01" },
        { new PropertyIdSyncClientMessage { Name = Text("n") }, "1A 01 6E" },
        { new MsPush(), "" },
        { new MsPush { OrgType = "ENTITY", EpIds = { "a", "b" } }, "0A 06 45 4E 54 49 54 59 12 01 61 12 01 62" },
        { new MsRequest { Rid = 1, Service = "LoginService", Method = "verifySdk", Params = Hex("90"), CallerId = "", Options = Hex("C0") },
            "08 01 12 0C 4C 6F 67 69 6E 53 65 72 76 69 63 65 1A 09 76 65 72 69 66 79 53 64 6B 22 01 90 2A 00 42 01 C0" },
        { new MsRequest { Metadata = new MsMetadata { Service = "AvatarService", Hint = "7", Callback = "cb" } },
            "4A 16 0A 0D 41 76 61 74 61 72 53 65 72 76 69 63 65 12 01 37 1A 02 63 62" },
        { new MsMetadata { Hint = "\u20AC\u00E9" }, "12 05 E2 82 AC C3 A9" },
        { new MigrateInfo { Lazyload = false }, "20 00" },
    };

    [Theory]
    [MemberData(nameof(Written))]
    public void Writes_exactly_these_bytes_and_reads_them_back(IMessage message, string hex) {
        byte[] expected = Convert.FromHexString(hex.Replace(" ", ""));
        Assert.Equal(expected.Length, message.CalculateSize());
        Assert.Equal(expected, message.ToByteArray());
        Assert.Equal(message, message.Descriptor.Parser.ParseFrom(expected));
    }

    [Fact]
    public void Every_field_of_every_message_survives_the_way_out_and_back() {
        foreach (MessageDescriptor type in AllMessages()) {
            // Values that take more than one byte, in every field at once.
            var body = new byte[1024];
            var output = new CodedOutput(body);
            foreach (FieldDescriptor field in type.Fields) {
                if (field.Type == FieldType.Bool) output.WriteBool(field.Tag, true);
                else if (field.Type == FieldType.Message) output.WriteBytes(field.Tag, Hex("12 01 61"));
                else if ((field.Tag & 7) == 2) output.WriteBytes(field.Tag, Text(new string('x', 200 / type.Fields.Count * 3)));
                else output.WriteUInt64(field.Tag, 300 + field.Number);
            }
            byte[] written = body[..output.Position];
            IMessage message = type.Parser.ParseFrom(written);
            Assert.Equal(type.ClrType, message.GetType());
            Assert.Equal(written, message.ToByteArray());
            foreach (FieldDescriptor field in type.Fields)
                if (type.ClrType.GetProperty("Has" + field.PropertyName) is { } has) Assert.Equal(true, has.GetValue(message));

            object clone = type.ClrType.GetMethod("Clone")!.Invoke(message, null)!;
            Assert.NotSame(message, clone);
            Assert.Equal(message, clone);
            Assert.Equal(written, ((IMessage)clone).ToByteArray());

            if (message is not IResettable resettable) continue;
            Assert.True(resettable.TryReset());
            foreach (FieldDescriptor field in type.Fields)
                if (type.ClrType.GetProperty("Has" + field.PropertyName) is { } has) Assert.Equal(false, has.GetValue(message));
        }
    }

    static IEnumerable<MessageDescriptor> AllMessages() {
        FileDescriptor[] files = [CommonReflection.Descriptor, CommonServiceReflection.Descriptor, ClientGateReflection.Descriptor];
        Assert.Equal([30, 11, 4], files.Select(file => file.MessageTypes.Count));
        return files.SelectMany(file => file.MessageTypes).SelectMany(type => type.NestedTypes.Prepend(type));
    }

    [Fact]
    public void Missing_fields_read_as_their_defaults() {
        var info = ChannelEntityInfo.Parser.ParseFrom([]);
        Assert.Equal((-1L, -1L, false), (info.ChannelId, info.ChannelMode, info.HasChannelId));
        Assert.Equal(("ENTITY", false), (new MsPush().OrgType, new MsPush().HasOrgType));
        var entity = EntityMessage.Parser.ParseFrom([]);
        Assert.Equal((0, false), (entity.Parameters.Length, entity.HasParameters));
        Assert.Equal(ConnectServerResp.RespType.Busy, new ConnectServerResp().Type);
    }

    [Fact]
    public void The_last_occurrence_counts_and_unknown_fields_are_kept_behind_the_known_ones() {
        // Field 7 is unknown, field 1 comes twice, and field 3 once with the wire type of a text.
        byte[] read = Convert.FromHexString("3805" + "0A0161" + "1A0162" + "0A0163");
        var message = EntityMessage.Parser.ParseFrom(read);
        Assert.Equal("c", message.EntityId.ToStringUtf8());
        Assert.False(message.HasIndex);
        Assert.Equal("0A0163" + "3805" + "1A0162", Convert.ToHexString(message.ToByteArray()));

        // Five bytes spell -1 for some peers; we write the ten that the others expect.
        message = EntityMessage.Parser.ParseFrom(Convert.FromHexString("18FFFFFFFF0F"));
        Assert.Equal((-1, "18FFFFFFFFFFFFFFFFFF01"), (message.Index, Convert.ToHexString(message.ToByteArray())));

        // A sub-message that comes twice is merged; a group is unknown but well formed.
        var request = MsRequest.Parser.ParseFrom(Convert.FromHexString("4A030A0161" + "4A03120162" + "63680164"));
        Assert.Equal(("a", "b"), (request.Metadata!.Service, request.Metadata.Hint));
        Assert.Equal("4A060A0161120162" + "63680164", Convert.ToHexString(request.ToByteArray()));
    }

    [Theory]
    [InlineData("0A")]                          // no length
    [InlineData("0A0261")]                      // fewer bytes than announced
    [InlineData("0AFFFFFFFFFFFFFFFFFF01")]      // negative length
    [InlineData("18FFFFFFFFFFFFFFFFFFFF01")]    // number of eleven bytes
    [InlineData("0001")]                        // field 0
    [InlineData("3E")]                          // unknown wire type
    [InlineData("3C")]                          // end of a group that never began
    [InlineData("3B0A0161")]                    // group without an end
    [InlineData("3B44")]                        // group ended by another one's end
    [InlineData("39010203")]                    // fixed number cut off
    public void Malformed_input_is_refused_and_what_came_before_stays(string hex) {
        var message = new EntityMessage();
        Assert.Throws<MessageFormatException>(() => message.MergeFrom(Convert.FromHexString("1205" + "6865726F73" + hex)));
        Assert.Equal("heros", message.MethodName.ToStringUtf8());
    }

    [Fact]
    public void Deep_groups_are_refused_before_the_stack_ends() {
        var groups = new byte[1_000_000];
        Array.Fill(groups, (byte)0x3B);
        Assert.Throws<MessageFormatException>(() => EntityMessage.Parser.ParseFrom(groups));
    }

    [Fact]
    public void Equal_messages_have_equal_hashes() {
        var set = new EntityMessage { EntityId = ByteString.Empty, Index = 0, Parameters = Text("p") };
        var absent = new EntityMessage { Parameters = Text("p") };
        Assert.Equal(set, absent);
        Assert.Equal(set.GetHashCode(), absent.GetHashCode());
        Assert.NotEqual(set, new EntityMessage { Parameters = Text("q") });
        Assert.NotEqual(new MsRequest { Metadata = new MsMetadata() }, new MsRequest());
    }

    [Fact]
    public void Text_form_names_fields_and_enumerations() {
        var request = new MsRequest { Rid = 7, Service = "LoginService", Params = Hex("90"), Metadata = new MsMetadata { Hint = "h" }, GateRetried = 2 };
        Assert.Equal("""{"rid":"7","service":"LoginService","params":"kA==","metadata":{"hint":"h"},"gateRetried":2}""", request.ToString());
        Assert.Equal(
            """{"orgType":"WORLD","epIds":["a","b"],"toClient":true}""",
            new MsPush { OrgType = "WORLD", EpIds = { "a", "b" }, ToClient = true }.ToString());
        Assert.Equal("""{"type":"Connected"}""", new ConnectServerResp { Type = ConnectServerResp.RespType.Connected }.ToString());
        Assert.Equal("""{"type":99}""", new ConnectServerResp { Type = (ConnectServerResp.RespType)99 }.ToString());
    }
}
