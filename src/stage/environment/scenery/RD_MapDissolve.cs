/*
 * Gathers the materials of all renderers below its object at the start and gives them the picture,
 * the box and the keyword once. After that OnUpdate sends the remaining settings every frame, so
 * whoever changes dissovleValue, reverse or min from outside need not tell the materials. Renew
 * empties the list before the start is run again for the next use.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Lets everything below its object come or go, with a glowing rim that spreads from a point.</summary>
public sealed partial class RD_MapDissolve : Component, IRenewed {
    const string FeatureKeyword = "_DISSOLVEMAP_ON";
    const float Glow = 5;

    static readonly ValueName
        map = "_RimDissolveMap", mapPlace = "_RimDissolveMap_ST",
        begin = "_beginWorldPos", end = "_endWorldPos", from = "_LocalPosition",
        rim = "_RimColor", secondRim = "_Rim2Color",
        bright = "_BrightColor", intensity = "_DissolveIntenstiy",
        value = "_DissolveValue", rimMin = "_RimMin", rimMax = "_RimMax", isReverse = "_RimReverse";

    [Stored] public Texture? texture;
    [Stored] public Vector2 tilling = Vector2.One, offset;
    [Stored] public Colour lightColor = Colour.White, darkColor = Colour.White, brightColor = Colour.White;
    [Stored] public float dissolveIntenstiy = 0.1f, min, max;
    /// <summary>From 0, all there, to 1.</summary>
    [Stored] public float dissovleValue;
    [Stored] public bool reverse;
    /// <summary>Where it begins.</summary>
    [Stored] public Transform? target;
    /// <summary>The box round the group; it grows at the start.</summary>
    [Stored] public Vector3 minPos, maxPos;

    readonly List<Material> _cachedMaterials = [];

    protected override void OnStart() {
        // The stored corners count too: with both at zero, a renderer from (2, 0, 3) to (5, 4, 6)
        // gives a box from (0, 0, 0) to (5, 4, 6).
        foreach (var renderer in SceneObject.GetAllBelow<Renderer>(true)) {
            (minPos, maxPos) = (Vector3.Min(minPos, renderer.Bounds.Min), Vector3.Max(maxPos, renderer.Bounds.Max));
            // The list takes each material once, so that OnUpdate does not write the same one
            // twice.
            for (int slot = 0; slot < renderer.Materials.Count; slot++)
                if (renderer.OwnMaterial(slot) is { } material && !_cachedMaterials.Contains(material)) _cachedMaterials.Add(material);
        }
        // These are not sent again, so another texture set while running does not reach the
        // materials.
        foreach (var material in _cachedMaterials) {
            material.SetTexture(map, texture);
            material.SetVector(begin, new(minPos, 0));
            material.SetVector(end, new(maxPos, 0));
            material.SetKeyword(FeatureKeyword, true);
        }
    }

    void IRenewed.Renew() {
        _cachedMaterials.Clear();                       // they end with their use
        StartAgain();
    }

    protected override void OnUpdate() {
        // Without a living target nothing at all is sent, and the materials keep their last
        // values.
        if (!target.Alive()) return;
        foreach (var material in _cachedMaterials) {
            if (!material.Alive()) continue;
            // Tiling goes into X and Y, the offset into Z and W.
            material.SetVector(mapPlace, new(tilling, offset.X, offset.Y));
            material.SetVector(from, new(target.Position, 0));
            // A channel of 0.5 is sent as 2.5, beyond the usual range of a colour; the second rim
            // is sent as it is.
            material.SetColour(rim, lightColor * Glow);
            material.SetColour(secondRim, darkColor);
            material.SetColour(bright, brightColor);
            material.SetFloat(intensity, dissolveIntenstiy);
            material.SetFloat(value, dissovleValue);
            material.SetFloat(rimMin, min);
            material.SetFloat(rimMax, max);
            material.SetFloat(isReverse, reverse ? 1 : 0);
        }
    }
}
