using Client.Content;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;
using ZkAsset;

namespace Client.UI;

/// <summary>Shows all sprites of an atlas on its image, one after another, again and again.</summary>
public sealed partial class LC_PlayAllAtlas : Component {
    const float Shortest = 0.01f, Longest = 100000;

    /// <summary>Seconds for each.</summary>
    [Stored] public float playSpriteDuration = 0.1f;

    // Those with an atlas on a closed panel. One that is destroyed before it opens gets no last callback.
    static readonly PerRun<List<LC_PlayAllAtlas>> waiting = new(static () => []);

    Sprite[] spritesInAtlas = [];
    Sprite? lastImgSprite;
    int playSpritesIndex = -1, request;
    double lastRfreshTime;
    ResHandle? altasHandler;

    // Also on a panel that was never open.
    Image? myImg => field.Alive() ? field : field = SceneObject.Get<Image>();

    protected override void OnCreated() => SetDuration(playSpriteDuration);

    protected override void OnUpdate() { if (Time.Game - lastRfreshTime >= playSpriteDuration) SwitchNextSprite(); }

    protected override void OnDisabled() => ReturnResHandle();

    /// <summary>Loads an atlas and plays it. Tells how many sprites it has.</summary>
    public void SetAtlas(string name, Action<int>? onLoadEndCB) {
        ReturnResHandle();
        int mine = ++request;
        NewResourceManager.Instance.AsyncLoadAsset(name, LoadType.SpriteAtlas, handle => {
            if (mine != request || !this.Alive()) {     // another one was asked for, or none
                handle.Dispose();
                return;
            }
            altasHandler = handle;
            if (!EnabledInTree) waiting.Value.Add(this);
            spritesInAtlas = handle.GetAllSprites() ?? [];
            Array.Sort(spritesInAtlas, new AtlasNameComparer());
            (playSpritesIndex, lastImgSprite) = (0, myImg?.Sprite);
            SwitchNextSprite();
            onLoadEndCB.Tell(spritesInAtlas.Length);
        });
    }

    public void SetDuration(float duration) => playSpriteDuration = Math.Clamp(duration, Shortest, Longest);

    /// <summary>Ends it: the image shows again what it did before.</summary>
    public void ReturnResHandle() {
        request++;
        if (altasHandler == null) return;
        altasHandler.ReleaseAllSprite();
        if (myImg.Alive()) myImg.Sprite = lastImgSprite.Alive() ? lastImgSprite : null;            // those of the atlas go with it
        altasHandler.Dispose();
        (altasHandler, lastImgSprite, spritesInAtlas, playSpritesIndex, lastRfreshTime) = (null, null, [], -1, 0);
    }

    /// <summary>In every frame.</summary>
    internal static void ReturnForgotten() {
        var all = waiting.Value;
        for (int i = all.Count - 1; i >= 0; i--) {
            if (all[i].Alive() && !all[i].EnabledInTree) continue;
            if (!all[i].Alive()) all[i].ReturnResHandle();
            all.RemoveAt(i);
        }
    }

    void SwitchNextSprite() {
        if (spritesInAtlas.Length == 0 || !myImg.Alive()) return;
        myImg.Sprite = spritesInAtlas[playSpritesIndex % spritesInAtlas.Length];
        (playSpritesIndex, lastRfreshTime) = ((playSpritesIndex + 1) % spritesInAtlas.Length, Time.Game);
    }

    /// <summary>By what stands before the last underscore, then by the number behind it: fire_2(Clone) before fire_10(Clone).</summary>
    public sealed class AtlasNameComparer : IComparer<Sprite> {
        public int Compare(Sprite? x, Sprite? y) => Compare(x?.Name ?? "", y?.Name ?? "");

        public static int Compare(string x, string y) {
            var (a, b) = (Split(x), Split(y));
            int order = string.CompareOrdinal(a.Stem, b.Stem);
            if (order == 0) order = (a.Number == null).CompareTo(b.Number == null);
            if (order == 0 && a.Number is { } left && b.Number is { } right) order = left.CompareTo(right);
            return order != 0 ? order : string.CompareOrdinal(x, y);
        }

        static (string Stem, long? Number) Split(string name) {
            int line = name.LastIndexOf('_'), bracket = name.LastIndexOf('(');
            if (line < 0) return (name, null);
            return (name[..line], bracket > line && long.TryParse(name.AsSpan(line + 1, bracket - line - 1), out long number) ? number : null);
        }
    }
}
