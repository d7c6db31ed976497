import { namesTime } from '../../figures/periods.ts'

/** What a runner wants changed, and whether it is something planned */

export type Does =
  /** Days or sessions go */
  | 'free'
  /** A session goes to another day */
  | 'move'
  /** Two days for one another */
  | 'swap'
  /** All that comes, because it is too much */
  | 'ease'
  /** A session, or all of some days, shorter or longer */
  | 'less'
  | 'more'
  /** Another session in its place */
  | 'replace'
  | 'add'
  /** A plan from the beginning */
  | 'make'
  /** What is wanted of the race */
  | 'goal'
  /** A race that the runner has entered */
  | 'enter'
  /** The race is off, or on another day */
  | 'race'
  /** Another hour of the same day */
  | 'time'
  /** Only these days are left to run on */
  | 'only'
  /** Something of it, and he has to ask what */
  | 'open'
  /** All stays as it was */
  | 'keep'

// ---- What it is about ----

/** 课, 间歇, 4 × 2500 and the like */
const SESSION =
  /课(?!表|程)|训练(?!档案)|长距离|长跑|拉练|间歇|重复跑|节奏跑|强度|慢跑|恢复跑|轻松跑|有氧跑|坡跑|上坡|爬坡|力量|\d+\s*[×xX*乘]\s*\d+|\d+公里|这[节堂]|那[节堂]|休息日|恢复日/
const PLAN = /计划|课表|跑量|训练量|安排|(?<![大力尽质])量(?!是)/
const GOAL = /目标/
const RACE = /比赛|马拉松|半马|全马|参赛/
/** Food, shoes and what else can be changed without a plan */
const OTHER =
  /早饭|早餐|午饭|晚饭|吃|喝|燕麦|麦片|鞋|袜|衣|表带|手表|佳明|高驰|昵称|名字|用户名|头像|密码|邮箱|手机号?|体重|身高|心率|生日|性别|时区|字号|字体|深色|夜间|主题|通知|提醒|单位|英里|语言|地图|隐私|账号|帐号|会员|订阅|记录|成绩(?!目标)|教练|呼吸|步频|闹钟|微信|姿势|跑姿|习惯|路线|配速|集合点|跑团|队名|照片|图片|标题|群/

const isPlanned = (text: string) => SESSION.test(text) || PLAN.test(text) || namesTime(text)

// ---- What becomes of it ----

/** 这周比上周多跑了多少 asks for a figure. */
const TELLS_FIGURE = /[跑练骑]了?(多少|几)[次个天公]?|多[跑练]了/
/** Who asks so wants an opinion. */
const OPINION =
  /谁(定|排|做)的|还(要|能)?[跑练去]不[跑练去]|还[跑练]吗|要不要|该不该|需不需要|需要.*吗|会不会|有没有必要|有必要|好不好|影响|为什么|怎么(保持|减|加|跑|练|吃|热身|恢复|选|安排(比较|才|合适))|什么时候(能|可以|该|开始)|能.{0,4}(代替|替代)|合适|更好|有用|值得|正常|怎么(分|带)|是不是(太|该|要)|赛前|的话|跑步机|^别[动改]|各.{0,3}一次|每个?周[一二三四五六日天]|固定|以后都(?!.*[放挪改换]到?周)/

/** 别删周三的, and 别动我的计划 before a question */
const LEAVES_IT = /(别|(?<!要)不要|不用|不许)(再|给我)?(删|动|改|取消|换|拿|挪)/
const ASKS = /[吗呢几]|什么|怎么|多少|多久/

/** What becomes less or more isn't planned. */
const OF_BODY = /公斤|\d斤|减肥|减脂|减重|瘦|长高/

const GO = String.raw`([挪移调推延顺放改换提]|提前|推迟|延后|顺延|往[后前]推?|安排)`
const GOES_TO_TIME = /(改|换|挪|调|放|移)[成到在]?.{0,3}(早上|晚上|下午|中午|上午|傍晚|清晨|早晨|\d+点)/
const WISHES: [asked: RegExp, does: Does][] = [
  [/(每周|一周|周).{0,4}少.{0,2}[一两1]天|少[跑练排]一天/, 'free'],
  [/(以后|每周).{0,16}[放挪改换]到?周[一二三四五六日天]/, 'move'],
  [
    /^(算了|不用了|别改了?|先?不[改换动]了|照旧|不用[改换挪动]了)|(算了|还是).{0,6}(不用|不改|不换|原来|照旧|照原|别[动改])|恢复原(来|样)|[改换]回(来|去|原)|撤销|撤回|还原/,
    'keep',
  ],
  [/(改|(?<!对)调整?|动)(一下|改|动)(?!到|成|时间)|微调/, 'open'],
  [/对调|换过来|(周.|天|号).{0,3}[和跟与、].{0,8}(换一?下|互相?换|倒一?下|换)(?!成|个|到)|换个?位置/, 'swap'],
  [GOES_TO_TIME, 'time'],
  [
    /(早上|上午|中午|下午|晚上|傍晚)(再)?跑(行|可以|可|成|好)|能(不能)?(放在?)?(早上|上午|中午|下午|晚上|傍晚)(再)?[跑练上]/,
    'time',
  ],
  [/换个.{1,5}的/, 'replace'],
  [/配速.{0,8}(放慢|调慢|慢\d+秒)(?!吗)/, 'ease'],
  [/除了.{0,8}(都|全)(没空|没时间|不行|不能|有事|不在|不跑|休息|跑不了)/, 'only'],
  [/(就|只有).{0,3}周.{0,12}(能|可以|有空|有时间)/, 'only'],
  [/(其他|其它|别的|剩下)(的)?(天|日子|时间|时候)?(都|全)?(想)?(休息|歇|不跑)/, 'only'],
  [/(换|改)个?.{0,2}(地方|地点|集合点|场地)/, 'time'],
  [/除了.{0,8}(都|全)(能|可以|行|有空)/, 'free'],
  [/(课表|计划|课程?|安排).{0,4}太[满多重难累紧]|跑不下来|完不成|松一点|缓一?缓|轻松一?[点些]|调轻/, 'ease'],
  [/(课表|计划|课|安排|这周|强度).{0,4}太[轻简容少]/, 'more'],
  [/只(能|有|想)(?!跑\d+公里).{0,8}(周[一二三四五六日天]|[一两二三四五]天)/, 'only'],
  [/(改|换|变|当)成?(休息|歇)/, 'free'],
  [/(改|换|调|挪)[成到在].{0,2}(下?周[一二三四五六日天]|明天|后天|今天|\d+号)/, 'move'],
  [
    /(换|改|变|替换)[成为做到]?(大概|差不多)?\s*(\d+(\.\d+)?\s*公里|\d+\s*组|\d+\s*分钟?|\d+(?=吧|行|可|吗|$))(?!的?(轻松|慢|恢复|有氧|节奏))|(减|砍|缩短?|(?<!多)少[跑做练排安]?|降)[掉到成去短]?\s*(到|成)?.{0,4}(\d|一|两|三|组|公里|点|一半|些)|(?<!最)短一?[点些]|[跑练做]短|短点|只[跑做练]\d+|跑(一半|半程)|跑不了\d|太长了|不想跑(那么|这么)(久|长|远|多)|小时以内|(?<!想)跑\d+(公里)?(行|可以|好不好|吧|算了)|只[跑做练]个?(一|半|两)个?小时/,
    'less',
  ],
  [/(换|改|变|替换)([成为做跑]|个.{0,5}的)|换一?个$/, 'replace'],
  [
    new RegExp(
      `${GO}[到在去]|${GO}.{0,3}(一|两|几|1|2)(天|周|下)|(提前|推迟|延后|顺延|改期|延期|挪|移)|换.{0,3}(一天|时间|日子)|放哪天`,
    ),
    'move',
  ],
  [/(别|(?<![是要该能])不(?![是知太够会能行]))(再|给我|要|用|想)*(安排|排|上)/, 'free'],
  [/(周.|明天|后天|号)(想|打算|准备)[跑练]个?\d+(公里|组)/, 'add'],
  [/(安排|排|加|来).{0,3}(\d+分钟|\d+\s*(组|[×xX*乘])\s*\d{3})/, 'add'],
  [
    /(加|排|来|添|补|安排|多)(上)?(一|1|个|两|几)?(节|堂|次|个|天|场)|跑个?\d+公里.*(排|安排)上?|(加|排|安排)(上|个|点)?(力量|间歇|节奏|长距离|慢跑|恢复|轻松|强度课|有氧|坡)/,
    'add',
  ],
  [
    /(加|提|涨|增)[到成].{0,4}\d|再来点|没练够|不够练|(加|(?<!最)多)[跑练做]?(点|些|一点|几|\d|一|两).{0,3}(公里|(?<!力)量|组|距离|$|[吧吗呗呢行可])|加(点)?(量|强度)|长一?[点些](?!时)|(?<!最)多[跑练]|量.{0,2}(大|高|多)一?[点些]|(重|难|狠)一点/,
    'more',
  ],
  [
    /取消|撤|(?<![分特区])别[跑练去]了?|直接休|删|拿[掉走]|去掉|划掉|清[空掉了]|不要了|(?<!跑|练|去)不[跑练去做]了|不(想|去|打算|准备)[跑练去上]|空出|腾出|请个?假(?!条)|停[掉了一]|跳过|免了|休息(一?[天下]|吧|行吗|可以吗|几天)?[?？]*$|(?<!间)歇(着|一?[天下]|吧|几天)?[?？]*$|(想|要|打算|准备)(休息|歇)(?!多久|几天)|可以不[跑练]|能不[跑练](?!能)|(?<![跑练要能])不[跑练](行|可以|吗|吧|$)/,
    'free',
  ],
  [
    /出差|旅游|旅行|(出去|去)玩|度假|出国|回老家|没空|没时间|有事|加班|跑不了|练不了|去不了|来不了|(?<!能)不能跑|不方便|(周.|天|号)(都)?不行/,
    'free',
  ],
]

const MAKE =
  /(排|做|制定|定个?|生成|安排|给我|写|来|弄|搞)(一?下|一?[个份套]|好|出)?.{0,8}(计划|课表|一周的?课?|第一周|几周|训练表)|训练计划|(重新?|(?<![别不])帮我|(?<![别不])给我)(排|安排)(一?下|吧)?(?!.*(加|挪))|想备战|排(几周|一周)/
/** 周一想跑 10 公里，帮我排上 is one session, no plan. */
const ONE_MORE =
  /(明天|后天|今天|周[一二三四五六日天]).{0,8}(\d+分钟|\d+\s*(组|[×xX*乘])\s*\d)|加.{0,3}[节堂次个]|(排|安排)(上|了)?.{0,2}(一|1|个)[节堂次个]|(周.|明天|后天|号).{0,6}跑个?\d+公里.*(排|安排)上?/
const GOAL_CHANGE = /(改|定|设|存|换|调|提|降)(成|到|为|个|一下|高|低)?|进\s*\d|破|跑进/
const SETS_GOAL = /目标.*(改|定|设|存|换|调|提|降)|(改|定|设|存|换|调).{0,8}目标/

const OFF = /取消|不(想|打算|准备)?(跑|参加|去)|退|弃|改到|改期|延期|推迟|提前|换到|挪/
const OF_DAY = /周[一二三四五六日天]|[明后]天|\d号/

/** 周三的课太难 is about one session, 这周太满 and 帮我减点课 about all of them. */
function lighter(text: string, found: 'ease' | 'less'): Does {
  const isOfSome = SESSION.test(text) || namesTime(text)
  if (found === 'ease') return isOfSome && (OF_DAY.test(text) || /减|少|短/.test(text)) ? 'less' : 'ease'
  const isOfPlan = /[减少][点些]课|课表|计划/.test(text) && !SESSION.test(text.replace(/[点些]课/, ''))
  return isOfPlan && !namesTime(text) ? 'ease' : 'less'
}

/** 换一天 and 短一点 mean the session that is talked of. */
const BARE: readonly Does[] = ['move', 'less', 'more', 'replace']
const LONGEST_BARE = 8

/** 4 月 18 号报了杭州半马，帮我加上 */
const ENTERED = /报了|报上|报名了|中签了?|抽中/
const KEEPS = /(加|记|存|放|写)(上|进|到|下|一下|个|入)|能加/
const RACE_OR_KM = /比赛|马拉松|半马|全马|\d\s*公里/

/** 会不会太激进了 after a wish asks what he thinks of it. */
export const JUDGES =
  /(会不会|是不是|够不够|算不算|靠不靠谱)[^，,。]{1,12}$|够[^，,。]{0,10}[跑练][^，,。]{0,6}[不吗]$/

/** It asks to change something planned; null for all else, whatever word for changing it holds. */
export function changeAsked(text: string): Does | null {
  if (JUDGES.test(text)) return null
  if (ENTERED.test(text) && KEEPS.test(text) && RACE_OR_KM.test(text) && namesTime(text)) return 'enter'
  if (/(比赛|目标).{0,4}(换|改)成?(半马|全马|马拉松|\d+公里)$/.test(text)) return 'race'
  if (GOAL.test(text) && SETS_GOAL.test(text) && GOAL_CHANGE.test(text) && !/怎么定|什么/.test(text))
    return 'goal'
  if (TELLS_FIGURE.test(text)) return null
  const found = WISHES.find(([asked]) => asked.test(text))?.[1]
  if (found === 'keep') return 'keep'
  const isOther = OTHER.test(text) && !SESSION.test(text) && !/课表|计划/.test(text)
  if (LEAVES_IT.test(text)) return isOther || ASKS.test(text) ? null : 'keep'
  if (OPINION.test(text)) return null
  // 配速放慢 10 秒 makes the sessions easier.
  if (found === 'ease' && /配速.*慢/.test(text)) return isPlanned(text) ? 'ease' : null
  if (isOther) return null
  if (RACE.test(text) && !SESSION.test(text) && OFF.test(text)) return 'race'
  if (MAKE.test(text) && found !== 'swap' && !ONE_MORE.test(text)) return 'make'
  if (!found || OF_BODY.test(text)) return null
  const isBare = text.length <= LONGEST_BARE && BARE.includes(found)
  if (!isPlanned(text) && !isBare) return null
  return found === 'ease' || found === 'less' ? lighter(text, found) : found
}
