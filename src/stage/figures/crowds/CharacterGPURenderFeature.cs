/*
 * Adds one pass for each part type, in the order of the list, if there are people and the view
 * sees the world and their common box. Each pass then fetches the batches of its part and draws
 * them with as many instances as Choose returns.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using PartType = Client.Stage.CharacterAnimationEnum.CharacterPartType;

namespace Client.Stage;

/// <summary>Draws all flat people, part after part.</summary>
[Stored]
public sealed partial class CharacterGPURenderFeature : RenderFeature {
    readonly List<PartPass> passes = [
        new(PartType.Body), new(PartType.Dress), new(PartType.Head), new(PartType.Weapon), new(PartType.Wing), new(PartType.Trail),
    ];

    public CharacterGPURenderFeature() => (Name, Position) = ("CharacterGPU", PassPosition.AfterOpaque);

    protected override void AddPasses(RenderView view) {
        if (CharacterGpuManager.Instance.EntityCount == 0 || !view.SeesWorld() || !view.Sees(CharacterGpuManager.Instance.Box)) return;
        foreach (var pass in passes) {
            // Copied each time, so that a changed Position of the feature reaches its passes.
            pass.Position = Position;
            view.Add(pass);
        }
    }

    sealed class PartPass(PartType part) : RenderPass {
        readonly Vector4[] planes = new Vector4[6];

        protected override void Draw(RenderView view, CommandList commands) {
            if (CharacterGpuManager.Instance.InitCharacterGpuRenderInfo((int)part) is not { } batches) return;
            view.Camera.GetPlanes(planes);
            foreach (var batch in batches) {
                if (batch.Count == 0 || !batch.Mesh.Alive() || !batch.Material.Alive()) continue;
                // Choose runs before the draw is recorded, so the order of instances that it may
                // write to the same commands comes first.
                commands.DrawMany(batch.Mesh, batch.Choose(planes, view.Camera.Transform.Position, commands), batch.Material);
            }
        }
    }
}
