using Engine.UI;

namespace Client.UI;

/// <summary>An image that is hit where the <see cref="FlatShape"/> on its object says.</summary>
public sealed class UIColliderImage : Image;
