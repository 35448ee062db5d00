using Engine;
using Engine.Graphics;
using Vexmoor;

namespace Client.Stage;

/// <summary>Gives a character's material a shader that can bend meshes on the GPU, where its own one can't.</summary>
public static class RodavadEzovEditorCharacterShader {
    const string Folder = "Assets/Editor/Resources/ArtRes/Bundle/Shader/TqBase/", Skinning = "GPUSKIN_ON";

    /// <summary>Finds an asset of the network test by its path; set by whoever has them.</summary>
    public static Func<string, Shader?> FindTestAsset { get; set; } = static _ => null;

    public static bool IsActive => true;

    /// <summary>Keywords and queue of the material stay. Without a better shader it keeps its own.</summary>
    public static void UseCompatibleCharacterShader(Material? material) {
        if (!material.Alive() || !material.HasShader || material.Shader.HasKeyword(Skinning)) return;
        string? file = material.Shader.Name switch {
            "Qorvane/3DCharacter/BattleBase" => "Qorvane_3DCharacter_Battle_Base.shader",
            "Qorvane/3DCharacter/ShowBase" => "Qorvane_3DCharacter_Show_Base.shader",
            _ => null
        };
        if (file == null) return;
        Shader? better = null;
        try { better = FindTestAsset(Folder + file); } catch (Exception e) { GS_Debug.LogException(e); }
        if (better.Alive() && better.HasKeyword(Skinning)) {
            int queue = material.Queue;
            (material.Shader, material.Queue) = (better, queue);
        } else GS_Debug.LogError("[RodavadEzovEditorCompatibility] Compatible character shader unavailable: " + file);
    }
}
