using System.Collections;
using System.Diagnostics;
using System.Reflection;
using System.Runtime.CompilerServices;
using Client.Base;
using Client.Content;
using Client.Game;
using Client.UI;
using Engine;
using Engine.Scenes;

namespace Client.Tests;

/// <summary>The whole sample game, started and ended several times in one process.</summary>
public sealed class RunsTests {
    [Fact]
    public void A_run_leaves_nothing_behind() {
        Play();                                         // fills what is kept for the whole process
        var left = Play();
        var before = Counts();
        Assert.True(before.Count > 100 && left.Count > 100);
        List<FieldInfo>? grown = null;
        string growth = "";
        for (int more = 0; more < 4 && grown is not []; more++) {       // one run may get farther than another; what is left behind grows with each
            Play();
            var after = Counts();
            grown = (grown ?? [.. after.Keys]).FindAll(field => after.GetValueOrDefault(field) > before.GetValueOrDefault(field));
            growth = string.Join('\n', grown.Select(field => $"{Name(field)} grew from {before.GetValueOrDefault(field)} to {after[field]}"));
            before = after;
        }
        Assert.Equal("", growth);
        string alive = "";
        for (long start = Stopwatch.GetTimestamp(); (alive = Alive(left)) != "" && Stopwatch.GetElapsedTime(start) < Waiting.Longest;) Thread.Sleep(10);
        Assert.Equal("", alive);
    }

    /// <summary>A thread that ends may hold something for a moment.</summary>
    static string Alive(List<(WeakReference What, FieldInfo? Field)> left) {
        GC.Collect();
        GC.WaitForPendingFinalizers();
        GC.Collect();
        var kept = Objects().Select(o => o.Value).ToHashSet(ReferenceEqualityComparer.Instance);         // for the whole process, and not of one run
        return string.Join('\n', left.Where(l => l.What.Target is { } held && !kept.Contains(held))
            .Select(l => l.Field == null ? $"{l.What.Target} is alive" : $"{l.What.Target}, once in {Name(l.Field)}, is alive"));
    }

    /// <summary>From the start to the town and to the end; the components that were in the world then, and what static fields held.</summary>
    [MethodImpl(MethodImplOptions.NoInlining)]
    static List<(WeakReference What, FieldInfo? Field)> Play() {
        using var run = new Run();
        run.Start();
        Assert.False(SkillInputManager.Instance.IsInMoveCooldown(), "an aim of the last run still takes the clicks");
        App.RunFrames(100);
        SkillInputManager.Instance.SetState((int)SkillState.ReleasingSkill, 1, 0);
        SkillInputManager.Instance.SetState((int)SkillState.Regular, -1, -1);
        var held = new List<(WeakReference, FieldInfo?)>();
        foreach (var component in Scene.FindAll<Component>()) held.Add((new(component), null));
        foreach (var (field, value) in Objects()) held.Add((new(value), field));
        run.End();
        Assert.Empty(run.Errors);
        return held;
    }

    /// <summary>How much every collection holds that lives as long as the process.</summary>
    static Dictionary<FieldInfo, int> Counts() => StaticFields()
        .Where(f => typeof(ICollection).IsAssignableFrom(f.FieldType) && f.GetValue(null) != null)
        .ToDictionary(f => f, f => ((ICollection)f.GetValue(null)!).Count);

    /// <summary>What static fields hold. Texts are shared, and a delegate may be one that the compiler keeps.</summary>
    static IEnumerable<(FieldInfo Field, object Value)> Objects() =>
        from field in StaticFields()
        where !field.FieldType.IsValueType
        let value = field.GetValue(null)
        where value is not (null or string or Delegate)
        select (field, value);

    /// <summary>Those of our own assemblies: without a company of its own, a project bears its own name there.</summary>
    static IEnumerable<FieldInfo> StaticFields() => AppDomain.CurrentDomain.GetAssemblies()
        .Where(a => a.GetCustomAttribute<AssemblyCompanyAttribute>()?.Company == a.GetName().Name && a != typeof(RunsTests).Assembly)
        .SelectMany(a => a.GetTypes()).Where(t => !t.ContainsGenericParameters)
        .SelectMany(t => t.GetFields(BindingFlags.Static | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly)).Where(f => !f.IsLiteral);

    static string Name(FieldInfo field) => $"{field.DeclaringType}.{field.Name}";
}
