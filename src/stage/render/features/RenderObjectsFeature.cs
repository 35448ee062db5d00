using Engine;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>Draws the objects of some layers once more, mostly with another material: what is hidden behind a wall, or marked.</summary>
[Stored]
public sealed partial class RenderObjectsFeature : RenderFeature {
    public ObjectFilter Filter = new();

    protected override void Draw(RenderView view, CommandList commands) => commands.Draw(view.Visible, Filter);
}
