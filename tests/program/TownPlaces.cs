namespace Client.Tests;

/// <summary>Where tests of the sample game put her, or send her: x, y and z in metres, as its scripts take them.</summary>
static class TownPlaces {
    public const string Quay = "8, 1.3, 2";
    public const string MiddleOfTheMarket = "8, 1.3, 1.62";         // those who stroll come by there
    public const string EastOfTheQuay = "14, 1.35, 2.4";
    public const string WestOfTheQuay = "-9.2, 1.4, 2.6";
    public const string Pier = "2, 1.35, -9";                       // where the title shows her, too
    public const string EdgeOfThePier = "3.4, 1.4, -13";            // a step from the water
    public const string EndOfThePier = "1.2, 1.33, -18.6";
    public const string Shell = "1.3, 1.35, -5.2";                  // the only one on the pier
    public const string FirstTerrace = "-17, 4.86, 13.4";
    public const string BesideTheStools = "-6.8, 4.9, 14.5";        // where two friends sit
    public const string EastOfTheStools = "4, 4.9, 13.8";
    public const string BeforeADoor = "2, 8.81, 26";                // of the upper town
    public const string UpperStairs = "8, 8.81, 26";
    public const string Bridge = "18.2, 4.95, 24.6";                // where it begins
    public const string BelowTheBridge = "22.5, -0.36, 33";
    public const string BoatBelowTheBridge = "25.5, 1.1, 33.5";
}
