/*
 * Registers host functions as globals in a Lua state and runs them when scripts call them. The
 * constructor makes one closure for each row of the table, carrying the row's number, and Call
 * uses that number to find the handler. A handler reads its arguments from the stack by position
 * and returns how many values on top of the stack are its results. Answers are pushed by Give or,
 * for GetPosition and GetOffsetPosition, written by Share into the static array, which
 * SetShareValue must have set before. Whatever a handler throws is caught in Call and handed to
 * LuaEnv.Raise.
 */
using System.Numerics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Client.Scripts;
using Client.Stage;
using Client.UI;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using GlobalEvent;
using HUDUber;
using UIAnimation;
using Vexmoor;
using static Client.Scripts.Lua;

namespace Client.Game;

/// <summary>
/// Globals for what scripts do many times a frame. They take and give plain numbers, on the stack or through a shared
/// array, and allocate nothing. A setter gives its last arguments back.
/// </summary>
public sealed unsafe partial class LA_CustomPInvokeCalls {
    /// <summary>
    /// A function pointer needs no delegate object. The number it returns is the count of results
    /// that Lua takes from the top of the stack.
    /// </summary>
    readonly struct Entry(string name, delegate*<nint, int> run) {
        public readonly string Name = name;
        public readonly delegate*<nint, int> Run = run;
    }

    /// <summary>
    /// A closure carries the position of its row in this array. The constructor and Call read the
    /// same array, so a row can be added or moved without touching either. If a name stood here
    /// twice, the later row would win, because it overwrites the global.
    /// </summary>
    static readonly Entry[] entries = [
        new("GetTransformPositionNOGC", &GetPosition),
        new("SetTransformPositionNOGC", &SetPosition),
        new("GetTransformLocalPositionNOGC", &GetLocalPosition),
        new("SetTransformLocalPositionNOGC", &SetLocalPosition),
        new("GetTransformRotationNOGC", &GetRotation),
        new("SetTransformRotationNOGC", &SetRotation),
        new("GetTransformForwardNOGC", &GetForward),
        new("SetTransformForwardNOGC", &SetForward),
        new("GetTransformUpNOGC", &GetUp),
        new("GetTransformRightNOGC", &GetRight),
        new("GetTransformLocalEulerAnglesNOGC", &GetLocalEulerAngles),
        new("SetTransformLocalEulerAnglesNOGC", &SetLocalEulerAngles),
        new("GetTransformEulerAnglesNOGC", &GetEulerAngles),
        new("SetTransformEulerAnglesNOGC", &SetEulerAngles),
        new("GetGfxCachedTransPositionNOGC", &GetGfxPosition),
        new("GetGfxCachedTransRotationNOGC", &GetGfxRotation),
        new("GetGfxCachedTransFowardNOGC", &GetGfxForward),
        new("GetGfxCachedTransEulerNOGC", &GetGfxEulerAngles),
        new("GetGfxCachedTransLocalEulerNOGC", &GetGfxLocalEulerAngles),
        new("SetTransformLocalScaleNOGC", &SetLocalScale),
        new("GetTransformLocalScaleNOGC", &GetLocalScale),
        new("SetRectTransformSizeDeltaNOGC", &SetSizeDelta),
        new("GetRectTransformSizeDeltaNOGC", &GetSizeDelta),
        new("GetRectTransformRectSizeNOGC", &GetRectSize),
        new("SetRectTransformAnchoredPositionNOGC", &SetAnchoredPosition),
        new("GetRectTransformAnchoredPositionNOGC", &GetAnchoredPosition),
        new("GetRectTransformPivotNOGC", &GetPivot),
        new("CallCSGlobaEvent", &DispatchEvent),
        new("SetTRSCShareValue", &SetShareValue),
        new("GetRDBaseColorNOGC", &GetVisualColour),
        new("GetPointerEventDataPositionNOGC", &GetPointerPosition),
        new("WorldToScreenPointNOGC", &WorldToScreen),
        new("WorldToViewportPointNOGC", &WorldToViewport),
        new("ScreenPointToLocalPointInRectangleNOGC", &ScreenToRect),
        new("GetHudNodeRectWHNOGC", &GetHudNodeSize),
        new("GetHudNodeDrawAnchorPosNOGC", &GetHudNodeAnchor),
        new("TransformPoint", &ToWorld),
        new("InverseTransformPoint", &ToLocal),
        new("GetForwardBasedLocalOffsetNOGC", &GetOffset),
        new("GetWorldPosFromForwardOffsetNOGC", &GetOffsetPosition),
        new("SetUIAnimatorMovementTargetPositionNOGC", &SetMovementTarget),
        new("SetUIAnimatorMovementInitialPositionNOGC", &SetMovementStart),
        new("GetInputMousePosition", &GetMousePosition),
        new("WorldPosToUILocalPosNOGC", &WorldToUI)
    ];

    /// <summary>Where positions are written for scripts that share an array.</summary>
    public static LuaArrAccess? m_kShareValue;

    /// <summary>
    /// Leaves the stack as it was found: the table of globals is pushed once, filled by raw writes
    /// that run no metamethods, and popped at the end.
    /// </summary>
    public LA_CustomPInvokeCalls(nint state) {
        lua_rawgeti(state, Registry, Lua.Globals);
        for (int i = 0; i < entries.Length; i++) {
            Push.Text(state, entries[i].Name);
            lua_pushinteger(state, i);
            // Takes the integer off the stack and keeps it as the closure's only upvalue, so that
            // one native function can serve the whole table.
            lua_pushcclosure(state, &Call, 1);
            // The table lies below key and closure, hence -3. Both are removed here, which puts
            // the table on top again for the next round.
            lua_rawset(state, -3);
        }
        Pop(state);
    }

    /// <summary>The shared array ends with its state.</summary>
    public void OnDispose() => m_kShareValue = null;

    /// <summary>
    /// Lua enters here from native code, and an exception that left an unmanaged entry point would
    /// end the process. That is why the whole body stands in a try and the catch takes every type.
    /// </summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Call(nint state) {
        // One below the registry is Lua's pseudo-index for the first upvalue of the running
        // closure, here the row number.
        try { return entries[lua_tointegerx(state, Registry - 1, null)].Run(state); }
        catch (Exception e) { return LuaEnv.Raise(state, new InvalidOperationException("host exception:" + e.Message, e)); }
    }

    // ---- any component: its transform

    static int GetPosition(nint s) => Share(At(s, 1).Position);
    /// <summary>
    /// The three numbers are still on top of the stack, so returning 3 gives them back without
    /// pushing anything. The other setters that return 3 or 2 rely on the same.
    /// </summary>
    static int SetPosition(nint s) { At(s, 1).Position = Three(s, 2); return 3; }
    static int GetLocalPosition(nint s) => Give(s, At(s, 1).LocalPosition);
    static int SetLocalPosition(nint s) { At(s, 1).LocalPosition = Three(s, 2); return 3; }
    static int GetRotation(nint s) => Give(s, At(s, 1).Rotation);
    /// <summary>
    /// Slots 2 to 5 hold x, y, z and w, the order in which GetRotation returns them.
    /// </summary>
    static int SetRotation(nint s) { At(s, 1).Rotation = new(Three(s, 2), Number(s, 5)); return 3; }
    static int GetForward(nint s) => Give(s, At(s, 1).Forward);

    /// <summary>
    /// A zero vector has no direction, so it is logged and the transform stays as it is. The script
    /// then gets no results instead of three. The component is looked up first, so a wrong or
    /// destroyed one throws even when the vector is zero.
    /// </summary>
    static int SetForward(nint s) {
        var transform = At(s, 1);
        var forward = Three(s, 2);
        if (forward == Vector3.Zero) {
            GS_Debug.LogExternal.Each(one => one(LogKind.Error, " SetForward With Zero Vec3"));
            return 0;
        }
        transform.Forward = forward;
        return 3;
    }

    static int GetUp(nint s) => Give(s, At(s, 1).Up);
    static int GetRight(nint s) => Give(s, At(s, 1).Right);
    static int GetLocalEulerAngles(nint s) => Give(s, At(s, 1).LocalEulerAngles);
    static int SetLocalEulerAngles(nint s) { At(s, 1).LocalEulerAngles = Three(s, 2); return 3; }
    static int GetEulerAngles(nint s) => Give(s, At(s, 1).EulerAngles);
    static int SetEulerAngles(nint s) { At(s, 1).EulerAngles = Three(s, 2); return 3; }
    static int SetLocalScale(nint s) { At(s, 1).LocalScale = Three(s, 2); return 3; }
    static int GetLocalScale(nint s) => Give(s, At(s, 1).LocalScale);
    static int ToWorld(nint s) => Give(s, At(s, 1).ToWorld(Read.Vector3(s, 2)));
    static int ToLocal(nint s) => Give(s, At(s, 1).ToLocal(Read.Vector3(s, 2)));

    /// <summary>How far the first one is to the right of, above and before the second one.</summary>
    static int GetOffset(nint s) {
        // The dot products measure the difference along the second one's axes, without regard to
        // its scale. With a difference of (3, 0, 4) and the axes right (0, 0, -1), up (0, 1, 0)
        // and forward (1, 0, 0), the result is (-4, 0, 3).
        var to = At(s, 2);
        var offset = At(s, 1).Position - to.Position;
        return Give(s, new Vector3(Vector3.Dot(offset, to.Right), Vector3.Dot(offset, to.Up), Vector3.Dot(offset, to.Forward)));
    }

    /// <summary>
    /// The reverse of GetOffset: from (10, 0, 0), with the same axes as there, the offset (-4, 0,
    /// 3) leads to (13, 0, 4). The place goes into the shared array, so this throws when none is
    /// set.
    /// </summary>
    static int GetOffsetPosition(nint s) {
        var from = At(s, 1);
        var offset = Three(s, 2);
        Share(from.Position + from.Right * offset.X + from.Up * offset.Y + from.Forward * offset.Z);
        return 3;
    }

    // ---- effects and visuals

    static int GetGfxPosition(nint s) => Give(s, Gfx(s).Position);
    static int GetGfxRotation(nint s) => Give(s, Gfx(s).Rotation);
    static int GetGfxForward(nint s) => Give(s, Gfx(s).Forward);
    static int GetGfxEulerAngles(nint s) => Give(s, Gfx(s).EulerAngles);
    static int GetGfxLocalEulerAngles(nint s) => Give(s, Gfx(s).LocalEulerAngles);

    /// <summary>
    /// The quaternion only carries four numbers to the overload of Give that pushes four; they come
    /// out as red, green, blue, alpha.
    /// </summary>
    static int GetVisualColour(nint s) {
        var colour = Object<RD_VisibleBase>(s, 1).GetSelfColor();
        return Give(s, new Quaternion(colour.R, colour.G, colour.B, colour.A));
    }

    // ---- cameras

    static int WorldToScreen(nint s) => Give(s, Object<Camera>(s, 1).WorldToScreen(Three(s, 2)));
    static int WorldToViewport(nint s) => Give(s, Object<Camera>(s, 1).WorldToViewport(Three(s, 2)));

    // ---- HUD and UI movement

    static int GetHudNodeSize(nint s) {
        // The two integers pick the node. An unknown one gives zeros rather than an error, so the
        // script still receives two numbers.
        var node = MeshUIManager.Instance.GetNode((int)Read.Integer(s, 1), (int)Read.Integer(s, 2));
        return Give(s, node == null ? default : new Vector2(node.m_kRect.Width, node.m_kRect.Height));
    }

    static int GetHudNodeAnchor(nint s) {
        var node = MeshUIManager.Instance.GetNode((int)Read.Integer(s, 1), (int)Read.Integer(s, 2));
        return Give(s, node == null ? default : node.m_kDrawAnchorPos * node.m_kScale);
    }

    /// <summary>
    /// Unlike the setters of transforms, these two give nothing back.
    /// </summary>
    static int SetMovementTarget(nint s) { Object<UIAnimatorMovement>(s, 1).TargetPosition = Three(s, 2); return 0; }
    static int SetMovementStart(nint s) { Object<UIAnimatorMovement>(s, 1).InitialPosition = Three(s, 2); return 0; }

    // ---- the rest

    static int DispatchEvent(nint s) {
        GlobalEventManager.DispatchEvent((int)Read.Integer(s, 1));
        return 0;
    }

    /// <summary>
    /// Nil or no argument clears the array; anything else of a wrong type throws. The field is
    /// assigned before that check, so a failed call also drops the array set earlier, and Share
    /// throws until a new one is set.
    /// </summary>
    static int SetShareValue(nint s) {
        object? value = ObjectTranslator.At(s, 1);
        m_kShareValue = value as LuaArrAccess;
        if (m_kShareValue == null && lua_type(s, 1) > Nil)
            throw new InvalidCastException($"a LuaArrAccess is needed, not {value?.GetType().Name ?? TypeName(lua_type(s, 1))}");
        return 0;
    }

    // ---- arguments and results

    static Transform At(nint s, int index) => Object<Component>(s, index).Transform;

    /// <summary>
    /// Reads the effect from slot 1 and uses the transform it has cached; without one it throws, so
    /// the getters above need no check of their own.
    /// </summary>
    static Transform Gfx(nint s) => Object<RD_Gfx>(s, 1).m_cachedTrans ?? throw new InvalidOperationException("the effect hangs on no bone");

    /// <summary>
    /// Every host object that a handler takes comes through here. Null fails the type test like a
    /// wrong type does, so callers get a usable reference or an exception.
    /// </summary>
    static T Object<T>(nint s, int index) where T : class {
        if (ObjectTranslator.At(s, index) is not T found) throw Read.Wrong(s, index, typeof(T).Name);
        // The managed object can outlive the engine's one, so its type alone does not prove that
        // it can still be used.
        if (found is EngineObject thing && !thing.Alive()) throw new InvalidOperationException($"the {thing.GetType().Name} \"{thing.Name}\" is destroyed");
        return found;
    }

    static float Number(nint s, int index) => (float)Read.Number(s, index);

    /// <summary>
    /// Reads the slots first to first + 2; with first = 2 these are the ones right after the
    /// object.
    /// </summary>
    static Vector3 Three(nint s, int first) => new(Number(s, first), Number(s, first + 1), Number(s, first + 2));

    /// <summary>
    /// Writes x, y and z to the places 1 to 3, counted from one as in Lua. Returns 0 because
    /// nothing is pushed; the script reads the array, and the next call overwrites it.
    /// </summary>
    static int Share(Vector3 v) {
        var array = m_kShareValue ?? throw new InvalidOperationException("no shared array is set: SetTRSCShareValue comes first");
        array.SetDouble(1, v.X);
        array.SetDouble(2, v.Y);
        array.SetDouble(3, v.Z);
        return 0;
    }

    static int Give(nint s, Vector2 v) {
        lua_pushnumber(s, v.X);
        lua_pushnumber(s, v.Y);
        return 2;
    }

    static int Give(nint s, Vector3 v) {
        lua_pushnumber(s, v.X);
        lua_pushnumber(s, v.Y);
        lua_pushnumber(s, v.Z);
        return 3;
    }

    /// <summary>
    /// Pushes x, y and z through the overload above and then w, so w is on top and the script
    /// receives it last.
    /// </summary>
    static int Give(nint s, Quaternion q) {
        Give(s, new Vector3(q.X, q.Y, q.Z));
        lua_pushnumber(s, q.W);
        return 4;
    }
}
