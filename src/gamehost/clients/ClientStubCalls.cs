/*
 * Packs loose arguments into one RpcArguments value and hands it to the methods of ClientStub that
 * take such a value. The calls on an instance go to that client's proxy, while the broadcasts go
 * through ClientStub's grouping by gate. Nothing is sent or kept here, so every overload is only a
 * typed front for one of those two methods. The forms differ just in how many And steps they
 * chain, and the order of the steps is the order of the parameters.
 */
using Kestrix.Common;

namespace Kestrix.GameHost;

/// <summary>Calls of one client, or of many, with up to seven arguments, each written by its declared type.</summary>
public static class ClientStubCalls {
    /// <summary>
    /// The receiver serves only the CallClient forms. The static ones are called on the type, as
    /// ClientStub.BroadcastToClients(...), and take their clients as a parameter.
    /// </summary>
    extension(ClientStub client) {
        public void CallClient(string methodName) => client.CallClient(methodName, new RpcArguments());

        // The inner call binds to ClientStub's own method, because a type's applicable members win
        // over extensions. A plain value such as 7 fails that method's IRpcArguments constraint,
        // so CallClient("M", 7) lands here with T1 as int. A struct that implements IRpcArguments
        // goes straight to ClientStub's method and counts as the whole argument list, not as one
        // argument.
        public void CallClient<T1>(string methodName, T1 arg1) => client.CallClient(methodName, new RpcArguments().And(arg1));

        // The type arguments come from the static types at the call: a string held in a variable
        // declared as object makes T1 object.
        public void CallClient<T1, T2>(string methodName, T1 arg1, T2 arg2) => client.CallClient(methodName, new RpcArguments().And(arg1).And(arg2));

        public void CallClient<T1, T2, T3>(string methodName, T1 arg1, T2 arg2, T3 arg3) => client.CallClient(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3));

        public void CallClient<T1, T2, T3, T4>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4) => client.CallClient(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4));

        public void CallClient<T1, T2, T3, T4, T5>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5) => client.CallClient(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5));

        public void CallClient<T1, T2, T3, T4, T5, T6>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6) => client.CallClient(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6));

        public void CallClient<T1, T2, T3, T4, T5, T6, T7>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6, T7 arg7) => client.CallClient(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6).And(arg7));

        // With no clients in the sequence no gate is gathered, and nothing is sent.
        public static void BroadcastToClients(IEnumerable<ClientStub> clients, string methodName) => ClientStub.BroadcastToClients(clients, methodName, new RpcArguments());

        // All clients are grouped before the first send, so a sequence that throws while it is
        // read sends nothing. Five clients, three on one gate and two on another, make two sends
        // with three and two session ids. A client listed twice has its id in the list twice.
        public static void BroadcastToClients<T1>(IEnumerable<ClientStub> clients, string methodName, T1 arg1) => ClientStub.BroadcastToClients(clients, methodName, new RpcArguments().And(arg1));

        public static void BroadcastToClients<T1, T2>(IEnumerable<ClientStub> clients, string methodName, T1 arg1, T2 arg2) => ClientStub.BroadcastToClients(clients, methodName, new RpcArguments().And(arg1).And(arg2));

        public static void BroadcastToClients<T1, T2, T3>(IEnumerable<ClientStub> clients, string methodName, T1 arg1, T2 arg2, T3 arg3) => ClientStub.BroadcastToClients(clients, methodName, new RpcArguments().And(arg1).And(arg2).And(arg3));

        public static void BroadcastToClients<T1, T2, T3, T4>(IEnumerable<ClientStub> clients, string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4) => ClientStub.BroadcastToClients(clients, methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4));

        public static void BroadcastToClients<T1, T2, T3, T4, T5>(IEnumerable<ClientStub> clients, string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5) => ClientStub.BroadcastToClients(clients, methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5));

        public static void BroadcastToClients<T1, T2, T3, T4, T5, T6>(IEnumerable<ClientStub> clients, string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6) => ClientStub.BroadcastToClients(clients, methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6));

        public static void BroadcastToClients<T1, T2, T3, T4, T5, T6, T7>(IEnumerable<ClientStub> clients, string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6, T7 arg7) => ClientStub.BroadcastToClients(clients, methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6).And(arg7));
    }
}
