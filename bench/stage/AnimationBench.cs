/*
 * Measures the animation jobs with 500 figures that share one generated skeleton and clip. After a
 * few frames have set the figures up, the bench drives the updater directly: a whole round through
 * the job system, then the same three jobs called one after another on this thread, then a round
 * with the figures marked as unseen. In between, real frames show how much time the main thread
 * gives. See resets the proxies before a series of rounds, because their marks decide whether a
 * figure is posed.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Native;
using Engine.Scenes;
using Format;
using Stage.Tests.Animation;
using Vexmoor.DOTSAnimation;

namespace Bench;

/// <summary>Figures that jobs move.</summary>
public static unsafe class AnimationBench {
    const int Figures = 500, Bones = 60, Limb = 6, Keys = 9;
    const double Frame = 1 / 60.0;

    [Bench("figures/jobs",
        "500 figures with 60 bones: a round of the jobs beside the same steps in one plain loop, the main thread's part, and figures out of sight",
        NeedsPictures = true)]
    public static void Run(BenchReport report) {
        App.Start(new AppOptions {
            Mode = AppMode.OffScreen, Width = 640, Height = 360, PersistentFolder = Directory.CreateTempSubdirectory("bench").FullName,
        });
        try {
            using var files = new Files();
            (files.All["many.vskf"], files.All["many.vacf"]) = (Skeleton(), Clip());
            for (int i = 0; i < Figures; i++) {
                var animator = files.Part("many.vskf");
                animator.Play("many.vacf");
                // Figures start at different points of the clip of one second: number 10 begins at
                // 3.7 % 1 = 0.7.
                animator.SetTime(i * 0.37f % 1);
            }
            App.RunFrames(5);
            var manager = DOTSAnimationManager.Instance!;
            var updater = manager.Updater;
            // The picture's number stands still here: whoever was posed in it would count as posed for good.
            void See(bool isSeen) {
                foreach (var proxy in updater.Proxies) {
                    // Far ahead of or behind any picture number reached here. Half of the range
                    // leaves room to subtract such a number without overflow.
                    proxy.Data->SeenAt = isSeen ? int.MaxValue / 2 : int.MinValue / 2;
                    proxy.Data->PosedAt = -1;
                }
            }
            // The update only starts the jobs; the wait belongs to the round, or the time would
            // leave out their work.
            void Round() { updater.Update((float)Frame); updater.CompleteUpdate(); }
            using var all = new NativeArray<nint>(Figures);
            // The jobs take an array of pointers to proxy data, so it lies in native memory. It is
            // gathered once, outside the timing, and holds good as long as no figure is added or
            // removed.
            for (int i = 0; i < Figures; i++) all[i] = (nint)updater.Proxies[i].Data;
            var texture = manager.SkinMatrices;
            void Loop() {
                var proxies = (ProxyData**)all.Pointer;
                var state = new ProxyAnimationStateJob { Proxies = proxies, DeltaTime = (float)Frame, Frame = Time.Frame };
                var curves = new ProxyAnimationCurveWholeProxyJob { Proxies = proxies, Frame = Time.Frame };
                var bones = new ProxyBoneMatrixJob {
                    Proxies = proxies, Pixels = texture.Pixels, Frame = Time.Frame,
                    TextureWidth = texture.Texture.Width, GroupHeight = texture.GroupHeight,
                };
                // Each figure goes through all three steps before the next one begins. The order
                // is fixed, since curves need the state's time and the matrices need the bones
                // that the curves have moved.
                for (int i = 0; i < Figures; i++) { state.Run(i); curves.Run(i); bones.Run(i); }
            }
            See(true);
            double seen = report.Time(Round);
            report.Line($"a round takes {BenchReport.Text(seen)}, {seen / Frame:P1} of a frame at 60 pictures a second");
            // Run right after See(true), so both sides pose all figures.
            report.Compare("500 figures", Round, "one plain loop", Loop, () => updater.Proxies[7].BoneCount);
            report.Allocated("a round", Round);
            // The least of 300 frames is taken, as disturbances from outside can only make a frame
            // longer.
            double least = double.MaxValue;
            for (int i = 0; i < 300; i++) {
                App.RunFrames(1);
                least = Math.Min(least, manager.MainThreadSeconds);
            }
            report.Line($"the main thread gives {BenchReport.Text(least)} to a frame");
            See(false);
            double hidden = report.Time(Round);
            report.Line($"out of sight a round takes {BenchReport.Text(hidden)}, {hidden / seen:P0} of that");
        } finally { App.Stop(); }
    }

    // Ten limbs of six bones.
    static byte[] Skeleton() {
        static Matrix4 Up(float height) => Matrix4.Pose(new(0, height, 0), Quaternion.Identity, Vector3.One);
        var all = Enumerable.Range(0, Bones);
        // Bone 8 is the third of its limb: its parent is 7, it stands 0.2 above it and 0.4 above
        // the root, and its bind pose of -0.4 undoes just that. Each sixth bone has parent -1 and
        // begins a new limb. Parents have lower numbers than their children, so counting upwards
        // is a valid update order.
        return DataFileWriter.Write(new Format.Skeleton.Source {
            boneNames = [.. all.Select(Name)],
            parentboneIDs = [.. all.Select(static b => b % Limb == 0 ? -1 : b - 1)],
            bindPose = [.. all.Select(static b => Up(-0.2f * (b % Limb)))],
            initLocalMatrix = [.. all.Select(static b => Up(b % Limb == 0 ? 0 : 0.2f))], bindPointIDs = [], BoneUpdateOrder = [.. all], BoneNameOrder = [.. all]
        });
    }

    // Every bone turns.
    static byte[] Clip() => DataFileWriter.Write(new AnimationClipInfo.Source {
        boneNames = [.. Enumerable.Range(0, Bones).Select(Name)],
        time = 1, clipName = "",
        curves = [.. Enumerable.Range(0, Bones).Select(static bone => new BoneAnimationCurve.Source {
            quaternionCurve = [.. Enumerable.Range(0, 4).Select(part => new AnimationCurveInfo.Source {
                xyzw = part,
                keys = [.. Enumerable.Range(0, Keys).Select(key => new KeyframeInfo.Source {
                    time = key / (Keys - 1f),
                    value = Quaternion.Euler(0, bone, 20 * MathF.Sin(key * MathF.Tau / (Keys - 1)))[part],
                })]
            })]
        })]
    });

    /// <summary>
    /// Skeleton and clip both take their names from here, so that the curves find their bones.
    /// </summary>
    static string Name(int bone) => $"BONE{bone:00}";
}
