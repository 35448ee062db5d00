using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace UIAnimation;

/// <summary>Gives the picture beside it a material of its own, so that others with the same one stay as they are.</summary>
public sealed partial class UIAnimatorMaterialFlag : Component {
    Material? copy;                                     // made here, and to be destroyed here

    [Stored] public Graphic? graphic;
    /// <summary>What all share.</summary>
    [Stored] public Material? origionMaterial;
    /// <summary>What only this picture has.</summary>
    public Material? instanceMaterial;

    /// <summary>Makes the copy, unless it is there or the picture has no material but the usual one.</summary>
    public void RefreshMaterial() {
        if (!FindGraphic() || instanceMaterial.Alive() && graphic!.Material == instanceMaterial) return;
        bool wasCopied = copy == null && origionMaterial != null;       // along with its object, whose picture still has that of the other
        if (wasCopied || IsDefaultMaterial(graphic!.Material)) { ResetMaterial(); return; }
        origionMaterial = graphic.Material;
        UseCopy();
    }

    /// <summary>Begins anew with what all share.</summary>
    public void ResetMaterial() { if (FindGraphic() && !IsDefaultMaterial(origionMaterial)) UseCopy(); }

    /// <summary>Takes a material that somebody else has made.</summary>
    public void SetInstanceMaterial(Material? material) {
        instanceMaterial = material;
        if (FindGraphic()) graphic!.Material = material;
        RefreshMaskMaterial();
    }

    /// <summary>Masks that show a changed material take it over.</summary>
    public void RefreshMaskMaterial() { if (graphic.Alive() && graphic.DrawnMaterial != graphic.Material) graphic.MarkMaterial(); }

    /// <summary>Whether a material is the usual one, which is never copied.</summary>
    public static bool IsDefaultMaterial(Material? material) => !material.Alive() || material.Name.Contains("Default");

    void UseCopy() {
        var old = copy;
        copy = origionMaterial!.Copy();
        SetInstanceMaterial(copy);
        old.DestroyNow();
    }

    bool FindGraphic() => (graphic = graphic.Alive() && graphic.SceneObject == SceneObject ? graphic : SceneObject.Get<Graphic>()) != null;

    protected override void OnCreated() => RefreshMaterial();

    protected override void OnDestroyed() {
        if (copy != null && graphic.Alive() && graphic.Material == copy) graphic.Material = origionMaterial;
        copy.DestroyNow();
        (graphic, origionMaterial, instanceMaterial, copy) = (null, null, null, null);
    }
}
