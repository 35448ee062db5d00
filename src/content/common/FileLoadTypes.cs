namespace ZkAsset;

public static class FileLoadTypes {
    /// <summary>The kind of a file by its extension, dot included and case respected. Atlases and sound banks only come from manifests.</summary>
    public static LoadType GetAssetLoadType(string extension) => extension switch {
        ".prefab" => LoadType.SceneNode,
        ".engine" => LoadType.Engine,
        ".png" or ".jpg" or ".spriteatlasv2" => LoadType.Sprite,
        ".texture" => LoadType.Texture,
        ".ttf" => LoadType.Font,
        ".asset" => LoadType.Asset,
        ".mat" => LoadType.Material,
        ".mp3" or ".wav" or ".ogg" or ".avi" => LoadType.Audio,
        ".txt" or ".json" or ".bank" or ".bnk" => LoadType.Txt,
        ".lua" => LoadType.Lua,
        ".pb" or ".bytes" => LoadType.PB,
        ".mp4" => LoadType.Video,
        ".playable" => LoadType.Playable,
        ".anim" => LoadType.Anim,
        _ => LoadType.Unknown
    };
}
