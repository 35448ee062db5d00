/*
 * Keeps a script array in plain memory: indices begin at 1, slot 0 lies spare so that none needs a
 * shift, and a write below 1 throws.
 */
using Client.Scripts;

namespace Navigation.Tests;

/// <summary>An array that scripts would have made.</summary>
sealed class Numbers(int count) : LuaArrAccess {
    public readonly int[] Slots = new int[count + 1];
    public override bool IsValid() => true;
    public override void SetInt(int index, int value) => Slots[index < 1 ? throw new ArgumentOutOfRangeException(nameof(index)) : index] = value;
    public override int GetInt(int index) => Slots[index];
    public override void SetDouble(int index, double value) => SetInt(index, (int)Math.Round(value));
}
