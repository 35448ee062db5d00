-- Every text that a player reads, in the languages of the game.
--     words.start                       the text in the present language
--     words.follow(label, "start")      a label that changes with the language
--     words.follow(list, show)          calls show(list) now and with each language
local texts = {
    english = {
        title = "Lantern Bay", start = "Go ashore", resume = "Go on", settings = "Settings", leave = "Leave", back = "Back", done = "Close", more = "Read on",
        sound = "Sound", window = "Full screen", language = "Language", picture = "Picture", again = "Start again",
        grade1 = "Very simple", grade2 = "Simple", grade3 = "Good", grade4 = "Rich", grade5 = "Richest",
        time = "Time of day", passes = "Moves on", dawn = "Morning", noon = "Noon", evening = "Evening", night = "Night",
        weather = "Weather", changes = "Changes", clear = "Clear", mist = "Mist", rain = "Rain", storm = "Storm", snow = "Snow",
        travel = "Travel", town = "Lantern Bay", cove = "Cove under the cliff", mill = "Mill on the hill", tower = "Tower in the woods", shrine = "Shrine on the headland",
        jump = "Jump", use = "Use", pause = "Menu",
        touchHint = "Left thumb: walk     Anywhere else: look round",
        hint = "<b>W A S D</b> walk     <b>Shift</b> slowly     <b>Space</b> jump     <b>Mouse</b> look round     <b>Right button</b> throw a stone     <b>Left</b> greet     <b>Esc</b> menu",
        open = "Open the door", close = "Close the door", ring = "Ring the bell", greet = "Say hello",
        fisher = "Mind the third plank. The sea likes it.", keeper = "Tea is on the stove, and the lanterns are lit.", sailor = "We leave with the wind. Not before.",
        gardener = "The bridge takes you to the light.",
        fisherName = "Fisher", keeperName = "Keeper of the tea house", sailorName = "Sailor", gardenerName = "Gardener",
        angler = "Shh. They are listening.", anglerName = "Angler", child = "You are it!", childName = "Child",
        lamplighter = "At dusk the bay puts on its necklace.", lamplighterName = "Lamplighter", porter = "I know every step by its name.", porterName = "Porter",
        neighbour = "From up here you see who comes home.", neighbourName = "Neighbour", watchman = "I walk until the light does.", watchmanName = "Watchman",
        friend = "We have been saying goodbye for an hour.", friendName = "Friend", hero = "Good to meet you.", heroName = "Guest", known = "You again! "
    },
    chinesesimplified = {
        title = "灯笼湾", start = "上岸", resume = "继续", settings = "设置", leave = "离开", back = "返回", done = "关闭", more = "继续阅读",
        sound = "声音", window = "全屏", language = "语言", picture = "画质", again = "重新开始",
        grade1 = "最低", grade2 = "低", grade3 = "中", grade4 = "高", grade5 = "最高",
        time = "时间", passes = "自然流逝", dawn = "清晨", noon = "正午", evening = "傍晚", night = "夜晚",
        weather = "天气", changes = "自然变化", clear = "晴", mist = "雾", rain = "雨", storm = "暴风雨", snow = "雪",
        travel = "出行", town = "灯笼湾", cove = "崖下渔村", mill = "山上磨坊", tower = "林中古塔", shrine = "海角神社",
        jump = "跳跃", use = "使用", pause = "菜单",
        touchHint = "左手拇指：行走     其他位置：环顾",
        hint = "<b>W A S D</b> 行走     <b>Shift</b> 慢走     <b>空格</b> 跳跃     <b>鼠标</b> 环顾     <b>右键</b> 扔石子     <b>左键</b> 打招呼     <b>Esc</b> 菜单",
        open = "开门", close = "关门", ring = "敲钟", greet = "打招呼",
        fisher = "小心第三块木板，大海最喜欢它。", keeper = "茶已煮好，灯笼也点上了。", sailor = "风来了我们就走，不早不晚。",
        gardener = "过了桥就是灯塔。",
        fisherName = "渔夫", keeperName = "茶馆老板", sailorName = "水手", gardenerName = "园丁",
        angler = "嘘，鱼在听。", anglerName = "钓鱼人", child = "来抓我呀！", childName = "孩子",
        lamplighter = "天黑以后，海湾就戴上项链。", lamplighterName = "点灯人", porter = "每一级台阶我都认识。", porterName = "搬运工",
        neighbour = "从这里看得见谁回家了。", neighbourName = "邻居", watchman = "灯塔亮了，我才休息。", watchmanName = "守夜人",
        friend = "我们已经告别一个小时了。", friendName = "朋友", hero = "很高兴认识你。", heroName = "客人", known = "又是你！"
    }
}

local words, followers = { names = { "English", "简体中文" }, codes = { "english", "chinesesimplified" } }, {}

function words.number()
    return LanguageMain.GetCurrentLanguage():lower():find("chinese") and 2 or 1
end

local function show(label, key)
    if type(key) == "function" then key(label) else label.text = words[key] end
end

function words.follow(label, key)
    followers[label] = key
    show(label, key)
    return label
end

function words.choose(number)
    LanguageMain.SetLanguage(words.codes[number])
    for label, key in pairs(followers) do
        if label:alive() then show(label, key) else followers[label] = nil end
    end
end

return setmetatable(words, { __index = function(_, key) return texts[words.codes[words.number()]][key] end })
