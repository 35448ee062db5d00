-- The messages of the game server. Say what is to be done with each kind; what fails for one of them stops no other.
--     local messages = require "messages"
--     messages.on[258] = function(body) … end
--     NW_VUVNetworkManager.Instance:SendMessage(258, "hello")
local safely = require "safely"
local messages = { on = {} }

-- The program writes into this list how many messages have come, and then four values for each: its kind, length and address, and one that is free.
local list = {}
local most <const> = 64                                 -- messages at once
local places <const> = 4                                -- for each message
local access, manager = LuaArrAccessAPI.CreateLuaShareAccess(), NW_VUVNetworkManager.Instance
for i = 1, most * places do list[i] = 0 end
lua_safe_pin_bind(list, access)

manager:SetSessionRequestCallbackArray(function()
    for number = 1, list[1] do
        local first = 2 + (number - 1) * places
        local kind, length, address = list[first], list[first + 1], list[first + 2]
        local take = messages.on[kind]
        if take then safely(take, manager:ReadBytes(address, length), kind) end
    end
end, most, access)

return messages
