using Engine;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>Blurs a picture that was taken: down through smaller ones, and up again.</summary>
public sealed class DualKawaseBlurPass(Material material) {
    const int Iteration_Max_Num = 6;

    static readonly ValueName offset = "_Offset";

    readonly List<RenderTexture> levels = new(Iteration_Max_Num);

    /// <summary>How many smaller pictures there are, and how much smaller each is than the one before.</summary>
    public int iteration = 3;
    public float sampleDown = 2;

    public void Render(RenderTexture source, float blurRadius) {
        if (!material.Alive() || !source.Alive()) return;
        material.SetFloat(offset, blurRadius);
        var commands = CommandList.Now;
        var (from, width, height) = ((Texture)source, source.Width, source.Height);
        for (int i = 0; i < Math.Clamp(iteration, 1, Iteration_Max_Num); i++) {
            (width, height) = (Math.Max(1, (int)(width / sampleDown)), Math.Max(1, (int)(height / sampleDown)));
            levels.Add(RenderTexture.Rent(width, height));
            commands.Blit(from, levels[i], material);
            from = levels[i];
        }
        for (int i = levels.Count - 2; i >= 0; i--) {
            commands.Blit(from, levels[i], material, 1);
            from = levels[i];
        }
        commands.Blit(from, source, material, 1);
        foreach (var level in levels) level.Return();
        levels.Clear();
    }
}
