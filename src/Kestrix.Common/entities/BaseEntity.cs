using Kestrix.Property.Common;

namespace Kestrix.Common;

public partial class BaseEntity;
