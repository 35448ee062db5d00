/*
 * Opens UI templates through the prefab pool, lets three careless users spoil and return each,
 * then holds the next copy against a newly made one, by its members and by its picture. A Shelf
 * takes the resource loader's place and hands the pool copies of the template set on it. Loader
 * and pool node are static, so they are swapped for the length of the test and put back in the
 * finally block. Differences gather in one dictionary, which Tell turns into a single failure at
 * the end.
 */
using System.Numerics;
using System.Reflection;
using Client.Content;
using Client.Stage;
using Client.UI;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;
using UIAnimation;
using Vexmoor.Base;
using Kind = Client.Content.UT_PrefabPoolManager.PrefabType;

namespace Client.Tests;

public sealed partial class UsedAgainTests {
    const int Users = 3;

    /// <summary>Copies of whatever template it is told.</summary>
    public class Shelf : DispatchProxy {
        readonly Dictionary<long, SceneObject> copies = [];

        public ObjectTemplate? Template { get; set; }

        protected override object? Invoke(MethodInfo? method, object?[]? arguments) {
            switch (method!.Name) {
                // Answers at once: the callback runs before the id is returned. An unloaded copy
                // keeps its entry, so the count only grows and no id is given out twice. The first
                // argument is not looked at; Template decides what is copied.
                case nameof(IResourceLoad.PoolLoadUObjectAsync):
                    long id = copies.Count + 1;
                    copies.Add(id, Template!.Root.CopyForReuse(startInactive: !(bool)arguments![2]!));
                    ((Action<long>)arguments[1]!)(id);
                    return id;
                case nameof(IResourceLoad.Renumber): return arguments![0];
                case nameof(IResourceLoad.IsCurrent): return true;
                case nameof(IResourceLoad.GetIDObject): return copies[(long)arguments![0]!];
                case nameof(IResourceLoad.UnLoadUObjectByID): copies[(long)arguments![0]!].DestroyNow(); break;
            }
            return null;
        }
    }

    [Fact]
    public void Panels_look_the_same_each_time_they_open() {
        run.Open(AppMode.OffScreen);
        var loader = DispatchProxy.Create<IResourceLoad, Shelf>();
        var (loaderBefore, nodeBefore) = (CoreSetting.m_kResourceLoader, CoreSetting.m_kPoolNode);
        (CoreSetting.m_kResourceLoader, CoreSetting.m_kPoolNode) = (loader, new SceneObject("idle") { Active = false }.Transform);
        var pool = new SceneObject("pool").Add<UT_PrefabPoolManager>();
        pool.Init();
        Canvas[] screens = [.. Enumerable.Range(0, 2).Select(static _ => new SceneObject("screen").Add<Canvas>())];
        foreach (var screen in screens) screen.ReferenceSize = new(1920, 1080);
        var left = new SortedDictionary<string, string>();
        int count = 0;
        try {
            foreach (var (name, template) in Templates()) {
                count++;
                ((Shelf)(object)loader).Template = template;
                long last = 0;
                // Each round gives the copy back with false, so that the next Open can get it
                // again. The waits let the opening, and then what Use has started, play on for 30
                // frames.
                for (int user = 0; user < Users; user++) {
                    (var panel, last) = Open(name, screens[0]);
                    Wait();
                    Use(panel);
                    Wait();
                    pool.DeallocByID(Kind.PT_UI, last, false);
                }
                var (used, id) = Open(name, screens[0]);
                // With another id the pool would have brought a new copy, and the comparison would
                // prove nothing about reuse.
                Assert.True(id == last, $"{name} doesn't come back");
                // Made past the pool, on the other screen, and woken only once its pose is set.
                // One Wait then serves both, so that neither is compared in the middle of its
                // opening.
                var fresh = template.Instantiate(screens[1].Transform, startInactive: true);
                fresh.Transform.SetLocalPose(default, Quaternion.Identity);
                fresh.Active = true;
                Wait();
                new Comparison(left).Compare(used, fresh);
                // Shows one screen at a time and draws a single frame with a time step of 0, so
                // that nothing moves on between the two pictures.
                var pictures = screens.Select((_, shown) => {
                    for (int i = 0; i < screens.Length; i++) screens[i].Enabled = i == shown;
                    App.RunFrames(1, 0);
                    return Texture2D.CopyOf(RenderTexture.Screen);
                }).ToArray();
                if (!pictures[0].Pixels.Span.SequenceEqual(pictures[1].Pixels.Span)) left.TryAdd($"the picture of {name}", "another one");
                foreach (var screen in screens) screen.Enabled = true;
                foreach (var picture in pictures) picture.DestroyNow();
                pool.DeallocByID(Kind.PT_UI, id, true);
                fresh.DestroyNow();
            }
        } finally { (CoreSetting.m_kResourceLoader, CoreSetting.m_kPoolNode) = (loaderBefore, nodeBefore); }
        // If the search found nothing, the loop would pass without having compared anything.
        Assert.True(count > 45, $"only {count} templates were found");
        Tell(left);

        (SceneObject, long) Open(string name, Canvas on) {
            (SceneObject?, long) got = default;
            // The copy comes through the callback, at the latest during UpdateLogic; if there is
            // none by then, the exception names the template.
            pool.AllocAsyncToSceneNode(Kind.PT_UI, name, (copy, id) => got = (copy, id), on.Transform);
            pool.UpdateLogic();
            return (got.Item1 ?? throw new InvalidOperationException(name), got.Item2);
        }

        static void Wait() => App.RunFrames(30, 0.1f);
    }

    static IEnumerable<(string Name, ObjectTemplate Template)> Templates() =>
        from bundle in ((List<Bundle>)typeof(Bundle).GetField("builtIn", BindingFlags.Static | BindingFlags.NonPublic)!.GetValue(null)!)
            .Concat(Bundle.All.Where(static bundle => bundle.Name is "ui" or "showcase"))
        from asset in bundle.LoadAll(typeof(ObjectTemplate))
        where ((ObjectTemplate)asset).Root.Get<CA_CameraAnim>() == null        // its user says when it begins, and where
        select ($"{bundle.Name}/{asset.Name}", (ObjectTemplate)asset);

    // Plays all animations, turns the pages, and leaves things behind.
    static void Use(SceneObject panel) {
        foreach (var trigger in panel.GetAllBelow<UIAnimationCommonTrigger>(true))
            foreach (var type in Enum.GetValues<CommonTriggerType>()) trigger.PlayAll(type);
        foreach (var animator in panel.GetAllBelow<UIAnimator>(true)) animator.Play(true);
        App.RunFrames(2, 0.1f);
        var parts = panel.GetAllBelow<Transform>(true);
        // Turns each part's own switch over, so that hidden pages open and open ones close; the
        // first part is left as it is.
        foreach (var part in parts.Skip(1)) part.SceneObject.Active = !part.SceneObject.Active;
        App.RunFrames(2, 0.1f);
        foreach (var part in parts.OfType<UIRect>()) {
            if (!part.Alive()) continue;
            if (part.SceneObject.Get<UIGroup>() == null) part.SceneObject.Add<UIGroup>().Alpha = 0.5f;
            new SceneObject("mine", part).Add<Image>();
        }
    }
}
