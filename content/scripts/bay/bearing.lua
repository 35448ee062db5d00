-- How many degrees one turns from one direction to another, the shorter way: from -180 to 180, and above 0 to the right.
--     local bearing = require "bay.bearing"
--     face = face + bearing(face, wanted) * part
return function(from, to) return (to - from + 540) % 360 - 180 end
