using Client.Base;
using Engine;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>What is seen of an entity. Visuals are not built yet: whoever shows somebody without them names the bones here.</summary>
public class RD_VisibleBase : Component {
    /// <summary>It is in the list of those that get ticks.</summary>
    internal bool IsTicked;

    /// <summary>Names of the nodes at the chest, and where somebody sits on a mount.</summary>
    public const string DBody = "DBody", DSeat = "DSeat";

    readonly List<Transform> bones = [];

    /// <summary>It shows somebody, and doesn't wait in a pool.</summary>
    public virtual bool IsValid => this.Alive() && SceneObject.ActiveInTree;

    /// <summary>Gives a bone a number.</summary>
    public int AddBone(Transform bone) {
        bones.Add(bone);
        return bones.Count - 1;
    }

    /// <summary>A bone by its number; none when there is no such bone.</summary>
    public virtual Transform? GetRealBoneTrans(int boneId) => (uint)boneId < (uint)bones.Count && bones[boneId].Alive() ? bones[boneId] : null;

    /// <summary>The same on a part, such as the mount; this one has no parts.</summary>
    public virtual Transform? GetRealPartBoneTrans(int boneId, RoleModelPartType eRolePart) => null;

    /// <summary>In each late frame, after the camera has moved.</summary>
    public virtual void Tick(float deltaTime) { }

    /// <summary>Later in the same frame, when all animation has been worked out.</summary>
    public virtual void PostTick(float deltaTime) { }

    /// <summary>Its tint.</summary>
    public virtual Colour GetSelfColor() => StandIn.Answer("The tint of visuals", Colour.White);
}
