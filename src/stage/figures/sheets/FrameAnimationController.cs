/*
 * Scatters copies of a figure around its own position and hands them to
 * FrameAnimationRenderFeature as two parts, heads and bodies. OnStart sets a countdown going, and
 * when OnUpdate has run it down, RenderSend draws new random places and values and Send passes
 * them on. Keys can ask for the same at any time. Nothing is sent per frame: the feature gets a
 * crowd only at these moments, and an empty one when the component is disabled.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using AnimationType = Client.Stage.CharacterAnimationEnum.AnimationType;
using PartType = Client.Stage.CharacterAnimationEnum.CharacterPartType;
using Toward = Client.Stage.CharacterAnimationEnum.AnimationTowardType;

namespace Client.Stage;

/// <summary>
/// Fills a square with a crowd out of picture sheets, by <see cref="FrameAnimationRenderFeature"/>.
/// To try it, R sends them anew, F has them do something else, the space bar turns them.
/// </summary>
public sealed partial class FrameAnimationController : Component {
    static readonly ValueName
        dataVector = "_DataVector", colours = "_Colors",
        data1 = "_DataVectorArray1", data2 = "_DataVectorArray2", data3 = "_DataVectorArray3", data4 = "_DataVectorArray4";

    [Stored] public int clipTypeIdx;
    [Stored] public bool right;
    [Stored] public int animationRate = 10;
    [Stored] public int parentAnchorIndex;
    [Stored] public AnimationType animationType = AnimationType.Walking;
    [Stored] public Toward animationTowardType = Toward.Left;
    [Stored] public float scale = 4;
    [Stored] public int renderNum = 400;
    /// <summary>
    /// Seconds left until the crowd is sent; the stored value is the first wait, later ones take
    /// beginDelayTime.
    /// </summary>
    [Stored] public float timer = 1;
    [Stored] public float beginDelayTime = 1;
    /// <summary>Off where these keys do something else.</summary>
    [Stored] public bool takesKeys = true;

    /// <summary>
    /// True while a sending is still due.
    /// </summary>
    bool timerRuning;

    /// <summary>How many pictures a movement has.</summary>
    public static int GetClipTypeFrameNum(AnimationType clipType) => clipType switch {
        AnimationType.Walking or AnimationType.Attacking2 => 9,
        AnimationType.Attacking3 => 8,
        AnimationType.Standby or AnimationType.Attacking1 or AnimationType.CastingSpell => 6,
        AnimationType.ReceivingDamage => 4,
        AnimationType.Sitting or AnimationType.PickingItem => 3,
        _ => 1,
    };

    protected override void OnStart() {
        timerRuning = true;
        Next();
    }

    /// <summary>The crowd goes with it.</summary>
    protected override void OnDisabled() {
        // Sends both parts without places. The running countdown then brings a new crowd once
        // updates go on.
        if (!timerRuning) Send([], []);
        timerRuning = true;                             // and comes with it again
    }

    protected override void OnUpdate() {
        bool turns = takesKeys && Input.WentUp(Key.Space), changes = takesKeys && Input.WentUp(Key.F);
        // Flips the side when the key went up and leaves it otherwise.
        right ^= turns;
        if (changes) Next();
        if (turns || changes || takesKeys && Input.WentUp(Key.R)) RenderSend();
        // The countdown moves only while it runs, because the second half isn't evaluated
        // otherwise. It fires once below 0, and the next line stops and refills it.
        if (!timerRuning || (timer -= Time.Delta) >= 0) return;
        (timerRuning, timer) = (false, beginDelayTime);
        RenderSend();
    }

    /// <summary>
    /// Goes round through 0 to 12.
    /// </summary>
    void Next() => clipTypeIdx = clipTypeIdx == 12 ? 0 : clipTypeIdx + 1;

    void RenderSend() {
        if (FrameAnimationRenderFeature.Instance == null) return;
        // A negative number counts as no figures.
        var places = new Matrix4[Math.Max(0, renderNum)];
        for (int i = 0; i < places.Length; i++) {
            // Up to 8 to either side and 15 to the front or back, all at the component's own
            // height.
            var place = Transform.Position + new Vector3(Between(8), 0, Between(15));
            places[i] = Matrix4.Pose(place, Quaternion.Identity, new(scale));
        }
        var chances = new Vector4[places.Length];           // the same for both, so that heads stay on their bodies
        for (int i = 0; i < chances.Length; i++) chances[i] = new(Random.Shared.NextSingle(), Random.Shared.NextSingle(), Random.Shared.NextSingle(), 1);
        Send(places, chances);
        Log.Info("Render Instances....");

        // Spreads 0 to 1 over both sides: 0.75 with a reach of 8 gives 4.
        static float Between(float reach) => (Random.Shared.NextSingle() * 2 - 1) * reach;
    }

    /// <summary>
    /// Both arrays need the same length, since index i of each belongs to the same figure.
    /// </summary>
    void Send(Matrix4[] places, Vector4[] chances) {
        if (FrameAnimationRenderFeature.Instance is not { } feature) return;
        // Both parts share places and chances and differ only in the value that marks a head.
        feature.SetCharactersPartProperty(0, (int)PartType.Head, places, Values(chances, 1));
        feature.SetCharactersPartProperty(1, (int)PartType.Body, places, Values(chances, 0));
    }

    /// <summary>
    /// Builds a fresh set per call. Apart from the head mark, the values are arrays with one entry
    /// for each figure, as many as there are chances.
    /// </summary>
    ShaderValues Values(Vector4[] chances, float isHead) {
        var values = new ShaderValues();
        // The number of pictures depends on the movement, so a new AnimationType needs its count
        // in GetClipTypeFrameNum; otherwise it gets 1.
        int frames = GetClipTypeFrameNum(animationType);
        values.SetVector(dataVector, new(isHead, 0, 0, 0));
        values.SetVectors(data3, chances);
        Fill(data1, new(0, 10, (int)animationType, (int)animationTowardType));
        Fill(data2, new(0, frames, frames, parentAnchorIndex));
        Fill(data4, new(1, 0, 0, 0));
        Fill(colours, Vector4.One);
        return values;

        // Repeats one vector for all figures, so that they share it although the values are given
        // per figure.
        void Fill(ValueName name, Vector4 one) {
            var all = new Vector4[chances.Length];
            Array.Fill(all, one);
            values.SetVectors(name, all);
        }
    }
}

/// <summary>Says what somebody out of a picture sheet does.</summary>
public sealed partial class FramesAnimationController : Component {
    [Stored] public AnimationType animationType;
}
