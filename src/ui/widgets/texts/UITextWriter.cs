using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Its text writes itself whenever it is shown; one that comes later, when it is there.</summary>
public sealed partial class UITextWriter : Component {
    /// <summary>Seconds for the whole text, at most one letter a frame; and seconds before it begins.</summary>
    [Stored] public float useTime = 3, delayTime;

    Label? tmpText;
    float wait, timer;
    bool isWriting;

    /// <summary>Leaves the text as it is at this moment.</summary>
    public void Clear() => isWriting = false;

    protected override void OnEnabled() {
        tmpText = SceneObject.Get<Label>();
        (wait, timer, isWriting) = (delayTime, 0, tmpText != null);
        tmpText?.VisibleCharacters = 0;
    }

    protected override void OnDisabled() => Clear();

    protected override void OnUpdate() {
        if (!isWriting || !tmpText.Alive()) return;
        if (wait > 0) { wait -= Time.Delta; return; }
        int most = tmpText.CharacterCount;
        if (most == 0) return;
        if (tmpText.VisibleCharacters >= most) {
            (tmpText.VisibleCharacters, isWriting) = (int.MaxValue, false);          // also of a longer text that follows
            return;
        }
        timer += Time.Delta;
        if (timer < useTime / most) return;
        timer = 0;
        tmpText.VisibleCharacters++;
    }
}
