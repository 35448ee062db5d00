/*
 * Shows an entity whose place, heading and lamp come from the server as a boat in the scene.
 * OnCreated asks the harbour for a scene object and OnDestroy gives it up; without a harbour the
 * entity lives on unseen. Glide has to be called each frame to bring the boat after the server's
 * place, while OnLamp answers changes of the property.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Property.Common;

[assembly: EntityDefinition]

namespace Client.Showcase;

/// <summary>An entity of the practice gate: a boat whose place and lamp the server decides.</summary>
public class LanternBoat(string? entityId) : ClientArenaEntity(entityId) {
    const float MetresPerUnit = 3.3f, Haste = 5;

    static readonly Dictionary<string, Colour> lamps = new() {
        ["amber"] = Colour.Parse("#FF9A45"),
        ["red"] = Colour.Parse("#F0452E"),
        ["green"] = Colour.Parse("#4FC07A"),
        ["blue"] = Colour.Parse("#4A8CF0"),
        ["violet"] = Colour.Parse("#B06BE8")
    };

    /// <summary>
    /// Null while there is nothing to see.
    /// </summary>
    SceneObject? shown;

    [Property(PropertyFlag.OTHER_CLIENTS)] public string? Lamp = "amber";

    public static IEnumerable<string> Lamps => lamps.Keys;

    /// <summary>Where boats appear; none while nobody looks.</summary>
    public static BoatsShowcase? Harbour { get; set; }

    public override void OnCreated() {
        shown = Harbour?.Launch(this);
        // Put there at once; otherwise Glide would bring it in from wherever it was launched.
        if (shown != null) shown.Transform.SetLocalPose(Place, Heading);
    }

    public override void OnDestroy() {
        Harbour?.Leave(this);
        shown?.Destroy();
        shown = null;
    }

    /// <summary>What the panel calls it.</summary>
    public string Name => $"boat {Id[..4]}";

    Vector3 Place => Position * MetresPerUnit;
    Quaternion Heading => Quaternion.Euler(0, Yaw, 0);

    /// <summary>The server tells a place twenty times a second; the boat glides from one to the next.</summary>
    public void Glide(float seconds) {
        if (!shown.Alive()) return;
        // The part of the way covered does not depend on the frame rate: about 22 percent after
        // 0.05 s and 63 percent after 0.2 s, however many frames that takes.
        float part = 1 - MathF.Exp(-Haste * seconds);
        var transform = shown!.Transform;
        transform.SetLocalPose(Vector3.Lerp(transform.LocalPosition, Place, part), Quaternion.Slerp(transform.LocalRotation, Heading, part));
    }

    [PropertyCallback(nameof(Lamp))]
    void OnLamp(LanternBoat boat, PNotify op, string? old, string? now, string key) {
        if (now == old) return;
        Harbour?.Say($"Lamp of {Name}: {old}, now {now}");
        // A name that is not in the table is still reported, but the boat keeps its colour.
        if (!shown.Alive() || !lamps.TryGetValue(now ?? "", out var colour)) return;
        shown!.GetBelow<Light>()!.Colour = colour;
        foreach (var renderer in shown.GetAllBelow<MeshRenderer>()) {
            if (renderer.OwnMaterial(1) is not { } paper) continue;
            paper.SetColour("_Glow", colour);
            // The paper itself gets half the strength of its glow.
            paper.SetColour("_Color", colour with { R = colour.R / 2, G = colour.G / 2, B = colour.B / 2 });
        }
    }
}
