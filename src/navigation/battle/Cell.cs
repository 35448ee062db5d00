namespace RariDivorAvivad.Battle;

/// <summary>A cell of a battle; y grows towards <see cref="Direction.Top"/>.</summary>
public struct Cell(int x, int y) {
    public int x = x, y = y, unuse;
}
