/*
 * Checks the hint added to an error about an unknown name: one close name is given in full,
 * several similar ones are listed, and without any the hint is empty.
 */
namespace Engine.Tests.Stored;

public class SpellingTests {
    /// <summary>
    /// "house" fits two folders and gets the shorter path.
    /// </summary>
    [Theory]
    [InlineData("Cub", ": write \"Cube\"")]
    [InlineData("town/hause.mesh.json", ": write \"town/house.mesh.json\"")]
    [InlineData("house", ": write \"town/house.mesh.json\"")]
    [InlineData("coast/house.mesh", ": write \"coast/house.mesh.json\"")]
    [InlineData("leaf.png#Lfet", ": write \"leaf.png#Left\"")]
    [InlineData("SoundSource", "; like it are SoundStarter, GameSound")]
    [InlineData("Tree", "")]
    public void The_nearest_names_are_told(string wrong, string hint) =>
        Assert.Equal(hint, Spelling.Hint(wrong,
            ["Cube", "coast/house.mesh.json", "town/house.mesh.json", "leaf.png", "leaf.png#Left", "GameSound", "SoundStarter"]));
}
