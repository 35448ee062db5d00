/*
 * Checks the cell arithmetic of IntVector2 against results worked out by hand. Expected cells are
 * written as tuples, which convert to IntVector2 and so select the cell overload of AreEqual. The
 * groups share no state apart from a and b, which serve the whole arithmetic group and are not
 * changed there.
 */
using System.Numerics;

namespace TqSceneSpace;

internal sealed class TesterIntVector2 : TesterBase {
    public override void DoTest() {
        Group("construction");
        AreEqual((3, 4), new IntVector2(3, 4), "constructor");
        AreEqual((5, 6), IntVector2.New(5, 6), "New");
        AreEqual("(3, 4)", new IntVector2(3, 4).ToString(), "text");
        AreEqual((3, 4), IntVector2.Floor(3.7f, 4.2f), "Floor of positive values");
        // Negative values tell rounding down from cutting off: −2.3 must give −3, where a cast to
        // int would give −2.
        AreEqual((-3, -2), IntVector2.Floor(-2.3f, -1.8f), "Floor of negative values");
        // Min and Max work on each axis apart, so the result (3, 2) is neither of the two inputs.
        AreEqual((3, 2), IntVector2.Min((3, 8), (5, 2)), "Min");
        AreEqual((5, 8), IntVector2.Max((3, 8), (5, 2)), "Max");

        Group("arithmetic");
        IntVector2 a = (10, 20);
        IntVector2 b = (3, 5);
        AreEqual((13, 25), a + b, "sum");
        AreEqual((15, 25), a + 5, "sum with an int");
        AreEqual((7, 15), a - b, "difference");
        AreEqual((5, 15), a - 5, "difference with an int");
        AreEqual((20, 40), a * 2, "multiple");
        AreEqual((30, 100), a * b, "product");
        AreEqual((5, 10), a / 2, "quotient");
        AreEqual((1, 2), a % 3, "remainder");
        // A float or a Vector2 on the right turns the result into a Vector2, so fractions survive:
        // 10 + 2.5 stays 12.5.
        AreEqual(new Vector2(12.5f, 22.5f), a + 2.5f, "sum with a float");
        AreEqual(new Vector2(8.5f, 18.5f), a - 1.5f, "difference with a float");
        AreEqual(new Vector2(15, 30), a * 1.5f, "multiple by a float");
        AreEqual(new Vector2(5, 10), a / 2.0f, "quotient by a float");
        AreEqual(new Vector2(12.5f, 23.5f), a + new Vector2(2.5f, 3.5f), "sum with a vector");
        AreEqual(new Vector2(7.5f, 16.5f), a - new Vector2(2.5f, 3.5f), "difference with a vector");
        AreEqual(new Vector2(25, 70), a * new Vector2(2.5f, 3.5f), "product with a vector");
        AreEqual(new Vector2(5, 5), a / new Vector2(2, 4), "quotient by a vector");

        Group("comparison");
        IsTrue(new IntVector2(3, 4) == (3, 4), "equal cells");
        IsTrue(new IntVector2(3, 4) != (5, 6), "different cells");
        AreEqual(new IntVector2(3, 4).GetHashCode(), new IntVector2(3, 4).GetHashCode(), "hash of equal cells");
        IsTrue(new IntVector2(5, 7).IsInRange((0, 0), 10), "inside a square");
        IsFalse(new IntVector2(5, 7).IsInRange((0, 0), 5), "on the far edge of a square");
        IsTrue(new IntVector2(5, 7).IsInRange((0, 0), (10, 15)), "inside a rectangle");
        // X = 5 lies inside the width of 10; Y = 20 alone puts the cell outside.
        IsFalse(new IntVector2(5, 20).IsInRange((0, 0), (10, 15)), "above a rectangle");

        Group("measures");
        AreEqual((8, 4), new IntVector2(3, 4).AddX(5), "AddX");
        AreEqual((3, 10), new IntVector2(3, 4).AddY(6), "AddY");
        // The sum of the absolute values, 3 + 4, whatever the signs.
        foreach (IntVector2 offset in (ReadOnlySpan<IntVector2>)[(3, 4), (-3, -4), (-3, 4)]) AreEqual(7, offset.AaBb(), $"AaBb of {offset}");
        AreEqual(25, new IntVector2(3, 4).Square(), "Square");
        // 10 / 3 leaves a remainder and goes up to 4; 15 / 3 is exactly 5.
        AreEqual((4, 5), new IntVector2(10, 15).CeilDivide(3), "CeilDivide with a remainder");
        AreEqual((3, 4), new IntVector2(9, 12).CeilDivide(3), "CeilDivide without a remainder");
        // −5 / 2 leaves a remainder and is expected at −1, the cut-off quotient −2 plus one; −4 /
        // 2 is even and stays −2.
        AreEqual((-1, -2), new IntVector2(-5, -4).CeilDivide(2), "CeilDivide of negative values");
    }
}
