namespace TqSceneSpace.Tests;

/// <summary>
/// Builds a walk space from a picture, the row with the highest y first, so that up in the picture is up in the plane.
/// '.' is ground at 0 m, a digit ground at that height, '#' a cell that nobody can walk on, '=' a bridge at 4 m over ground at 0 m.
/// </summary>
internal static class GridPicture {
    public static SceneSpaceDynamic Build(params string[] rows) => new(BuildStatic(rows));

    public static SceneSpaceStatic BuildStatic(params string[] rows) {
        SceneSpaceStatic grid = new(rows[0].Length, rows.Length, "picture");
        for (int y = 0; y < rows.Length; y++) {
            for (int x = 0; x < rows[0].Length; x++) {
                switch (rows[rows.Length - 1 - y][x]) {
                    case '#': break;
                    case '.': grid.AddHeight(x, y, 0, true); break;
                    case '=':
                        grid.AddHeight(x, y, 0, true);
                        grid.AddHeight(x, y, 4, true);
                        break;
                    case char digit: grid.AddHeight(x, y, digit - '0', true); break;
                }
            }
        }
        return grid;
    }

    /// <summary>The centre of a cell.</summary>
    public static SpacePosition At(int x, int y, float height = 0) => new(x + 0.5f, y + 0.5f, height);
}
