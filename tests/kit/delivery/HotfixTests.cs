/*
 * Drives the client's script patching against a local delivery server and judges it by which
 * scripts reach the apply hook. The constructor starts the server over a folder below the test's
 * own, lets the static hook write into the list of applied scripts and starts the game, and
 * Dispose takes the hook away again. A test puts signed envelopes on the server or on the disk,
 * asks for a number and runs frames until a script or a complaint shows up. What was left on the
 * disk must be there before the game is started, since the start picks it up.
 */
using System.Text;
using Builder;
using Client.Content;
using Delivery;
using Engine;
using Version;

namespace Kit.Tests;

/// <summary>
/// Script patches come from a server, and only those that were signed for this game and the number that was asked for are run, also when they were kept.
/// </summary>
public sealed class HotfixTests : ResourceTest {
    readonly DeliveryServer server;
    readonly List<string> applied = [];
    readonly PatchKeys keys = PatchKeys.ForBuild(null);

    public HotfixTests() {
        server = new(Directory.CreateDirectory(Folder + "/delivery").FullName);
        LuaHotfixManager.ApplyHotfix = bytes => applied.Add(Encoding.UTF8.GetString(bytes));
        StartGame();
    }

    public override void Dispose() {
        LuaHotfixManager.ApplyHotfix = null;
        server.Dispose();
        base.Dispose();
    }

    /// <summary>
    /// Called again inside a test, this stands for the next start of the game, with whatever lies
    /// on the disk by then.
    /// </summary>
    void StartGame() => LuaHotfixManager.Init("", "", false, [server.Address], enableLocalHotfix: true);

    void Offer(int number, byte[] envelope) {
        string folder = $"{Folder}/delivery/lua_hotfix/{number}";
        File.WriteAllBytes(Directory.CreateDirectory(folder).FullName + "/hotfix.lua", envelope);
    }

    byte[] Signed(int number, string script) => keys.SignHotfix(number, Encoding.UTF8.GetBytes(script));

    static string Kept => LuaHotfixConst.LastLuaHotfixPath;

    // As if another process had left it there.
    static void LeaveBehind(int process, int number, byte[] envelope) =>
        File.WriteAllBytes(Directory.CreateDirectory(Path.Combine(LuaHotfixConst.LuaHotfixDir, process.ToString())).FullName + $"/{number}.bytes", envelope);

    [Theory]
    [InlineData("as signed", "new")]
    [InlineData("with another byte", "kept")]
    [InlineData("signed for another number", "kept")]
    [InlineData("cut short", "kept")]
    [InlineData("not there", "kept")]
    public void Only_a_patch_as_it_was_signed_is_run(string what, string expected) {
        // Of the two kept patches the one with the higher number, 12, has to be the fallback, so
        // "older" must not turn up in the list.
        LeaveBehind(100_000_001, 12, Signed(12, "kept"));
        LeaveBehind(100_000_002, 9, Signed(9, "older"));
        StartGame();
        // The number is part of what is signed: an envelope for 6 that is offered as 7 is sound in
        // itself and still has to be refused.
        byte[] envelope = Signed(what == "signed for another number" ? 6 : 7, "new");
        // One flipped bit leaves the length as it was, so nothing but a check of the content can
        // notice it.
        if (what == "with another byte") envelope[^1] ^= 1;
        if (what != "not there") Offer(7, what == "cut short" ? envelope[..390] : envelope);

        LuaHotfixManager.OnReqServerHotFix(7);
        Assert.True(App.RunUntil(() => applied.Count > 0));
        Assert.Equal([expected], applied);
        // A refusal is reported when something came and was wrong. If nothing came, the kept patch
        // runs without that complaint.
        Assert.Equal(expected == "kept" && what != "not there", Complaints.Exists(static line => line.Contains("Hotfix 7 is refused")));
    }

    [Fact]
    public void What_lies_on_the_disk_is_checked_again() {
        byte[] changed = Signed(3, "kept");
        changed[^1] ^= 1;
        LeaveBehind(100_000_001, 3, changed);
        StartGame();
        // The start takes the changed patch over without judging it. The refusal comes later, when
        // the server has nothing for 7 and the client falls back to the disk.
        Assert.True(File.Exists(Kept));
        LuaHotfixManager.OnReqServerHotFix(7);
        Assert.True(App.RunUntil(() => Complaints.Exists(static line => line.Contains("on the disk is refused"))));
        App.RunFrames(2);
        Assert.Empty(applied);
    }

    [Fact]
    public void Only_the_last_request_counts() {
        Offer(7, Signed(7, "seven"));
        Offer(8, Signed(8, "eight"));
        LuaHotfixManager.OnReqServerHotFix(7);
        LuaHotfixManager.OnReqServerHotFix(8);
        Assert.True(App.RunUntil(() => applied.Count > 0));
        // Waiting for both answers gives the one for 7 its chance to be applied wrongly. Without
        // this the test could end before it arrives.
        Assert.True(App.RunUntil(() => server.Answered == 2));
        App.RunFrames(5);
        Assert.Equal(["eight"], applied);

        StartGame();                                    // what came is there for the next start
        Assert.True(File.Exists(Kept));
        // Asking for number 0 means that no patch is wanted, and what was kept is deleted.
        LuaHotfixManager.OnReqServerHotFix(0);
        Assert.Empty(Directory.GetFiles(LuaHotfixConst.LuaHotfixDir, "*.bytes", SearchOption.AllDirectories));
    }

    [Fact]
    public void A_patch_that_was_asked_for_twice_comes_when_one_of_the_answers_is_right() {
        LeaveBehind(100_000_001, 5, Signed(5, "kept"));
        using var slow = new DeliveryServer(Folder + "/delivery") { Speed = 300 };             // so that the first answer comes last
        LuaHotfixManager.Init("", "", false, [slow.Address], enableLocalHotfix: true);
        Offer(7, Signed(7, "seven"));
        LuaHotfixManager.OnReqServerHotFix(7);
        // The first answer has to be under way before the folder goes, so that the second request
        // finds nothing. Its failure must not bring up the kept patch 5 while the first is still
        // coming.
        Assert.True(App.RunUntil(() => slow.Sent > 0));
        Directory.Delete(Folder + "/delivery/lua_hotfix", true);
        LuaHotfixManager.OnReqServerHotFix(7);
        Assert.True(App.RunUntil(() => applied.Count > 0));
        App.RunFrames(5);
        Assert.Equal(["seven"], applied);
        LuaHotfixManager.OnReqServerHotFix(0);          // or it would be there for the next start
    }

    [Fact]
    public void Patches_for_the_tools_are_checked_just_so() {
        CdnNetManager.Instance.SetConnectCdnUrl([server.Address]);
        string folder = Directory.CreateDirectory($"{Folder}/delivery/{MappingServerManager.Instance.GetCdnMapPath()}/hotfix").FullName;
        File.WriteAllBytes(folder + "/7", Signed(7, "seven"));
        File.WriteAllBytes(folder + "/8", Signed(7, "seven as eight"));
        File.WriteAllText(folder + "/9", "print 'unsigned'");
        LuaHotFixUtil.ApplyHotfix = bytes => applied.Add(Encoding.UTF8.GetString(bytes));
        try {
            // 7 comes last because the wait also ends when something has been applied. If it came
            // first, the waits for 8 and 9 would be over before their refusals.
            foreach (int number in (int[])[8, 9, 7]) {
                LuaHotFixUtil.OnReqServerHotFix(number);
                Assert.True(App.RunUntil(() => applied.Count > 0 || Complaints.Exists(line => line.Contains($"Hotfix {number} is refused"))));
            }
            Assert.Equal(["seven"], applied);
            Assert.False(File.Exists(RuntimeUtils.CombinationFullDownloadPath("7")));
        } finally {
            LuaHotFixUtil.ApplyHotfix = null;
            CdnNetManager.Instance.SetConnectCdnUrl(null);
        }
    }
}
