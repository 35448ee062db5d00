-- Every text that a player reads, in the languages of the game.
--     words.start                       the text in the present language
--     words.follow(label, "start")      a label that changes with the language
--     words.follow(list, show)          calls show(list) now and with each language
local texts = {
    english = {
        title = "Lantern Bay", start = "Go ashore", resume = "Go on", settings = "Settings", leave = "Leave", back = "Back", done = "Close", more = "Read on",
        sound = "Sound", window = "Full screen", language = "Language", picture = "Picture", ink = "Lines of ink", again = "To the title", anew = "A new evening", anewWhy = "All lanterns go dark, and what was brought back is lost once more.", yes = "Begin anew",
        grade1 = "Very simple", grade2 = "Simple", grade3 = "Good", grade4 = "Rich", grade5 = "Richest",
        time = "Time of day", ofTown = "As in the town", passes = "Moves on", dawn = "Morning", noon = "Noon", evening = "Evening", night = "Night",
        weather = "Weather", changes = "Changes", clear = "Clear", mist = "Mist", rain = "Rain", storm = "Storm", snow = "Snow",
        role = "Who comes ashore", other = "Somebody else",
        travel = "Travel", town = "Lantern Bay", cove = "Cove under the cliff", mill = "Mill on the hill", tower = "Tower in the woods", shrine = "Shrine on the headland", feast = "Feast on the mole",
        skip = "Skip", arrival = { "An hour before sunset, a boat puts in.", "Somebody comes ashore whom nobody knows yet.", "The pier creaks. It always says hello first.", "Good evening, Lantern Bay.",
            "Twelve lanterns, and every one has a name now.", "You came ashore and nobody knew you. Look who is waving.", "Good night, Lantern Bay." },
        away = "Back in a moment", jump = "Jump", use = "Use", pause = "Menu",
        stepWalk = "{MoveForward} {MoveLeft} {MoveBackward} {MoveRight}  Walk up the pier", stepWalkPad = "<b>Left stick</b>  Walk up the pier", stepWalkTouch = "Left thumb: walk up the pier",
        stepGreet = "Go to somebody.  {Use}  or a click: say hello", stepGreetPad = "Go to somebody.  {Use}  Say hello", stepGreetTouch = "Tap somebody to say hello",
        stepBag = "{Bag}  Look into your bag: an invitation is in it", stepBagTouch = "Tap Bag: an invitation is in it",
        stepMap = "{Map}  Open the map: who has asked for something stands out", stepMapTouch = "Tap the small map: who has asked for something stands out",
        stepRest = "{Hurry} in a hurry     {Jump} jump     {Throw} throw a stone     {Quests} quests     {Menu} menu", stepRestPad = "{Hurry} in a hurry     {Jump} jump     {Throw} throw a stone     {Map} map     {Menu} menu", stepRestTouch = "Menu: travel, quests, shop and almanac",
        wayBack = "Back to town:  {Menu}, then Travel", wayBackTouch = "Back to town:  Menu, then Travel",
        throw = "Throw", keys = "Keys", press = "Press a key ...", mouse = "The mouse", points = "points at things", turns = "turns the view", first = "As at first", swap = "Swap", taken = "%s belongs to: %s",
        doMoveForward = "Walk ahead", doMoveBackward = "Walk back", doMoveLeft = "Left", doMoveRight = "Right", doJump = "Jump", doUse = "Use, greet", doThrow = "Throw a stone", doHurry = "In a hurry", doStroll = "Slowly", doBag = "Bag", doQuests = "Quests", doMap = "Map", doChat = "Chat",
        map = "Map", mapHint = "Click: go there     Wheel: zoom     Drag: look further",
        mapTouchHint = "Tap: go there     Two fingers: zoom     Drag: look further", mapPadHint = "{Choose} go to the middle     <b>Left stick</b> look further     <b>Right stick</b> zoom",
        noWay = "No way leads there.",
        chat = "Chat", harbour = "Harbour", crew = "Crew", write = "Write something, Enter sends it", quiet = "Nobody has said anything yet.", voiceMessage = "(a voice)",
        badWord = "That wasn't sent: it has a word that isn't said here.", nobodyHears = "That wasn't sent: nobody can be reached just now.", notSent = "That wasn't sent: nobody there can get it.", talksElsewhere = "You have joined the talk somewhere else, so it is silent here.",
        bag = "Bag", all = "All", sea = "Sea", food = "Food", tools = "Tools", keepsakes = "Keepsakes", shells = "Shells", owned = "You have %d",
        tasks = "Quests", shop = "Shop", price = "for %d", taskDone = "Done", allDone = "Nobody needs anything today",
        arrange = "Arrange the screen", arrangeHint = "Drag the framed parts. Click one to change its size.", arrangeTouchHint = "Drag the framed parts. Tap one to change its size.", partSize = "Size", partAlpha = "Opacity", arrangeText = "The arrangement as text",
        takeOver = "Take over", keep = "Keep it", asBefore = "As before", asMade = "As it was made",
        almanac = "Almanac", days = "Months", ticket = "Ticket", sky = "Sky", newTicket = "New ticket", guideTicket = "Today's ticket is yours: scratch it!", skyHint = "Turn the wheel, or spread two fingers",
        film = "Choose a film", wholePicture = "Over the whole picture", allRound = "All round",
        look = "Look into the mirror", hair = "Hair", hat = "Hat", top = "Top", legs = "Below", over = "Over it", skin = "Skin",
        open = "Open the door", close = "Close the door", ring = "Ring the bell", lower = "Lower the barrier", raise = "Raise the barrier", greet = "Say hello", greetWhom = "Say hello to %s", takeBoat = "By boat: %s",
        hero = "Good to meet you.", ouch = "Hey! Mind your stones.", guest = "Guest, Just arrived",
        take = "Pick it up", found = "You have it: %s", buy = "See what there is", leaf = "Leaf through the almanac", drawer = "Look into the drawer",
        whoMisses = "Say hello to people: what do they miss?", whoElse = "Somebody else misses something, too.", find = "Look for: %s", bring = "Bring back: %s",
        toFeast = "All lanterns burn. A boat waits at the end of the pier!", feastWaits = "The feast waits for the last lantern. Dark ones: %d",
        goTo = "To %s", rewarded = "%s! You are an angel. Here: %d coins.", nobodyElse = "The bay is yours.",
        teaSign = "Tea house", fishSign = "Fresh fish", storeSign = "Harbour store",
        lineSeeking = "The town doesn't answer yet. The game goes on trying.", lineLost = "The line to the town is lost. You will be back as soon as the town answers.",
        lineFull = "The harbour is full. You come ashore as soon as there is room.",
        lineRefused = "The town doesn't let you in.     {Use} try again", lineElsewhere = "You have come ashore from somewhere else, so you left here.     {Use} come back",
        lineSentAway = "The town has ended your visit.     {Use} come back",
        lineUnkept = "What you do here can't be kept: the disk is full, or the game runs twice.",
        account = "Account", alone = "You play alone, without an account.", noAccount = "You play without an account.", nobody = "Nobody has signed in yet.", signedIn = "Signed in as %s", asking = "The harbour office looks you up ...", welcome = "Welcome ashore, %s!",
        agreement = "Before you come ashore", agree = "I agree", notNow = "Not now", cancel = "Cancel", confirm = "That is me",
        realName = "Who are you?", realNameWhy = "The harbour office must know how old its guests are. It asks only once.", nameHint = "Name", numberHint = "Number of your identity card",
        mustLeave = "That was all for today. The bay waits for you.", refused = "That did not work.", signedOut = "You have signed out.", bound = "You can sign in that way from now on.",
        inBrowser = "The page is open in your browser. Come back here when you are done.", noOffice = "You could not be signed in. You can go ashore all the same; your account waits for you.", goAlone = "Go ashore without it",
        onPage = "Sign in with an account", switch = "Go on as %s", bind = "Add an account to sign in with", signOut = "Sign out", closeAccount = "Close the account",
        ways = "Signs in: %s", wayGuest = "as a guest", wayName = "by name", wayPage = "on a page", wayOther = "elsewhere"
    },
    chinesesimplified = {
        title = "灯笼湾", start = "上岸", resume = "继续", settings = "设置", leave = "离开", back = "返回", done = "关闭", more = "继续阅读",
        sound = "声音", window = "全屏", language = "语言", picture = "画质", ink = "墨线", again = "回到标题", anew = "重新开始这个夜晚", anewWhy = "所有的灯都会熄灭，送回去的东西会再次丢失。", yes = "重新开始",
        grade1 = "最低", grade2 = "低", grade3 = "中", grade4 = "高", grade5 = "最高",
        time = "时间", ofTown = "与全镇一致", passes = "自然流逝", dawn = "清晨", noon = "正午", evening = "傍晚", night = "夜晚",
        weather = "天气", changes = "自然变化", clear = "晴", mist = "雾", rain = "雨", storm = "暴风雨", snow = "雪",
        role = "谁要上岸", other = "换一位",
        travel = "出行", town = "灯笼湾", cove = "崖下渔村", mill = "山上磨坊", tower = "林中古塔", shrine = "海角神社", feast = "长堤灯会",
        skip = "跳过", arrival = { "日落前一小时，一条小船靠岸。", "上岸的人，这里还没有谁认识。", "栈桥吱呀一声：总是它先打招呼。", "晚上好，灯笼湾。",
            "十二盏灯，如今每一盏都有名字。", "你上岸时没人认识你。看看现在谁在挥手。", "晚安，灯笼湾。" },
        away = "马上回来", jump = "跳跃", use = "使用", pause = "菜单",
        stepWalk = "{MoveForward} {MoveLeft} {MoveBackward} {MoveRight}  沿着栈桥走走", stepWalkPad = "<b>左摇杆</b>  沿着栈桥走走", stepWalkTouch = "左手拇指：沿着栈桥走走",
        stepGreet = "走近一个人，按 {Use} 或点击：打招呼", stepGreetPad = "走近一个人，按 {Use}：打招呼", stepGreetTouch = "轻点一个人：打招呼",
        stepBag = "{Bag}  看看背包：里面有一张请柬", stepBagTouch = "轻点“背包”：里面有一张请柬",
        stepMap = "{Map}  打开地图：求助的人会标出来", stepMapTouch = "轻点小地图：求助的人会标出来",
        stepRest = "{Hurry} 疾跑     {Jump} 跳跃     {Throw} 扔石子     {Quests} 任务     {Menu} 菜单", stepRestPad = "{Hurry} 疾跑     {Jump} 跳跃     {Throw} 扔石子     {Map} 地图     {Menu} 菜单", stepRestTouch = "菜单里有出行、任务、商店和历书",
        wayBack = "回灯笼湾：按 {Menu}，再选“出行”", wayBackTouch = "回灯笼湾：打开菜单，再选“出行”",
        throw = "扔", keys = "按键", press = "请按键……", mouse = "鼠标", points = "指向物体", turns = "转动视角", first = "恢复默认", swap = "交换", taken = "%s 已用于：%s",
        doMoveForward = "前进", doMoveBackward = "后退", doMoveLeft = "向左", doMoveRight = "向右", doJump = "跳跃", doUse = "使用、打招呼", doThrow = "扔石子", doHurry = "疾跑", doStroll = "慢走", doBag = "背包", doQuests = "任务", doMap = "地图", doChat = "聊天",
        map = "地图", mapHint = "点击：走过去     滚轮：缩放     拖动：移动地图",
        mapTouchHint = "轻点：走过去     双指：缩放     拖动：移动地图", mapPadHint = "{Choose} 走到正中     <b>左摇杆</b> 移动地图     <b>右摇杆</b> 缩放",
        noWay = "没有路通向那里。",
        chat = "聊天", harbour = "港口", crew = "船员", write = "写点什么，回车发送", quiet = "还没有人说话。", voiceMessage = "（语音）",
        badWord = "没有发送：里面有这里不说的词。", nobodyHears = "没有发送：现在联系不上任何人。", notSent = "没有发送：对方收不到。", talksElsewhere = "你已在别处进入聊天，这里不再收到消息。",
        bag = "背包", all = "全部", sea = "海滩", food = "食物", tools = "工具", keepsakes = "纪念品", shells = "贝壳", owned = "拥有 %d 件",
        tasks = "任务", shop = "商店", price = "%d 枚", taskDone = "已完成", allDone = "今天没人需要帮忙",
        arrange = "调整界面", arrangeHint = "拖动带框的部分，点选后可调整大小。", arrangeTouchHint = "拖动带框的部分，轻点后可调整大小。", partSize = "大小", partAlpha = "不透明度", arrangeText = "界面布局文本",
        takeOver = "采用", keep = "保存", asBefore = "恢复上次", asMade = "恢复默认",
        almanac = "历书", days = "月份", ticket = "刮刮卡", sky = "星空", newTicket = "再来一张", guideTicket = "今天的刮刮卡是你的，刮开看看！", skyHint = "滚动滚轮，或张开两指",
        film = "选一部影片", wholePicture = "全屏观看", allRound = "全景观看",
        look = "照镜子", hair = "头发", hat = "帽子", top = "上衣", legs = "下装", over = "配饰", skin = "肤色",
        open = "开门", close = "关门", ring = "敲钟", lower = "放下栏杆", raise = "抬起栏杆", greet = "打招呼", greetWhom = "跟%s打招呼", takeBoat = "乘船去：%s",
        hero = "很高兴认识你。", ouch = "喂！当心石子。", guest = "客人, 初来乍到",
        take = "捡起来", found = "拿到了：%s", buy = "看看有什么", leaf = "翻翻历书", drawer = "看看抽屉里",
        whoMisses = "跟大家打个招呼：他们丢了什么？", whoElse = "还有别人也丢了东西。", find = "寻找：%s", bring = "送回去：%s",
        toFeast = "灯都亮了。栈桥尽头有船等着你！", feastWaits = "灯会在等最后一盏灯。还没亮的：%d",
        goTo = "去找%s", rewarded = "%s！你真是太好了。给你 %d 枚铜钱。", nobodyElse = "海湾是你的了。",
        teaSign = "茶馆", fishSign = "鲜鱼", storeSign = "港口杂货",
        lineSeeking = "小镇还没有回应，游戏会继续尝试。", lineLost = "与小镇的连接断开了，小镇一有回应你就会回来。",
        lineFull = "港口已满，一有空位你就能上岸。",
        lineRefused = "小镇没有让你进来。     {Use} 再试一次", lineElsewhere = "你从别处上了岸，因此离开了这里。     {Use} 回来",
        lineSentAway = "小镇结束了你的来访。     {Use} 回来",
        lineUnkept = "你在这里做的事无法保存：磁盘已满，或者游戏同时开了两个。",
        account = "账号", alone = "单人游玩，无需账号。", noAccount = "无需账号即可游玩。", nobody = "还没有登录。", signedIn = "已登录：%s", asking = "港务处正在查找你……", welcome = "欢迎上岸，%s！",
        agreement = "上岸之前", agree = "同意", notNow = "以后再说", cancel = "取消", confirm = "确认",
        realName = "实名认证", realNameWhy = "港务处需要知道客人的年龄，只问这一次。", nameHint = "姓名", numberHint = "身份证号码",
        mustLeave = "今天就到这里，海湾等你回来。", refused = "没有成功。", signedOut = "已退出登录。", bound = "以后可以用这种方式登录了。",
        inBrowser = "页面已在浏览器中打开，完成后请回到这里。", noOffice = "暂时无法登录。你可以先上岸，账号会保留。", goAlone = "不登录上岸",
        onPage = "用账号登录", switch = "以%s继续", bind = "绑定账号", signOut = "退出登录", closeAccount = "注销账号",
        ways = "登录方式：%s", wayGuest = "游客", wayName = "用户名", wayPage = "网页", wayOther = "其他"
    }
}

local words, followers = { names = { "English", "简体中文" }, codes = { "english", "chinesesimplified" }, platformCodes = { "en", "zh-cn" } }, {}

function words.number()
    return LanguageMain.GetCurrentLanguage():lower():find("chinese") and 2 or 1
end

local function show(label, key)
    if type(key) == "function" then key(label) else label.text = words[key] end
end

function words.follow(label, key)
    followers[label] = key
    show(label, key)
    return label
end

function words.unfollow(label) followers[label] = nil end

function words.choose(number)
    LanguageMain.SetLanguage(words.codes[number])
    Env.LangCode = words.platformCodes[number]
    for label, key in pairs(followers) do
        if label:alive() then show(label, key) else followers[label] = nil end
    end
end

return setmetatable(words, { __index = function(_, key) return texts[words.codes[words.number()]][key] end })
