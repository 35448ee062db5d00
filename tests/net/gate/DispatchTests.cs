/*
 * Feeds messages straight into the manager and checks when, in what order and in what groups the
 * scripts get them. OnMsgReceived only queues; NextFrame lets a frame of a chosen length pass and
 * then polls, and the poll calls the Lua handlers. Kind 2 is a batch that holds further messages,
 * other kinds are messages themselves. Scripts either get one call for each message, noted in
 * heard, or one for each group through a shared table, noted in groups. Both notes are emptied as
 * they are read.
 */
using Client.Net;
using Engine;

namespace Client.Tests.Net;

/// <summary>How messages that have arrived reach the scripts. Frames are exact here, so that no time passes in them.</summary>
public sealed class DispatchTests : ScriptsOnline {
    public DispatchTests() {
        // One frame passes before the scripts start, so that each later step is measured from an
        // exact frame.
        App.RunFrames(1);
        Start();
    }

    /// <summary>
    /// The frame has to come before the poll: its length is the time that waiting messages have
    /// aged.
    /// </summary>
    static void NextFrame(float seconds = 0.01f) {
        App.RunFrames(1, seconds);
        Manager.Poll();
    }

    static string Heard() => Ask<string>("(function() local all = table.concat(heard, ' ') heard = {} return all end)()")!;

    static (uint, string)[] Many(int count, string body = "") => [.. Enumerable.Repeat((7u, body), count)];

    /// <summary>A table for so many messages; each group's size is noted.</summary>
    static void TakeGroups(int room, int size) => State.DoString($$"""
        shared, access, groups = {}, LuaArrAccessAPI.CreateLuaShareAccess(), {}
        for i = 1, 4 * {{room}} do shared[i] = 0 end
        lua_safe_pin_bind(shared, access)
        net:SetSessionRequestCallbackArray(function() groups[#groups + 1] = shared[1] if onGroup then onGroup() end end, {{size}}, access)
        """);

    static string Groups() => Ask<string>("(function() local all = table.concat(groups, ' ') groups = {} return all end)()")!;

    /// <summary>
    /// The first number is the group size, the second the most messages for one frame and the last
    /// the seconds a frame may spend. The values go through a pinned table, as the manager reads
    /// them from there.
    /// </summary>
    static void Configure(int size, int most, float seconds) => State.DoString($$"""
        settings, chosen = { {{size}}, {{most}}, 0.165, 0.099, {{seconds}} }, LuaArrAccessAPI.CreateLuaShareAccess()
        lua_safe_pin_bind(settings, chosen)
        net:SetQSSetting(chosen)
        """);

    [Fact]
    public void A_frame_takes_its_share_in_groups() {
        // The group size of 50 is more than the table holds, so the table's 16 decides.
        TakeGroups(16, 50);
        Manager.OnMsgReceived(2, Batch(Many(20)));
        NextFrame();
        Assert.Equal("16 4", Groups());                 // no more than the table has room for

        TakeGroups(32, 20);
        Manager.OnMsgReceived(2, Batch(Many(1030)));
        NextFrame();
        // A frame takes 1024 messages here: 51 groups of 20 make 1020, then come 4, and the last 6
        // of the 1030 wait for the next frame.
        Assert.Equal(string.Join(' ', [.. Enumerable.Repeat(20, 51), 4]), Groups());
        NextFrame();
        Assert.Equal("6", Groups());

        Configure(20, 1024, -1);                        // no time at all: it goes on only while two and a half groups wait
        Manager.OnMsgReceived(2, Batch(Many(100)));
        NextFrame();
        // Two and a half groups are 50 messages. With 100, 80 and 60 waiting it takes another
        // group; with 40 it stops.
        Assert.Equal("20 20 20", Groups());

        // The 40 that are left have to be gone before the next part counts its groups.
        NextFrame();
        NextFrame();
        Groups();
        Configure(20, 1024, 1);                         // time enough, and yet what a script queues again comes a frame later
        State.DoString("function onGroup() net:PlayRecords({ m_uMessageId = shared[2], m_iCount = shared[3], m_kAddress = shared[4] }) end");
        Manager.OnMsgReceived(9, "again"u8.ToArray());
        NextFrame();
        NextFrame();
        Assert.Equal("1 1", Groups());
    }

    [Theory]
    [InlineData("", "", false)]
    [InlineData("000000024141", "", true)]                                                     // not even a whole head
    [InlineData("0000000200000007414200000003000000084142", "7:AB", true)]                     // longer than what is there
    [InlineData("00000002000000074142FFFFFFFF00000008", "7:AB", true)]
    [InlineData("0000000000000007000000010000000843", "7: 8:C", false)]
    public void A_batch_counts_as_far_as_it_is_whole(string batch, string heard, bool isTold) {
        // Within a batch, a message is 4 bytes of length, 4 bytes of kind and then the body, high
        // bytes first. Reading ends at the first message that isn't whole, and those before it
        // still count. The third row thus gives 7:AB and drops kind 8, which claims 3 bytes and
        // has 2.
        Manager.OnMsgReceived(2, Convert.FromHexString(batch));
        Manager.OnMsgReceived(9, "next"u8.ToArray());
        NextFrame();
        // The single message comes first although it arrived after the batch.
        Assert.Equal($"9:next {heard}".TrimEnd(), Heard());
        if (isTold) Assert.Contains("OnRecivePublish Exception:", TakeError());
    }

    [Fact]
    public void An_error_of_who_hears_of_the_connection_ends_nobody_else() {
        Start();
        State.DoString("onResult = function() error('no such pier') end");
        // The error stays inside the call and is only logged; if it came through, this line would
        // throw.
        Manager.DealConnectServer(2);
        Assert.Contains("no such pier", TakeError());
        Assert.False(Manager.IsConnected());
    }

    [Fact]
    public void A_script_that_fails_holds_up_nobody() {
        State.DoString("messages.on[8] = function() error('no such lantern') end");
        Manager.OnMsgReceived(2, Batch((7, "a"), (8, ""), (7, "b")));
        NextFrame();
        Assert.Equal("7:a 7:b", Heard());
        Assert.Contains("no such lantern", TakeError());

        TakeGroups(2, 2);
        State.DoString("function onGroup() if #groups == 1 then error('lost') end end");
        Manager.OnMsgReceived(2, Batch(Many(5)));
        // 5 messages in groups of 2 make 2, 2 and 1. The first group's handler fails, and the
        // other two still come.
        NextFrame();
        Assert.Equal("2 2 1", Groups());
        Assert.Contains("lost", TakeError());
    }

    [Fact]
    public void What_comes_late_may_be_dropped() {
        State.DoString("""
            kinds, table_ = { 5, 20, 1, 30, 2, 0 }, LuaArrAccessAPI.CreateLuaShareAccess()
            lua_safe_pin_bind(kinds, table_)
            net:SetPrioritySetting(table_)
            """);
        // The settings give kinds 20 and 30 rules of their own, while 10 has none and comes
        // however late it is.
        byte[] all = Batch((10, ""), (20, ""), (30, ""));
        Manager.OnMsgReceived(2, all);
        NextFrame(0.12f);
        Assert.Equal("10: 20: 30:", Heard());           // nothing newer of the kind 20 has come
        Manager.OnMsgReceived(2, all);
        // The time passes without a poll, so that the newer message arrives while the old ones
        // still wait. At 0.12 seconds the older 20 is then dropped in its favour.
        App.RunFrames(1, 0.12f);
        Manager.OnMsgReceived(2, Batch((20, "new")));
        Manager.Poll();
        Assert.Equal("10: 30: 20:new", Heard());
        Manager.OnMsgReceived(2, all);
        // After 0.2 seconds 30 is dropped though nothing newer has come, while 20 stays for want
        // of a newer one.
        NextFrame(0.2f);
        Assert.Equal("10: 20:", Heard());
    }

    [Fact]
    public void A_message_that_is_put_off_keeps_its_body() {
        TakeGroups(8, 8);
        // The loop ends at 4 times the count: two messages start at slots 2 and 6, and 10 is past
        // 8. Only the very first message is put off, or it would come back in each frame.
        State.DoString("""
            read = {}
            function onGroup()
                for i = 2, 4 * shared[1], 4 do
                    local kind, length, address = shared[i], shared[i + 1], shared[i + 2]
                    if kind == 9 and #read == 0 then net:PlayRecords({ m_uMessageId = kind, m_iCount = length, m_kAddress = address }) end
                    read[#read + 1] = kind .. ":" .. net:ReadBytes(address, length)
                end
            end
            """);
        Manager.OnMsgReceived(9, "FIRST!"u8.ToArray());
        NextFrame();
        Manager.OnMsgReceived(8, "second"u8.ToArray());
        NextFrame();
        // The body is read again from the same address a frame later, after another message has
        // arrived, so its memory must not have been reused. What was put off comes after what is
        // new.
        Assert.Equal("9:FIRST! 8:second 9:FIRST!", Ask<string>("table.concat(read, ' ')"));
    }

    [Fact]
    public void Bodies_stay_whole_until_their_frame_comes() {
        State.DoString("messages.on[7] = function(body) if body ~= last then wrong = true end count = (count or 0) + 1 end last = ('x'):rep(3000)");
        Configure(20, 20, -1);
        // 300 bodies of 3000 bytes wait for many frames, and a body that is overwritten meanwhile
        // no longer equals last.
        Manager.OnMsgReceived(2, Batch(Many(300, new string('x', 3000))));
        // A frame takes 20 messages, ten of them the new arrivals, so the 300 need all 30 frames.
        for (int frame = 0; frame < 30; frame++) {
            for (int i = 0; i < 10; i++) Manager.OnMsgReceived(9, new byte[40_000]);        // overtake, and want the same memory
            NextFrame();
        }
        Assert.Equal((300d, false), (Ask<double>("count + 0.0"), Ask<bool>("wrong or false")));
        State.DoString("heard = {}");
        // An address where no message lies gives a Lua error and is not read.
        Assert.Contains("no message lies", Assert.Throws<Scripts.LuaException>(() => State.DoString("net:ReadBytes(16, 8)")).Message);
    }
}
