-- What the program asks scripts for: rows of tables by their numbers, and who hears its notices.
--     calls.tables.m_kCFG_VideoConfig[2] = { _kVideo = "harbour.mp4" }
--     calls.hear("ShowWord", function(number) … end)
local calls = { tables = { m_kCFG_VideoConfig = { { _kVideo = "lanterns.avi" } } } }
local listeners = {}
local prefix <const> = "LC_NotifyId.CScriptToLua."      -- of all notices

function calls.hear(notice, call) listeners[prefix .. notice] = call end

-- The program calls these two. Before each notice it names a module, which is always the same.
LA_LuaBridge.Instance.GetConfigEntry = function(name, number) return calls.tables[name] and calls.tables[name][number] end
LA_LuaBridge.Instance.DoLuaLCEventImpl = function(_, notice, arguments)
    if listeners[notice] then listeners[notice](arguments[1]) end
end

return calls
