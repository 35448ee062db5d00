using Engine.Graphics;

namespace Client.Hud;

/// <summary>Which mesh of a view an element of the interface shows.</summary>
public enum MiniMapMeshType { None, MiniMapPicture, MiniMapSprite, BigMapDecorate, BigMapPicture, BigMapText, BigMapSprite }

/// <summary>A part of a map as quads, in pixels of its picture from the middle on.</summary>
public interface IMHUDMapMesh {
    /// <summary>The same lists as those of the mesh.</summary>
    MMeshVertexData GetMeshVertexData();
    Material? GetMaterial();
    /// <summary>Called whenever the quads have been made anew; each callback once, however often it is added.</summary>
    void AddOnDrawListener(Action callback);
    void RemoveOnDrawListener(Action callback);
}
