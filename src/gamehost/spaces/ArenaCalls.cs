/*
 * Turns a method name and up to seven loose arguments into one argument set and hands it to the
 * entity's CallOwn, CallOther or CallAll. The overloads differ only in the number of arguments and
 * in which of these three they call; who receives the call is decided there. Each starts from an
 * empty RpcArguments and adds its arguments with And, from left to right.
 */
using Kestrix.Common;

namespace Kestrix.GameHost;

/// <summary>Calls on the clients that have the entity, with up to seven arguments, each written by its declared type.</summary>
public static class ArenaCalls {
    /// <summary>
    /// Instance methods win over extensions, and these overloads rely on it: the inner call, with a
    /// name and one argument set, must find a method of ArenaEntity. Without one it would bind to
    /// the one-argument overload here and recurse without end.
    /// </summary>
    extension(ArenaEntity entity) {
        public void CallOwn(string methodName) => entity.CallOwn(methodName, new RpcArguments());

        // T1 is the compile-time type: the literal 5 gives int, 5L gives long, and a 5 held in an
        // object variable gives object. A bare null gives no type and doesn't compile, so it needs
        // a cast.
        public void CallOwn<T1>(string methodName, T1 arg1) => entity.CallOwn(methodName, new RpcArguments().And(arg1));

        public void CallOwn<T1, T2>(string methodName, T1 arg1, T2 arg2) => entity.CallOwn(methodName, new RpcArguments().And(arg1).And(arg2));

        // CallOwn("Hit", 5, "x", true) becomes new RpcArguments().And(5).And("x").And(true). The
        // order of And has to stay that of the parameters.
        public void CallOwn<T1, T2, T3>(string methodName, T1 arg1, T2 arg2, T3 arg3) => entity.CallOwn(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3));

        public void CallOwn<T1, T2, T3, T4>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4) => entity.CallOwn(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4));

        public void CallOwn<T1, T2, T3, T4, T5>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5) => entity.CallOwn(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5));

        public void CallOwn<T1, T2, T3, T4, T5, T6>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6) => entity.CallOwn(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6));

        public void CallOwn<T1, T2, T3, T4, T5, T6, T7>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6, T7 arg7) => entity.CallOwn(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6).And(arg7));

        // The same shapes again, handed to CallOther. A change to how arguments are gathered above
        // has to be repeated here and for CallAll.
        public void CallOther(string methodName) => entity.CallOther(methodName, new RpcArguments());

        public void CallOther<T1>(string methodName, T1 arg1) => entity.CallOther(methodName, new RpcArguments().And(arg1));

        public void CallOther<T1, T2>(string methodName, T1 arg1, T2 arg2) => entity.CallOther(methodName, new RpcArguments().And(arg1).And(arg2));

        public void CallOther<T1, T2, T3>(string methodName, T1 arg1, T2 arg2, T3 arg3) => entity.CallOther(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3));

        public void CallOther<T1, T2, T3, T4>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4) => entity.CallOther(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4));

        public void CallOther<T1, T2, T3, T4, T5>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5) => entity.CallOther(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5));

        public void CallOther<T1, T2, T3, T4, T5, T6>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6) => entity.CallOther(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6));

        public void CallOther<T1, T2, T3, T4, T5, T6, T7>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6, T7 arg7) => entity.CallOther(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6).And(arg7));

        public void CallAll(string methodName) => entity.CallAll(methodName, new RpcArguments());

        public void CallAll<T1>(string methodName, T1 arg1) => entity.CallAll(methodName, new RpcArguments().And(arg1));

        public void CallAll<T1, T2>(string methodName, T1 arg1, T2 arg2) => entity.CallAll(methodName, new RpcArguments().And(arg1).And(arg2));

        public void CallAll<T1, T2, T3>(string methodName, T1 arg1, T2 arg2, T3 arg3) => entity.CallAll(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3));

        public void CallAll<T1, T2, T3, T4>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4) => entity.CallAll(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4));

        public void CallAll<T1, T2, T3, T4, T5>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5) => entity.CallAll(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5));

        public void CallAll<T1, T2, T3, T4, T5, T6>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6) => entity.CallAll(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6));

        // An eighth argument matches no overload here; a longer one belongs in all three groups,
        // to keep them alike.
        public void CallAll<T1, T2, T3, T4, T5, T6, T7>(string methodName, T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5, T6 arg6, T7 arg7) => entity.CallAll(methodName, new RpcArguments().And(arg1).And(arg2).And(arg3).And(arg4).And(arg5).And(arg6).And(arg7));
    }
}
