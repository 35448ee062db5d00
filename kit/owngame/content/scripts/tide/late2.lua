return "late night 2"
