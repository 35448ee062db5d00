namespace Engine.Assets;

/// <summary>Opens what is shipped with the program. What was loaded has been given back when it stops.</summary>
sealed class AssetPart : EnginePart {
    public override void Start() => Bundle.StartBuiltIn();

    public override void Stop() {
        Asset.ForgetChanges();
        AssetReader.Forget();
        LoadTime.Forget();
        Asset.LoadBudget = Asset.UsualLoadBudget;
    }
}
