namespace Client.Scripts;

/// <summary>Members that scripts don't get, as "Class: Member Member".</summary>
[AttributeUsage(AttributeTargets.Class, AllowMultiple = true)]
sealed class WithholdAttribute(string why, params string[] members) : Attribute {
    public string Why => why;
    public string[] Members => members;
}
