-- Mira talks by herself until somebody writes for her: to all, to the keeper alone, who answers, and with a word that isn't said here.
local chat, talk = require "bay.chat", require "talk"
local net = NW_VUVNetworkManager.Instance

local lines <const> = {
    { "harbour", talk.group, "Is anybody out tonight?" },
    { "harbour", talk.group, "The lanterns are beautiful from out here." },
    { "harbour", talk.group, "My boat has a barnacle." },
    { "harbour", talk.group, "There is still room at the pier." },
    { "keeper", talk.player, "Is there still tea?" },
    { "crew", talk.group, "We leave at dawn." }
}
local next, wait = 1, 1.5

if Gate then
    net:Init(false, false, false, false)
    chat.init(function() return Signature end, function() return WorldServer.Player end)
    chat.open()
end

function Update(delta)
    chat.update(delta)
    if not Gate or not talk.isIn() or chat.isWritten() then return end
    wait = wait - delta
    if wait > 0 then return end
    local line = lines[next]
    next, wait = next % #lines + 1, next == #lines and 20 or 1.1
    chat.show(line[1], line[2])
    talk.say(line[1], line[2], line[3])
end

-- The chat first, while there is still somebody to hear that she goes.
function Close()
    chat.close()
    net:UnInit()
end
