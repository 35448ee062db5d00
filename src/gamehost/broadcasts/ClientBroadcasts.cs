/*
 * Lets callers broadcast plain values without building the arguments struct themselves. Each
 * overload chains its values and hands the chain to the broadcaster's own generic method of the
 * same name, which goes over the connected gates. The chain is built once, before that loop, and
 * each gate is given the same one. With no gate connected, nothing is sent and no error is raised.
 */
using Kestrix.Common;

namespace Kestrix.GameHost;

/// <summary>Broadcasts to all gates with up to seven arguments, each written by its declared type.</summary>
public static class ClientBroadcasts {
    extension(ClientBroadcaster broadcaster) {
        // A call without arguments still passes a chain, an empty one.
        public void BroadcastToAllClients(string methodName) => broadcaster.BroadcastToAllClients(methodName, new RpcArguments());

        // The compiler tries the broadcaster's own method before extensions. A plain value such as
        // an int fails its IRpcArguments constraint, so the call lands here. The chain meets that
        // constraint, so the inner call goes to the broadcaster and does not come back here.
        public void BroadcastToAllClients<T1>(string methodName, T1 arg1) => broadcaster.BroadcastToAllClients(methodName, new RpcArguments().And(arg1));

        public void BroadcastToAllClients<T1, T2>(string methodName, T1 arg1, T2 arg2) => broadcaster.BroadcastToAllClients(methodName, new RpcArguments().And(arg1).And(arg2));

        // The And calls run from left to right, so the chain keeps the order of the parameters.
        public void BroadcastToAllClients<T1, T2, T3>(string methodName, T1 arg1, T2 arg2, T3 arg3) => broadcaster.BroadcastToAllClients(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3));

        public void BroadcastToAllClients<T1, T2, T3, T4>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4) => broadcaster.BroadcastToAllClients(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4));

        public void BroadcastToAllClients<T1, T2, T3, T4, T5>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5) => broadcaster.BroadcastToAllClients(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5));

        public void BroadcastToAllClients<T1, T2, T3, T4, T5, T6>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6) => broadcaster.BroadcastToAllClients(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6));

        // Seven is the limit: an eighth value needs one more overload here and one in the filter
        // family.
        public void BroadcastToAllClients<T1, T2, T3, T4, T5, T6, T7>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6, T7 arg7) => broadcaster.BroadcastToAllClients(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6).And(arg7));

        public void BroadcastByFilter(BroadcastFilter filter, string methodName) => broadcaster.BroadcastByFilter(filter, methodName, new RpcArguments());

        // T1 comes from the static type at the call: for a string held in an object variable it is
        // object.
        public void BroadcastByFilter<T1>(BroadcastFilter filter, string methodName, T1 arg1) => broadcaster.BroadcastByFilter(filter, methodName, new RpcArguments().And(arg1));

        public void BroadcastByFilter<T1, T2>(BroadcastFilter filter, string methodName, T1 arg1, T2 arg2) => broadcaster.BroadcastByFilter(filter, methodName, new RpcArguments().And(arg1).And(arg2));

        public void BroadcastByFilter<T1, T2, T3>(BroadcastFilter filter, string methodName, T1 arg1, T2 arg2, T3 arg3) => broadcaster.BroadcastByFilter(filter, methodName, new RpcArguments().And(arg1).And(arg2).And(arg3));

        // A bare null gives the compiler no type to infer, so it has to be cast, as in
        // (string?)null.
        public void BroadcastByFilter<T1, T2, T3, T4>(BroadcastFilter filter, string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4) => broadcaster.BroadcastByFilter(filter, methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4));

        public void BroadcastByFilter<T1, T2, T3, T4, T5>(BroadcastFilter filter, string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5) => broadcaster.BroadcastByFilter(filter, methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5));

        public void BroadcastByFilter<T1, T2, T3, T4, T5, T6>(BroadcastFilter filter, string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6) => broadcaster.BroadcastByFilter(filter, methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6));

        // The filter travels beside the chain and does not count towards the seven.
        public void BroadcastByFilter<T1, T2, T3, T4, T5, T6, T7>(BroadcastFilter filter, string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6, T7 arg7) => broadcaster.BroadcastByFilter(filter, methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6).And(arg7));
    }
}
