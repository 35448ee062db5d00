/*
 * Checks the rules that turn facts about a machine into settings: a graphics tier from a name
 * table, rough figures and caps, the widest picture, a mended window size, and a ping queue with a
 * limit. The detector's steps are called one by one, without a full detection around them. Table,
 * resolution and pings live in static state, so each test sets up what it reads, and those for
 * width and pings tidy up after themselves.
 */
using Client.Game;
using Engine;
using Engine.Tests;

namespace Client.Tests;

public sealed class DeviceTests : EngineTest {
    [Theory]
    [InlineData("NVIDIA GeForce RTX 3060", 12288, 4)]
    [InlineData("NVIDIA GeForce RTX 3060", 2000, 3)]            // far less memory than it should have
    [InlineData("NVIDIA GeForce RTX 3050", 8192, 3)]
    [InlineData("Something else", 8192, -1)]
    [InlineData("Worthless", 0, -1)]
    public void The_longest_name_decides(string name, int memory, int tier) {
        // "RTX 3060" fits both patterns and the longer one decides, giving 4; "RTX 3050" fits just
        // the shorter, whose 3.9 is cut to 3, not rounded. The entry without a pattern must match
        // nothing, or "Something else" would get a 4.
        PCGpuTierDetector._parseDatabase("""
            { "PCGPUInfo": [
                { "Pattern": "RTX 30", "Tier": 3.9 }, { "Pattern": "RTX 3060", "Tier": 4, "VRAM_MB": 12288 },
                { "Pattern": "Worthless", "Tier": -1 }, { "Tier": 4 }
            ] }
            """);
        Assert.Equal(tier, PCGpuTierDetector._databaseLookup(name, memory));
    }

    [Theory]
    [InlineData("{}", "missing PCGPUInfo key")]
    [InlineData("{ \"PCGPUInfo\": 5 }", "missing array bracket")]
    [InlineData("{ \"PCGPUInfo\": [", "")]
    public void A_broken_table_is_empty(string text, string fault) {
        // Parsing replaces what an earlier test may have loaded: the lookup gives -1 even for a
        // name that a good table knows. An empty fault in the data checks the common start of the
        // message alone.
        PCGpuTierDetector._parseDatabase(text);
        Assert.Contains("Invalid database format: " + fault, TakeError());
        Assert.Equal(-1, PCGpuTierDetector._databaseLookup("RTX 3060", 0));
    }

    [Fact]
    public void Figures_rate_and_the_machine_caps() {
        Assert.Equal((4, 2, 3), (
            PCGpuTierDetector._heuristicScore(16384, 16, 32768, 1),
            PCGpuTierDetector._heuristicScore(4096, 8, 16384, 1),
            PCGpuTierDetector._heuristicScore(8192, 12, 8192, 1)));
        // The name alone lowers this to 2, since "Big" keeps its 4 below with smaller last two
        // figures. A 0 as third argument sets no cap, whereas 5000 there does.
        Assert.Equal(2, PCGpuTierDetector._applyConstraints(4, "Intel(R) UHD Graphics 630", 0, 16, 32768));
        Assert.Equal(3, PCGpuTierDetector._applyConstraints(4, "Big", 5000, 16, 32768));
        Assert.Equal(3, PCGpuTierDetector._applyConstraints(4, "Big", 0, 6, 32768));
        Assert.Equal(4, PCGpuTierDetector._applyConstraints(4, "Big", 0, 8, 16384));
        Assert.Equal("Unknown(7)", PCGpuTierDetector.GetTierName(7));
    }

    [Theory]
    [InlineData(2400, 100, 1200)]
    [InlineData(2400, 400, 3840)]
    [InlineData(2400, 10, 480)]
    [InlineData(400, 100, 999)]                                 // too narrow to mean anything
    public void The_widest_picture_follows_the_display(int display, int share, int widest) {
        // A share of 200 stands for the whole display: 2400 * 100 / 200 = 1200. A share of 400
        // would give 4800 and is held at 3840; 10 would give 120 and is raised to 480.
        Screen.SetSize(display, 600);
        // 999 is none of the computed widths, so finding it again shows that a display 400 wide
        // left the value untouched.
        ResolutionManager.maxWidthPixel = 999;
        ResolutionManager.SetMaxWidthMultiple(share);
        Assert.Equal(widest, ResolutionManager.maxWidthPixel);
        (ResolutionManager.maxWidthPixel, ResolutionManager.m_iMaxWidthMultiple) = (3840, 200);
    }

    [Theory]
    [InlineData(1000, 700, 16, 9, 1000, 562)]
    [InlineData(300, 200, 0, 0, 1920, 1080)]
    [InlineData(1000, 0, 16, 9, 1000, 562)]
    [InlineData(-5, -5, 4, 3, 480, 360)]
    [InlineData(1600, 900, 16, 9, 1600, 900)]
    [InlineData(2000000000, 5, 0, 0, 1920, 1080)]
    [InlineData(1000, 700, 1, 2000000000, 1000, 16384)]
    public void A_saved_window_is_mended(int x, int y, int ratioX, int ratioY, int width, int height) {
        (string, int)[] saved = [
            ("ResolutionX", x), ("ResolutionY", y), ("ResolutionRatioX", ratioX), ("ResolutionRatioY", ratioY), ("IsFullScreen", 0)
        ];
        // The height follows from width and ratio, cut to a whole number: 1000 * 9 / 16 = 562. A
        // width of -5 is raised to 480, which at 4:3 gives 360. Without a ratio, both 300 x 200
        // and the huge width fall back to 1920 x 1080, and an extreme ratio stops at a height of
        // 16384.
        foreach (var (key, value) in saved) Settings.SetInt(key, value);
        ResolutionManager.Instance.LoadResolution();
        Assert.Equal((width, height), ResolutionManager.Instance.Resolution);
        // Without an argument this means full screen, and the choice is saved. Going back to a
        // window must bring the mended size back to the screen as well.
        ResolutionManager.Instance.SetFullScreen();
        Assert.Equal(1, Settings.GetInt("IsFullScreen"));
        ResolutionManager.Instance.SetFullScreen(false);
        Assert.Equal((false, width, height), (ResolutionManager.Instance.IsFullScreen, Screen.Width, Screen.Height));
        Assert.Equal((width, height), (Screen.Width, Screen.Height));
    }

    [Fact]
    public void At_most_twenty_pings_run_and_late_ones_are_told() {
        var results = new List<int>();
        for (int i = 0; i < 30; i++) LC_PingHelper.StartPing("127.0.0.1", 100, (_, time) => results.Add(time));
        LC_PingHelper.UpdateLogic();
        // Some pings may already have answered, so the sum is checked against those still without
        // a result instead of a fixed 30.
        Assert.Equal(30 - results.Count, Count("Active") + Count("Pending"));
        Assert.InRange(Count("Active"), 0, 20);
        LC_PingHelper.ClearAll();
        // Cleared pings tell nobody: the final count is exactly one above this, and that one is
        // the ping started below.
        int before = results.Count;

        Assert.Throws<ArgumentException>(static () => LC_PingHelper.StartPing("127.0.0.1", float.NaN, null));
        // With a time limit of 0 the ping is overdue at the next update and is told as 999.
        LC_PingHelper.StartPing("127.0.0.1", 0, (_, time) => results.Add(time));
        App.RunFrames(2);
        LC_PingHelper.UpdateLogic();
        Assert.Equal(999, results[^1]);
        // Thirty-one starts leave thirty objects in the pool, as the last start took one that had
        // been given back.
        Assert.Equal((before + 1, 0, 0, 30), (results.Count, Count("Active"), Count("Pending"), Count("Pool")));

        // Cuts the number out of the status text, from behind "Active: " up to the next comma or
        // the end.
        static int Count(string what) => int.Parse(LC_PingHelper.GetStatus().Split(what + ": ")[1].Split(',')[0]);
    }
}
