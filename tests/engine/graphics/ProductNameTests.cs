using Engine.Graphics;

namespace Engine.Tests;

public sealed class ProductNameTests {
    /// <summary>What drivers call their cards, and what is left for whoever looks for the number of the model.</summary>
    [Theory]
    [InlineData("NVIDIA GeForce RTX 3050 6GB Laptop GPU/PCIe/SSE2", "NVIDIA GeForce RTX 3050")]
    [InlineData("NVIDIA GeForce GTX 1060 3 GB", "NVIDIA GeForce GTX 1060")]
    [InlineData("AMD Radeon (TM) R9 390 Series (radeonsi, hawaii, LLVM 15)", "AMD Radeon (TM) R9 390 Series")]
    [InlineData("Mesa Intel(R) UHD Graphics 620 (KBL GT2)", "Intel(R) UHD Graphics 620")]
    [InlineData("llvmpipe (LLVM 15.0.6, 256 bits)", "llvmpipe")]
    public void The_name_of_a_card_is_that_of_the_product(string driver, string product) => Assert.Equal(product, GlContext.ProductNameOf(driver));
}
