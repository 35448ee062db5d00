using Client;
using Client.Base;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>What is seen of an entity. Visuals are not built yet.</summary>
public class RD_VisibleBase : Component {
    /// <summary>Its tint.</summary>
    public virtual Colour GetSelfColor() => StandIn.Answer("The tint of visuals", Colour.White);
}
