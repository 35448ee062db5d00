/*
 * Names two levels, whose values are 0 and 1.
 */
namespace Client.Navigation;

public enum GridTagLevel { Level0, Level1 }
