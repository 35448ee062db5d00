/*
 * Sets up the jump word manager with a camera, a canvas and hand-made data, so that tests can show
 * words and know where they must be. The constructor builds four styles and hands them to the
 * manager, Say then adds one word at a time. The manager is a singleton that outlives the stage,
 * so a stage has to be disposed before the next one is made.
 */
using System.Numerics;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Hud;

/// <summary>
/// Words before a camera that looks along Z, on a canvas of 1000 x 1000.
/// They stay in place over their target, and a letter is 20 wide and 40 high.
/// </summary>
sealed class WordStage : IDisposable {
    /// <summary>
    /// Each number is the id of a style below times 100, plus the type 1: Urgent is 2 * 100 + 1.
    /// </summary>
    public const int Plain = 1, Icon = 101, Urgent = 201, Still = 301;

    public readonly HUD_JumpWordMgr Words = HUD_JumpWordMgr.singleton;
    public readonly Transform Target = new SceneObject("Target").Transform;
    public readonly Camera Eye = new SceneObject("Eye") { Tag = "MainCamera" }.Add<Camera>();

    public WordStage(float lifeTime = 1) {
        (Eye.FieldOfView, Eye.Aspect) = (90, 1);
        var canvas = new SceneObject("Canvas").Add<Canvas>();
        canvas.Mode = CanvasMode.World;
        var rect = (UIRect)canvas.Transform;
        rect.Size = new(1000);
        // At a depth of 700 an eye of 90 degrees sees 700 to each side, and the canvas reaches
        // only 500.
        rect.Position = new(0, 0, 700);                 // where the eye sees it
        var data = new SceneObject("Data").Add<DataAssembly>();
        var letter = new Sprite(new Texture2D(20, 40));
        (data.sprite, data.mat) = (letter, new Material(Shader.Find("Sprite")));
        var font = new FontCell { fontSprites = [.. "0123456789".Select(c => new CharToFontSprite { letter = c.ToString(), sprite = letter })] };
        data.kJumpWordTypeDataList = [new() {
            type = 1,
            datas = [
                Style(0, EPriorityType.Low),
                Style(1, EPriorityType.Middle, picture: letter),
                Style(2, EPriorityType.High),
                Style(3, EPriorityType.Low, follows: false)
            ]
        }];
        Words.Init(Eye, null, rect, data);
        HUD_DisplayMgr.singleton.SetHUDGlobalScale(1, 10);

        JumpWordStyleData Style(int id, EPriorityType priority, Sprite? picture = null, bool follows = true) {
            // Flat curves and no speed hold a word at offset 0 and scale 1, so only its target or
            // the camera can move it. Letters and picture each get a path of their own.
            MotionPath Path() => new() {
                _lifeTime = lifeTime, _speed = 0, _yOffset = 0, _yCurve = Curve.Line(0, 0, 1, 0),
                _scaleCurve = Curve.Line(0, 1, 1, 1), isFollowEntity = follows
            };
            var cell = new SceneObject("Style").Add<DataCell>();
            cell.ePriority = priority;
            cell.letter = new() { fontCell = font, motionPath = Path() };
            cell.sprite = new() { sprite = picture, motionPath = Path() };
            return new() { id = id, data = cell };
        }
    }

    public JumpWordHelper Helper => Words.m_kJumpWordHelper!;

    public bool Say(int style, string text, long uid = 0, Vector3? at = null, int priority = 0, Transform? over = null) =>
        Words.AddDraw(new() {
            type = 1, styleId = style, contentStr = text, Uid = uid, originWorldPos = at ?? new(0, 0, 10),
            entity = over ?? Target, iTargetPriority = priority
        });

    public void Dispose() {
        Words.Uninit();
        // This switch is static and would otherwise carry over into the next test.
        HUD_JumpWordMgr.SetJumpWordScaleRangeState(false);
    }
}
