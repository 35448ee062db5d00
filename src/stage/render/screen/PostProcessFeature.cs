using Engine;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>
/// Post-processing, for cameras that want it: bloom, colour grading by a table, a darker rim. Where work is saved there is no bloom.
/// Two materials say how; the look of a scene gives its own.
/// </summary>
[Stored]
public sealed partial class PostProcessFeature : RenderFeature {
    const int MostLevels = 7, LutSide = 32, Final = 0, Bright = 1, Down = 2, Up = 3;

    static readonly ValueName
        bloomOn = "BLOOM_ON", iterations = "_BloomMaxIterations", saves = "_HighPerformance",
        bloomTexture = "_BloomTex", lutTexture = "_Lut", isDirty = "_IsDirty";

    /// <summary>What pictures have while no scene says otherwise.</summary>
    public Material? PostEffect, Lut;

    readonly RenderTexture[] levels = new RenderTexture[MostLevels];
    Material? ownPostEffect, ownLut, filledBy;
    RenderTexture? table;

    public PostProcessFeature() => (Name, Position) = ("PostProcess", 590);

    /// <summary>The materials of a scene's look; none: those of the feature.</summary>
    public void SetMaterials(Material? postEffect, Material? lut) => (ownPostEffect, ownLut) = (postEffect, lut);

    protected override void OnDestroyed() {
        table?.DestroyNow();
        (table, filledBy, ownPostEffect, ownLut) = (null, null, null, null);
    }

    protected override void AddPasses(RenderView view) { if (view.Camera.PostProcessing) view.Add(this); }

    protected override void Draw(RenderView view, CommandList commands) {
        var material = ownPostEffect.Alive() ? ownPostEffect : PostEffect;
        if (!material.Alive()) return;
        var lut = ownLut.Alive() ? ownLut : Lut;
        if (lut.Alive()) FillTable(lut, commands);
        material.SetTexture(lutTexture, lut.Alive() ? table : null);
        material.SetKeyword("GRADED", lut.Alive());

        var picture = view.Picture;
        int count = material.GetInt(bloomOn) != 0 && !Gpu.SaveWork ? Spill(picture, material, commands) : 0;
        material.SetTexture(bloomTexture, count > 0 ? levels[0] : null);
        picture.Redraw(commands, material, Final);
        for (int i = 0; i < count; i++) levels[i].Return();
    }

    /// <summary>Each level is half as large as the one before; on the way back each takes up the smaller ones.</summary>
    int Spill(RenderTexture picture, Material material, CommandList commands) {
        int shift = material.GetInt(saves) != 0 ? 3 : 2, count = 0;
        var source = picture;
        for (; count < Math.Clamp(material.GetInt(iterations), 1, MostLevels); count++, shift++) {
            int width = picture.Width >> shift, height = picture.Height >> shift;
            if (Math.Min(width, height) < 4) break;
            levels[count] = RenderTexture.Rent(width, height, TextureFormat.Rgba16Float);
            commands.Blit(source, levels[count], material, count == 0 ? Bright : Down);
            source = levels[count];
        }
        for (int i = count - 2; i >= 0; i--) commands.Blit(levels[i + 1], levels[i], material, Up);
        return count;
    }

    /// <summary>Only when its material has changed.</summary>
    void FillTable(Material lut, CommandList commands) {
        if (table.Alive() && filledBy == lut && lut.GetInt(isDirty) == 0) return;
        if (!table.Alive()) table = new(LutSide * LutSide, LutSide, linear: true) { Name = "Colours" };
        commands.Blit(null, table, lut);
        lut.SetInt(isDirty, 0);
        filledBy = lut;
    }
}
