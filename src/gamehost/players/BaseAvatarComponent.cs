using Kestrix.Common;

namespace Kestrix.GameHost;

/// <summary>Base of components that belong to players' figures.</summary>
public class BaseAvatarComponent : BaseComponent;
