-- The messages of the game server. Say what is to be done with each kind; what fails for one of them stops no other.
--     local messages = require "messages"
--     messages.on[258] = function(body) … end
--     NW_VUVNetworkManager.Instance:SendMessage(258, "hello")
local safely = require "safely"
local messages = { on = {} }

-- The program writes into this table how many there are, and then of each its kind, length and address; one place stays free.
local most <const>, places <const> = 64, 4
local list, access, manager = {}, LuaArrAccessAPI.CreateLuaShareAccess(), NW_VUVNetworkManager.Instance
for i = 1, most * places do list[i] = 0 end
lua_safe_pin_bind(list, access)

manager:SetSessionRequestCallbackArray(function()
    for i = 2, list[1] * places, places do
        local kind, length, address = list[i], list[i + 1], list[i + 2]
        local take = messages.on[kind]
        if take then safely(take, manager:ReadBytes(address, length), kind) end
    end
end, most, access)

return messages
