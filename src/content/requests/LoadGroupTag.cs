namespace ZkAsset;

/// <summary>Who asks for an asset; decides how urgent the request is.</summary>
public enum LoadGroupTag {
    Top, UI, Model, Scene, FX, Default
}
