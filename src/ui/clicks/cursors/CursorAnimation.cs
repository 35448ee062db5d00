/*
 * Cycles an image through a list of textures: Begin decides whether there is anything to cycle,
 * Step counts frame time and swaps.
 */
using Engine.Graphics;
using Engine;
using Engine.UI;

namespace Client.UI;

/// <summary>Pictures that take turns.</summary>
struct CursorAnimation {
    public bool IsPlaying;
    int next;
    float passed;

    /// <summary>One picture stands still.</summary>
    public void Begin(List<Texture> pictures, RawImage? image) {
        IsPlaying = pictures.Count > 1;
        if (pictures.Count == 1 && image.Alive()) image.Texture = pictures[0];
    }

    public void Step(List<Texture> pictures, float duration, RawImage? image) {
        if (!IsPlaying || pictures.Count == 0) return;
        // The frame that fills the duration only adds; the swap waits for the next Step.
        if (passed < duration) { passed += Time.Delta; return; }
        passed = 0;
        // Checked before use, since the caller's list may have shrunk since the last swap.
        if (next >= pictures.Count) next = 0;
        if (image.Alive()) image.Texture = pictures[next];
        next++;
    }
}
