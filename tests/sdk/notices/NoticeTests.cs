using System.Text;
using Client.Sdk;
using Engine;
using Engine.Scenes;
using Engine.Tests;
using Zk;

namespace Client.Tests.Sdk;

/// <summary>Notices whose answers come late, not at all, or as something else.</summary>
public sealed class NoticeTests : EngineTest {
    readonly List<(string Url, Action<bool, string?> Answer)> texts = [];
    readonly List<(string Url, Action<bool, byte[]?> Answer)> files = [];
    readonly List<string> heard = [];

    public NoticeTests() {
        Version.MappingServerManager.Instance.OnAnalysisMappingData("""{ "notice_url": "https://n.test" }""");
        VersionNoticeUtil.Clear();
        VersionNoticeUtil.Init((url, answer, _, _, _) => files.Add((url, answer)), (url, answer, _, _, _) => texts.Add((url, answer)));
    }

    public override void Dispose() {
        Version.MappingServerManager.Instance.Dispose();
        base.Dispose();
    }

    static VersionNotice Notice(long id, params string[] pictures) {
        var notice = new VersionNotice();
        notice.SetNoticeBaseContent(new() { id = id, language = "en", tab_image = pictures.FirstOrDefault(), bg_image = pictures.ElementAtOrDefault(1) });
        return notice;
    }

    void Show(VersionNotice notice) => VersionNoticeUtil.ShowNoticeContent(notice,
        n => heard.Add($"text {n.GetContent()}"),
        (n, usage) => heard.Add($"file {usage} {n.CheckResEmpty(usage)}"),
        n => heard.Add($"done {n.GetNoticeID()} {n.NoContent()}"));

    [Fact]
    public void Text_pictures_and_the_end_come_in_this_order_and_each_picture_once() {
        Show(Notice(42, "same.png", "same.png"));
        Assert.Equal("https://n.test/notice-detail?id=42&language=en", texts[0].Url);
        texts[0].Answer(true, """{ "code": 200, "data": { "content": "a<br />b" } }""");
        VersionNoticeUtil.OnUpdate();
        Assert.Equal(2, files.Count);
        files[0].Answer(true, [1]);
        VersionNoticeUtil.OnUpdate();
        files[1].Answer(false, null);
        VersionNoticeUtil.OnUpdate();
        VersionNoticeUtil.OnUpdate();
        Assert.Equal(["text a\nb", "file 10002 False", "file 10001 True", "done 42 False"], heard);
    }

    [Fact]
    public void A_notice_may_lack_a_file() {
        string list = """{ "code": 200, "data": { "notice_list": [ { "id": 1, "title": "a", "resource_list": [ null ] } ] } }""";
        Assert.True(VersionNoticeUtil.TryParseListStr(list, out var notices));
        Assert.Empty(Assert.Single(notices!).GetResMap());
    }

    [Theory]
    [InlineData(false, null)]
    [InlineData(true, "")]
    [InlineData(true, "<html>")]
    [InlineData(true, """{ "code": 200, "data": { "cont""")]
    [InlineData(true, """{ "code": 200 }""")]
    [InlineData(true, """{ "code": 404, "data": {} }""")]
    [InlineData(true, "[]")]
    public void Without_a_text_the_notice_ends_at_once(bool isOk, string? text) {
        Show(Notice(1, "a.png"));
        texts[0].Answer(isOk, text);
        Assert.Equal(["done 1 True"], heard);
        VersionNoticeUtil.OnUpdate();
        Assert.Empty(files);
    }

    [Fact]
    public void An_answer_to_what_was_cleared_reaches_no_later_notice() {
        Show(Notice(1));
        VersionNoticeUtil.Clear();
        VersionNoticeUtil.ShowNoticeContent(Notice(2), null, null, _ => { VersionNoticeUtil.Clear(); Show(Notice(3)); });
        texts[0].Answer(true, """{ "code": 200, "data": {} }""");
        VersionNoticeUtil.OnUpdate();
        Assert.Empty(heard);
        texts[1].Answer(true, """{ "code": 200, "data": {} }""");
        VersionNoticeUtil.OnUpdate();                   // its end clears everything and opens the third
        texts[2].Answer(true, """{ "code": 200, "data": {} }""");
        VersionNoticeUtil.OnUpdate();
        Assert.Equal(["text ", "done 3 False"], heard);
    }

    [Fact]
    public void A_file_can_be_fetched_directly_and_is_asked_for_three_times() {
        int asked = 0;
        using var server = new TestServer(async (_, to) =>
            await to.WriteAsync(Encoding.ASCII.GetBytes($"HTTP/1.1 {(++asked % 3 == 0 ? 200 : 500)} So\r\nContent-Length: 1\r\n\r\nx")));
        VersionNotice notice = Notice(1, "a.png", "b.png");
        CoroutineRunner.EnsureInitialized(new SceneObject("Services"));
        void Fetch(int usage, string url) => CoroutineRunner.Instance!.RunCoroutine(
            VersionNoticeUtil.GetResAsync(new(notice, usage, url, (n, which) => heard.Add($"file {which} {n.CheckResEmpty(which)}"))));
        Fetch(10001, $" http://{server.Address}/a.png ");
        Fetch(10002, "");
        Assert.True(App.RunUntil(() => heard.Count == 2));
        Assert.Equal((3, "file 10002 True, file 10001 False"), (asked, string.Join(", ", heard)));
    }

    [Fact]
    public void A_callback_can_clear_what_is_about_to_be_fetched() {
        VersionNoticeUtil.Init((_, answer, _, _, _) => answer(false, null), (url, answer, _, _, _) => texts.Add((url, answer)));
        VersionNoticeUtil.ShowNoticeContent(Notice(1, "a.png", "b.png"), null, (_, usage) => {
            heard.Add($"file {usage}");
            VersionNoticeUtil.Clear();
        }, _ => heard.Add("done"));
        texts[0].Answer(true, """{ "code": 200, "data": {} }""");
        VersionNoticeUtil.OnUpdate();
        VersionNoticeUtil.OnUpdate();
        Assert.Equal(["file 10002"], heard);
    }

    [Theory]
    [InlineData("""{ "code": 200, "data": { "notice_list": [ { "id": "7", "title": "T", "tab_image": "x", "resource_list": [ { "usage": 10001, "download_url": "y" } ] } ] } }""", "7 x")]
    [InlineData("""{ "code": 200, "data": { "notice_list": [] } }""", null)]
    [InlineData("""{ "code": 200, "data": { "notice_list": [null] } }""", null)]
    [InlineData("""{ "code": 200, "data": { "notice_list": 5 } }""", null)]
    [InlineData("""{ "code": 500, "message": "busy" }""", null)]
    public void Lists_are_whole_or_none(string answer, string? first) {
        string? found = "";
        VersionNoticeUtil.ShowNoticeList("en", "1", list =>
            found = list?[0] is { } notice && notice.GetResUrl(10001, out string? url) ? $"{notice.GetNoticeID()} {url}" : null);
        texts[0].Answer(true, answer);
        Assert.Equal(first, found);
    }

    [Theory]
    [InlineData("../x")]
    [InlineData("/etc/passwd")]
    [InlineData("a/../../x")]
    [InlineData("")]
    public void Files_stay_in_their_folder(string name) {
        VersionNoticeUtil.SaveRes2Local([1], name);
        Assert.False(VersionNoticeUtil.TryGetResFromLocal(name, out _));
        QorvSDKUtil.SendBytesToNative([1], 1, name, 0);
        Assert.Contains("can't be written", TakeError());
        Assert.Null(QorvSDKUtil.ReadBytesFromNative(name));
    }
}
