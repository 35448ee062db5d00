/*
 * Lets an entity call a player's figure with loose arguments, which are packed in parameter order
 * into one RpcArguments value. Each form ends in ServerEntity.CallAvatar, which passes the value
 * on to GameServer.SendToAvatar with no callback, so the caller gets no word of the outcome.
 */
using Kestrix.Common;

namespace Kestrix.GameHost;

/// <summary>Calls of players' figures with up to seven arguments, each written by its declared type.</summary>
public static class AvatarCalls {
    extension(ServerEntity entity) {
        // Two strings alone mean a call without arguments; a third string is already the first
        // argument and selects the next form.
        public void CallAvatar(string avatarId, string methodName) => entity.CallAvatar(avatarId, methodName, new RpcArguments());

        // ServerEntity's own CallAvatar takes only structs that implement IRpcArguments. A plain
        // value therefore comes here, and the packed one goes there instead of back into this
        // overload.
        public void CallAvatar<T1>(string avatarId, string methodName, T1 arg1) => entity.CallAvatar(avatarId, methodName, new RpcArguments().And(arg1));

        public void CallAvatar<T1, T2>(string avatarId, string methodName, T1 arg1, T2 arg2) => entity.CallAvatar(avatarId, methodName, new RpcArguments().And(arg1).And(arg2));

        public void CallAvatar<T1, T2, T3>(string avatarId, string methodName, T1 arg1, T2 arg2, T3 arg3) => entity.CallAvatar(avatarId, methodName, new RpcArguments().And(arg1).And(arg2).And(arg3));

        public void CallAvatar<T1, T2, T3, T4>(string avatarId, string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4) => entity.CallAvatar(avatarId, methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4));

        public void CallAvatar<T1, T2, T3, T4, T5>(string avatarId, string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5) => entity.CallAvatar(avatarId, methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5));

        public void CallAvatar<T1, T2, T3, T4, T5, T6>(string avatarId, string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6) => entity.CallAvatar(avatarId, methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6));

        public void CallAvatar<T1, T2, T3, T4, T5, T6, T7>(string avatarId, string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6, T7 arg7) => entity.CallAvatar(avatarId, methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6).And(arg7));
    }
}
