-- Every text that a player reads, in the languages of the game.
--     words.start                       the text in the present language
--     words.follow(label, "start")      a label that changes with the language
local texts = {
    english = {
        title = "Lantern Bay", start = "Go ashore", resume = "Go on", settings = "Settings", leave = "Leave", back = "Back",
        sound = "Sound", window = "Full screen", language = "Language", again = "Start again",
        jump = "Jump", use = "Use", pause = "Menu",
        touchHint = "Left thumb: walk     Anywhere else: look round",
        hint = "<b>W A S D</b> walk     <b>Shift</b> slowly     <b>Space</b> jump     <b>Mouse</b> look round     <b>Esc</b> menu",
        open = "Open the door", close = "Close the door", ring = "Ring the bell", greet = "Say hello",
        fisher = "Mind the third plank. The sea likes it.", keeper = "Tea is on the stove, and the lanterns are lit.", sailor = "We leave with the wind. Not before.",
        gardener = "The bridge takes you to the light.",
        fisherName = "Fisher", keeperName = "Keeper of the tea house", sailorName = "Sailor", gardenerName = "Gardener"
    },
    chinesesimplified = {
        title = "灯笼湾", start = "上岸", resume = "继续", settings = "设置", leave = "离开", back = "返回",
        sound = "声音", window = "全屏", language = "语言", again = "重新开始",
        jump = "跳跃", use = "使用", pause = "菜单",
        touchHint = "左手拇指：行走     其他位置：环顾",
        hint = "<b>W A S D</b> 行走     <b>Shift</b> 慢走     <b>空格</b> 跳跃     <b>鼠标</b> 环顾     <b>Esc</b> 菜单",
        open = "开门", close = "关门", ring = "敲钟", greet = "打招呼",
        fisher = "小心第三块木板，大海最喜欢它。", keeper = "茶已煮好，灯笼也点上了。", sailor = "风来了我们就走，不早不晚。",
        gardener = "过了桥就是灯塔。",
        fisherName = "渔夫", keeperName = "茶馆老板", sailorName = "水手", gardenerName = "园丁"
    }
}

local words, followers = { names = { "English", "简体中文" }, codes = { "english", "chinesesimplified" } }, {}

function words.number()
    return LanguageMain.GetCurrentLanguage():lower():find("chinese") and 2 or 1
end

function words.follow(label, key)
    followers[label] = key
    label.text = words[key]
    return label
end

function words.choose(number)
    LanguageMain.SetLanguage(words.codes[number])
    for label, key in pairs(followers) do
        if label:alive() then label.text = words[key] else followers[label] = nil end
    end
end

return setmetatable(words, { __index = function(_, key) return texts[words.codes[words.number()]][key] end })
