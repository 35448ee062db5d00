return "night 1"
