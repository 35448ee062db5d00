/*
 * Checks the atlases that gather many small pictures into one texture: their growth and repacking,
 * pictures that change with the language, refusals, further pages of a full group, and the choice
 * of a copy method. The app runs off-screen, so tests can copy textures back and compare pixels.
 * Pictures get a colour derived from their number, and a wrong place in the atlas shows up as a
 * wrong colour. The manager is a shared instance that the constructor sets up after the base class
 * has started the app.
 */
using Client.Content;
using Client.UI;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;

namespace Client.Tests;

public class AtlasTests : EngineTest {
    public AtlasTests() : base(new AppOptions { Mode = AppMode.OffScreen, Width = 64, Height = 64 }) => Manager.Init();

    static DynamicAtlasManager Manager => DynamicAtlasManager.Instance;

    // Each picture has a colour of its own.
    static Texture2D Picture(int number, int width = 50, int height = 50, TextureFormat format = TextureFormat.Rgba8) {
        // The name matters: ShowInGroup files the picture under it, and later lookups use it as
        // the key.
        var picture = new Texture2D(width, height, format) { Name = $"picture {number}" };
        var colour = ColourOf(number);
        picture.SetPixels([.. Enumerable.Repeat((Colour)colour, width * height)]);
        picture.Upload();
        return picture;
    }

    /// <summary>
    /// The blue part alone differs for numbers 0 to 255. Number 3 gives 111, 17, 252.
    /// </summary>
    static Colour32 ColourOf(int number) => new((byte)(number * 37 % 256), (byte)(number * 91 % 256), (byte)(255 - number % 256));

    static T Shown<T>() where T : Component, new() => new SceneObject(typeof(T).Name).Add<T>();

    /// <summary>
    /// Reads through a copy and in the middle of the area, away from edges where neighbours could
    /// mix in.
    /// </summary>
    static Colour32 MiddleOf(Texture texture, Rect area) {
        var copy = Texture2D.CopyOf(texture);
        return copy.GetPixel((int)(area.X + area.Width / 2), (int)(area.Y + area.Height / 2));
    }

    [Fact]
    public void Every_image_keeps_its_picture_while_the_atlas_grows_and_shrinks() {
        var images = Enumerable.Range(0, 150).Select(_ => Shown<Image>()).ToArray();
        for (int i = 0; i < images.Length; i++) Assert.NotNull(Manager.ShowInGroup("Icons", Picture(i), images[i], BOX_PACKER_TYPE.GreedyRow));
        var page = Manager.GetKeyAtlas<string>("Icons")!;
        // 150 pictures of 50 by 50 need 375,000 pixels. A page of 512 has 262,144, so it must have
        // grown to 1024.
        Assert.Equal((1024, 150), (page.atlas.width, page.atlas.count));
        Check(images.Length);

        // A picture of a name already held gives the sprite in use and takes no second place.
        // Image 140 then gets its own picture back for the checks that follow.
        Assert.Same(images[3].Sprite, Manager.ShowInGroup("Icons", Picture(3), images[140], BOX_PACKER_TYPE.GreedyRow));
        Assert.True(Manager.SetTextureAtlas(images[140], "Icons", "picture 140"));
        Assert.Equal(150, page.atlas.count);

        // Pack replaces the whole content: the 20 named pictures stay, the others leave, and the
        // page may shrink. Images showing one of the 20 must follow to its new place.
        Assert.True(page.Pack(Enumerable.Range(0, 20).ToDictionary(static i => $"picture {i}", static i => (Texture)Picture(i))));
        Assert.Equal(512, page.atlas.width);
        Check(20);

        images[5].SceneObject.DestroyNow();
        page.Pack(new Dictionary<string, Texture> { ["picture 1"] = Picture(1) });      // all others leave
        Assert.DoesNotContain(Manager.dicRefrencePool[page.atlas].handlerList, static h => !h.display.Alive());
        for (int i = 0; i < 500; i++) {                 // windows that come and go, while the atlas stays as it is
            var shown = Shown<Image>();
            Manager.SetTextureAtlas(shown, "Icons", "picture 1");
            shown.SceneObject.DestroyNow();
        }
        // 500 images have come and gone without a repack, so the list must have been cleared of
        // dead ones in between.
        Assert.InRange(Manager.dicRefrencePool[page.atlas].handlerList.Count, 1, 300);
        page.Dispose();
        Assert.Null(Manager.GetAtlas("Icons"));
        // An image whose picture has left the atlas must show something transparent, not whatever
        // now lies in its old place.
        Assert.Equal(0, MiddleOf(images[0].Sprite!.Texture!, images[0].Sprite!.Area).A);

        void Check(int count) {
            var seen = Texture2D.CopyOf(page.atlas.atlas!);
            for (int i = 0; i < count; i++) {
                var area = images[i].Sprite!.Area;
                Assert.Same(page.atlas.atlas, images[i].Sprite!.Texture);
                // Opposite corners are read, so that an area shifted by a single pixel is found
                // too.
                foreach (var (x, y) in new[] { (area.X, area.Y), (area.XMax - 1, area.YMax - 1) })
                    Assert.Equal(ColourOf(i), (Colour32)seen.GetPixel((int)x, (int)y));
            }
        }
    }

    [Fact]
    public void A_picture_gives_way_to_the_same_in_another_language_and_to_no_other_one_of_its_name() {
        Image first = Shown<Image>(), second = Shown<Image>();
        int cell = Manager.SetImage(Picture(0), "sign");
        for (int i = 0; i < 4; i++) {
            AssetMetaMapper.LanguageId++;
            // The first picture of a new language replaces the old one. The second has the same
            // name and language but another colour, and must be ignored, so colour i is expected
            // for both images and in the shared atlas.
            foreach (int colour in (int[])[i, i + 1]) {
                var other = Picture(colour);
                other.Name = "sign";
                Manager.ShowInGroup("Signs", other, colour == 0 ? first : second, BOX_PACKER_TYPE.GreedyRow);
                Assert.Equal(cell, Manager.SetImage(other, "sign"));
            }
            foreach (var image in (Image[])[first, second]) Assert.Equal(ColourOf(i), MiddleOf(image.Sprite!.Texture!, image.Sprite.Area));
            var (shared, uv) = (Manager.GetAtlas("MeshUITextureAtlas")!, Manager.GetTextureRect(cell)!.Value);
            Assert.Equal(ColourOf(i),
                MiddleOf(shared.atlas!, new(uv.X * shared.width, uv.Y * shared.height, uv.Width * shared.width, uv.Height * shared.height)));
            // A repack by hand in the middle must not stop later languages from replacing the
            // picture.
            if (i == 1) Manager.GetKeyAtlas<string>("Signs")!.Pack(new Dictionary<string, Texture> { ["sign"] = Picture(i) });
        }
        Assert.Equal(1, Manager.GetAtlas("Signs")!.count);
        // The language is static and would otherwise carry over into other tests.
        AssetMetaMapper.LanguageId = 0;
    }

    [Fact]
    public void An_image_that_has_got_another_picture_keeps_it_when_the_atlas_grows() {
        var image = Shown<Image>();
        Manager.ShowInGroup("Icons", Picture(0), image, BOX_PACKER_TYPE.GreedyRow);
        var own = image.Sprite = new(Picture(1));
        // Enough pictures to outgrow a page of 512, which makes the atlas hand out new sprites.
        // The image that was given its own sprite must be left out, also on Dispose.
        for (int i = 2; i < 150; i++) Manager.ShowInGroup("Icons", Picture(i), Shown<Image>(), BOX_PACKER_TYPE.GreedyRow);
        Assert.Same(own, image.Sprite);
        Manager.GetKeyAtlas<string>("Icons")!.Dispose();
        Assert.Same(own, image.Sprite);
    }

    [Fact]
    public void A_drawn_atlas_holds_pictures_of_any_size_and_format_at_their_places() {
        var keyed = new RenderTextureKeyAtlas<int>("Drawn", BOX_PACKER_TYPE.GreedyCol);
        keyed.Pack(new Dictionary<int, Texture>());
        // Sizes run from 20 by 70 to 79 by 11, in two formats by turns, and the numbers returned
        // count up without gaps.
        for (int i = 0; i < 60; i++) Assert.Equal(i, keyed.Add(i, Picture(i, 20 + i, 70 - i, i % 2 == 0 ? TextureFormat.Rgba8 : TextureFormat.Rgb8)));
        var atlas = keyed.atlas;
        Assert.True(atlas.width > 256);
        for (int i = 0; i < 60; i++) {
            var uv = keyed.GetUvRect(i)!.Value;
            Assert.Equal(ColourOf(i), MiddleOf(atlas.atlas!, new(uv.X * atlas.width, uv.Y * atlas.height, uv.Width * atlas.width, uv.Height * atlas.height)));
        }
        var image = Shown<RawImage>();
        Assert.True(Manager.SetTextureAtlas(image, "Drawn", 7));
        Assert.Equal((atlas.atlas, keyed.GetUvRect(7)!.Value), (image.Texture, image.UV));
        // An unknown key, a key of the wrong type and an unknown atlas are all answered with
        // false.
        Assert.False(Manager.SetTextureAtlas(image, "Drawn", 99));
        Assert.False(Manager.SetTextureAtlas(image, "Drawn", "7"));
        Assert.False(Manager.SetTextureAtlas(image, "Other", 7));
    }

    [Fact]
    public void A_compressed_atlas_takes_odd_sizes_and_refuses_other_formats_without_losing_room() {
        var keyed = Manager.CreateCompressedTexAtlas("Packed");
        // The refused format gives -1 and uses up no place: the next picture still gets number 0.
        Assert.Equal(-1, keyed.Add("plain", Picture(1)));
        Assert.Equal(0, keyed.atlas.count);
        for (int i = 0; i < 5; i++) Assert.Equal(i, keyed.Add($"{i}", Texture2D.OnGpu(50, 30, TextureFormat.Astc4x4)));
        // Blocks of 4 by 4 round the room taken up to 52 by 32, but the area shown must keep the
        // picture's own width of 50.
        Assert.Equal(50f / 1024, keyed.GetUvRect(4)!.Value.Width);
    }

    [Fact]
    public void A_full_group_goes_on_with_its_next_page_and_one_too_large_is_told() {
        var image = Shown<Image>();
        // A page holds one picture of this size. Five go in, the last onto Large_4, and the sixth
        // gets null and an error with its name.
        for (int i = 0; i < 6; i++) {
            var picture = Texture2D.OnGpu(4000, 3900, TextureFormat.Rgba8);
            picture.Name = $"large {i}";
            Assert.Equal(i < 5, Manager.ShowInGroup("Large", picture, image, BOX_PACKER_TYPE.GreedyRow) != null);
            picture.DestroyNow();
        }
        Assert.NotNull(Manager.GetAtlas("Large_4"));
        Assert.Null(Manager.GetAtlas("Large_5"));
        Assert.Contains("large 5", Assert.Single(Errors));
        Errors.Clear();
        var page = Manager.CreateCompressedTexAtlas("Over the world");
        Manager.UnInit();
        Assert.Same(page.atlas, Assert.Single(Manager.listAtlas));      // whoever shows it knows nothing of that
        Assert.Equal((true, page), (page.atlas.atlas.Alive(), Manager.GetKeyAtlas<string>("Over the world")));
        // The group name must be usable again although its earlier pages went with UnInit.
        Assert.NotNull(Manager.ShowInGroup("Large", Picture(1), image, BOX_PACKER_TYPE.GreedyRow));       // goes on after a restart
    }

    /// <summary>
    /// The arguments are flags, source format, atlas format, whether the picture is readable, and
    /// whether it is Android. With flags 31 equal formats are copied directly and different ones
    /// are drawn first. With 0 the pixels are read on the processor if readable, else read back;
    /// the last case is skipped although readable.
    /// </summary>
    [Theory]
    [InlineData(31, 4, 4, false, false, DynAtlasPath.DirectCopy)]
    [InlineData(31, 4, 4, false, true, DynAtlasPath.DirectCopy)]
    [InlineData(31, 47, 4, false, true, DynAtlasPath.RtThenCopy)]
    [InlineData(0, 4, 4, true, true, DynAtlasPath.CpuGetPixels)]
    [InlineData(0, 4, 4, false, true, DynAtlasPath.RtReadback)]
    [InlineData(0, 4, 7, true, false, DynAtlasPath.Skip)]
    public void The_way_into_an_atlas_follows_the_device(int flags, int source, int atlas, bool readable, bool android, DynAtlasPath expected) =>
        Assert.Equal(expected, DynAtlasCopyPolicy.Decide(flags, source, atlas, readable, android));

    [Fact]
    public void Pictures_of_a_film_are_sorted_by_their_numbers() {
        string[] names = ["a_2(Clone)", "icon_10(Clone)", "a_1b", "icon_2(Clone)", "a_10(Clone)", "icon_1(Clone)", "plain"];
        Array.Sort(names, LC_PlayAllAtlas.AtlasNameComparer.Compare);
        // Names sort by the text before the number and then by its value, so 2 comes before 10,
        // and "(Clone)" doesn't count. "a_1b" doesn't end in a number and comes after the numbered
        // names of its kind.
        Assert.Equal(["a_2(Clone)", "a_10(Clone)", "a_1b", "icon_1(Clone)", "icon_2(Clone)", "icon_10(Clone)", "plain"], names);
    }
}
