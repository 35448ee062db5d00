namespace Kestrix.Property.Common;

/// <summary>The kind of change that a property callback hears of.</summary>
public enum PNotify {
    OBJ_MODIFY = 1,
    DICT_ADD,
    DICT_CLEAR,
    DICT_REMOVE,
    DICT_MODIFY,
    LIST_ADD,
    LIST_CLEAR,
    LIST_INSERT,
    LIST_REMOVE_AT,
    LIST_MODIFY,
}
