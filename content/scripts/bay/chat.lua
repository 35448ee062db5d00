-- Players of a town on a server talk: in the harbour, among the crew, and in private with whoever has been heard. T opens it.
local ui, words, talk, keys, windows = require "bay.ui", require "bay.words", require "talk", require "bay.keys", require "bay.windows"
local folk = require "bay.folk"

local chat = {
    isOpen = false,                                     -- "windows.cover" and "windows.uncover" set it
    hasField = true,                                    -- one writes in the chat: Escape closes it, whatever key opens the menu
}
local isPhone <const> = LC_OnHookHelper.IsMobile()
local groups <const> = { "harbour", "crew" }
local mostLines <const> = 80                            -- of a dialogue
local mostDialogues <const> = isPhone and 5 or 7        -- in the list
local master <const> = "Harbour master"                 -- whoever runs the town speaks by this name

-- A dialogue is what was said in a group, or with a player: "with" whom, and of which "kind" that is.
local dialogues = {}                                    -- by whom they are with
local order = {}                                        -- the dialogues as the list has them: groups first
local chosen

-- Who she is in the chat, and how far her login is:
--     "out"          she tries to get in when "untilTry" is over
--     "waiting"      she has tried, and waits for the answer
--     "in"           the server has let her in. Whether the line still holds at this moment says "talk.isIn()"; "lookAfterLogin" asks now and then
--     "elsewhere"    somebody has come in from elsewhere by her name, and she has been told. She tries again only with a new signature
local login = "out"
local hasEverTried = false                              -- whether she has tried to get in since the game began
local secondsBetweenLooks <const> = 5                   -- at her login, and between two tries to get in
local me                                                -- the name by which she is in the chat, or tries to get in
local getName                                           -- gives the name by which she has signed in; it can change
local getSignature                                      -- gives what proves that; it changes, too
local usedSignature                                     -- the one that she has last tried with
local untilTry = 0                                      -- seconds
local untilLook = 0                                     -- seconds
local hasToldKey = false                                -- whether the plate has said which key opens the chat

-- The panel.
local lettersOfPage <const> = 1800                      -- so many are laid out at once
local lettersOfLine <const> = 80                        -- a line counts as so many at least
local nearTop <const> = 20                              -- units: when no more of the text is hidden above, earlier lines are laid out, too
local panel
local field
local view                                              -- scrolls the lines
local linesLabel                                        -- has the lines
local buttons = {}                                      -- one for each dialogue
local firstShown = 1                                    -- number of the first line that is laid out
local wantsField = false                                -- whether she writes in the field from the next frame on
local lastSent = ""

-- The plate that shows for some seconds what was said while the panel was closed.
local glanceSeconds <const> = 7
local glanceBeside <const> = 16                         -- units that are free on the plate, beside its line …
local glanceAbove <const> = 10                          -- … and above and below it
local glance                                            -- "object": the plate; "label": its line; "wide": how wide that can be
local glanceLeft = 0                                    -- seconds
local isAnnounced = false                               -- whether the plate shows what the whole town shall read

-- Whether the chat has let her in, even if the line is lost by now.
local function hasEntered() return login == "in" or login == "elsewhere" end

-- ---- who, and what ----

-- What others write is no markup: after "<" comes a sign that isn't seen, and so it begins none.
local function plain(text) return (text:gsub("<", "<\u{2060}"):gsub("[\r\n]", " ")) end

-- Whoever plays without a name has a long number in its place. Names can be as long: eight Chinese letters are.
local function nameOf(who)
    if folk.of[who] then return (folk.called(who)) end  -- without title and guild
    local isNumber = #who == 24 and not who:find "%X"   -- only hexadecimal digits
    if isNumber then return folk.called "hero" .. " " .. who:sub(-4) end
    return plain(who)
end

local function titleOf(dialogue) return dialogue.kind == talk.group and words[dialogue.with] or nameOf(dialogue.with) end

-- One private dialogue leaves the list: the first one without lines, else the oldest. The chosen one stays, and the newest, for which room is made.
local function makeRoom()
    local first = #groups + 1                           -- behind the groups, which stay
    if order[first] == chosen then first = first + 1 end
    local leaving = first
    local newest = #order
    for i = newest - 1, first, -1 do
        if #order[i].lines == 0 and order[i] ~= chosen then leaving = i end
    end
    dialogues[table.remove(order, leaving).with] = nil
end

-- Asks for what was said earlier. The answer will replace all lines: "since" keeps what is said until the answer comes.
local function recall(dialogue)
    if dialogue.recalls == 0 then dialogue.since = {} end
    dialogue.recalls = dialogue.recalls + 1
    talk.recall(dialogue.with, dialogue.kind, mostLines)
end

-- The dialogue with somebody, or with a group. It begins now if there is none yet.
local function dialogueWith(with, kind)
    local dialogue = dialogues[with]
    if dialogue then return dialogue end
    dialogue = {
        with = with, kind = kind, lines = {}, unread = 0,
        recalls = 0,                                    -- how many requests for its history have no answer yet
        since = {},                                     -- what was said meanwhile
    }
    dialogues[with], order[#order + 1] = dialogue, dialogue
    if #order > mostDialogues then makeRoom() end
    if hasEntered() and kind == talk.player then recall(dialogue) end
    return dialogue
end

-- Notes with whom she has talked in private: those dialogues are there again when she plays the next time.
local function keep(dialogue)
    if dialogue.isKept then return end
    dialogue.isKept = true
    local ids = {}
    for _, each in ipairs(order) do if each.isKept then ids[#ids + 1] = each.with end end
    Settings.setText("talks." .. WorldServer.Player, table.concat(ids, "\n"))
end

-- Only the harbour master's lines have a colour throughout: nobody else can be taken for her.
local function lineOf(message)
    local who, text = message.sender_id, plain(message.content or words.voiceMessage)
    if who == master then return ("<color=#7FD7C4>%s  %s</color>"):format(master, text) end
    return ("<color=%s>%s</color>  %s"):format(who == me and "#9FD08A" or "#FFB45A", nameOf(who), text)
end

-- ---- what the panel shows ----

local function showDialogues()
    for i, button in ipairs(buttons) do
        local dialogue = order[i]
        button.object.active = dialogue ~= nil
        if dialogue then
            local isUnread = dialogue.unread > 0
            button.label.text = titleOf(dialogue) .. (isUnread and "  " .. dialogue.unread or "")
            ui.mark(button.control, button.label, dialogue == chosen)
            if isUnread and dialogue ~= chosen then button.label.colour = ui.accent end
        end
    end
end

-- Lays out another page of lines, above those that are there. The newest come first: others may have written much, and she may never scroll up to it.
local function showMore()
    local room = lettersOfPage
    while firstShown > 1 and room > 0 do
        firstShown = firstShown - 1
        room = room - math.max(lettersOfLine, #chosen.lines[firstShown])
    end
    linesLabel.text = #chosen.lines > 0 and table.concat(chosen.lines, "\n", firstShown) or words.quiet
    local size, place = linesLabel.transform.size, linesLabel.transform.anchoredPosition
    local high = linesLabel:measure(linesLabel.text, size.x).y
    -- What she reads stays where it is, though there is more above it now.
    linesLabel.transform.size, linesLabel.transform.anchoredPosition = { size.x, high }, { place.x, place.y + high - size.y }
end

local function showLines()
    firstShown = #chosen.lines + 1
    showMore()
    view.position = { 0, 0 }                            -- the newest is below
end

local function choose(dialogue)
    chosen = dialogue
    dialogue.unread = 0
    wantsField = chat.isOpen
    showDialogues()
    showLines()
end

local function add(dialogue, text, id)
    local lines, since = dialogue.lines, dialogue.since
    lines[#lines + 1] = text
    if #lines > mostLines then table.remove(lines, 1) end
    if dialogue.recalls > 0 then since[#since + 1] = { text = text, id = id } end
    if #since > mostLines then table.remove(since, 1) end
    if dialogue ~= chosen or not chat.isOpen then dialogue.unread = dialogue.unread + 1 end
    if panel and chat.isOpen then
        showDialogues()
        if dialogue == chosen then showLines() end
    end
end

-- ---- what is seen while it is closed ----

-- As many whole letters of a line as there is room for. What is marked up stands at its beginning.
local function cut(text)
    local room = glance.label.transform.size.x
    if glance.label:measure(text).x <= room then return text end
    local function begin(count) return text:sub(1, utf8.offset(text, count + 1) - 1) .. "…" end
    local fits, tooMany = 0, utf8.len(text)             -- letters
    while tooMany - fits > 1 do
        local middle = (fits + tooMany) // 2
        if glance.label:measure(begin(middle)).x <= room then fits = middle else tooMany = middle end
    end
    return begin(fits)
end

-- Shows a line on the plate. What the whole town shall read makes room for nothing else, and is there to its last word.
local function glanceAt(text, seconds, isForAll)
    if isAnnounced and not isForAll then return end
    isAnnounced = isForAll
    glanceLeft = seconds
    local line = glance.label
    local high = isForAll and line:measure(text, glance.wide).y or 28
    line.wrap = isForAll
    line.transform.size = { glance.wide, high }
    line.text = isForAll and text or cut(text)
    glance.object.active = true
    -- The plate is no wider than its line: other hints stand beside it.
    local wide = math.min(glance.wide, line:measure(line.text).x + 4)
    glance.object.transform.size = { wide + glanceBeside * 2, high + glanceAbove * 2 }
end

local function hideGlance() glance.object.active, isAnnounced = false, false end

-- Hides the plate when its time is over. Films and menus cover what the whole town shall read, and its time stands still there.
local function countGlance(delta)
    if not glance.object.active then return end
    if isAnnounced and windows.hidesSigns() then return end
    glanceLeft = glanceLeft - delta
    if glanceLeft <= 0 then hideGlance() end
end

-- ---- what comes ----

function talk.on.said(message)
    local sender, receiver = message.sender_id, message.receive_id
    local group = dialogues[receiver]
    if group and group.kind ~= talk.group then group = nil end          -- it was said in private
    local partner = sender == me and receiver or sender -- with whom she talks, if it is private
    local dialogue = group or dialogueWith(partner, talk.player)
    add(dialogue, lineOf(message), message.message_id)
    if not group then keep(dialogue) end
    if sender == me then return end
    if group then dialogueWith(sender, talk.player) end -- so that whoever spoke can be answered alone
    if chat.isOpen then return showDialogues() end
    local where = group and titleOf(group) .. " · " or ""
    glanceAt(keys.sign "Chat" .. where .. lineOf(message), glanceSeconds, sender == master)
end

function talk.on.history(with, messages)
    local dialogue = dialogues[with]
    if not dialogue then return end
    dialogue.recalls = math.max(0, dialogue.recalls - 1)
    if not messages then return end                     -- the server couldn't tell
    local lines, isKnown = {}, {}
    for _, message in ipairs(messages) do
        lines[#lines + 1] = lineOf(message)
        isKnown[message.message_id] = true
    end
    for _, line in ipairs(dialogue.since) do
        if not isKnown[line.id] then lines[#lines + 1] = line.text end
    end
    while #lines > mostLines do table.remove(lines, 1) end
    dialogue.lines = lines
    if dialogue.kind == talk.group then                 -- who spoke last can be answered alone
        for i = #messages, 1, -1 do
            local sender = messages[i].sender_id
            if #order < mostDialogues and sender ~= me then dialogueWith(sender, talk.player) end
        end
    end
    if panel and chat.isOpen then showDialogues() end
    if panel and dialogue == chosen then showLines() end
end

-- A line that she alone sees.
local function notice(text) add(chosen, ("<color=#E0705A>%s</color>"):format(text)) end

function talk.on.refused(why)
    if why == talk.badWord then return notice(words.badWord) end
    if why ~= talk.noAnswer then return notice(words.notSent) end
    notice(words.nobodyHears)
    if field.text == "" then field.text = lastSent end
end

function talk.on.came()
    login = "in"
    for _, dialogue in ipairs(order) do
        dialogue.recalls = 0                            -- what wasn't answered before won't be
        if dialogue.kind == talk.group then talk.join(dialogue.with) else recall(dialogue) end
    end
end

function talk.on.joined(group) if dialogues[group] then recall(dialogues[group]) end end

function talk.on.failed()
    login, untilTry = "out", secondsBetweenLooks
end

-- ---- the panel ----

local function send()
    local text = field.text:match "^%s*(.-)%s*$"
    if text == "" then
        field.text = ""
        return chat.leave()
    end
    wantsField = true                                   -- more may follow
    if not talk.isIn() then return notice(words.nobodyHears) end    -- she can send it later
    field.text, lastSent = "", text
    talk.say(chosen.with, chosen.kind, text)
end

-- The button for one dialogue of the list, by its place there.
local function makeButton(listRect, number)
    local button = ui.button(listRect, "harbour", 0, (number - 1) * 44, 168, function() choose(order[number]) end)
    button.transform.size = { 168, 40 }
    local buttonLabel = button.sceneObject:getBelow(Label)
    words.unfollow(buttonLabel)                         -- "showDialogues" writes on it with whom the dialogue is
    buttonLabel.fontSize = 18
    return { object = button.sceneObject, control = button, label = buttonLabel }
end

local function makeGlance(canvas)
    local plate = isPhone and ui.plate(canvas.transform, 24, 164, 640, 48) or ui.plate(canvas.transform, 24, -24, 720, 48, ui.ink, { 0, 0 })
    plate.pointerTarget = false
    local wide = plate.transform.size.x - glanceBeside * 2
    glance = { object = plate.sceneObject, label = ui.label(plate.transform, 20, glanceBeside, glanceAbove, wide), wide = wide }
    glance.label.wrap, glance.object.active = false, false
end

-- The parts of the panel are numbered by their kinds, as "ui/chat.object.json" lists them.
local function build()
    local canvas = ui.canvas("Chat", 40, ui.phone)
    panel = Asset.load("ui/chat", ObjectTemplate):instantiate(canvas.transform):get(UIContainer)
    if isPhone then ui.pin(panel, 24, 16, 836, 288) end     -- the keyboard comes from below
    local listRect, linesRect, fieldRect = panel:GetRectTransform(0), panel:GetRectTransform(1), panel:GetRectTransform(2)
    local closeButton = panel:GetButton(0)
    linesLabel = panel:GetTmpText(0)
    view = linesRect.sceneObject:get(ScrollView)
    for number = 1, mostDialogues do buttons[number] = makeButton(listRect, number) end
    closeButton.clicked:add(chat.leave)
    field = ui.field(fieldRect, "write", 0, 0, 588)
    field.limit = 200
    field.ended:add(function() if Input.wentDown(Key.enter) or Input.wentDown(Key.numEnter) then send() end end)
    words.follow(panel, showDialogues)
    panel.sceneObject.active = false
    makeGlance(canvas)
end

function chat.open()
    if chat.isOpen or not panel then return end
    windows.cover(chat)
    hideGlance()                                        -- what was said stands in the panel
    panel.sceneObject.active = true
    choose(chosen)
end

-- Chooses the dialogue with somebody, or with a group.
function chat.show(with, kind) choose(dialogueWith(with, kind)) end

-- Whether she has begun to write something.
function chat.isWritten() return field.text ~= "" end

function chat.leave()
    if not chat.isOpen then return end
    windows.uncover(chat)
    panel.sceneObject.active, wantsField = false, false
end

-- Only a town on a server has others to talk with. Signature and name are functions: the login knows both a moment later. A signature ends some time, and
-- she may sign in as somebody else.
function chat.init(signature, name)
    if not WorldServer.Address then return end
    me = WorldServer.Player
    getName, getSignature = name, signature
    for _, group in ipairs(groups) do dialogueWith(group, talk.group) end
    for with in Settings.getText("talks." .. me, ""):gmatch "[^\n]+" do dialogueWith(with, talk.player).isKept = true end
    chosen = order[1]
    build()
end

-- ---- in each frame ----

-- A signature holds for a day, and nobody tells when it ends. If there is a new one, she goes in again with it. If there is none, and the line is lost
-- all the same, somebody has come in from elsewhere by her name.
local function lookAfterLogin()
    local hasSameName = getName() == me                 -- false once she has signed in as somebody else
    if talk.isIn() and hasSameName then
        login = "in"
    elseif getSignature() ~= usedSignature then
        login, untilTry = "out", 0
    elseif hasSameName and login ~= "elsewhere" then
        login = "elsewhere"
        notice(words.talksElsewhere)
    end
end

local function tryToEnter()
    login = "waiting"
    local signature = getSignature()
    if signature == "" or not talk.isOffered() then
        login, untilTry = "out", 1
        return
    end
    if hasEverTried then talk.leave() end               -- an earlier line may still be open
    hasEverTried = true
    usedSignature = signature
    me = getName()
    talk.enter(me, signature)
end

local function followLogin(delta)
    untilLook, untilTry = untilLook - delta, untilTry - delta
    if hasEntered() and untilLook <= 0 then
        untilLook = secondsBetweenLooks
        lookAfterLogin()
    end
    if login == "out" and untilTry <= 0 then tryToEnter() end
end

-- Actions rest while somebody writes, but the buttons of a pad are no letters.
local function usePad()
    local step = 0                                      -- to the next dialogue of the list, or to the one before
    if Input.wentDown(Key.padRightShoulder) then step = 1 elseif Input.wentDown(Key.padLeftShoulder) then step = -1 end
    if step == 0 then
        if Input.wentDown(Key.padEast) then chat.leave() end
        return
    end
    for i, dialogue in ipairs(order) do
        if dialogue == chosen then return choose(order[(i - 1 + step) % #order + 1]) end
    end
end

local function openByKey()
    local isPressed = keys.went "Chat" or (keys.leads and Input.wentDown(Key.enter))        -- Enter only while she leads her figure
    if not isPressed or ui.isWriting() then return end
    if not windows.top() and not windows.isAway() then chat.open() end
    wantsField = chat.isOpen
end

function chat.update(delta)
    if not panel then return end
    followLogin(delta)
    if not hasToldKey and not isAnnounced and keys.leads and hasEntered() then      -- as soon as she is ashore
        hasToldKey = true
        glanceAt(keys.sign "Chat" .. words.chatHint, glanceSeconds * 2)
    end
    countGlance(delta)
    if wantsField then field.hasFocus, wantsField = true, false end     -- a frame later: the key that opens the chat is no letter of hers
    if chat.isOpen then
        usePad()
        if firstShown > 1 and linesLabel.transform.anchoredPosition.y < nearTop and not view.isDragging then showMore() end
    end
    openByKey()
end

function chat.close() if hasEverTried then talk.leave() end end

return chat
