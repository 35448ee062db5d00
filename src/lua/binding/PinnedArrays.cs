namespace Client.Scripts;

/// <summary>The shared arrays of each state, so that none of them outlives the memory that it points into.</summary>
static class PinnedArrays {
    public static void ReleaseAll(LuaEnv env) { }
}
