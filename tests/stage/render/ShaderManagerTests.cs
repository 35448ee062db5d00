/*
 * Checks how shaders are found, warmed up and exchanged. Shaders are made from a few lines of
 * text, packed into a bundle file and loaded again, so that tests can have two of one name or one
 * with a certain keyword. The tests then ask the collection, the shader manager and the exchange
 * of character shaders, and compare the objects, log texts and file names that come out.
 */
using System.Text;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Tests;
using Vexmoor;

namespace Client.Stage;

public sealed class ShaderManagerTests : EngineTest {
    /// <summary>
    /// Each call writes a bundle file with a fresh name, so two calls with one shader name give two
    /// different objects. The keyword is a whole line of the shader's text and may be empty.
    /// </summary>
    Shader Named(string name, string keyword = "") {
        var bundle = new BundleWriter("shaders");
        string text = $"#shader {name}\n{keyword}\n#pass Forward\n#vertex\nvoid main() {{ }}\n#fragment\nvoid main() {{ }}\n";
        bundle.Add("test.glsl", name, typeof(Shader), Encoding.UTF8.GetBytes(text));
        string file = $"{TemporaryFolder}/{Guid.NewGuid()}";
        using (var to = File.Create(file)) bundle.Save(to);
        return Bundle.Open(file)!.Load<Shader>(name)!;
    }

    [Fact]
    public void A_collection_keeps_the_first_of_two_shaders_with_one_name_and_falls_back_to_all_others() {
        var (first, second) = (Named("Same"), Named("Same"));
        var collection = new SceneObject("Shaders").Add<ShaderCollection>();
        collection.m_shaders = [new() { name = "a", shader = first }, new() { name = "b", shader = second }, new() { name = "none" }];
        App.RunFrames(1);
        Assert.Equal("Shader Same already in cache.", TakeError());
        Assert.Same(first, ShaderCollection.Find("Same"));
        Assert.Same(Shader.Find("Standard"), ShaderCollection.Find("Standard"));
        // All three entries count in the total, but the second has a name that is taken and the
        // third has no shader.
        Assert.Equal((3, 1), (collection.totalCount, collection.loadedCount));
    }

    [Fact]
    public void A_list_that_does_not_exist_is_not_said_to_be_ready() {
        var told = new List<string>();
        Log.Written += (text, _, _) => told.Add(text);
        RD_ShaderManager.Instance.Init();
        RD_ShaderManager.Instance.WarmupVariantsForScene("quay");
        App.RunFrames(2);
        Errors.Clear();                                 // there is no material either
        // The first text says that the warm-up of scene quay is complete. The one that must be
        // absent speaks of warming up shader variants, which needs a list.
        Assert.Contains("RD_ShaderManager: 场景[quay]预热完成", told);
        Assert.DoesNotContain(told, static text => text.Contains("预热shader变体"));
    }

    /// <summary>
    /// Only a character shader without GPUSKIN_ON is exchanged. Where the file is null, nothing may
    /// even be looked up: the third has the keyword already, and the fourth is no character shader.
    /// </summary>
    [Theory]
    [InlineData("Qorvane/3DCharacter/ShowBase", "", "Qorvane_3DCharacter_Show_Base.shader", true)]
    [InlineData("Qorvane/3DCharacter/BattleBase", "", "Qorvane_3DCharacter_Battle_Base.shader", true)]
    [InlineData("Qorvane/3DCharacter/ShowBase", "#keyword GPUSKIN_ON", null, false)]
    [InlineData("Other", "", null, false)]
    public void A_character_shader_that_cannot_bend_meshes_is_exchanged(string name, string keyword, string? file, bool isExchanged) {
        string? asked = null;
        var better = Named("Better", "#keyword GPUSKIN_ON");
        var before = RodavadEzovEditorCharacterShader.FindTestAsset;
        // The lookup is a static hook, so the finally block puts the former one back for other
        // tests.
        RodavadEzovEditorCharacterShader.FindTestAsset = path => { asked = Path.GetFileName(path); return better; };
        try {
            // An unusual queue, to see that it outlasts the exchange of the shader.
            var material = new Material(Named(name, keyword)) { Queue = 2345 };
            RodavadEzovEditorCharacterShader.UseCompatibleCharacterShader(material);
            Assert.Equal((file, isExchanged, 2345), (asked, material.Shader == better, material.Queue));
        } finally { RodavadEzovEditorCharacterShader.FindTestAsset = before; }
    }
}
