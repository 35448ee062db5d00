-- Players of a town on a server talk: in the harbour, among the crew, and in private with whoever has been heard. T opens it.
local ui, words, talk, keys, windows = require "bay.ui", require "bay.words", require "talk", require "bay.keys", require "bay.windows"
local folk = require "bay.folk"

local chat = { isOpen = false, hasField = true }
local groups <const> = { "harbour", "crew" }
local isPhone <const> = LC_OnHookHelper.IsMobile()
local most <const>, rows <const>, glance <const>, again <const> = 80, isPhone and 5 or 7, 7, 5     -- lines of a talk, talks in the list, seconds
local page <const>, row <const> = 1800, 80              -- letters
local talks, order, now, from = {}, {}, nil, 1          -- by whom they are with; from which line on it is laid out
local panel, field, view, lines, buttons, sign = nil, nil, nil, nil, {}, nil
local me, getName, getSignature, wait, shownFor, isIn, wantsField = nil, nil, nil, 0, 0, false, false
local used, untilLook, isElsewhere, hasGreeted = nil, 0, false, false       -- the signature that let her in
local isAnnounced, sent = false, ""                     -- sent: the last that she has written

-- What others write is no markup.
local function plain(text) return (text:gsub("<", "<\u{2060}"):gsub("[\r\n]", " ")) end

-- Whoever plays without a name has a long number in its place. Names can be as long: eight Chinese letters are.
local function nameOf(who)
    if folk.of[who] then return (folk.called(who)) end             -- without title and guild
    return #who == 24 and not who:find "%X" and folk.called "hero" .. " " .. who:sub(-4) or plain(who)
end

local function titleOf(dialogue) return dialogue.kind == talk.group and words[dialogue.with] or nameOf(dialogue.with) end

-- Somebody who was only heard makes room first, then the private talk that began first.
local function makeRoom()
    local out = order[#groups + 1] == now and #groups + 2 or #groups + 1
    for i = #order - 1, out, -1 do if #order[i].lines == 0 and order[i] ~= now then out = i end end
    talks[table.remove(order, out).with] = nil
end

-- What was said earlier comes later than what is said meanwhile, which must not go with it.
local function recall(dialogue)
    if dialogue.asked == 0 then dialogue.since = {} end
    dialogue.asked = dialogue.asked + 1
    talk.recall(dialogue.with, dialogue.kind, most)
end

local function open(with, kind)
    if not talks[with] then
        talks[with] = { with = with, kind = kind, lines = {}, unread = 0, asked = 0, since = {} }
        order[#order + 1] = talks[with]
        if #order > rows then makeRoom() end
        if isIn and kind == talk.player then recall(talks[with]) end
    end
    return talks[with]
end

-- Who has written to her, or she to them, is there the next time.
local function keep(dialogue)
    if dialogue.isKept then return end
    dialogue.isKept = true
    local ids = {}
    for _, each in ipairs(order) do if each.isKept then ids[#ids + 1] = each.with end end
    Settings.setText("talks." .. WorldServer.Player, table.concat(ids, "\n"))
end

-- ---- what is seen ----

local function showTalks()
    for i, button in ipairs(buttons) do
        local dialogue = order[i]
        button.object.active = dialogue ~= nil
        if dialogue then
            button.label.text = titleOf(dialogue) .. (dialogue.unread > 0 and ("  " .. dialogue.unread) or "")
            ui.mark(button.control, button.label, dialogue == now)
            if dialogue ~= now and dialogue.unread > 0 then button.label.colour = ui.accent end
        end
    end
end

-- Only the newest are laid out, some pages of them: others may have written much. Those before come when she has scrolled up to them.
local function showMore()
    local room = page
    while from > 1 and room > 0 do
        from = from - 1
        room = room - math.max(row, #now.lines[from])
    end
    lines.text = #now.lines > 0 and table.concat(now.lines, "\n", from) or words.quiet
    local size, place = lines.transform.size, lines.transform.anchoredPosition
    local high = lines:measure(lines.text, size.x).y
    lines.transform.size, lines.transform.anchoredPosition = { size.x, high }, { place.x, place.y + high - size.y }
end

local function showLines()
    from = #now.lines + 1
    showMore()
    view.position = { 0, 0 }                            -- the newest is below
end

local function choose(dialogue)
    now, dialogue.unread, wantsField = dialogue, 0, chat.isOpen
    showTalks()
    showLines()
end

local function add(dialogue, text, id)
    dialogue.lines[#dialogue.lines + 1] = text
    if dialogue.asked > 0 then dialogue.since[#dialogue.since + 1] = { text = text, id = id } end
    if #dialogue.since > most then table.remove(dialogue.since, 1) end
    if #dialogue.lines > most then table.remove(dialogue.lines, 1) end
    if dialogue ~= now or not chat.isOpen then dialogue.unread = dialogue.unread + 1 end
    if panel and chat.isOpen then
        showTalks()
        if dialogue == now then showLines() end
    end
end

-- Whoever runs the town speaks by this name, and only her lines have a colour throughout: nobody else can be taken for her.
local master <const> = "Harbour master"

local function lineOf(message)
    if message.sender_id == master then return ("<color=#7FD7C4>%s  %s</color>"):format(master, plain(message.content or words.voiceMessage)) end
    local colour = message.sender_id == me and "#9FD08A" or "#FFB45A"
    return ("<color=%s>%s</color>  %s"):format(colour, nameOf(message.sender_id), plain(message.content or words.voiceMessage))
end

-- As many whole letters of a line as there is room for. What is marked up stands at its beginning.
local function cut(label, text)
    local room, fits, to = label.transform.size.x, 0, utf8.len(text)
    if label:measure(text).x <= room then return text end
    while to - fits > 1 do
        local middle = (fits + to) // 2
        if label:measure(text:sub(1, utf8.offset(text, middle + 1) - 1) .. "…").x <= room then fits = middle else to = middle end
    end
    return text:sub(1, utf8.offset(text, fits + 1) - 1) .. "…"
end

-- ---- what comes ----

-- What the whole town shall read makes room for nothing else, and is there to its last word.
local function glanceAt(text, seconds, isForAll)
    if isAnnounced and not isForAll then return end
    local label, plate = sign.label, sign.object.transform
    local high = isForAll and label:measure(text, sign.wide).y or 28
    label.wrap, label.transform.size = isForAll, { sign.wide, high }
    label.text, shownFor, sign.object.active, isAnnounced = isForAll and text or cut(label, text), seconds, true, isForAll
    plate.size = { math.min(sign.wide, label:measure(label.text).x + 4) + 32, high + 20 }          -- other hints stand beside it
end

function talk.on.said(message)
    local isGroup = talks[message.receive_id] and talks[message.receive_id].kind == talk.group
    local dialogue = open((isGroup or message.sender_id == me) and message.receive_id or message.sender_id, isGroup and talk.group or talk.player)
    add(dialogue, lineOf(message), message.message_id)
    if not isGroup then keep(dialogue) end
    if message.sender_id == me then return end
    if isGroup then open(message.sender_id, talk.player) end       -- so that she can be answered alone
    if chat.isOpen then showTalks() return end
    glanceAt(keys.sign "Chat" .. (isGroup and titleOf(dialogue) .. " · " or "") .. lineOf(message), glance, message.sender_id == master)
end

function talk.on.history(with, messages)
    local dialogue = talks[with]
    if not dialogue then return end
    dialogue.asked = math.max(0, dialogue.asked - 1)
    if not messages then return end                     -- nobody could tell
    local known = {}
    dialogue.lines = {}
    for _, message in ipairs(messages) do
        dialogue.lines[#dialogue.lines + 1] = lineOf(message)
        known[message.message_id] = true
    end
    for _, line in ipairs(dialogue.since) do if not known[line.id] then dialogue.lines[#dialogue.lines + 1] = line.text end end
    while #dialogue.lines > most do table.remove(dialogue.lines, 1) end
    for i = #messages, 1, -1 do                         -- who spoke last can be answered alone
        if dialogue.kind == talk.group and #order < rows and messages[i].sender_id ~= me then open(messages[i].sender_id, talk.player) end
    end
    if panel and chat.isOpen then showTalks() end
    if dialogue == now and panel then showLines() end
end

local function notice(text) add(now, ("<color=#E0705A>%s</color>"):format(text)) end

function talk.on.refused(why)
    notice(why == talk.badWord and words.badWord or why == talk.noAnswer and words.nobodyHears or words.notSent)
    if why == talk.noAnswer and field.text == "" then field.text = sent end
end

function talk.on.came()
    isIn = true
    for _, dialogue in ipairs(order) do
        dialogue.asked = 0                              -- what wasn't answered before won't be
        if dialogue.kind == talk.group then talk.join(dialogue.with) else recall(dialogue) end
    end
end

function talk.on.joined(group) if talks[group] then recall(talks[group]) end end

function talk.on.failed()
    isIn = false
    wait = again
end

-- ---- the panel ----

local function send()
    local text = field.text:match "^%s*(.-)%s*$"
    if text == "" then field.text = ""; return chat.leave() end
    wantsField = true                                   -- more may follow
    if not talk.isIn() then return notice(words.nobodyHears) end                -- she can send it later
    field.text, sent = "", text
    talk.say(now.with, now.kind, text)
end

local function build()
    local canvas = ui.canvas("Chat", 40, ui.phone)
    panel = Asset.load("ui/chat", ObjectTemplate):instantiate(canvas.transform):get(UIContainer)
    if isPhone then ui.pin(panel, 24, 16, 836, 288) end         -- the keyboard comes from below
    view, lines = panel:GetRectTransform(1).sceneObject:get(ScrollView), panel:GetTmpText(0)
    for i = 1, rows do
        local button = ui.button(panel:GetRectTransform(0), "harbour", 0, (i - 1) * 44, 168, function() choose(order[i]) end)
        button.transform.size = { 168, 40 }
        local label = button.sceneObject:getBelow(Label)
        words.unfollow(label)
        label.fontSize = 18
        buttons[i] = { object = button.sceneObject, control = button, label = label }
    end
    panel:GetButton(0).clicked:add(chat.leave)
    field = ui.field(panel:GetRectTransform(2), "write", 0, 0, 588)
    field.limit = 200
    field.ended:add(function() if Input.wentDown(Key.enter) or Input.wentDown(Key.numEnter) then send() end end)
    words.follow(panel, function() showTalks() end)
    panel.sceneObject.active = false

    local plate = isPhone and ui.plate(canvas.transform, 24, 164, 640, 48) or ui.plate(canvas.transform, 24, -24, 720, 48, ui.ink, { 0, 0 })
    plate.pointerTarget = false
    local wide = plate.transform.size.x - 32
    sign = { object = plate.sceneObject, label = ui.label(plate.transform, 20, 16, 10, wide), wide = wide }
    sign.label.wrap, sign.object.active = false, false
end

-- Actions rest while somebody writes, but the buttons of a pad are no letters.
local function usePad()
    local way = Input.wentDown(Key.padRightShoulder) and 1 or Input.wentDown(Key.padLeftShoulder) and -1
    if way then
        for i, dialogue in ipairs(order) do if dialogue == now then return choose(order[(i - 1 + way) % #order + 1]) end end
    elseif Input.wentDown(Key.padEast) then chat.leave() end
end

function chat.open()
    if chat.isOpen or not panel then return end
    windows.cover(chat)
    panel.sceneObject.active, sign.object.active = true, false
    choose(now)
end

-- Opens the talk with somebody, or with a group.
function chat.show(with, kind) choose(open(with, kind)) end

-- Whether somebody is at it.
function chat.isWritten() return field.text ~= "" end

function chat.leave()
    if not chat.isOpen then return end
    windows.uncover(chat)
    panel.sceneObject.active, wantsField = false, false
end

-- Only a town on a server has others to talk with. Who she is its login says, a moment later.
-- Both can change: a signature ends, and she may sign in as somebody else.
function chat.init(signature, name)
    if not WorldServer.Address then return end
    me, getName, getSignature = WorldServer.Player, name, signature
    for _, group in ipairs(groups) do open(group, talk.group) end
    for with in Settings.getText("talks." .. me, ""):gmatch "[^\n]+" do open(with, talk.player).isKept = true end
    now = order[1]
    build()
end

-- A signature holds for a day, and nobody tells its end. Who is out with one that is still good has come in from somewhere else.
local function lookAfterLogin()
    local isSame = getName() == me                      -- or she has signed in as somebody else
    if talk.isIn() and isSame then isElsewhere = false
    elseif getSignature() ~= used then isIn, wait, isElsewhere = false, 0, false
    elseif isSame and not isElsewhere then isElsewhere = true; notice(words.talksElsewhere) end
end

local function tryToEnter()
    wait = math.huge
    local mine = getSignature()
    if mine == "" or not talk.isOffered() then wait = 1; return end
    if chat.hasAsked then talk.leave() end
    chat.hasAsked, used, me = true, mine, getName()
    talk.enter(me, mine)
end

-- Films and menus hide what the whole town shall read, and its time stands still there.
local function showGlance(delta)
    if not sign.object.active or isAnnounced and windows.isWhole() then return end
    shownFor = shownFor - delta
    sign.object.active = shownFor > 0
    isAnnounced = isAnnounced and shownFor > 0
end

local function openByKey()
    if not (keys.went "Chat" or keys.leads and Input.wentDown(Key.enter)) or ui.isWriting() then return end
    if not windows.top() and not windows.isAway() then chat.open() end
    wantsField = chat.isOpen
end

function chat.update(delta)
    if not panel then return end
    untilLook, wait = untilLook - delta, wait - delta
    if isIn and untilLook <= 0 then untilLook = again; lookAfterLogin() end
    if not isIn and wait <= 0 then tryToEnter() end
    if isIn and keys.leads and not hasGreeted then      -- as soon as she is ashore
        hasGreeted = true
        glanceAt(keys.sign "Chat" .. words.chatHint, glance * 2)
    end
    showGlance(delta)
    if wantsField then field.hasFocus, wantsField = true, false end                     -- a frame later: the key that opens it is no letter of hers
    if chat.isOpen then
        usePad()
        if from > 1 and lines.transform.anchoredPosition.y < 20 and not view.isDragging then showMore() end
    end
    openByKey()
end

function chat.close() if chat.hasAsked then talk.leave() end end

return chat
