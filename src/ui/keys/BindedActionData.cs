namespace Client.UI;

/// <summary>The action that a hot key belongs to.</summary>
public readonly record struct BindedActionData(string actionMapName, string ActionName) {
    /// <summary>Says where to find it.</summary>
    public string GetHotKeyBindedActionPosition() =>
        $"The Action binded with the HotKey is Located at : AssetName:TqKeyActionMapsAsset/ActionMap:{actionMapName}/ActionName:{ActionName}";
}
