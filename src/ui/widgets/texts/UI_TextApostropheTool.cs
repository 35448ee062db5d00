using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Cuts a text that is too long when it is first shown. What is written later stays whole.</summary>
public sealed partial class UI_TextApostropheTool : Component, IRenewed {
    /// <summary>Letters that stay.</summary>
    [Stored] public int maxLength = 10;

    void IRenewed.Renew() => StartAgain();

    protected override void OnStart() {
        if (SceneObject.Get<Label>() is not { } textMesh || textMesh.Text.Length <= maxLength) return;
        int end = Math.Max(0, maxLength);
        if (end > 0 && char.IsHighSurrogate(textMesh.Text[end - 1])) end--;             // no half a letter
        textMesh.Text = textMesh.Text[..end] + "...";
    }
}
