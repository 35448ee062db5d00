/*
 * Tests the code that runs inside the compiler. GeneratorTests uses types of this assembly whose
 * accessors were generated when it was built, and reads content into them. The other two classes
 * compile small samples in memory, hand them to an analyzer or a generator, and compare the
 * diagnostics with the expected ones. Nothing of a sample is run. The paths given to the sources
 * matter, since two of the generators judge a source by its path and by a list passed as an
 * additional text.
 */
using System.Collections.Immutable;
using System.Reflection;
using Engine.Assets;
using Engine.Generator;
using Engine.Scenes;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;
using Microsoft.CodeAnalysis.Diagnostics;
using Microsoft.CodeAnalysis.Text;

namespace Engine.Tests;

public partial class GeneratorTests : EngineTest {
    [Stored] partial struct Box { public float Width; public string @event; internal int Hidden { get; set; } }

    partial class Base : Component { [Stored] protected int first = 1; }

    sealed partial class Generated : Base {
        /// <summary>
        /// These members cover what code outside the class couldn't simply assign: a private
        /// setter, a readonly field, an init property and a list without a setter.
        /// </summary>
        [Stored] public float Speed { get; private set; }
        /// <summary>
        /// The box that is there from the start must be gone after reading: the test expects a
        /// single box of width 4, so a list is replaced in content, not added to.
        /// </summary>
        [Stored] readonly List<Box> boxes = [new() { Width = 9 }];
        [Stored("other")] public string? Text;
        [Stored] public Box Single { get; init; }
        [Stored] public List<int> Numbers { get; } = [];
        public int First => first;
        public List<Box> Boxes => boxes;
    }

    sealed partial class Generic<T> : Component { [Stored] public T? Value; }

    [Fact]
    public void Partial_classes_have_accessors_in_the_order_of_their_declaration() {
        // DeclaredOnly matters for Generated: without it a method found in its base could pass for
        // its own.
        foreach (var type in new[] { typeof(Generated), typeof(Base), typeof(Box), typeof(Generic<int>) })
            Assert.NotNull(type.GetMethod("GeneratedStoredMembers", BindingFlags.Static | BindingFlags.NonPublic | BindingFlags.DeclaredOnly));
        // Members of the base come first, then those of the class as declared. Names begin in
        // lower case unless the attribute gives another, as "other" does for Text.
        Assert.Equal(["first", "speed", "boxes", "other", "single", "numbers"], StoredType.Of(typeof(Generated)).Members.Select(static m => m.Name));
        // The @ is no part of the name, and the internal property Hidden isn't stored.
        Assert.Equal(["width", "event"], StoredType.Of(typeof(Box)).Members.Select(static m => m.Name));

        var template = Asset.Parse<ObjectTemplate>("""
            { "components": [ { "type": "Generated", "first": 2, "speed": 3, "boxes": [ { "width": 4, "event": "e" } ], "other": "t", "single": { "width": 5 }, "numbers": [6, 7] } ] }
            """);
        // The values are read into the template and then copied by Instantiate, so both ways of
        // setting members are checked at once.
        var c = template.Instantiate().Get<Generated>()!;
        Assert.Equal((2, 3f, "t", 5f), (c.First, c.Speed, c.Text, c.Single.Width));
        Assert.Equal([6, 7], c.Numbers);
        Assert.Equal((4f, "e"), (Assert.Single(c.Boxes).Width, c.Boxes[0].@event));
    }
}

public class StoredAnalyzerTests {
    /// <summary>
    /// In the last two rows only the question mark makes the fault: DayOfWeek has a form in content
    /// files, DayOfWeek? has none. The private Action d does no harm, as it isn't stored.
    /// </summary>
    [Theory]
    [InlineData("[Stored] System.Action A;", "A can't be stored: content files have no form for Action")]
    [InlineData("[Stored] List<object> A;", "no form for List<object>")]
    [InlineData("[Stored] Dictionary<int, string> A;", "no form for Dictionary<int, string>")]
    [InlineData("[Stored] static int A;", "it belongs to no object")]
    [InlineData("[Stored] int A { set { } }", "it can't be read")]
    [InlineData("[Stored] int type;", "\"type\" says something else")]
    [InlineData("[Stored] struct S { public int[,] A; }", "no form for int[,]")]
    [InlineData("struct S { [Stored] int A { get; set; } }", "a struct stores fields only")]
    [InlineData("[Stored] List<Transform[]> A; [Stored] Dictionary<string, R> B; [Stored] class R { public DayOfWeek? C; }", "no form for DayOfWeek?")]
    [InlineData("[Stored] List<Transform[]> A; [Stored] Dictionary<string, R> B; [Stored] class R { public DayOfWeek C; Action d; public Curve E; }", null)]
    public async Task The_compiler_reports_what_cannot_be_stored(string member, string? expected) {
        // The sample is compiled against what the test itself has loaded, which includes the
        // engine. An assembly without a file has nothing to make a reference from.
        var references = AppDomain.CurrentDomain.GetAssemblies()
            .Where(static a => !a.IsDynamic && a.Location.Length > 0)
            .Select(static a => MetadataReference.CreateFromFile(a.Location));
        const string usings = "using System; using System.Collections.Generic; using Engine; using Engine.Maths; using Engine.Scenes; ";
        var text = CSharpSyntaxTree.ParseText(usings + "class C : Component { " + member + " }");
        var compiled = CSharpCompilation.Create("sample", [text], references, new(OutputKind.DynamicallyLinkedLibrary))
            .WithAnalyzers(ImmutableArray.Create<DiagnosticAnalyzer>(new StoredAnalyzer()));
        var found = await compiled.GetAnalyzerDiagnosticsAsync();
        // Exactly one finding is allowed, so a fault that is reported twice fails as well.
        if (expected == null) Assert.Empty(found); else Assert.Contains(expected, Assert.Single(found).GetMessage());
    }
}

public class BuildRuleTests {
    /// <summary>
    /// Storeys stand from low to high, and a lower one can't use a higher: the cellar can't use
    /// kit/right. Within a line the bar divides too: kit/left can't use kit/right, but kit/right
    /// may use kit/hall. What follows # is a remark.
    /// </summary>
    const string Storeys = "low: kit/cellar   # a remark\nhigh: kit/left kit/hall | kit/right\n+ kit/cellar/Door.cs";

    /// <summary>
    /// The second row never names Ladder and is still refused, since the extension method belongs
    /// to it. A folder inside a room counts as that room, as right/attic does, and garden is in no
    /// storey and so is free. A cref, or a member that merely shares a name, is no use of the type.
    /// </summary>
    [Theory]
    [InlineData("cellar", "class A { object b = new House.Roof(); }", "kit/cellar can't use Roof of kit/right")]
    [InlineData("cellar", "class A { int b = 1.Up(); }", "kit/cellar can't use Ladder of kit/right")]
    [InlineData("left", "class A { Roof b; }", "kit/left can't use Roof of kit/right")]
    [InlineData("right/attic", "class A { Roof b; Stove c; }", null)]
    [InlineData("cellar", "/** <see cref=\"Roof\"/> */ class A { int Roof; int Stove() => Roof; }", null)]
    [InlineData("garden", "class A { Roof b; }", null)]
    public void The_compiler_refuses_what_lies_above(string room, string code, string? expected) {
        const string above = "namespace House; public class Roof; public static class Ladder { public static int Up(this int steps) => steps; }";
        var compiled = CSharpCompilation.Create("sample", [
            CSharpSyntaxTree.ParseText("using House; " + code, path: $"/home/kit/{room}/A.cs"),
            CSharpSyntaxTree.ParseText(above, path: "/home/kit/right/Roof.cs"),
            CSharpSyntaxTree.ParseText("namespace House; public class Stove;", path: "/home/kit/hall/Stove.cs"),
        ], [MetadataReference.CreateFromFile(typeof(object).Assembly.Location)]);
        // The overload that takes additional texts wants generators of the older interface, hence
        // AsSourceGenerator.
        var driver = CSharpGeneratorDriver.Create([new StoreyGenerator().AsSourceGenerator()], [new List("/home/kit/storeys.txt")]);
        var found = driver.RunGenerators(compiled).GetRunResult().Diagnostics;
        if (expected == null) Assert.Empty(found); else Assert.StartsWith(expected, Assert.Single(found).GetMessage());
    }

    /// <summary>
    /// Calls of an event, of a public delegate field, and of a parameter through ?. are refused.
    /// Allowed are a private delegate, a parameter called outright, a call through Tell, and a
    /// method that only happens to be named Invoke.
    /// </summary>
    [Theory]
    [InlineData("public event Action E; void M() => E?.Invoke();", true)]
    [InlineData("public Action<int> OnDone; void M() { OnDone(1); }", true)]
    [InlineData("void M(Action done) => done?.Invoke();", true)]
    [InlineData("public Func<int> Hook; int M() => Hook?.Invoke() ?? 1;", true)]
    [InlineData("readonly Action own = Console.Beep; void M(Action<int> each) { own(); each(1); }", false)]
    [InlineData("public event Action E; void M() => E.Tell(); void Invoke() { } void N(A a) => a?.Invoke();", false)]
    public void The_compiler_refuses_direct_calls_of_listeners(string members, bool isRefused) {
        CSharpCompilation Sample(string file) => CSharpCompilation.Create("sample",
            [CSharpSyntaxTree.ParseText($"using System; class A {{ {members} }} static class B {{ public static void Tell(this Action a) {{ }} }}", path: file)],
            AppDomain.CurrentDomain.GetAssemblies().Where(static a => a.Location.Length > 0).Select(static a => MetadataReference.CreateFromFile(a.Location)));
        var driver = CSharpGeneratorDriver.Create([new DirectCallGenerator().AsSourceGenerator()],
            [new List("/home/kit/direct-calls.txt", "# files\nroom/Free.cs   a reason\nroom/Half.cs:E")]);
        Assert.Equal(isRefused ? 1 : 0, driver.RunGenerators(Sample("/home/room/A.cs")).GetRunResult().Diagnostics.Length);
        Assert.Empty(driver.RunGenerators(Sample("/home/room/Free.cs")).GetRunResult().Diagnostics);
        // In Half.cs only calls of E are let through: "E?.Invoke()" passes, while "done?.Invoke()"
        // is still refused because the comparison heeds case.
        Assert.Equal(isRefused && !members.Contains("E?"), driver.RunGenerators(Sample("/home/room/Half.cs")).GetRunResult().Diagnostics.Length > 0);
    }

    /// <summary>
    /// A name is reported when it covers a field that could be meant there. It isn't in a
    /// constructor, where the field is written with this or its class in front, in static code that
    /// can't reach an instance field, or in an override. The base's private field own can't be
    /// reached from A and so isn't hidden.
    /// </summary>
    [Theory]
    [InlineData("int speed; int M(int speed) => speed;", true)]
    [InlineData("int speed; void M() { var speed = 1; foreach (int one in new int[speed]) { } }", true)]
    [InlineData("int speed; int M(object o) => o is int speed ? speed : 0;", true)]
    [InlineData("int speed; Func<int, int> M() => speed => speed;", true)]
    [InlineData("int M(int shared) => shared;", true)]
    [InlineData("int speed; A(int speed) { }", false)]
    [InlineData("int speed; void M(int speed) => this.speed = speed;", false)]
    [InlineData("static int speed; void M(int speed) => A.speed = speed;", false)]
    [InlineData("int speed; static int M(int speed) => speed;", false)]
    [InlineData("int speed; Func<int, int> M() => static speed => speed;", false)]
    [InlineData("int speed; public override bool Equals(object speed) => true;", false)]
    [InlineData("int M(int own) => own;", false)]
    public void The_compiler_warns_of_names_that_hide_a_field(string members, bool isWarned) {
        var compiled = CSharpCompilation.Create("sample",
            [CSharpSyntaxTree.ParseText($"using System; class B {{ protected int shared; int own; }} class A : B {{ {members} }}")],
            [MetadataReference.CreateFromFile(typeof(object).Assembly.Location)]);
        var found = CSharpGeneratorDriver.Create(new HidingGenerator()).RunGenerators(compiled).GetRunResult().Diagnostics;
        Assert.Equal(isWarned ? 1 : 0, found.Length);
    }

    /// <summary>
    /// A text in memory in place of a file: the path is only a name for the generators to go by,
    /// and is never opened.
    /// </summary>
    sealed class List(string path, string text = Storeys) : AdditionalText {
        public override string Path => path;
        public override SourceText GetText(CancellationToken cancelled = default) => SourceText.From(text);
    }
}
