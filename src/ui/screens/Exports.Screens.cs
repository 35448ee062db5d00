using Client.Scripts;

namespace Client.UI;

// Panels on screens with a notch.
[Export(typeof(UISafeArea), typeof(UIInverseSafeArea), typeof(UISpecialSafeArea), typeof(SafeAreaType), typeof(UIFullScreen), typeof(UIAreaLimiter))]
static partial class Exports;
