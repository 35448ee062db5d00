/*
 * Carries calls from the program into delegates that scripts fill, and brings their results back
 * as plain arrays. The static functions read the slot of the present Instance at each call, pass
 * names and arguments on, and hand the result to Answer. GetConfigEntry has no such wrapper, so
 * whoever calls it gets the LuaTable itself.
 */
using Engine;

namespace Client.Scripts;

/// <summary>Slots that the scripts fill, so that the program can call them without knowing their modules.</summary>
public class LA_LuaBridge {
    public delegate LuaTable? GetConfigEntryCall(string kTableName, int iID);

    public delegate object? SingletonCall(string kSingleton, string kMethod, object?[] args);

    public delegate object? LocatorCall(string kLocator, string kGetter, object? kKey, object?[] args);

    public static LA_LuaBridge Instance { get; set; } = new();

    /// <summary>A row of a configuration table.</summary>
    public GetConfigEntryCall? GetConfigEntry;
    public SingletonCall? DoLuaSingletonFuncImpl;
    public LocatorCall? DoLuaLocatorFuncImpl;
    public SingletonCall? DoLuaLCEventImpl;

    public static object?[]? DoLuaSingletonFunc(string kSingleton, string kMethod, params object?[] args) =>
        Answer(Instance.DoLuaSingletonFuncImpl.Ask(one => one(kSingleton, kMethod, args), null));

    public static object?[]? DoLuaLocatorFunc(string kLocator, string kGetter, object? kKey, params object?[] args) =>
        Answer(Instance.DoLuaLocatorFuncImpl.Ask(one => one(kLocator, kGetter, kKey, args), null));

    public static object?[]? DoLuaLCEvent(string kModuleID, string kNotifyID, params object?[] args) =>
        Answer(Instance.DoLuaLCEventImpl.Ask(one => one(kModuleID, kNotifyID, args), null));

    /// <summary>Scripts answer with a list; anything else is no answer.</summary>
    static object?[]? Answer(object? result) {
        // An object array passes through as it is, but a lone number or text becomes null, so a
        // script must wrap even one result in a table.
        if (result is not LuaTable list) return result as object?[];
        using (list) {
            var answer = new object?[list.Length];
            // Lua counts from 1: {5, 7} gives answer[0] = list[1] = 5 and answer[1] = list[2] = 7.
            for (int i = 0; i < answer.Length; i++) answer[i] = list[i + 1];
            return answer;
        }
    }
}
