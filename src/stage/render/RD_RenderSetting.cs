using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>What effects and render features get from the game, which start-up fills in.</summary>
public static class RD_RenderSetting {
    public delegate void IndexMappingNames(List<string> states, List<string> effects, List<string> bindPoints, List<string> textures, List<string> hudSprites);

    public delegate void JumpWord(int type, Vector3 target, Vector3 source, int style, string? text, long uid, Transform? follow, int priority);

    public static Camera? _kCamera;

    /// <summary>The camera of the player, or the scene's main one.</summary>
    public static Camera? m_kMainCamera => _kCamera.Alive() ? _kCamera : Camera.Main;

    /// <summary>The camera of the models in panels, if there is one.</summary>
    public static Func<Camera?>? ModelCamera;

    public static Transform? m_kGfxNode;
    public static IResourceLoad? m_kResourceLoder { get => CoreSetting.m_kResourceLoader; set => CoreSetting.m_kResourceLoader = value; }
    public static Func<Transform?>? GetMainCamerTr, GetPlayerTr;
    public static int PostEffectRequestEventID;
    public static Func<int, Curve?>? GetBattleAnimCurveByIdx;

    /// <summary>Gives a copy of a template back: its kind, its number, and whether it is destroyed.</summary>
    public static Action<int, long, bool>? DeallocByID;

    /// <summary>Fills the lists with the names that scripts have numbers for.</summary>
    public static IndexMappingNames? GetStateIndexMappingName;

    /// <summary>What hovers over the world: its words, their size, and its figures as text.</summary>
    public static JumpWord? ShowJumpWord;
    public static Action<bool>? SetJumpWordScaleRangeState;
    public static Func<string>? HudDebugInfo;
}
