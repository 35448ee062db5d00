namespace Client.Stage;

/// <summary>Names that cutscenes are made with.</summary>
public static class TL_Const {
    /// <summary>The object of a cutscene that plays it.</summary>
    public static readonly string kTimelineEditorName = "TlEditor";
    /// <summary>All that play hang below it.</summary>
    public static readonly string kTimelineManagerName = "TlManager";
    public static readonly string kTimelineGroupName = "TlGroup";
    /// <summary>The camera that tracks move.</summary>
    public static readonly string kTimelineCameraName = "CutSenceCarma";
    public static readonly string[] kTimelineBindingAssetPath = ["Editor", "Resources", "ArtRes", "Bundle", "UI", "Timeline", "Binding"];
    /// <summary>Where bindings say that their assets lie; what follows is the name that they are loaded by.</summary>
    public static readonly string kTimelineBindingAssetPathStr = "Assets/Editor/Resources/ArtRes/Bundle/UI/TimeLine/Binding/";
    /// <summary>Seen by the camera of the player only while a cutscene plays.</summary>
    public static readonly string kTimelineInstanceLayerName = "CutScene";
}
