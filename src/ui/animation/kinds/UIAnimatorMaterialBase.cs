using Engine;
using Engine.Graphics;
using Engine.UI;

namespace UIAnimation;

/// <summary>Changes a value of a picture's material, for that picture alone. The usual material has none.</summary>
public abstract partial class UIAnimatorMaterialBase : UIAnimator {
    UIAnimatorMaterialFlag? _flag;
    bool bStart;
    string? named;
    ValueName value;

    /// <summary>The value's name in the shader.</summary>
    [Stored] public string PropertyName = "";
    [Stored] public string PropertyDisplayName = "";

    private protected UIAnimatorMaterialBase(int channels) : base(channels) { }

    /// <summary>Holds the material of the target's picture.</summary>
    public UIAnimatorMaterialFlag? flag => Target is not { } o ? null
        : _flag.Alive() && _flag.SceneObject == o ? _flag : _flag = o.GetAndAddComponent<UIAnimatorMaterialFlag>();

    public override void OnTargetChanged() { }
    public override void OnRemove() { }

    protected override void OnStartPlay() {
        // Somebody may have given it another material since.
        if (Target?.Get<Graphic>() is { } graphic && (!bStart || !UIAnimatorMaterialFlag.IsDefaultMaterial(graphic.Material))) flag?.RefreshMaterial();
        bStart = true;
    }

    protected sealed override void Interpolate(float[] args) {
        if (flag is not { } holder || !holder.instanceMaterial.Alive()) return;
        if (named != PropertyName) (named, value) = (PropertyName, PropertyName + Suffix);
        MaterialInterpolate(holder.instanceMaterial, value, args);
        holder.RefreshMaskMaterial();
    }

    /// <summary>Sets the value to a share of the way.</summary>
    protected abstract void MaterialInterpolate(Material material, ValueName value, float[] args);

    /// <summary>What the value has after its name in the shader.</summary>
    private protected virtual string Suffix => "";
}
