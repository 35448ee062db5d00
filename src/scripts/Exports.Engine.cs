using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Cameras;
using Engine.Collisions;
using Engine.Effects;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Motion;
using Engine.Navigation;
using Engine.Net;
using Engine.Scenes;
using Engine.Sounds;
using Engine.UI;
using Engine.Videos;

namespace Client.Scripts;

// The engine. Its members begin with a small letter in scripts.
[Export(typeof(EngineObject), typeof(Life), typeof(SceneObject), typeof(Component), typeof(Transform), typeof(Scene), typeof(SceneLoad), typeof(SceneMode), typeof(Layers), typeof(LayerMask))]
[Export(typeof(App), typeof(DeviceProfile), typeof(Battery), typeof(Time), typeof(Screen), typeof(Settings), typeof(Folders), typeof(Log), typeof(LogKind), typeof(Operation), typeof(Routine), typeof(Wait))]
[Export(typeof(Calc), typeof(Colour), typeof(Colour32), typeof(Rect), typeof(RectInt), typeof(Vector2Int), typeof(Bounds), typeof(Ray), typeof(Matrix4), typeof(Curve), typeof(CurveKey), typeof(RandomSource))]
[Export(typeof(Asset), typeof(ObjectTemplate), typeof(TextAsset), typeof(Bundle))]
[Export(typeof(Camera), typeof(CameraClear), typeof(Light), typeof(LightKind), typeof(LightBake), typeof(Lightmap), typeof(SceneEnvironment), typeof(AmbientKind), typeof(FogKind), typeof(Renderer), typeof(MeshRenderer), typeof(ShadowMode), typeof(SortingGroup))]
[Export(typeof(ShaderValues), typeof(Material), typeof(Shader), typeof(ValueName), typeof(KnownValue), typeof(Mesh), typeof(MeshPart), typeof(Texture), typeof(Texture2D), typeof(RenderTexture), typeof(TextureFormat), typeof(TextureFilter), typeof(TextureWrap), typeof(DebugDraw), typeof(RenderPipeline), typeof(RenderPath), typeof(RenderFeature), typeof(Gpu), typeof(FrameCounts))]
[Export(typeof(UIRect), typeof(Canvas), typeof(CanvasMode), typeof(UIGroup), typeof(Graphic), typeof(Mask), typeof(RectMask), typeof(Label), typeof(Font), typeof(Glyph), typeof(FontStyle), typeof(TextAlign), typeof(CornerColours), typeof(LinkClick))]
[Export(typeof(Image), typeof(ImageKind), typeof(FillKind), typeof(RawImage), typeof(Polygon), typeof(Sprite), typeof(SpriteAtlas), typeof(Selectable))]
[Export(typeof(LayoutGroup), typeof(LineLayout), typeof(GridLayout), typeof(GridLimit), typeof(LayoutElement), typeof(SizeFitter), typeof(FitMode), typeof(Padding), typeof(Align), typeof(Axes))]
[Export(typeof(Pointer), typeof(PointerEvent), typeof(PointerEventKind), typeof(PointerButton), typeof(PointerHit))]
[Export(typeof(StoredCalls), typeof(StoredCall), typeof(UIEvent), typeof(UIEvent<bool>), typeof(UIEvent<int>), typeof(UIEvent<float>), typeof(UIEvent<string>), typeof(UIEvent<Vector2>), typeof(UIEvent<LinkClick>), typeof(UIEvent<PointerEvent>))]
[Export(typeof(Button), typeof(Toggle), typeof(ToggleGroup), typeof(Slider), typeof(SlideDirection), typeof(ScrollBar), typeof(InputField), typeof(DropDown), typeof(ScrollView), typeof(ScrollSide), typeof(CellScrollView), typeof(Carousel))]
[Export(typeof(ControlState), typeof(PointerTrigger), typeof(PointerTriggerEntry), typeof(PointerProgress), typeof(UIEvent<ScrollSide>))]
[Export(typeof(Animator), typeof(MotionClip), typeof(MotionController), typeof(MotionState), typeof(SkinnedRenderer), typeof(SpriteRenderer), typeof(SpriteMask), typeof(CubeTexture), typeof(WebRequest))]
[Export(typeof(ParticleEmitter), typeof(EmitterShape), typeof(ParticleRenderer), typeof(ParticleGraphic), typeof(ParticleLook), typeof(BandRenderer), typeof(LineRenderer), typeof(TrailRenderer), typeof(Gradient), typeof(GradientKey))]
[Export(typeof(VirtualCamera), typeof(CameraBrain), typeof(CameraBlend), typeof(BlendStyle), typeof(CameraPath), typeof(PathPoint), typeof(CameraBody), typeof(FramingBody), typeof(CameraAim), typeof(Composer), typeof(HardLook), typeof(FreeView))]
[Export(typeof(TimelineDirector), typeof(Timeline), typeof(TimelineTrack), typeof(TimelineClip), typeof(TimelineMarker), typeof(TimelineTarget), typeof(VideoPlayer), typeof(VideoDisplay), typeof(VideoClip), typeof(PuppetGraphic), typeof(PuppetStill), typeof(PuppetEntry), typeof(PuppetDisplay), typeof(Puppet), typeof(PuppetAnimation), typeof(PuppetSwap), typeof(PuppetBone), typeof(PuppetPart), typeof(PuppetMaterial))]
[Export(typeof(Collider), typeof(BoxCollider), typeof(SphereCollider), typeof(CapsuleCollider), typeof(MeshCollider), typeof(FlatShape), typeof(Physics), typeof(CastHit), typeof(Probe))]
[Export(typeof(RigidBody), typeof(BodyAxes), typeof(CharacterMover), typeof(Contact), typeof(ContactPhase), typeof(ContactEvents), typeof(NavigationSurface), typeof(PathStatus))]
[Export(typeof(Sound), typeof(SoundResult), typeof(BankRequest), typeof(SoundObject), typeof(SoundListener), typeof(SoundClip), typeof(SoundSend), typeof(SoundFigures), typeof(SoundSettings))]
[Export(typeof(RaysOfScripts), Into = typeof(Physics))]
[Export(typeof(SearchByClass), Into = typeof(SceneObject))]
[Export(typeof(SceneSearchByClass), Into = typeof(Scene))]
[Export(typeof(AssetsByClass), Into = typeof(Asset))]
[Export(typeof(WaysOfScripts), Into = typeof(NavigationSurface))]
[Export(typeof(Input), typeof(Key), typeof(Touch), typeof(TouchPhase), typeof(TextInput), typeof(Stroke), typeof(Cursor), typeof(SimulatedInput), typeof(Gestures), typeof(Gesture), typeof(Joystick), typeof(InputActions), typeof(ActionMap), typeof(InputAction), typeof(Interaction), typeof(ActionEvent))]
static partial class Exports;
