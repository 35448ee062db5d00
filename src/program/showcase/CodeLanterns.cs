using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Scenes;
using Vexmoor.Tidecore;

namespace Client.Showcase;

/// <summary>Lanterns that hang where the game's code says: that of this program, or what an update has brought in its place.</summary>
public sealed partial class CodeLanterns : Component {
    const int Count = 16;

    readonly Transform[] lanterns = new Transform[Count];
    Func<int, int, float, Vector3> placeOf = InRow;

    [Stored] public ObjectTemplate? Lantern { get; set; }

    /// <summary>How far they go from the middle.</summary>
    [Stored] public Vector3 Reach { get; set; } = new(5, 2, 3);

    protected override void OnStart() {
        if (TidecoreLoadAssemblyWork.Runtime.Find(CodeShowcase.Assembly)?.GetType("LanternDance") is { } newer) {
            placeOf = newer.GetMethod("PlaceOf")!.CreateDelegate<Func<int, int, float, Vector3>>();
            Scene.Find<Caption>()!.Show((string)newer.GetProperty("Words")!.GetValue(null)!);
        }
        for (int i = 0; i < Count; i++) lanterns[i] = Lantern!.Instantiate(Transform).Transform;
    }

    protected override void OnUpdate() {
        float time = (float)(Time.Game % 3600);
        for (int i = 0; i < Count; i++) lanterns[i].LocalPosition = placeOf(i, Count, time) * Reach;
    }

    static Vector3 InRow(int lantern, int count, float time) => new(2f * lantern / (count - 1) - 1, 0, 0);
}
