/*
 * Stands in for the resource system: it keeps files in memory by name, lends native copies of
 * them, and answers requests at once or when a test calls Deliver. It also builds the skeletons
 * and clips that the tests play, makes parts, and reads back their drawn matrices. Creating it
 * installs it in ResMgr and starts the animation manager; Dispose undoes both. Lent rises with
 * each copy handed out and falls with each one returned, so it shows leaks.
 */
using System.Numerics;
using System.Text;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Native;
using Engine.Scenes;
using Format;
using Vexmoor;
using Vexmoor.Base;
using Vexmoor.DOTSAnimation;

namespace Stage.Tests.Animation;

/// <summary>Files that arrive when a test says so; until then everybody waits for them.</summary>
sealed unsafe class Files : IVexaResManagerImpl, IDisposable {
    public readonly Dictionary<string, byte[]> All = [];
    /// <summary>
    /// Requests not answered yet, in the order they came; several may have the same name.
    /// </summary>
    readonly List<(string Name, Action<UnmanagedDataView>? Done)> waiting = [];

    /// <summary>What is asked for comes at once.</summary>
    public bool AreHere = true;

    /// <summary>Memory that was lent and hasn't come back.</summary>
    public int Lent { get; private set; }

    public Files() {
        // Must come before the manager is started, so that its loads come here.
        ResMgr.Instance.Init(this);
        All["arm.vskf"] = Bones("Hand", "Arm", "Grip");
        All["raise.vacf"] = Clip(2, 90, "arm");         // case doesn't matter
        All["wave.vacf"] = Clip(1, 30, "Arm");
        DOTSAnimationManagerSettings.Instance.UpdateFrequencyForTest = 0;
        DOTSAnimationManager.Initialize();
    }

    /// <summary>Each bone a metre above the one before it in "Arm, Hand, Grip"; the last one carries a node.</summary>
    public static byte[] Bones(params string[] names) {
        string[] chain = ["Arm", "Hand", "Grip"];
        // The index of a bone's parent within names, or -1 for a root. With "Hand", "Arm", "Grip":
        // the hand gives 1, the grip 0 and the arm -1.
        int Above(string name) => Array.IndexOf(chain, name) is > 0 and var at ? Array.IndexOf(names, chain[at - 1]) : -1;
        static Matrix4 Up(float height) => Matrix4.Pose(new(0, height, 0), Quaternion.Identity, Vector3.One);
        // The bind pose undoes a bone's height in the model, so the grip gets -2, while its local
        // matrix is just 1 above its parent. The update order puts parents first, [1, 0, 2] for
        // "Hand", "Arm", "Grip"; the name order is ordinal, [1, 2, 0].
        return DataFileWriter.Write(new Skeleton.Source {
            boneNames = [.. names], parentboneIDs = [.. names.Select(Above)], bindPose = [.. names.Select(n => Up(-Array.IndexOf(chain, n)))],
            initLocalMatrix = [.. names.Select(n => Up(Above(n) < 0 ? 0 : 1))], bindPointIDs = [names.Length - 1],
            BoneUpdateOrder = [.. Enumerable.Range(0, names.Length).OrderBy(i => Array.IndexOf(chain, names[i]))],
            BoneNameOrder = [.. Enumerable.Range(0, names.Length).OrderBy(i => names[i], StringComparer.Ordinal)]
        });
    }

    /// <summary>Turns a bone about Z, evenly from 0 to so many degrees.</summary>
    public static byte[] Clip(float seconds, float degrees, string bone) {
        // 17 keys, the last one at the end of the clip. For 90 degrees in 2 seconds they are 5.625
        // degrees and 0.125 seconds apart.
        const int steps = 16;
        Quaternion At(int i) => Quaternion.Euler(0, 0, degrees * i / steps);
        // The slope of one quaternion component through the two neighbouring keys. At either end
        // the missing neighbour is replaced by the key itself, so the span is one step instead of
        // two.
        float Slope(int i, int part) {
            int before = Math.Max(i - 1, 0), after = Math.Min(i + 1, steps);
            return (At(after)[part] - At(before)[part]) / ((after - before) * seconds / steps);
        }
        KeyframeInfo.Source Key(int i, int part) => new() {
            time = seconds * i / steps, value = At(i)[part], inTangent = Slope(i, part), outTangent = Slope(i, part),
        };
        // A curve for one component, 0 to 3 for x, y, z and w; a rotation needs all four.
        AnimationCurveInfo.Source CurveOf(int part) => new() {
            xyzw = part, keys = [.. Enumerable.Range(0, steps + 1).Select(i => Key(i, part))],
        };
        return DataFileWriter.Write(new AnimationClipInfo.Source {
            boneNames = [bone], time = seconds, clipName = "",
            curves = [new() { quaternionCurve = [.. Enumerable.Range(0, 4).Select(CurveOf)] }],
        });
    }

    /// <summary>The same without a length: a single key.</summary>
    public static byte[] Pose(float degrees, string bone) => DataFileWriter.Write(new AnimationClipInfo.Source {
        boneNames = [bone], clipName = "", curves = [new() { quaternionCurve = [.. Enumerable.Range(0, 4).Select(part => new AnimationCurveInfo.Source {
            xyzw = part, keys = [new() { value = Quaternion.Euler(0, 0, degrees)[part] }]
        })] }]
    });

    /// <summary>Damaged: one of its texts leads out of it.</summary>
    public static byte[] WithEndlessText(byte[] file, string text) {
        byte[] damaged = [.. file];
        // Finds the first place of the text in UTF-16 and overwrites the 4-byte length before it
        // with 16384. The text must occur in the same case, or the negative index makes AsSpan
        // throw.
        BitConverter.TryWriteBytes(damaged.AsSpan(damaged.AsSpan().IndexOf(Encoding.Unicode.GetBytes(text)) - sizeof(int)), 1 << 14);
        return damaged;
    }

    /// <summary>A part with its bones.</summary>
    public DOTSAnimator Part(string skeleton = "arm.vskf", Dictionary<string, Transform>? nodes = null) {
        var animator = new DOTSAnimator(new SceneObject("part").Add<MeshRenderer>(), "part");
        // The nodes are bound in the callback because the bones have to be there first. When files
        // are held back, that happens during Deliver.
        animator.InitAnimatorAsync(skeleton, isThere => { if (isThere && nodes != null) animator.SetBoneMap(nodes); });
        return animator;
    }

    /// <summary>What the shaders read of a bone: its place and its turn about Z in degrees.</summary>
    public static (Vector3 Place, float Degrees) Drawn(DOTSAnimator animator, int bone) {
        var texture = DOTSAnimationManager.Instance!.SkinMatrices;
        int matrix = animator.Proxy!.Data->SkinMatricesOffset + bone;
        // The three rows of a matrix lie side by side: W holds the shift, and the X of the first
        // two rows are cosine and sine of the turn. The part needs a proxy.
        var rows = texture.Pixels + SkinMatricesTextureLayout.ComputePixelIndex(matrix, texture.Texture.Width, texture.GroupHeight);
        return (new(rows[0].W, rows[1].W, rows[2].W), MathF.Atan2(rows[1].X, rows[0].X) * 180 / MathF.PI);
    }

    public void Deliver(string name) {
        // Works on a snapshot, since callbacks may ask for more files. Each request is removed
        // before it is answered, so it can't be answered twice.
        foreach (var request in waiting.Where(r => r.Name == name).ToArray()) {
            waiting.Remove(request);
            // With no callback, View isn't called either, so nothing is lent that nobody could
            // return.
            request.Done?.Invoke(View(name));
        }
    }

    UnmanagedDataView View(string name) {
        // An unknown name gives the empty view, which is how a test lets a load fail. It isn't
        // counted as lent.
        if (!All.TryGetValue(name, out byte[]? bytes)) return UnmanagedDataView.NullValue;
        var memory = NativeHeap.Allocate(bytes.Length, clear: false);
        bytes.CopyTo(new Span<byte>(memory, bytes.Length));
        Lent++;
        return new((nint)memory, bytes.Length);
    }

    public IVexaResHandle CreateUnmanagedDataViewAsync(string name, Action<UnmanagedDataView>? callback) {
        waiting.Add((name, callback));
        // The request is queued first, so both modes take the same path. When files are here, the
        // callback runs before the caller has its handle.
        if (AreHere) Deliver(name);
        return new VexaResHandleImpl(name);
    }

    public void DestroyUnmanagedDataView(ref UnmanagedDataView view) {
        // Expects a view that View has lent, once: it frees the memory, empties the caller's view
        // and lowers the count.
        NativeHeap.Free((void*)view.pointer);
        (view, Lent) = (default, Lent - 1);
    }

    public IVexaResHandle CreateAssetAsync(string path, Action<IVexaResHandle>? callback, EVexaResType type) => throw new NotSupportedException();
    public UnmanagedDataView CreateUnmanagedDataView(string name) => View(name);
    public IVexaResLoader CreateLoader(string name) => throw new NotSupportedException();

    public void Dispose() {
        // The manager goes first, while its views can still be returned here. It may be gone
        // already if a test released it.
        DOTSAnimationManager.Instance?.Release();
        ResMgr.Instance.Init(null);
    }
}
