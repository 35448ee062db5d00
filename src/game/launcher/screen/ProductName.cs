using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.Game;

/// <summary>Writes what the game is called into the label beside it, unless that says something else.</summary>
public sealed class ProductName : Component {
    protected override void OnCreated() { if (SceneObject.Get<Label>() is { Text: "" } label) label.Text = App.Options.Product; }
}
