/*
 * Carries out a scene load or unload in steps, each call of Advance going on from what the fields
 * already hold. A load parses the scene's text on a worker task, then brings in the assets it
 * refers to, builds the objects and readies their components, and last hands the roots to
 * Scene.Open. An unload has no entry and only closes its scene.
 */
using Engine.Assets;

namespace Engine.Scenes;

/// <summary>A load or an unload of a scene.</summary>
public sealed class SceneLoad : Operation {
    readonly SceneMode mode;
    readonly AssetEntry? entry;                         // none: an unload
    /// <summary>
    /// The worker task fills this, so it is read only after FileWork.Take has returned the plan.
    /// </summary>
    readonly List<(string, Type)> references = [];
    readonly Task<ObjectPlan>? reading;
    readonly List<AssetEntry> uses = [];
    LoadQueue? needs;
    ObjectReader? objects;
    ReadyList? ready;
    bool isMade;

    internal SceneLoad(AssetEntry entry, SceneMode mode) {
        (this.entry, this.mode) = (entry, mode);
        Scene = new Scene(entry.RequestName) { Source = entry.Bundle };
        entry.Bundle.HoldForScene();
        reading = Task.Run(() => ObjectPlan.OfScene(entry.ReadText(), new Gatherer(references)));
        Begin();
    }

    internal SceneLoad(Scene scene) {
        Scene = scene;
        Begin();
    }

    /// <summary>The scene that comes or goes.</summary>
    public Scene? Scene { get; private set; }

    /// <summary>False holds a load back at progress 0.9, until it is true or until <see cref="Operation.Finish"/>.</summary>
    public bool AllowActivation { get; set; } = true;

    /// <inheritdoc/>
    public override float Progress => IsDone ? 1 : 0.9f * (0.5f * (needs?.Progress ?? 0) + 0.5f * (objects?.Progress ?? 0));

    internal override bool IsFileWork => true;

    /// <summary>
    /// An unload or a replacing load would take scenes away from a call that is still changing
    /// them; an adding load only joins, so it need not wait.
    /// </summary>
    private protected override bool MustWait => Scene.IsChanging && (entry == null || mode == SceneMode.Replace);

    /// <inheritdoc/>
    protected override bool Advance(bool wait) {
        if (entry == null) {
            // A replacing load may have taken the scene out before this ran; then nothing is left
            // to do.
            if (Scene!.IsLoaded) Scene.Close();
            return true;
        }
        if (needs == null) {
            if (!wait && !reading!.IsCompleted) return false;
            ObjectPlan plan;
            try { plan = FileWork.Take(reading!); } catch (Exception e) {
                Error = $"Scene \"{entry.RequestName}\" can't be loaded: {e.Message}";
                Log.Error(Error);
                Scene!.LeaveSource();
                // A failed load counts as done, with Error set and no scene.
                Scene = null;
                return true;
            }
            using (AssetIndex.From(entry.Bundle)) AssetIndex.AddEntries(references, uses, []);
            needs = new(uses);
            objects = new(plan);
        }
        if (!isMade) {
            if (!needs.Advance(wait) || !LoadTime.Run(wait, MakeObjects)) return false;
            // Gathered once, when all objects exist, inactive ones included; later calls go on
            // with the same list.
            if (ready == null) {
                ready = new();
                foreach (var root in objects!.Roots) root.GatherBelow(true, ready.Waiting);
            }
            if (!LoadTime.Run(wait, ready.Advance)) return false;
            isMade = true;
            if (!wait) return false;                    // they come in with the next frame: their first callbacks take time of their own
        }
        if (!AllowActivation && !IsFinishing) return false;
        Scene!.Open(objects!.Roots, mode, uses);
        return true;
    }

    bool MakeObjects(LoadTime time) {
        using var source = AssetIndex.From(entry!.Bundle);
        return objects!.Advance(time);
    }

    private protected override bool Arrives => entry != null;

    internal override void Abandon() {
        if (IsDone) return;
        objects?.Drop();
        Scene?.LeaveSource();
    }
}
