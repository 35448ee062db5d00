using Engine.Assets;

namespace Engine.Graphics;

/// <summary>A shader with the keywords that it will be drawn with, those of the engine among them.</summary>
[Stored]
public sealed partial class ShaderVariant {
    /// <summary>The shader, with all its passes.</summary>
    public Shader? Shader;
    /// <summary>What is on.</summary>
    public string[] Keywords = [];
}

/// <summary>Forms of shaders that will be needed, to be made before the first picture that shows them. The content builder writes one, "Shader/WarmUp", for all that the content draws.</summary>
public sealed partial class ShaderVariants : Asset {
    /// <summary>Those that the game needs first come first.</summary>
    [Stored] public List<ShaderVariant> Variants { get; set; } = [];
    /// <summary>What will calculate on the GPU, with all its kernels.</summary>
    [Stored] public List<ComputeProgram> Programs { get; set; } = [];

    /// <summary>Makes them beside the frames, on threads of the driver or a few in each frame. What is there already takes no time.</summary>
    public Operation Prepare() => new Work(Variants, Programs);

    sealed class Work : Operation {
        readonly List<(ProgramSet Programs, int Pass, ulong Keywords)> waiting = [];
        readonly int all;

        public Work(List<ShaderVariant> variants, List<ComputeProgram> programs) {
            foreach (var v in variants) {
                if (!v.Shader.Alive()) continue;
                ulong keywords = v.Shader.File.KeywordBits([.. v.Keywords]);
                for (int pass = 0; pass < v.Shader.PassCount; pass++) waiting.Add((v.Shader.Programs, pass, keywords));
            }
            foreach (var p in programs) if (p.Alive()) for (int kernel = 0; kernel < p.File.Kernels.Count; kernel++) waiting.Add((p.Programs, kernel, 0));
            all = waiting.Count;
            Begin();
        }

        public override float Progress => IsDone || all == 0 ? 1 : 1 - (float)waiting.Count / all;

        protected override bool Advance(bool wait) {
            if (GlContext.Current is not { } context) return true;
            return LoadTime.Run(wait, time => {
                waiting.RemoveAll(one => one.Programs.Expect(context, one.Pass, one.Keywords, time));
                if (!time.IsEndless) return waiting.Count == 0;
                foreach (var (programs, pass, keywords) in waiting) programs.Find(context, pass, keywords);
                return true;
            });
        }
    }
}
