/*
 * Checks SpacePosition: its constructors and setters, the change of axes for the engine, lengths
 * and distances, operators and equality. Z is the height here, so the 2D members and the plane
 * vectors leave it out. The variables p and q carry values from one check to the next: p is set
 * anew in the measures, arithmetic and comparison groups, and the expected numbers depend on its
 * latest value. AreEqual allows a small difference on each axis, so the checks of == go through
 * IsTrue and IsFalse.
 */
using System.Numerics;

namespace TqSceneSpace;

internal sealed class TesterSpacePosition : TesterBase {
    public override void DoTest() {
        Group("construction");
        AreEqual((2.5f, 3.5f, 0), new SpacePosition(2.5f, 3.5f), "plane position");
        AreEqual((10, 20, 5), new SpacePosition(new IntVector2(10, 20), 5), "cell");
        // The offset is added to the cell on the plane: 10 + 0.3 and 20 + 0.7.
        AreEqual((10.3f, 20.7f, 5), new SpacePosition((10, 20), 5, new Vector2(0.3f, 0.7f)), "cell with an offset");
        AreEqual((15.5f, 25.5f, 8), new SpacePosition(new Vector2(15.5f, 25.5f), 8), "plane vector with a height");
        SpacePosition changed = (7.5f, 8.5f, 9.5f);
        AreEqual(new Vector2(7.5f, 8.5f), changed.Pos2D, "Pos2D");
        AreEqual(9.5f, changed.Height, "Height");
        // Setting Height must leave X and Y alone, and setting Pos2D below must keep the new
        // height of 15.
        changed.Height = 15;
        AreEqual((7.5f, 8.5f, 15), changed, "a changed Height");
        changed.Pos2D = new Vector2(1, 2);
        AreEqual((1, 2, 15), changed, "a changed Pos2D");
        IsFalse(SpacePosition.Invalid.IsValid, "Invalid is not valid");
        IsTrue(new SpacePosition(10, 20, 30).IsValid, "a usual position is valid");
        IsTrue(SpacePosition.BornPos.IsBornPos, "BornPos is the place before birth");

        Group("engine axes");
        // The engine has its height on Y, so Y and Z change places: (10, 20, 30) becomes (10, 30,
        // 20). ToEnginePosition swaps them back.
        AreEqual((10, 30, 20), SpacePosition.FromEnginePosition(new Vector3(10, 20, 30)), "FromEnginePosition");
        // Takes the axes in the order given, unlike FromEnginePosition.
        AreEqual((5, 6, 7), SpacePosition.FromRightHandVector(new Vector3(5, 6, 7)), "FromRightHandVector");
        IsTrue(new SpacePosition(15, 25, 35).ToEnginePosition() == new Vector3(15, 35, 25), "ToEnginePosition");
        IsTrue(new SpacePosition(8, 9, 10).SpaceVector == new Vector3(8, 9, 10), "SpaceVector");
        // Despite its name it does not swap Y and Z; ToEnginePosition does that.
        IsTrue(new SpacePosition(8, 9, 10).EngineVector == new Vector3(8, 9, 10), "EngineVector keeps the axes");

        Group("measures");
        SpacePosition p = new(3, 4, 5);
        // The root of 9 + 16 + 25 = 50. Length2D leaves out the 25 of the height and gives 5.
        AreEqual(7.071068f, p.Length, "Length");
        AreEqual(5, p.Length2D, "Length2D");
        AreEqual(50, p.Square, "Square");
        AreEqual(25, p.Square2D, "Square2D");
        // Only the sign of the height is dropped; the plane axes do not count.
        AreEqual(3, new SpacePosition(1, 2, -3).AbsHeight, "AbsHeight");
        AreEqual(7.071068f, p.Distance(SpacePosition.Zero), "Distance");
        AreEqual(5, p.Distance2D(SpacePosition.Zero), "Distance2D");
        AreEqual(50, p.DistanceSquare(SpacePosition.Zero), "DistanceSquare");
        AreEqual(25, p.DistanceSquare2D(SpacePosition.Zero), "DistanceSquare2D");
        AreEqual((5, 8), new SpacePosition(5.7f, 8.3f, 1).GridPos, "GridPos");
        // What is left after GridPos is taken away: 5.7 − 5 and 8.3 − 8.
        AreEqual(new Vector2(0.7f, 0.3f), new SpacePosition(5.7f, 8.3f, 1).GridOffset, "GridOffset");
        IsTrue(SpacePosition.Zero.IsStrictZero, "Zero is strictly zero");
        // IsStrictZero allows no tolerance, not even the 0.001 that AreEqual would accept.
        IsFalse(new SpacePosition(0.001f, 0, 0).IsStrictZero, "a small value is not strictly zero");

        Group("arithmetic");
        p = (10, 20, 30);
        SpacePosition q = new(2, 4, 6);
        AreEqual((12, 24, 36), p + q, "sum");
        AreEqual((8, 16, 24), p - q, "difference");
        // A Vector2 or an IntVector2 moves the position on the plane, and the height stays 30.
        AreEqual((15, 27, 30), p + new Vector2(5, 7), "sum with a plane vector");
        AreEqual((5, 13, 30), p - new Vector2(5, 7), "difference with a plane vector");
        // A Vector3 is added axis by axis in the order of SpacePosition, without the swap of the
        // engine axes.
        AreEqual((11, 22, 33), p + new Vector3(1, 2, 3), "sum with a vector");
        AreEqual((9, 18, 27), p - new Vector3(1, 2, 3), "difference with a vector");
        AreEqual((13, 25, 30), p + new IntVector2(3, 5), "sum with a cell offset");
        AreEqual((7, 15, 30), p - new IntVector2(3, 5), "difference with a cell offset");
        AreEqual((6, 12, 18), q * 3, "multiple");
        AreEqual((1, 2, 3), q / 2, "quotient");
        // The height is negated too, not only the plane axes.
        AreEqual((-2, -4, -6), -q, "negation");
        AreEqual((10, 20, 33), p.AddHeight(3), "AddHeight");
        AreEqual((15, 20, 30), p.AddX(5), "AddX");
        AreEqual((10, 27, 30), p.AddY(7), "AddY");
        AreEqual((12, 23, 30), p.AddXY(2, 3), "AddXY");
        AreEqual((11.5f, 22.5f, 30), p.AddOffset(new Vector2(1.5f, 2.5f)), "AddOffset");
        // X cross Y gives Z, which fixes the order of the operands; swapped, they would give −1.
        AreEqual((0, 0, 1), new SpacePosition(1, 0, 0).Cross((0, 1, 0)), "Cross");
        // 2 × 5 + 3 × 6 + 4 × 7 = 56.
        AreEqual(56, new SpacePosition(2, 3, 4).Dot((5, 6, 7)), "Dot");
        // Half the way from zero to p, which is still (10, 20, 30) from the start of the group.
        AreEqual((5, 10, 15), SpacePosition.Lerp(SpacePosition.Zero, p, 0.5f), "Lerp");

        Group("comparison");
        p = (3.5f, 4.5f, 5.5f);
        AreEqual(p.GetHashCode(), new SpacePosition(3.5f, 4.5f, 5.5f).GetHashCode(), "hash of equal positions");
        // The operator == allows a small difference, here 0.0001 on X within the same cell.
        IsTrue(p == (3.5001f, 4.5f, 5.5f), "positions a hair apart are equal");
        IsTrue(p != (6.5f, 7.5f, 8.5f), "different positions");
        // Only 0.0002 apart, but on either side of the border between cells 2 and 3; such
        // positions must not count as equal.
        IsTrue(new SpacePosition(2.9999f, 0, 0) != (3.0001f, 0, 0), "positions in two cells differ");
    }
}
