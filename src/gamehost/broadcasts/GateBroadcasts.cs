/*
 * Gives a single gate the same plain-argument calls in three families: to listed sessions, to all
 * clients, and to those a filter chooses. Each overload only forwards: it chains the values in
 * parameter order and passes the chain to the gate's method that takes one arguments value.
 * Nothing is stored here and no other gate is reached; going over the connected gates of the
 * cluster is the work of ClientBroadcaster.
 */
using Kestrix.Common;
using Kestrix.Protocol;

namespace Kestrix.GameHost;

/// <summary>Broadcasts of one gate with up to seven arguments, each written by its declared type.</summary>
public static class GateBroadcasts {
    extension(IGateHandler gate) {
        // The session ids are passed on as the same collection, neither copied nor checked here
        // for being null or empty.
        public void BroadcastToClient(IReadOnlyCollection<ByteString> sessionIds, string name) => gate.BroadcastToClient(sessionIds, name, new RpcArguments());

        // The inner call has to bind to the gate's own method. If it bound to this overload, with
        // the chain as T1, it would call itself without end, so take care when changing the shape
        // of either signature.
        public void BroadcastToClient<T1>(IReadOnlyCollection<ByteString> sessionIds, string name, T1 arg1) => gate.BroadcastToClient(sessionIds, name, new RpcArguments().And(arg1));

        // There is no params array here: an object[] passed as arg2 stays one argument, with T2 as
        // object[].
        public void BroadcastToClient<T1, T2>(IReadOnlyCollection<ByteString> sessionIds, string name, T1 arg1, T2 arg2) => gate.BroadcastToClient(sessionIds, name, new RpcArguments().And(arg1).And(arg2));

        public void BroadcastToClient<T1, T2, T3>(IReadOnlyCollection<ByteString> sessionIds, string name, T1 arg1, T2 arg2, T3 arg3) => gate.BroadcastToClient(sessionIds, name, new RpcArguments().And(arg1).And(arg2).And(arg3));

        public void BroadcastToClient<T1, T2, T3, T4>(IReadOnlyCollection<ByteString> sessionIds, string name, T1 arg1, T2 arg2, T3 arg3, T4 arg4) => gate.BroadcastToClient(sessionIds, name, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4));

        public void BroadcastToClient<T1, T2, T3, T4, T5>(IReadOnlyCollection<ByteString> sessionIds, string name, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5) => gate.BroadcastToClient(sessionIds, name, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5));

        public void BroadcastToClient<T1, T2, T3, T4, T5, T6>(IReadOnlyCollection<ByteString> sessionIds, string name, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6) => gate.BroadcastToClient(sessionIds, name, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6));

        // arg1 is added first and arg7 last; swapping two And calls would swap the values without
        // a compiler error.
        public void BroadcastToClient<T1, T2, T3, T4, T5, T6, T7>(IReadOnlyCollection<ByteString> sessionIds, string name, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6, T7 arg7) => gate.BroadcastToClient(sessionIds, name, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6).And(arg7));

        // Even without values the gate is called once, with an empty chain.
        public void BroadcastToAllClients(string name) => gate.BroadcastToAllClients(name, new RpcArguments());

        // The literal 5 makes T1 an int and 5L makes it a long, so the caller's type counts, not
        // the one the receiver would like.
        public void BroadcastToAllClients<T1>(string name, T1 arg1) => gate.BroadcastToAllClients(name, new RpcArguments().And(arg1));

        public void BroadcastToAllClients<T1, T2>(string name, T1 arg1, T2 arg2) => gate.BroadcastToAllClients(name, new RpcArguments().And(arg1).And(arg2));

        public void BroadcastToAllClients<T1, T2, T3>(string name, T1 arg1, T2 arg2, T3 arg3) => gate.BroadcastToAllClients(name, new RpcArguments().And(arg1).And(arg2).And(arg3));

        // This parameter is called name, but methodName in ClientBroadcasts, so a call with named
        // arguments cannot be moved unchanged from one to the other.
        public void BroadcastToAllClients<T1, T2, T3, T4>(string name, T1 arg1, T2 arg2, T3 arg3, T4 arg4) => gate.BroadcastToAllClients(name, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4));

        public void BroadcastToAllClients<T1, T2, T3, T4, T5>(string name, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5) => gate.BroadcastToAllClients(name, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5));

        public void BroadcastToAllClients<T1, T2, T3, T4, T5, T6>(string name, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6) => gate.BroadcastToAllClients(name, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6));

        public void BroadcastToAllClients<T1, T2, T3, T4, T5, T6, T7>(string name, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6, T7 arg7) => gate.BroadcastToAllClients(name, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6).And(arg7));

        // The filter is not looked at here, so a null one would first be noticed inside the gate's
        // method.
        public void BroadcastByFilter(BroadcastFilter filter, string name) => gate.BroadcastByFilter(filter, name, new RpcArguments());

        public void BroadcastByFilter<T1>(BroadcastFilter filter, string name, T1 arg1) => gate.BroadcastByFilter(filter, name, new RpcArguments().And(arg1));

        public void BroadcastByFilter<T1, T2>(BroadcastFilter filter, string name, T1 arg1, T2 arg2) => gate.BroadcastByFilter(filter, name, new RpcArguments().And(arg1).And(arg2));

        // Each value has its own type parameter, so types can be mixed: 7, "x" and 1.5f give int,
        // string and float.
        public void BroadcastByFilter<T1, T2, T3>(BroadcastFilter filter, string name, T1 arg1, T2 arg2, T3 arg3) => gate.BroadcastByFilter(filter, name, new RpcArguments().And(arg1).And(arg2).And(arg3));

        public void BroadcastByFilter<T1, T2, T3, T4>(BroadcastFilter filter, string name, T1 arg1, T2 arg2, T3 arg3, T4 arg4) => gate.BroadcastByFilter(filter, name, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4));

        public void BroadcastByFilter<T1, T2, T3, T4, T5>(BroadcastFilter filter, string name, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5) => gate.BroadcastByFilter(filter, name, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5));

        public void BroadcastByFilter<T1, T2, T3, T4, T5, T6>(BroadcastFilter filter, string name, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6) => gate.BroadcastByFilter(filter, name, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6));

        // Whoever writes the type arguments out must name all seven, since C# does not infer the
        // rest of a partial list.
        public void BroadcastByFilter<T1, T2, T3, T4, T5, T6, T7>(BroadcastFilter filter, string name, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6, T7 arg7) => gate.BroadcastByFilter(filter, name, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6).And(arg7));
    }
}
