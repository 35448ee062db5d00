using Engine;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>Draws the objects of some layers once more, mostly with another material: what is hidden behind a wall, or marked.</summary>
[Stored]
public sealed partial class RenderObjectsFeature : RenderFeature {
    public ObjectFilter Filter = new();
    /// <summary>Another pass of that material, which goes over all of them first; below 0: none.</summary>
    public int MarkPass = -1;

    protected override void Draw(RenderView view, CommandList commands) {
        int pass = Filter.Pass;
        if (MarkPass >= 0) {
            Filter.Pass = MarkPass;
            commands.Draw(view.Visible, Filter);
            Filter.Pass = pass;
        }
        commands.Draw(view.Visible, Filter);
    }
}
