-- The chat of the players. Say what is to be done with what comes, then come in:
--     local talk = require "talk"
--     talk.on.said = function(message) … end                  -- text or voice: sender_id, receive_id, content; called, as she calls herself
--     talk.on.came = function() talk.join "harbour" end
--     talk.enter("Mira", signature)
--     talk.say("harbour", talk.group, "Good evening", "Captain Mira")          -- without the last one she is called by her name
-- client_proto/TencentIM.proto has all messages.
local pb, safely = require "pb", require "safely"

local talk = {
    on = {},
    player = 1,                                         -- kinds of talks: with a player …
    group = 2,                                          -- … or in a group
    badWord = 80001,                                    -- why something was refused
    noAnswer = 4,
}
local chat = NW_ChatNetworkManager.Instance

-- What the program writes for each message: its kind, the length and the address of its body, and an error code.
local shared, access = { 0, 0, 0, 0 }, LuaArrAccessAPI.CreateLuaShareAccess()
lua_safe_pin_bind(shared, access)
assert(pb.load(NW_ChatNetworkManager.GetMessageDescription()))

-- Kinds of messages, and the bodies of their answers.
local join <const> = 0
local quit <const> = 1
local send <const> = 3
local said <const> = 4
local voice <const> = 10
local history <const> = 11
local bodies <const> = {
    [join] = "JoinChannelResponse", [quit] = "QuitChannelResponse", [send] = "SendTextChatMessageResponse",
    [said] = "NotifyNewTextChatMessage", [voice] = "NotifyNewAudioMessage", [history] = "GetHistoryMessageResponse"
}
-- What the chat itself tells, without a body. These numbers have nothing to do with those of the messages.
local notices <const> = { [2] = "failed", [9] = "came", [11] = "left" }

local function tell(what, ...) safely(talk.on[what], ...) end

local function take()
    local kind, length, address, code = math.tointeger(shared[1]), shared[2], math.tointeger(shared[3]), shared[4]
    if not bodies[kind] then return end
    local body = pb.decode("Tencent.IM." .. bodies[kind], chat:ReadBytes(address, length))
    if kind == join then
        tell("joined", body.channel_id)
    elseif kind == quit then
        tell("quit", body.channel_id)
    elseif kind == send then
        if code ~= 0 then tell("refused", code, body.msg) end
    elseif kind == history then
        tell("history", body.target_id, body.chat_result and body.msg_list, body.chat_type)
    else
        local message = body.msg
        message.called = message.extra_param ~= "" and message.extra_param or message.sender_id
        tell("said", message)
    end
end

local function ask(kind, name, body) chat:Send(kind, pb.encode("Tencent.IM." .. name, body)) end

local isEntered = false

-- The signature is what the game's server has given that player. Whoever is in already comes in anew, such as with another signature after a lost line.
function talk.enter(player, signature)
    if isEntered then talk.leave() end
    isEntered = true
    chat:Init()
    chat:SetRequestCallback(take, access)
    for number, what in pairs(notices) do
        chat:RegisterNotifyCallback(number, function() tell(what) end, access)
    end
    chat:Connect(player, signature)
end

function talk.isIn() return chat:GetLoginState() end

-- False without a chat; in a town that answers late it is there a moment after the town.
function talk.isOffered() return NW_ChatNetworkManager.IsOffered end

function talk.join(group) ask(join, "JoinChannelRequest", { channel_id = group }) end

function talk.quit(group) ask(quit, "QuitChannelRequest", { channel_id = group }) end

-- Says a text to a group or a player; the kind is talk.group or talk.player. Who says it hears it, too.
function talk.say(to, kind, text, called)
    ask(send, "SendTextChatMessageRequest", { receive_id = to, chat_type = kind, content = text, extra_param = called })
end

-- Asks for the last messages of a group or a player, so many: talk.on.history gets them.
function talk.recall(of, kind, count) ask(history, "GetHistoryMessageRequest", { target_id = of, chat_type = kind, count = count }) end

function talk.leave()
    isEntered = false
    chat:Disconnect()
    chat:UnInit()
end

return talk
