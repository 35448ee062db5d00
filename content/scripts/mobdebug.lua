-- Stands where a Lua debugger would: who has one puts it in the place of this file.
return { start = function(address) print("No debugger comes with the game, so nobody connects to " .. address) end }
