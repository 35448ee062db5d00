/*
 * Turns a ".motion.json" file into one MotionClip, made by MotionImporter from the parsed node and
 * added with compression.
 */
using Engine.Motion;

namespace Builder;

/// <summary>Motion clips that are written as keys.</summary>
sealed class MotionFileImporter : IImporter {
    public int Version => 1;
    public bool Takes(string path) => path.EndsWith(".motion.json", StringComparison.Ordinal);
    public void Import(Source file) => file.Add(typeof(MotionClip), MotionImporter.Import(file.Node), compress: true);
}
