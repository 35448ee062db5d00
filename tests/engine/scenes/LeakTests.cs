/*
 * Puts each component type into a small template, makes an instance and a copy, ends them in both
 * ways, and keeps only weak references. After unused assets are unloaded and garbage is collected,
 * references still alive are counted by kind and type, and more than one of a kind fails the test.
 */
using System.Runtime.CompilerServices;
using Engine.Assets;
using Engine.Scenes;

namespace Engine.Tests;

/// <summary>Of every component that the engine has: what is destroyed, or was only a template, is held by nobody.</summary>
public sealed class LeakTests : EngineTest {
    /// <summary>
    /// Abstract and open generic types cannot be made, and the lookup finds public constructors
    /// without parameters only.
    /// </summary>
    static IEnumerable<Type> Components => typeof(Component).Assembly.GetTypes()
        .Where(static t => t.IsSubclassOf(typeof(Component)) && t is { IsAbstract: false, ContainsGenericParameters: false } && t.GetConstructor([]) != null)
        .OrderBy(static t => t.Name, StringComparer.Ordinal);

    const int Times = 6;

    /// <summary>
    /// Kept out of line so that its locals do not stay on the caller's stack and keep the objects
    /// alive.
    /// </summary>
    [MethodImpl(MethodImplOptions.NoInlining)]
    static List<(string Kind, WeakReference Object)> Make(Type type) {
        var all = new List<(string, WeakReference)>();
        for (int i = 0; i < Times; i++) {
            var template = Asset.Parse<ObjectTemplate>($$"""
                { "components": [ { "type": "{{type.FullName}}" } ], "children": [ { "components": [ { "type": "{{type.FullName}}" } ] } ] }
                """);
            var made = template.Instantiate();
            App.RunFrames(2);
            var copy = made.Copy();
            copy.Active = false;
            App.RunFrames(1);
            made.Destroy();
            copy.DestroyNow();
            App.RunFrames(1);
            all.AddRange([("template", new(template)), ("instance", new(made)), ("copy", new(copy))]);
        }
        return all;
    }

    [Fact]
    public void Nobody_holds_what_is_gone() {
        var all = Components.SelectMany(static t => Make(t).Select(o => (Name: $"{o.Kind} of {t.Name}", o.Object))).ToList();
        App.RunFrames(3);
        Asset.UnloadUnused().Finish();
        App.RunFrames(1);
        // Finalizers may let go of further objects, which the second collection then finds.
        GC.Collect();
        GC.WaitForPendingFinalizers();
        GC.Collect();
        // The last one may still lie in some list.
        var held = all.Where(static a => a.Object.IsAlive)
            .GroupBy(static a => a.Name).Where(static g => g.Count() > 1)
            .Select(static g => $"{g.Count()} {g.Key}").ToList();
        Assert.True(held.Count == 0, $"Somebody holds {string.Join(", ", held)}");
    }
}
