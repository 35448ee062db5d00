/*
 * Fixes two data file names as constants, compiled into whatever uses them.
 */
namespace Vexmoor;

public static class CustomTMPConst {
    public const string DataShortName = "CustomTMPData.vtmpf", DataPatchShortName = "CustomTMPDataPatch.bytes";
}
