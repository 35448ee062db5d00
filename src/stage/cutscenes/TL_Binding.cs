using Engine;
using Engine.Assets;

namespace Client.Stage;

/// <summary>A cutscene as a list: its timeline, the templates that take part, and which of their objects each track moves.</summary>
public sealed partial class TL_Binding : Asset {
    /// <summary>A copy of a template, and where it stands.</summary>
    [Stored]
    public sealed partial class AssetItem {
        public string m_kPrefabPath = "", m_kPrefabGuid = "";
        /// <summary>Which copy of the same template.</summary>
        public int m_iPrefabIndex;
        /// <summary>Position, angles in degrees and scale: nine numbers.</summary>
        public List<float> m_kTransform = [];
    }

    /// <summary>What a track moves.</summary>
    [Stored]
    public sealed partial class BindingItem {
        /// <summary>The name of the track.</summary>
        public string m_kKeyTrack = "";
        public long m_iKeyTrackFileId;
        public int m_iBindTargetPrefabIndex;
        public string m_kBindTargetPrefabGuid = "", m_kBindTargetPrefabPath = "";
        public List<string> m_kBindTargetInsidePath = [];
    }

    /// <summary>A virtual camera that clips name.</summary>
    [Stored]
    public sealed partial class ReferenceItem {
        public string m_kName = "";
        public int m_iReferenceTargetPrefabIndex;
        public string m_kReferenceTargetPrefabGuid = "", m_kReferenceTargetPrefabPath = "";
        public List<string> m_kReferenceTargetInsidePath = [];
    }

    [Stored] public string m_kTimelineAssetPath = "", m_kTimelineAssetGuid = "";
    [Stored] public List<AssetItem> m_kAssets = [];
    [Stored] public List<BindingItem> m_kBindings = [];
    [Stored] public List<ReferenceItem> m_kReferences = [];
}
