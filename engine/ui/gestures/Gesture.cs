namespace Engine.UI;

/// <summary>What fingers do together or over time.</summary>
/// <param name="Finger">Of two the first; -1: the wheel.</param>
/// <param name="Position">Pixels; between two fingers.</param>
/// <param name="First">The first finger.</param>
/// <param name="Second">The second finger; with one the same.</param>
/// <param name="Movement">Pixels since the event before.</param>
/// <param name="Taps">2: a double tap.</param>
/// <param name="Pinch">How much farther apart the fingers are than before, in pixels.</param>
/// <param name="Turn">How far their line has turned, in degrees, counter-clockwise.</param>
/// <param name="OverUI">The finger went down on the UI.</param>
public readonly record struct Gesture(
    int Finger, Vector2 Position, Vector2 First, Vector2 Second, Vector2 Movement, int Taps, float Pinch, float Turn, bool OverUI);
