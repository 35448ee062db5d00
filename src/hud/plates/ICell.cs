using System.Numerics;

namespace Client.Hud;

/// <summary>One element of somebody's plate, as jobs read it.</summary>
public interface ICell {
    int Quads { get; }
    bool IsOverHead { get; }
    /// <summary>Empties it for an element of at most so many quads.</summary>
    void Init(byte quads);
    /// <summary>
    /// Its place in the world and how far beside it on the canvas,
    /// its first quad in the mesh of this frame, and how much it shows; 0: not at all.
    /// </summary>
    void Place(Vector3 at, Vector2 beside, int firstQuad, float alpha);
    void Dispose();
}
