namespace Client.UI;

/// <summary>The edges that an atlas may have, in pixels.</summary>
public enum ATLAS_SIZE { SIZE_128 = 128, SIZE_256 = 256, SIZE_512 = 512, SIZE_1024 = 1024, SIZE_2048 = 2048, SIZE_4096 = 4096 }
