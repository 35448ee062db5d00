/*
 * Turns calls with plain arguments into the one generic call that proxies and avatar entities
 * implement. Each overload starts from an empty RpcArguments and adds its arguments with And, from
 * left to right, so their static types stay known and their order is that of the parameters. The
 * finished value goes to the interface's own method, which does the sending.
 */
namespace Kestrix.Common.Entity;

/// <summary>Calls on the server with up to seven arguments, each written by its declared type.</summary>
public static class RemoteCalls {
    extension(IRemoteProxy proxy) {
        // Inside this block the inner call binds to the interface's method, because an applicable
        // instance method wins over an extension; it does not come back here.
        public void Call(string name) => proxy.Call(name, new RpcArguments());

        // For a plain argument such as 5 the interface's method drops out, since int does not
        // implement IRpcArguments, and the compiler takes this overload. A struct that does
        // implement it goes to the interface directly, without being wrapped.
        public void Call<T1>(string name, T1 arg1) => proxy.Call(name, new RpcArguments().And(arg1));

        // Call("Move", 3, "x") has T1 = int and T2 = string and becomes new
        // RpcArguments().And(3).And("x"). A variable declared as a base class is passed as that
        // base class, whatever it holds.
        public void Call<T1, T2>(string name, T1 arg1, T2 arg2) => proxy.Call(name, new RpcArguments().And(arg1).And(arg2));

        public void Call<T1, T2, T3>(string name, T1 arg1, T2 arg2, T3 arg3) => proxy.Call(name, new RpcArguments().And(arg1).And(arg2).And(arg3));

        public void Call<T1, T2, T3, T4>(string name, T1 arg1, T2 arg2, T3 arg3, T4 arg4) => proxy.Call(name, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4));

        public void Call<T1, T2, T3, T4, T5>(string name, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5) => proxy.Call(name, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5));

        public void Call<T1, T2, T3, T4, T5, T6>(string name, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6) => proxy.Call(name, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6));

        public void Call<T1, T2, T3, T4, T5, T6, T7>(string name, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6, T7 arg7) => proxy.Call(name, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6).And(arg7));
    }

    /// <summary>
    /// The same scheme for avatar entities, ending in their generic CallServer.
    /// </summary>
    extension(IClientAvatarEntity entity) {
        public void CallServer(string methodName) => entity.CallServer(methodName, new RpcArguments());

        public void CallServer<T1>(string methodName, T1 arg1) => entity.CallServer(methodName, new RpcArguments().And(arg1));

        public void CallServer<T1, T2>(string methodName, T1 arg1, T2 arg2) => entity.CallServer(methodName, new RpcArguments().And(arg1).And(arg2));

        public void CallServer<T1, T2, T3>(string methodName, T1 arg1, T2 arg2, T3 arg3) => entity.CallServer(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3));

        public void CallServer<T1, T2, T3, T4>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4) => entity.CallServer(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4));

        public void CallServer<T1, T2, T3, T4, T5>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5) => entity.CallServer(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5));

        public void CallServer<T1, T2, T3, T4, T5, T6>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6) => entity.CallServer(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6));

        public void CallServer<T1, T2, T3, T4, T5, T6, T7>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6, T7 arg7) => entity.CallServer(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6).And(arg7));
    }
}
