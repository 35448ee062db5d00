using Engine.Assets;

namespace Engine.Graphics;

/// <summary>A shader with the keywords that it will be drawn with, those of the engine among them.</summary>
[Stored]
public sealed partial class ShaderVariant {
    /// <summary>The shader.</summary>
    public Shader? Shader;
    /// <summary>What is on.</summary>
    public string[] Keywords = [];
    /// <summary>The names of the passes that are needed; without any, all are.</summary>
    public string[] Passes = [];
    /// <summary>The machines that draw with it.</summary>
    public ShaderUse Use;

    internal bool IsUsed => Use == ShaderUse.Always || (Use == ShaderUse.Spared) == Gpu.SaveWork;
}

/// <summary>On which machines a form of a shader is drawn with: a driver takes a megabyte for each.</summary>
public enum ShaderUse {
    /// <summary>On all.</summary>
    Always,
    /// <summary>Where the picture is drawn in full.</summary>
    Full,
    /// <summary>Where <see cref="Gpu.SaveWork"/> is set.</summary>
    Spared,
}

/// <summary>
/// Forms of shaders that will be needed, to be made before the first picture that shows them. The content builder writes one, "Shader/WarmUp",
/// for all that the content draws.
/// </summary>
public sealed partial class ShaderVariants : Asset {
    /// <summary>Those that the game needs first come first.</summary>
    [Stored] public List<ShaderVariant> Variants { get; set; } = [];
    /// <summary>What will calculate on the GPU, with all its kernels.</summary>
    [Stored] public List<ComputeProgram> Programs { get; set; } = [];

    /// <summary>
    /// Makes them beside the frames, on threads of the driver or a few in each frame, and keeps them on disk for this and later runs. What is there already
    /// takes no time. At leisure: only while nothing else loads, for what is loaded brings its own shaders.
    /// </summary>
    public Operation Prepare(bool atLeisure = false) => new Work(this, atLeisure);

    /// <summary>Begins with all of them at once, beside the frames, and has them at hand: for pictures that come within seconds.</summary>
    public Operation Expect() => new Work(this, false, isSoon: true);

    /// <summary>
    /// Prepares, at leisure, a list that came with the content. It is read only then, with all its shaders. Brings the list;
    /// none when there is nothing to prepare.
    /// </summary>
    public static Operation<ShaderVariants> PrepareAtLeisure(string name) => new Later(name);

    sealed class Later : Operation<ShaderVariants> {
        readonly string name;
        Operation<Asset>? load;
        Operation? work;

        public Later(string name) {
            this.name = name;
            Begin();
        }

        public override float Progress => work?.Progress ?? 0;

        protected override bool Advance(bool wait) {
            if (work == null && load == null) {
                if (GlContext.Current is not { } context || !ProgramCache.IsPossible(context)) return true;
                if (!wait && !LoadTime.IsQuiet) return false;
                if ((load = LoadBuiltIn<ShaderVariants>(name)) == null) return true;
            }
            if (wait) load!.Finish();
            if (work == null) {
                if (!load!.IsDone) return false;
                if (load.Result is not ShaderVariants wanted) return true;
                work = wanted.Prepare(atLeisure: true);
            }
            if (wait) work.Finish();
            if (work.IsDone) Result = load!.Result as ShaderVariants;
            return work.IsDone;
        }
    }

    sealed class Work : Operation {
        readonly List<(ProgramSet Programs, int Pass, ulong Keywords)> waiting = [];
        readonly bool atLeisure, isSoon;
        readonly int all;

        public Work(ShaderVariants wanted, bool atLeisure, bool isSoon = false) {
            (this.atLeisure, this.isSoon) = (atLeisure, isSoon);
            foreach (var v in wanted.Variants) {
                if (!v.Shader.Alive() || !v.IsUsed) continue;
                ulong keywords = v.Shader.File.KeywordBits([.. v.Keywords]);
                for (int pass = 0; pass < v.Shader.PassCount; pass++)
                    if (v.Passes.Length == 0 || v.Passes.Contains(v.Shader.File.Passes[pass].Name))
                        waiting.Add((v.Shader.Programs, pass, v.Shader.File.KeywordsOf(pass, keywords)));
            }
            foreach (var p in wanted.Programs)
                if (p.Alive())
                    for (int kernel = 0; kernel < p.File.Kernels.Count; kernel++) waiting.Add((p.Programs, kernel, 0));
            all = waiting.Count;
            if (isSoon && GlContext.Current is { Maker: not null } context) ExpectAll(context, LoadTime.Endless);
            Begin();
        }

        public override float Progress => IsDone || all == 0 ? 1 : 1 - (float)waiting.Count / all;

        protected override bool Advance(bool wait) {
            if (GlContext.Current is not { } context) return true;
            if (atLeisure && !ProgramCache.IsPossible(context)) return true;        // they would all stay in memory, also those that nobody draws with
            if (atLeisure && !wait && !LoadTime.IsQuiet) return false;
            if (isSoon && wait) foreach (var (programs, pass, keywords) in waiting) programs.Find(context, pass, keywords);
            if (isSoon) return wait || LoadTime.Run(false, time => ExpectAll(context, time));
            return LoadTime.Run(wait, time => {
                if (atLeisure && !wait) return AdvanceOne(context, time);
                waiting.RemoveAll(one => one.Programs.Keep(context, one.Pass, one.Keywords, time));
                if (!time.IsEndless) return waiting.Count == 0;
                foreach (var (programs, pass, keywords) in waiting) programs.Keep(context, pass, keywords, time, wait);
                return true;
            }, atLeisure);
        }

        bool ExpectAll(GlContext context, LoadTime time) {
            waiting.RemoveAll(one => one.Programs.Expect(context, one.Pass, one.Keywords, time));
            return waiting.Count == 0;
        }

        // Whatever is needed meanwhile then stands behind a single one at most.
        bool AdvanceOne(GlContext context, LoadTime time) {
            while (waiting is [var (programs, pass, keywords), ..] && programs.Keep(context, pass, keywords, time)) waiting.RemoveAt(0);
            return waiting.Count == 0;
        }
    }
}
