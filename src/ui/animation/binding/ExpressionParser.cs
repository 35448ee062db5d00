/*
 * Reads and computes a formula in one pass, without building a tree. Each level of precedence has
 * a method that calls the next tighter one: ParseExpression for sums, Term for products, Factor
 * for powers, Primary for signs and brackets, Number for values. All share _index, which only
 * moves forward until Reset sets it back, so Reset must come before each ParseExpression.
 */
using System.Globalization;
using System.Runtime.CompilerServices;

namespace UIAnimation;

/// <summary>Works out a formula such as "(x0 - 3) * x1 ^ 2". What it can't read ends it there.</summary>
public sealed class ExpressionParser {
    string _expression = "";
    IReadOnlyList<float>? _valueList;
    int _index;

    /// <summary>Begins with another formula; x0 is the first value.</summary>
    public void Reset(string expression, IReadOnlyList<float>? values) => (_expression, _valueList, _index) = (expression, values, 0);

    /// <summary>The value of the formula.</summary>
    public float ParseExpression() {
        float value = Term();
        while (true)
            if (Take('+')) value += Term();
            else if (Take('-')) value -= Term();
            else return value;
    }

    float Term() {
        float value = Factor();
        while (true)
            if (Take('*')) value *= Factor();
            else if (Take('/')) value /= Factor();
            else if (Take('%')) value %= Factor();
            else return value;
    }

    float Factor() {
        float value = Primary();
        // The exponent is a Factor again, so powers group from the right: 2 ^ 3 ^ 2 is 2 ^ 9 =
        // 512. Primary has taken a sign before, so -2 ^ 2 is 4.
        return Take('^') ? MathF.Pow(value, Factor()) : value;
    }

    float Primary() {
        RuntimeHelpers.EnsureSufficientExecutionStack();                // a formula of a million brackets
        if (Take('-')) return -Primary();
        if (!Take('(')) return Number();
        float value = ParseExpression();
        // The result is ignored, so a bracket left open at the end does no harm to the value.
        Take(')');
        return value;
    }

    float Number() {
        if (Take('x')) {
            var digits = Digits();
            int parameter = 0;
            // A bare "x" leaves parameter at 0 and so means x0. A number too large for an int, an
            // index past the list or a missing list gives 0.
            return (digits.IsEmpty || int.TryParse(digits, out parameter)) && parameter < _valueList?.Count ? _valueList[parameter] : 0;
        }
        int start = _index;
        Digits();
        if (_index < _expression.Length && _expression[_index] == '.') {
            _index++;
            Digits();
        }
        // Where no digits stand, the text is empty and counts as 0: "2 +" gives 2.
        return float.TryParse(_expression.AsSpan(start, _index - start), NumberStyles.Float, CultureInfo.InvariantCulture, out float value) ? value : 0;
    }

    ReadOnlySpan<char> Digits() {
        int start = _index;
        while (_index < _expression.Length && char.IsAsciiDigit(_expression[_index])) _index++;
        return _expression.AsSpan(start, _index - start);
    }

    bool Take(char wanted) {
        while (_index < _expression.Length && char.IsWhiteSpace(_expression[_index])) _index++;
        if (_index == _expression.Length || _expression[_index] != wanted) return false;
        _index++;
        return true;
    }
}
