using System.Collections;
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
        Play();
        var after = Counts();
        GC.Collect();
        GC.WaitForPendingFinalizers();
        GC.Collect();
        Assert.True(before.Count > 100 && left.Count > 100);
        Nothing(after.Where(c => c.Value > before.GetValueOrDefault(c.Key))
            .Select(c => $"{Name(c.Key)} grew from {before.GetValueOrDefault(c.Key)} to {c.Value}"));
        var kept = Objects().Select(o => o.Value).ToHashSet(ReferenceEqualityComparer.Instance);         // for the whole process, and not of one run
        Nothing(left.Where(l => l.What.Target is { } held && !kept.Contains(held))
            .Select(l => l.Field == null ? $"{l.What.Target} is alive" : $"{l.What.Target}, once in {Name(l.Field)}, is alive"));
    }

    static void Nothing(IEnumerable<string> faults) => Assert.True(!faults.Any(), string.Join("\n", faults));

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
