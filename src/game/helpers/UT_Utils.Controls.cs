using Engine.Inputs;
using Engine.Motion;
using Engine.Scenes;
using Engine.UI;

namespace Client.Game;

// Pictures, texts, animators and fingers.
public static partial class UT_Utils {
    /// <summary>Moves the picture inside its frame.</summary>
    public static void SetUV(RawImage image, float x, float y) => image.UV = new(x, y, 1, 1);

    public static void ReshTextCompontentData(Label label, string text, bool useText, float r, float g, float b, float a, bool useColour) {
        if (useText) label.Text = text;
        if (useColour) label.Colour = new(r, g, b, a);
    }

    /// <summary>Goes over to a state of the first animator here or below, in the time that the present clip takes.</summary>
    public static void AnimatorCrossFade(SceneObject go, string stateName) {
        if (go.GetBelow<Animator>() is not { } animator) return;
        animator.Enabled = true;
        animator.Play(stateName, fade: animator.OwnSource.Duration);
    }

    /// <summary>How far the first finger moved in this frame, squared.</summary>
    public static float GetTouchScreenDeltaSqrMag() => Input.Touches.Count > 0 ? Input.Touches[0].Movement.LengthSquared() : 0;
}
