using Client;
using Client.Base;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>What is seen of an entity. The models of visuals are not built yet.</summary>
public class RD_VisibleBase : Component {
    /// <summary>It is in the list of those that get ticks.</summary>
    internal bool IsTicked;

    /// <summary>In each late frame, after the camera has moved.</summary>
    public virtual void Tick(float deltaTime) { }

    /// <summary>Later in the same frame, when all animation has been worked out.</summary>
    public virtual void PostTick(float deltaTime) { }

    /// <summary>Its tint.</summary>
    public virtual Colour GetSelfColor() => StandIn.Answer("The tint of visuals", Colour.White);
}
