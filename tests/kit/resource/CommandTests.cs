/*
 * Runs the builder's commands on a folder that was just built and compares what they print. The
 * test puts sources down, builds, then asks through one helper, which turns a failed command into
 * null and a successful one into its text. The build has to come before the questions, as list
 * fails without one.
 */
using System.Text;
using Builder;

namespace Kit.Tests;

/// <summary>What a maker asks the builder for, on its command line.</summary>
public sealed class CommandTests : ResourceTest {
    string? Ask(string command, string name = "", params (string, string)[] options) {
        // Both ids are static and would carry over from the question before, so each question
        // starts from 0 and only its own options count.
        AssetMetaMapper.LanguageId = AssetMetaMapper.QualityId = 0;
        var output = new MemoryStream();
        bool isWell = Commands.Run(command, [Folder + "/out", name], options.ToDictionary(), output);
        return isWell ? Encoding.UTF8.GetString(output.ToArray()) : null;
    }

    [Fact]
    public void A_built_game_can_be_looked_into() {
        Put("game/signs/hello.txt", "hello");
        Put("game/signs/hello@korean.txt", "안녕");
        Put("game/signs/hello@ld.txt", "hi");
        Put("game/post.object.json", """{ "name": "Post" }""");
        Assert.Null(Ask("list"));                       // nothing was built yet
        Assert.Empty(Build());
        Assert.Equal("hello", Ask("print", "Hello.txt"));
        Assert.Equal("안녕", Ask("print", "hello.txt", ("--language", "Korean"), ("--quality", "ld")));
        Assert.Equal("hi", Ask("print", "hello.txt", ("--quality", "ld")));
        Assert.Null(Ask("print", "hello.txt", ("--quality", "best")));
        Assert.Null(Ask("print", "signs/hello.txt"));
        Assert.Contains("Post", Ask("print", "post.prefab"));
        Assert.Contains("@korean", Ask("list"));
        Assert.NotNull(Ask("check"));
        File.Delete(Directory.GetFiles(Vfs, "*.bundle").Single());
        Assert.Null(Ask("check"));
    }
}
