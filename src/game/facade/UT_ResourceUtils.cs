/*
 * Gives scripts a static face to the resource manager and lets them work on loaded things through
 * numbers. Each call looks its number up afresh through UT_ResourceLoadManager, so no thing is
 * held here between calls. Thing is the gate for the calls that move, parent, switch or search:
 * without a living scene object the setters do nothing and the getters give null. The load methods
 * forward to the manager, and the mode methods change static settings that hold for the whole
 * program.
 */
using System.Numerics;
using Client.Content;
using Client.Scripts;
using Client.Sdk;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;
using ZkAsset;

namespace Client.Game;

/// <summary>What scripts do with things that they know by number: move, parent, switch and search, without taking the object itself.</summary>
public static class UT_ResourceUtils {
    const ushort PcQuality = 13, MobileQuality = 11;

    static readonly LoadGroupTag m_kUiTag = LoadGroupTag.UI;
    /// <summary>
    /// Made at first use and kept, so that switching to and fro puts the same delegate back.
    /// </summary>
    static AssetMetaMapper.CustomQualityProvider? pcProvider, mobileProvider;

    static UT_ResourceLoadManager Loader => UT_ResourceLoadManager.Instance;
    /// <summary>
    /// Null for an unknown number, for an asset that is no scene object, and for one that is no
    /// longer alive.
    /// </summary>
    static SceneObject? Thing(long id) => GetIDObject(id) as SceneObject is { } thing && thing.Alive() ? thing : null;

    public static T? GetIDComponent<T>(long id) where T : class => Thing(id)?.Get<T>();

    /// <summary>
    /// Asks the handle itself for a T, where GetIDComponent searches the scene object. The test for
    /// life applies only to an EngineObject; other classes pass as found.
    /// </summary>
    public static T? GetIDComponentByType<T>(long id) where T : class =>
        Loader.GetIDObjectByType<T>(id) is { } found && (found is not EngineObject o || o.Alive()) ? found : null;

    // ---- the object behind a number ----

    public static void SetIDActive(long id, bool active) { if (Thing(id) is { } thing) thing.Active = active; }

    public static Transform? GetIDChild(long id, string childName) => Thing(id)?.Transform.Find(childName);

    /// <summary>
    /// A parent that is not alive changes nothing, so the thing keeps the parent it has. As
    /// keepWorldPose is false, the local pose stays and the place in the world follows from the new
    /// parent.
    /// </summary>
    public static void SetIDParent(long id, Transform? parent) { if (parent.Alive()) Thing(id)?.Transform.SetParent(parent, keepWorldPose: false); }

    public static void SetIDLocalPosition(long id, Vector3 v) { if (Thing(id) is { } thing) thing.Transform.LocalPosition = v; }
    public static void SetIDLocalPosition(long id, float x, float y, float z) => SetIDLocalPosition(id, new Vector3(x, y, z));

    /// <summary>
    /// Adds to the position in the world, so repeated calls add up: (1, 0, 0) twice shifts by 2.
    /// </summary>
    public static void SetIDPositionOffset(long id, Vector3 offset) { if (Thing(id) is { } thing) thing.Transform.Position += offset; }
    public static void SetIDPositionOffset(long id, float x, float y, float z) => SetIDPositionOffset(id, new Vector3(x, y, z));

    public static void SetIDPosition(long id, Vector3 v) { if (Thing(id) is { } thing) thing.Transform.Position = v; }
    public static void SetIDPosition(long id, float x, float y, float z) => SetIDPosition(id, new Vector3(x, y, z));

    public static void SetIDLocalEulerAngles(long id, Vector3 v) { if (Thing(id) is { } thing) thing.Transform.LocalEulerAngles = v; }
    public static void SetIDLocalEulerAngles(long id, float x, float y, float z) => SetIDLocalEulerAngles(id, new Vector3(x, y, z));

    // ---- its components ----

    public static LA_LuaComponent? GetIDLuaComponent(long id) => GetIDComponent<LA_LuaComponent>(id);
    public static RD_VisibleBase? GetIDRDVisibleBase(long id) => GetIDComponent<RD_VisibleBase>(id);
    /// <summary>
    /// The universal animator is tried first; only without one is the other kind searched on the
    /// object.
    /// </summary>
    public static RD_Visible_Animator? GetIDRDVisibleAnimator(long id) => GetIDRDVisibleUniversal(id) ?? GetIDComponent<RD_Visible_Animator>(id);
    public static RD_Visible_UniversalAnimator? GetIDRDVisibleUniversal(long id) => GetIDComponentByType<RD_Visible_UniversalAnimator>(id);
    public static Label? GetIDSdfUIText(long id) => GetIDComponent<Label>(id);

    // ---- loading, as the manager does it ----

    public static byte[]? LoadUserData(string name) => Loader.LoadUserData(name);
    public static long LoadUObjectToID(string assetName, Action<long>? callback) => Loader.LoadUObjectToID(assetName, callback);
    public static long LoadUObjectToID(string assetName, int type, Action<long>? callback) => Loader.LoadUObjectToID(assetName, type, callback);
    public static long LoadUObjectToIDWithTag(string assetName, Action<long>? callback, LoadGroupTag tag) =>
        Loader.LoadUObjectToIDWithTag(assetName, callback, tag);
    /// <summary>
    /// The index is turned into an asset name through the table in RD_Utils, and the load runs
    /// under the UI tag.
    /// </summary>
    public static long LoadHudSpriteToIDWithTag(int assetNameIndex, Action<long>? callback) =>
        LoadUObjectToIDWithTag(RD_Utils.NameOf(RD_Utils.m_kHudSpriteIndexMappingName, assetNameIndex), callback, m_kUiTag);
    public static long LoadUObjectToIDWithTagNoDelay(string assetName, LoadType loadType, Action<EngineObject?>? callback, LoadGroupTag tag) =>
        Loader.LoadUObjectToIDWithTagNoDelay(assetName, loadType, callback, tag);
    /// <summary>
    /// Also drops a callback that still waits under this number in the manager's maps.
    /// </summary>
    public static void UnLoadUObjectByID(long id) => Loader.UnLoadUObjectByID(id);
    public static EngineObject? GetIDObject(long id) => Loader.GetIDObject(id);
    public static object? GetDataObjById(long id) => Loader.GetDataObjById(id);

    /// <summary>For loading screens: more of each frame goes into loading.</summary>
    public static void OpenLoadMaxLimit() {
        Loader.SetMaxLoadAssetLimit(true);
        // This is what takes effect, since SetMaxLoadAssetLimit has an empty body.
        Asset.LoadBudget = 12;
    }

    public static void CloseLoadMaxLimit() {
        Loader.SetMaxLoadAssetLimit(false);
        // Sets a fixed 4 and not the earlier value, so one close undoes several opens.
        Asset.LoadBudget = 4;
    }

    // ---- which variant of an asset is taken ----

    public static void SetPCLoadMode() {
        AssetMetaMapper.Instance.SetPCLoadMode();
        // Both modes assign this one resolver, so the last call decides: 13 from here on, 11 after
        // SetMobileMode.
        AssetMetaMapper.CustomQualityResolver = pcProvider ??= static () => PcQuality;
        RD_Utils.UsePCResourceInEditor = true;
    }

    public static void SetMobileMode() {
        RD_Utils.UsePCResourceInEditor = false;
        AssetMetaMapper.CustomQualityResolver = mobileProvider ??= static () => MobileQuality;
    }

    // ---- pictures out of bytes ----

    public static bool TryParseTextureBytes(byte[]? data, out Texture2D? texture) => VersionNoticeUtil.TryParseTexture(data, out texture);
    public static bool TryParseSpriteBytes(byte[]? data, out Sprite? sprite) => VersionNoticeUtil.TryParseSprite(data, out sprite);
}
