-- The book of quests: what people ask for, and what the player has of it. The quests stand in content/ui/tasks.txt.
local ui, words, windows, rows, bag = require "bay.ui", require "bay.words", require "bay.windows", require "bay.rows", require "bay.bag"

local tasks = {}
local all, list, window = {}, nil, nil

local function read()
    for line in Asset.load("ui/tasks", TextAsset).text:gmatch "[^\r\n]+" do
        local key, wanted, coins, rest = line:match "^(%a+#?%x*) (%d+) (%d+) | (.*)"
        if key then
            local name, text, chineseName, chineseText = rest:match "(.-) | (.-) | (.-) | (.*)"
            all[#all + 1] = { key = key, wanted = tonumber(wanted), coins = tonumber(coins), names = { name, chineseName }, texts = { text, chineseText }, isDone = Settings.getInt("task." .. name, 0) == 1 }
        end
    end
end

local function has(task) return math.min(task.wanted, bag.count(task.key)) end

local function fill(row, number)
    local task, language = all[number], words.number()
    local thing, isReady = bag.thing(task.key), not task.isDone and has(task) == task.wanted
    row.picture.sprite, row.picture.colour = thing.picture, thing.colour
    row.name.text, row.text.text = task.names[language], task.texts[language]
    row.name.colour, row.text.colour = task.isDone and ui.quiet or ui.paper, ui.quiet
    row.says.text = task.isDone and words.taskDone or isReady and words.handOver or ("%d / %d"):format(has(task), task.wanted)
    row.button.interactable, row.button.targetGraphic.colour, row.says.colour = isReady, isReady and ui.accent or "#3A4563", isReady and ui.night or ui.paper
end

local function handOver(number)
    local task = all[number]
    if task.isDone or has(task) < task.wanted then return end
    task.isDone = true
    Settings.setInt("task." .. task.names[1], 1)
    bag.add(task.key, -task.wanted)
    bag.add("Coin", task.coins)
end

-- The first one that is still to be done, and how far it is.
function tasks.next()
    for _, task in ipairs(all) do if not task.isDone then return task.names[words.number()], has(task), task.wanted end end
end

function tasks.refresh() if window.isOpen then list.refresh() end end

function tasks.init()
    read()
    window = windows.new("tasks", 620, 700, function(inside)
        list = rows.new(inside, fill, handOver)
        words.follow(list.list, function() if window.isOpen then list.refresh() end end)
    end, 0.22, 0.52)
    window.onOpen, window.onResize = function() list.show(#all) end, function() list.refresh() end
    tasks.toggle, tasks.open = window.toggle, window.open
end

return tasks
