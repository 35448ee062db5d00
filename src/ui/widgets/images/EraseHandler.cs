/*
 * Wipes the alpha of image pixels along a pointer's path, and finishes one picture, or all of
 * them, once enough is gone. RegisterImage swaps an image's texture for a copy and keeps the first
 * alpha and the pixel counts in an EraseData, on which strokes, resets and finishing work. A press
 * or drag goes to Erase, which maps screen points to texture pixels with PixelAt, clears them with
 * Wipe and compares the counts with the limits. ResetImage puts the alpha back; UnregisterImage
 * also returns the first texture. One pointer at a time owns the stroke, through isErasing and
 * pointer.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;
using UIAnimation;

namespace Client.UI;

/// <summary>
/// Lets a player scratch pictures off. What is nearly gone goes by itself. The pictures get textures of their own, those of others stay whole.
/// </summary>
public sealed partial class EraseHandler : Component, IPointerPress, IPointerDrag, IRenewed {
    /// <summary>
    /// Pixels at or below this can be wiped but count neither in the total nor as erased, so a
    /// nearly transparent margin doesn't change the share that is gone.
    /// </summary>
    const byte Faint = 25;                              // an opacity of a tenth

    /// <summary>How a picture goes that doesn't just vanish.</summary>
    [Stored]
    public sealed partial class AnimInfo {
        public UIAnimationCommonTrigger? trigger;
        public CommonTriggerType triggerType;
    }

    sealed class EraseData(RawImage image, Texture source, Texture2D own, UIAnimationCommonTrigger? trigger, CommonTriggerType type) {
        public readonly RawImage rawImage = image;
        public readonly Texture source = source;
        public readonly Texture2D eraseTexture = own;
        public readonly UIAnimationCommonTrigger? trigger = trigger;
        public readonly CommonTriggerType triggerType = type;
        public byte[] originalAlpha = [];
        /// <summary>
        /// Both count only pixels whose first alpha is above Faint, so erasedPixels runs from 0 to
        /// totalErasablePixels.
        /// </summary>
        public int totalErasablePixels, erasedPixels;
        /// <summary>
        /// Set by Finish and taken back by ResetImage. While it is set, the counts stand still and
        /// the trigger isn't played again.
        /// </summary>
        public bool isClear;
    }

    /// <summary>A stroke has begun; and enough of everything is gone, told again with each stroke after that.</summary>
    public Action? onEraseBegin, onEraseEnd;
    /// <summary>Can be scratched off from the start.</summary>
    [Stored] public List<RawImage> imageList = [];
    /// <summary>How each of them goes.</summary>
    [Stored] public List<AnimInfo> triggerList = [];
    /// <summary>Pixels round the pointer that go, and pixels round these of which some go.</summary>
    [Stored] public int brushRadius = 20, outerFadeRadius = 5;
    /// <summary>So much of everything, and so much of one picture, is enough.</summary>
    [Stored] public float globalFinishPercent = 0.7f, imageFinishPercent = 0.7f;
    /// <summary>Sees the pictures; none: they lie on the screen.</summary>
    public Camera? uiCamera;

    readonly List<EraseData> eraseImages = [];
    Vector2 lastPointerPosition;
    int pointer;
    bool isErasing;

    // ---- pictures ----

    /// <summary>One more picture that can be scratched off.</summary>
    public void RegisterImage(RawImage? rawImage, UIAnimationCommonTrigger? trigger = null, int type = 0) {
        // An image that is already registered keeps its record; a second one would take the
        // scratched copy for its source.
        if (Find(rawImage) != null) return;
        if (!rawImage.Alive() || rawImage.Texture is not Texture2D source || !source.Alive()) {
            Log.Error("RawImage does not have a valid texture.", this); return;
        }
        var data = new EraseData(rawImage, source, Texture2D.CopyOf(source), trigger, (CommonTriggerType)type);
        var pixels = data.eraseTexture.Pixels.Span;
        data.originalAlpha = new byte[pixels.Length / 4];
        for (int i = 0; i < data.originalAlpha.Length; i++) if ((data.originalAlpha[i] = pixels[i * 4 + 3]) > Faint) data.totalErasablePixels++;
        rawImage.Texture = data.eraseTexture;
        eraseImages.Add(data);
    }

    /// <summary>A picture is whole again, and stays so.</summary>
    public void UnregisterImage(RawImage rawImage) {
        if (Find(rawImage) is not { } data) return;
        // Has to come before the removal, since ResetImage looks the image up in eraseImages and
        // does nothing without a record.
        ResetImage(rawImage);
        eraseImages.Remove(data);
        GiveBack(data);
    }

    /// <summary>A picture is whole again.</summary>
    public void ResetImage(RawImage rawImage) {
        if (Find(rawImage) is not { } data) return;
        if (data.trigger.Alive()) data.trigger.ResetAll(data.triggerType);
        var pixels = data.eraseTexture.Pixels.Span;
        // Alpha is enough, as Wipe and Finish leave the colours alone.
        for (int i = 0; i < data.originalAlpha.Length; i++) pixels[i * 4 + 3] = data.originalAlpha[i];
        data.eraseTexture.Upload();
        (data.erasedPixels, data.isClear) = (0, false);
    }

    /// <summary>All pictures are whole again.</summary>
    public void ResetAll() {
        for (int i = 0; i < eraseImages.Count; i++) ResetImage(eraseImages[i].rawImage);
        isErasing = false;
    }

    /// <summary>All pictures go at once.</summary>
    public void FinishAll() {
        for (int i = 0; i < eraseImages.Count; i++) Finish(eraseImages[i]);
        onEraseEnd.Tell(this);
    }

    // ---- the pointer ----

    /// <inheritdoc/>
    public void OnPointerDown(PointerEvent e) {
        // A second finger is ignored until the stroke of the first has ended.
        if (isErasing) return;
        (lastPointerPosition, pointer, isErasing) = (e.Position, e.PointerId, true);
        onEraseBegin.Tell(this);
        Erase(e.Position, e.Position);
    }

    /// <inheritdoc/>
    public void OnPotentialDrag(PointerEvent e) => e.IgnoresThreshold = true;

    /// <inheritdoc/>
    public void OnDrag(PointerEvent e) {
        if (!isErasing || e.PointerId != pointer) return;
        var from = lastPointerPosition;
        lastPointerPosition = e.Position;
        Erase(from, e.Position);
    }

    /// <inheritdoc/>
    public void OnPointerUp(PointerEvent e) { if (e.PointerId == pointer) isErasing = false; }

    // ---- strokes ----

    void Erase(Vector2 from, Vector2 to) {
        for (int i = 0; i < eraseImages.Count; i++) {
            var data = eraseImages[i];
            if (!data.rawImage.Alive() || PixelAt(data, from) is not { } a || PixelAt(data, to) is not { } b || !Wipe(data, a, b)) continue;
            // Finishing lifts the count to the total before the sum below. With limits of 0.7 and
            // two pictures of 1000 counted pixels, 700 gone from the first count as 1000; the
            // second then needs 400 to reach 1400 of 2000.
            if (data.totalErasablePixels > 0 && (float)data.erasedPixels / data.totalErasablePixels >= imageFinishPercent) Finish(data);
        }
        long erased = 0, all = 0;
        foreach (var data in eraseImages) (erased, all) = (erased + data.erasedPixels, all + data.totalErasablePixels);
        // FinishAll leaves the counts full, so the next press or drag meets this limit again,
        // until a reset.
        if (all > 0 && (float)erased / all >= globalFinishPercent) FinishAll();
    }

    static Vector2? PixelAt(EraseData data, Vector2 point, Camera? camera) {
        var rect = data.rawImage.Rect;
        if (rect.FromScreen(point, camera) is not { } at || rect.Area is not { Width: > 0, Height: > 0 } area) return null;
        // The share of the rect times the texture's size: 50 into a rect 200 wide is pixel 100 of
        // a texture 400 wide. A point outside the rect gives a pixel outside the texture, which
        // Wipe cuts off.
        return (at - area.Position) / area.Size * new Vector2(data.eraseTexture.Width, data.eraseTexture.Height);
    }

    Vector2? PixelAt(EraseData data, Vector2 point) => PixelAt(data, point, uiCamera);

    // False: the stroke doesn't touch the picture.
    bool Wipe(EraseData data, Vector2 a, Vector2 b) {
        var texture = data.eraseTexture;
        float reach = brushRadius + outerFadeRadius;
        // The box round the stroke, cut to the texture, bounds both the pixels tested and the part
        // uploaded.
        int left = (int)Math.Max(0, MathF.Min(a.X, b.X) - reach), right = (int)Math.Min(texture.Width - 1, MathF.Max(a.X, b.X) + reach);
        int low = (int)Math.Max(0, MathF.Min(a.Y, b.Y) - reach), high = (int)Math.Min(texture.Height - 1, MathF.Max(a.Y, b.Y) + reach);
        if (left > right || low > high) return false;
        var pixels = texture.Pixels.Span;
        var way = b - a;
        float square = way.LengthSquared();
        for (int y = low; y <= high; y++)
            for (int x = left; x <= right; x++) {
                var from = new Vector2(x, y) - a;
                // Distance to the nearest point between a and b; the clamp makes the ends round. A
                // press without movement has a square of 0 and gives a dot, not a division by 0.
                float away = (from - way * (square > 0 ? Calc.Clamp(Vector2.Dot(from, way) / square, 0, 1) : 0)).Length();
                // With radii 20 and 5, a pixel 22 away goes with a chance of 1 - 2/5 = 0.6. With a
                // fade radius of 0 the reach test already skips it, so nothing is divided by 0.
                if (away > brushRadius && (away > reach || Random.Shared.NextSingle() > 1 - (away - brushRadius) / outerFadeRadius)) continue;
                int at = y * texture.Width + x;
                if (pixels[at * 4 + 3] == 0) continue;
                pixels[at * 4 + 3] = 0;
                // Pixels that are already clear were skipped above, so none counts twice.
                if (data.originalAlpha[at] > Faint && !data.isClear) data.erasedPixels++;
            }
        texture.Upload(new RectInt(left, low, right - left + 1, high - low + 1));
        return true;
    }

    static void Finish(EraseData data) {
        if (data.isClear) return;
        (data.isClear, data.erasedPixels) = (true, data.totalErasablePixels);
        // With a trigger the pixels stay as they are, and the picture's going is left to the
        // animation.
        if (data.trigger.Alive()) { data.trigger.PlayAll(data.triggerType); return; }
        var pixels = data.eraseTexture.Pixels.Span;
        for (int i = 3; i < pixels.Length; i += 4) pixels[i] = 0;
        data.eraseTexture.Upload();
    }

    // ---- life ----

    protected override void OnCreated() {
        if (uiCamera == null) uiCamera = SceneObject.GetAbove<Canvas>(true).Eye();
        RegisterAll();
    }

    /// <summary>
    /// Registered images are passed over and keep their scratches; an image whose texture was
    /// missing before gets another try.
    /// </summary>
    protected override void OnEnabled() => RegisterAll();

    void RegisterAll() {
        for (int i = 0; i < imageList.Count; i++) {
            // Paired by index; an image beyond the end of triggerList has no trigger and just
            // vanishes.
            var way = i < triggerList.Count ? triggerList[i] : null;
            RegisterImage(imageList[i], way?.trigger, (int)(way?.triggerType ?? 0));
        }
    }

    /// <summary>
    /// A stroke left open here would make OnPointerDown refuse the next press.
    /// </summary>
    protected override void OnDisabled() => isErasing = false;

    void IRenewed.Renew() {
        ResetAll();
        // Images registered by calls are let go, those of imageList stay. The loop runs over a
        // copy because UnregisterImage removes from eraseImages.
        foreach (var data in eraseImages.ToArray()) if (!imageList.Contains(data.rawImage)) UnregisterImage(data.rawImage);
    }

    protected override void OnDestroyed() {
        // What was scratched off stays so: these images keep their own pictures.
        foreach (var data in eraseImages) if (!data.rawImage.Alive() || data.rawImage.Texture != data.eraseTexture) data.eraseTexture.Destroy();
        eraseImages.Clear();
    }

    static void GiveBack(EraseData data) {
        // A texture that was set on the image in the meantime is kept.
        if (data.rawImage.Alive() && data.rawImage.Texture == data.eraseTexture) data.rawImage.Texture = data.source;
        data.eraseTexture.Destroy();
    }

    EraseData? Find(RawImage? image) => eraseImages.Find(data => data.rawImage == image);
}
