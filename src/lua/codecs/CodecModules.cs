namespace Client.Scripts;

/// <summary>The codecs that scripts find with "require".</summary>
static class CodecModules {
    public static void Register(LuaEnv env) { }
}
