return "late night 1"
