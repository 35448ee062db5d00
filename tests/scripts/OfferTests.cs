/*
 * Checks which members of exported C# types a Lua script can reach, above all where names clash.
 * Mover and Scaler supply overloads, overrides, statics and nested types; each condition runs as
 * Lua on a fresh Scaler called s and must come out true.
 */
using System.Numerics;
using Client.Scripts;
using Engine.Tests;

namespace Client.Tests.Lua;

[Export(typeof(Mover), typeof(Scaler), typeof(Scaler.Limits), typeof(IRoom), typeof(Step))]
static partial class Offered;

public class Mover {
    public static int Made { get; set; } = 7;
    public string Animate() => "all";
    public virtual string Animate(float time) => $"at {time}";
    public string Animate(string name) => "named";
}

public class Scaler : Mover {
    public static class Limits { public static float Most = 3; }

    public Func<int, int, int, int, int, int, float>? Play;
    public TimeSpan Wait { get; set; }

    public string Animate(Vector3 from, Vector3 to) => $"to {to.X}";
    public string Note(string key, string value) => $"{key}: {value}";
    /// <summary>
    /// A table goes to this form and a number to the string form, as in 'fish: 3'; true fits
    /// neither, so that call fails.
    /// </summary>
    public string Note(string key, Dictionary<string, string> values) => $"{key}: {values.Count} values";
    public override string Animate(float time) => $"scaled at {time}";
    /// <summary>
    /// Scaler.Length(s) is the same call in Lua as s:Length(), so the instance form wins for a
    /// Scaler; a plain Mover fits only this static one.
    /// </summary>
    public static string Length(Mover other) => "of a mover";
    public string Length() => "of itself";
    public new string GetType() => "scaler";
    /// <summary>
    /// A nil becomes an empty text, list, array or map, but stays null for other, which is marked
    /// nullable.
    /// </summary>
    public string Tell(string text, List<int> list, int[] array, Dictionary<string, int> map, string? other) =>
        $"'{text}' {list.Count} {array.Length} {map.Count} {other ?? "none"}";
    public (int Width, Step Last) Size => (4, new(2));
    public IRoom Room => new Hall();
    /// <summary>
    /// In the test ask returns nothing, which counts as 0, and Play returns the number of its
    /// arguments, 6. Play must be set first.
    /// </summary>
    public float Ask(Func<int, float> ask) => ask(1) + Play!(1, 2, 3, 4, 5, 6);

    /// <summary>
    /// Hall is private and not exported, so scripts reach IsEntered through IRoom.
    /// </summary>
    sealed class Hall : IRoom { public bool IsEntered() => true; }
}

public interface IRoom { bool IsEntered(); }

public record struct Step(float Height);

/// <summary>What a class has, scripts get, whatever else has the same name; and what they leave out is none.</summary>
public class OfferTests : EngineTest {
    [Theory]
    [InlineData("s:Animate() == 'all' and s:Animate(0.5) == 'scaled at 0.5' and s:Animate('x') == 'named' and s:Animate({ 0, 0, 0 }, { 4, 0, 0 }) == 'to 4'")]
    [InlineData("s:Length() == 'of itself' and Scaler.Length(s) == 'of itself' and Scaler.Length(Mover()) == 'of a mover'")]
    [InlineData("s:GetType() == 'scaler' and s.GetHashCode == nil and Mover().GetType == nil")]
    [InlineData("Scaler.Limits.Most == 3 and Limits.Most == 3 and Scaler.Made == 7 and s.Made == 7")]
    [InlineData("s.Size.Width == 4 and s.Size.Last.Height == 2 and s.Room:IsEntered()")]
    [InlineData("s:Tell(nil, nil, nil, nil, nil) == \"'' 0 0 0 none\" and s:Tell('a', { 1 }, { 1, 2 }, { x = 1 }, 'b') == \"'a' 1 2 1 b\"")]
    [InlineData("(function() s.Play = function(...) return select('#', ...) end return s:Ask(function() end) end)() == 6")]
    [InlineData("(function() s.Wait = 1.5 return s.Wait end)() == 1.5")]
    [InlineData("s:Note('fish', 3) == 'fish: 3' and s:Note(1, { 2 }) == '1: 1 values' and not pcall(s.Note, s, 'fish', true)")]
    [InlineData("select(2, pcall(s.Animate, s, {}, 1, 2)):find('none of its forms takes these values', 1, true)")]
    public void Scripts_get_what_a_class_has(string condition) {
        ScriptTypes.Add(Offered.Types);
        using var env = new LuaEnv();
        // The double not turns results such as the position from find into a plain true.
        Assert.Equal([true], env.DoString($"s = Scaler() return not not ({condition})", "test.lua"));
    }
}
