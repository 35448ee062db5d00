/*
 * Holds the fixed words for exported values and components, and shortens the type names of
 * entries. LA_LuaExportEntry_Node gets its NodeExportType from StripNodeExportType, which cuts the
 * listed names after their last dot: "Engine.UI.Label" becomes "Label", while "Engine.UI.Button"
 * is not listed there and stays whole. The class map cannot be turned round, since several short
 * names share a component, as "UIText" and "TMPText" both mean "Label". The collections are
 * readonly as fields only; their contents can still be changed, and such a change is seen by all
 * who read them.
 */
namespace Client.Scripts;

/// <summary>The words that authors of components use. Nothing asks for them while the game runs.</summary>
public static class LA_ExportConfig {
    /// <summary>
    /// LA_LuaComponent does not consult this list: it compares the type of an entry with the "type"
    /// in the script's ExportConfigs, letter by letter, and its Parsed turns only "number" into a
    /// number. A word added here would reach scripts as text until Parsed handles it too.
    /// </summary>
    public static readonly List<string> m_kPODSupportTypeList = ["number", "string"];

    /// <summary>Components that an entry can export.</summary>
    public static readonly List<string> m_kComponentExportNodeTypeList = [
        "LA_LuaComponent", "Engine.Scenes.Transform", "Engine.Collisions.RigidBody", "Engine.UI.UIRect",
        "Engine.Graphics.Camera", "Engine.UI.Canvas", "Engine.UI.UIGroup",
        "Engine.UI.Label", "Engine.UI.Label", "Engine.UI.InputField", "Engine.UI.Button", "ButtonEx",
        "Engine.UI.Image", "Engine.UI.RawImage", "Engine.Navigation.NavigationAgent",
        "UI_Comm_Drag", "UI_Comm_ImageSwitchComponent", "UI_Tab", "UI_TabGroup", "PF_VectorFieldGrid",
        "PF_VectorFieldDebug", "PF_Movement_VectorField", "PF_Flock", "PF_FlockAgent",
        "Engine.Inputs.Joystick", "MyJoyStick", "CP_NpcTag", "VD_VideoPlayer",
        "Engine.Navigation.NavigationObstacle", "LoopGridLayoutGroup", "LoopListLayoutGroup", "UIRedDot",
        "UISliderWithToggle", "UICommonDropdown", "UIDraggable", "UIEventScrollWheel", "CP_ObjectCollider", "SpineAniamtionPlayer", "GuideMaskRaycastFilter"
    ];

    /// <summary>Short names in scripts, and the components that they mean.</summary>
    public static readonly Dictionary<string, string> m_kLuaOverrideClassMap = new() {
        ["UIText"] = "Label",
        ["TMPText"] = "Label",
        ["UIImage"] = "Image",
        ["UIRawImage"] = "RawImage",
        ["UIButton"] = "Button",
        ["UIButtonEx"] = "ButtonEx",
        ["UISlider"] = "Slider",
        ["UIToggle"] = "Toggle",
        ["UIToggleGroup"] = "ToggleGroup",
        ["UIInputFiled"] = "InputField",
        ["UIHorizontalScrollSnap"] = "Carousel",
        ["UIVerticalScrollSnap"] = "Carousel",
        ["UIDraggable"] = "Draggable",
        ["TMPInputField"] = "InputField",
        ["UIEventClick"] = "ClickEvent",
        ["UIText_KVItem"] = "Transform",
        ["UIIconAndText_Item"] = "Transform",
        ["LoopGridLayoutGroup"] = "LoopGridLayoutGroup",
        ["LoopListLayoutGroup"] = "LoopListLayoutGroup",
        ["UIRedDot"] = "Transform",
        ["UISliderWithToggle"] = "Transform",
        ["UICommonDropdown"] = "DropDown",
        ["UIEventScrollWheel"] = "ScrollWheelEvent"
    };

    /// <summary>The short name of an engine class that is written in full; any other text as it is.</summary>
    public static string StripNodeExportType(string type) => type switch {
        "Engine.Effects.ParticleEmitter" or "Engine.Scenes.Transform" or "Engine.Navigation.NavigationObstacle"
            or "Engine.Motion.Animator" or "Engine.Collisions.RigidBody"
            or "Engine.Graphics.Material" or "Engine.Graphics.SpriteRenderer" or "Engine.UI.Label"
            or "Engine.Navigation.NavigationAgent" or "Engine.UI.Canvas" or "Engine.Graphics.Camera"
            or "Engine.UI.UIRect" or "Engine.UI.UIGroup" or "Engine.Scenes.SceneObject" or "Engine.Graphics.Renderer" => type[(type.LastIndexOf('.') + 1)..],
        _ => type
    };
}
