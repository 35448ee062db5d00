/*
 * Follows assembly references from the game's own assembly to those that use the engine directly,
 * and fails if one of them has a top-level type without a namespace that shares its name with a
 * public engine type.
 */
using System.Reflection;
using Client.Game;

namespace Client.Tests;

/// <summary>A type without a namespace silently beats every "using Engine": code that meant the engine's then means ours.</summary>
public class NamesTests {
    [Fact]
    public void No_type_without_a_namespace_bears_the_name_of_an_engine_type() {
        var engine = typeof(Engine.Scenes.SceneObject).Assembly;
        var taken = engine.GetExportedTypes().Where(type => !type.IsNested).Select(type => type.Name).ToHashSet();
        // Result and memory of visited assemblies in one: Add gives false for a known one, so
        // nothing is queued twice and the walk ends.
        var ours = new HashSet<Assembly> { typeof(Areas).Assembly };
        var open = new Queue<Assembly>(ours);
        while (open.TryDequeue(out var assembly))
            foreach (var name in assembly.GetReferencedAssemblies()) {
                var used = Assembly.Load(name);
                if (used.GetReferencedAssemblies().Any(other => other.Name == engine.GetName().Name) && ours.Add(used)) open.Enqueue(used);
            }
        // Makes sure the walk got as far as the content assembly; otherwise the last check could
        // pass by having looked at too little.
        Assert.Contains(ours, assembly => assembly.GetName().Name == "Content");
        Assert.Empty(ours.SelectMany(assembly => assembly.GetTypes()).Where(type => type is { Namespace: null, IsNested: false } && taken.Contains(type.Name)));
    }
}
