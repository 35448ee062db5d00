-- Localisation: the texts of "ui/words.txt" in the language of the player.
--     words.start                       the text in the present language
--     words.follow(label, "start")      a label that changes with the language
--     words.follow(list, show)          calls show(list) now and with each language, for as long as list:alive()
-- No text can have the name of something that stands in this table, such as "number" or "choose": scripts would get that in its place.
local safely = require "safely"

-- The languages: as the player reads them, and as the program and the publisher's services call them.
local words = {
    names = { "English", "简体中文" },
    codes = { "english", "chinesesimplified" },
    platformCodes = { "en", "zh-cn" },
}
local texts = {}                                        -- by their keys, each in all languages
for _, row in ipairs(Asset.rows "ui/words") do texts[row.key] = row.text end
local followers = {}                                    -- the key of each label, or the function that shows it

-- The number of the present language.
function words.number()
    return LanguageMain.GetCurrentLanguage():lower():find("chinese") and 2 or 1
end

local function show(label, key)
    if type(key) == "function" then safely(key, label) else label.text = words[key] end
end

-- Pages come and go, and their labels stay among the followers. Those that are gone are looked for whenever there may be twice as many as the last time.
local fewFollowers <const> = 200
local mostAdded = fewFollowers                          -- so many new followers may come before the list is looked through
local added = 0                                         -- followers that have come since the last time
local function forgetGone()
    added = 0
    mostAdded = fewFollowers
    for label in pairs(followers) do
        if label:alive() then mostAdded = mostAdded + 1 else followers[label] = nil end
    end
end

function words.follow(label, key)
    followers[label] = key
    added = added + 1
    if added > mostAdded then forgetGone() end
    show(label, key)
    return label
end

function words.unfollow(label) followers[label] = nil end

function words.choose(number)
    LanguageMain.SetLanguage(words.codes[number])
    local all = {}
    for label, key in pairs(followers) do all[label] = key end  -- a copy: a function that is called may add followers
    for label, key in pairs(all) do
        if label:alive() then show(label, key) else followers[label] = nil end
    end
end

-- All texts of the present language, one after the other.
function words.letters()
    local all, number = {}, words.number()
    for _, text in pairs(texts) do all[#all + 1] = text[number] end
    return table.concat(all)
end

function words.has(key) return texts[key] ~= nil end

-- A text in all languages.
function words.translations(key) return texts[key] end

return setmetatable(words, { __index = function(_, key)
    local text = texts[key]
    if text then return text[words.number()] end
    Log.error(("ui/words.txt has no text \"%s\""):format(key))
    return key
end })
