using Engine.Maths;

namespace Client.Stage;

/// <summary>A part of a figure that can be shown: a model or an effect.</summary>
public interface IDisplayPart {
    void ChangeVisible(bool visible);
    void SetPartColor(Colour color);
    /// <summary>A texture that flows over the part.</summary>
    void OpenStreamEffect(string texturePath, float intensity, float x, float y, Colour color);
    /// <summary>The same, by the number that scripts have for the texture.</summary>
    void OpenStreamEffect(int iTextureId, float intensity, float x, float y, Colour color);
}
