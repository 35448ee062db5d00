using Engine;
using Engine.Scenes;

namespace Client.UI;

/// <summary>What an author wants others to know of an object. The game doesn't read it.</summary>
public sealed partial class UIPrefabNote : Component {
    /// <summary>What a related object is.</summary>
    public enum UIPrefabNoteTag { None, SubPrefab }

    /// <summary>An object that has to do with it.</summary>
    [Stored]
    public sealed partial class RelationItem {
        public SceneObject? kReference;
        public string kDescription = "";
        public UIPrefabNoteTag m_kTags;
    }

    [Stored] public string m_kNodeDescription = "";
    [Stored] public List<RelationItem> m_kRelations = [];
}
