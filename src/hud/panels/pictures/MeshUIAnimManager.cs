/*
 * Turns the loaded animations into lists of atlas rectangles and steps images through them by game
 * time. Init loads the config, and Add puts its pictures into the manager's animation atlases.
 * PlayAnim enters an image in the play map under the number kept in its m_iPlayAnimIdx, or lets it
 * wait while the config is still loading. UpdateLogic then picks the due picture for each entry
 * and follows or ends animations that have run out.
 */
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Vexmoor;
using Vexmoor.Base;

namespace HUDUber;

/// <summary>Plays pictures one after the other on the images of panels.</summary>
public sealed class MeshUIAnimManager : SingletonBehaviour<MeshUIAnimManager> {
    const float FramePerSecond = 12;

    /// <summary>
    /// Shared by the images that play it. Layers are numbered as the manager shows them, the
    /// animation atlases after the normal ones.
    /// </summary>
    sealed class AnimUVData {
        public readonly List<(int Layer, Rect Uv)> Frames = [];
        public AnimPlayType PlayType;
        public string Next = "";
    }

    sealed class AnimPlayInfo {
        public required Image Image;
        public required AnimUVData Anim;
        /// <summary>
        /// A copy for this image, so that StopAnim can end its loop without changing the shared
        /// animation.
        /// </summary>
        public AnimPlayType PlayType;
        public double StartTime;
    }

    readonly Dictionary<int, AnimPlayInfo> m_kPlayInfoMap = [];
    readonly Dictionary<string, AnimUVData> m_kAnimUVDataMap = [];
    readonly List<int> m_iPlayAnimIdxList = [];         // those that have ended
    readonly Dictionary<Image, string> waiting = [];    // panels can be there before the animations
    /// <summary>
    /// Starts at 1, since Forget writes 0 and a waiting image gets -1, and neither may match an
    /// entry.
    /// </summary>
    int playAnimId = 1;
    bool isLoaded;

    static MeshUIManager Manager => MeshUIManager.Instance;

    /// <summary>Loads the animations. Their pictures go into the atlases of the manager, which must be ready.</summary>
    public override void Init() {
        if (m_kAnimUVDataMap.Count > 0) return;
        CoreSetting.m_kResourceLoader!.LoadUObjectAsync(AppConst.MeshUIAnimCfg, loaded => {
            if (loaded is MeshUIAnimConfig config) foreach (var data in config.animGroupList) Add(data);
            else Log.Error("meshuianimconfig.asset is Null");
            // Set even when loading failed, and before the waiting images are played, so that
            // PlayAnim drops unknown names instead of storing them again.
            isLoaded = true;
            foreach (var (image, name) in waiting) PlayAnim(image, name);
            waiting.Clear();
        });
    }

    /// <summary>
    /// A later animation of the same name replaces the earlier one.
    /// </summary>
    internal void Add(AnimData data) {
        var anim = new AnimUVData { PlayType = data.playType, Next = data.nextAnimName };
        WriteSpriteListHelper(data, anim);
        m_kAnimUVDataMap[data.animName] = anim;
    }

    static void WriteSpriteListHelper(AnimData data, AnimUVData anim) {
        var atlases = Manager.m_kDynamicAtlasList_Anim;
        foreach (var sprite in data.spriteList) {
            // A missing picture takes up no time: the animation just gets shorter.
            if (sprite?.Texture is not { } texture) continue;
            // Pictures are shared by sprite name, so one that several animations use takes a
            // single cell.
            int atlas = atlases.FindIndex(a => a.GetIndex(sprite.Name) >= 0), cell = atlas >= 0 ? atlases[atlas].GetIndex(sprite.Name) : -1;
            // Only the last atlas is tried for a new picture. A negative cell leads to one more
            // atlas, as long as the manager has layers left.
            if (cell < 0 && atlases.Count > 0) cell = atlases[atlas = atlases.Count - 1].Add(sprite.Name, texture);
            if (cell < 0 && atlases.Count < Manager.AnimationLayers) {
                Manager.AddTexAtlasHelper(atlases);
                cell = atlases[atlas = atlases.Count - 1].Add(sprite.Name, texture);
            }
            if (cell >= 0 && atlases[atlas].GetUvRect(cell) is { } uv) anim.Frames.Add((atlas + MeshUIManager.MAX_NORMAL_ATLAS_NUM, uv));
            else Log.Error($"The animation {data.animName} has no room for its picture {sprite.Name}");
        }
        for (int i = 0; i < atlases.Count; i++) Manager.ShowAtlas(atlases[i], i + MeshUIManager.MAX_NORMAL_ATLAS_NUM);
    }

    /// <summary>Nothing happens when the name is unknown.</summary>
    public void PlayAnim(Image image, string name) {
        // An animation without pictures counts as unknown, so UpdateLogic can rely on there being
        // a frame 0.
        if (!m_kAnimUVDataMap.TryGetValue(name, out var anim) || anim.Frames.Count == 0) {
            if (!isLoaded) (waiting[image], image.m_iPlayAnimIdx) = (name, -1);          // an image that goes is forgotten by its number
            return;
        }
        // An image that is already playing keeps its number, and its entry is replaced below, so
        // it never has two at once.
        if (!m_kPlayInfoMap.ContainsKey(image.m_iPlayAnimIdx)) image.m_iPlayAnimIdx = playAnimId++;
        m_kPlayInfoMap[image.m_iPlayAnimIdx] = new() { Image = image, Anim = anim, PlayType = anim.PlayType, StartTime = Time.Game };
    }

    /// <summary>At once with "force", and the image is empty then; else a loop goes on to its end.</summary>
    public void StopAnim(Image image, bool force) {
        waiting.Remove(image);
        if (!m_kPlayInfoMap.TryGetValue(image.m_iPlayAnimIdx, out var play)) return;
        if (!force) {
            // UpdateLogic sees this when the pictures run out, and goes on to the next animation
            // if one is named.
            play.PlayType = AnimPlayType.Once;
            return;
        }
        Forget(image);
        // The layer stays and only the rectangle is emptied.
        image.ShowFrame(image.m_iAtlasIdx, default);
    }

    /// <summary>The image shows something else now.</summary>
    internal void Forget(Image image) {
        waiting.Remove(image);
        m_kPlayInfoMap.Remove(image.m_iPlayAnimIdx);
        image.m_iPlayAnimIdx = 0;
    }

    /// <summary>In each frame.</summary>
    public void UpdateLogic() {
        if (m_kPlayInfoMap.Count == 0) return;
        double now = Time.Game;
        foreach (var (id, play) in m_kPlayInfoMap) {
            // Taken from the time passed, so slow frames skip pictures: 0.5 s after the start it
            // is picture 6.
            int frame = (int)((now - play.StartTime) * FramePerSecond);
            if (frame >= play.Anim.Frames.Count) {
                (frame, play.StartTime) = (0, now);
                if (play.PlayType == AnimPlayType.Once) {
                    if (!m_kAnimUVDataMap.TryGetValue(play.Anim.Next, out var next) || next.Frames.Count == 0) {
                        m_iPlayAnimIdxList.Add(id);
                        continue;
                    }
                    (play.Anim, play.PlayType) = (next, next.PlayType);
                }
            }
            var (layer, uv) = play.Anim.Frames[frame];
            // At 60 frames a second a picture lasts 5 frames, and the image is only touched when
            // it changes.
            if (play.Image.m_iAtlasIdx != layer || play.Image.MainSprite.UvRect != uv) play.Image.ShowFrame(layer, uv);
        }
        // Ended ones are stopped after the loop, because StopAnim takes them out of the map being
        // walked.
        foreach (int id in m_iPlayAnimIdxList) StopAnim(m_kPlayInfoMap[id].Image, true);
        m_iPlayAnimIdxList.Clear();
    }
}
