using Kestrix.Common.Micro;

namespace Kestrix.Common;

/// <summary>First argument of a method that receives the reply of a service call.</summary>
public readonly record struct CallServiceContext(ulong Id, RpcStatus RpcStatus);
