return "night 2"
