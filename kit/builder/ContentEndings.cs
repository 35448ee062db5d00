namespace Builder;

/// <summary>What stands before ".json" in the names of content files that are more than data.</summary>
static class ContentEndings {
    public static readonly string[] All = [
        "scene", "object", "mesh", "motion", "sound", "bank", "sprites", "atlas", "texture", "font", "film",
        "ground", "level", "walk", "map", "cells", "mask", "bones", "part", "states", "sheets", "baked", "assets", "panel", "light"
    ];
}
