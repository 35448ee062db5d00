namespace Bench;

/// <summary>How long one call takes, in seconds: the best of the rounds, and what three quarters of them stayed below.</summary>
public readonly record struct Figure(double Best, double Usual) {
    public static implicit operator double(Figure figure) => figure.Best;

    /// <summary>Of as many calls, or of as many things within one.</summary>
    public static Figure operator /(Figure figure, double count) => new(figure.Best / count, figure.Usual / count);

    public override string ToString() => $"{BenchReport.Text(Best)} (to {BenchReport.Text(Usual)})";
}
