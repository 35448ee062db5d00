/*
 * Gives ArenaEntity the loose-argument forms of CallClient: each packs its arguments in parameter
 * order into one RpcArguments value and passes it to the entity's CallClient. No form checks
 * anything or keeps state, so how the call reaches the client is up to the entity.
 */
using Kestrix.Common;

namespace Kestrix.GameHost;

/// <summary>Calls of an entity's own client with up to seven arguments, each written by its declared type.</summary>
public static class OwnClientCalls {
    extension(ArenaEntity entity) {
        public void CallClient(string methodName) => entity.CallClient(methodName, new RpcArguments());

        // The packed value must find a CallClient of the entity itself, which wins over extensions
        // when it applies. Otherwise the call would bind to this very overload, with the packed
        // value as its T1, and recurse.
        public void CallClient<T1>(string methodName, T1 arg1) => entity.CallClient(methodName, new RpcArguments().And(arg1));

        public void CallClient<T1, T2>(string methodName, T1 arg1, T2 arg2) => entity.CallClient(methodName, new RpcArguments().And(arg1).And(arg2));

        public void CallClient<T1, T2, T3>(string methodName, T1 arg1, T2 arg2, T3 arg3) => entity.CallClient(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3));

        public void CallClient<T1, T2, T3, T4>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4) => entity.CallClient(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4));

        public void CallClient<T1, T2, T3, T4, T5>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5) => entity.CallClient(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5));

        public void CallClient<T1, T2, T3, T4, T5, T6>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6) => entity.CallClient(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6));

        // Seven is the longest form. Another one needs its own type parameter and one more And at
        // the end of the chain, since the position in the chain is the argument's position.
        public void CallClient<T1, T2, T3, T4, T5, T6, T7>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6, T7 arg7) => entity.CallClient(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6).And(arg7));
    }
}
