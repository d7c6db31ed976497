import type { Glance } from '../figures/glance.ts'
import texts from './data/suited.json'
import { situations } from './figures.ts'
import { stopInWords } from './own-day.ts'
import { hasSlept, isTooSore, painTold } from './reading/body.ts'
import { isUrgent, type Script } from './scripts.ts'

/** The same advice, as far as this runner may follow it: not at all, with something sore, or hardly having run yet */

const STEP = /\[做：[^\]]*\][^。]*。?/g

/** What is run hard, beside 慢跑 */
const HARD =
  /冲刺|加速跑|间歇|缓坡|坡跑|上坡快跑|全力|快跑|节奏跑|快段|\d ?[次组个] ?(\d+ ?到 ?)?\d+ ?(米|分钟快)|跳箱|跳绳/

// ---- Who mustn't run at all ----

/** 出门慢跑 20 分钟, 可以慢跑 */
const SENDS_RUNNING =
  /(?<=可以|(?<!等)能|[就先去只]|(?<!(不疼|没事|没感觉|好)了?，)再|出门)慢跑(平时的一半)?(?!鞋)|慢跑(?=\s*(半小时|\d+ ?(到 ?\d+ ?)?分钟|[一二三四]?十分钟))/g
/** What they would do with their legs */
const LOADS_LEGS = /(?<![不别])跑(?![完前鞋团友姿量])|蹲|提踵|弓步|跳/

/** 十层一趟，爬 5 趟 */
const CLIMBS = /(?<![别不])爬( ?\d|一趟)|\d+ 层|只上不下/

/** 跑着疼不过 3 分就行, 能跑，慢跑不伤眼睛 */
const LETS_RUN =
  /跑着疼?不[疼过]|疼不过 3 分|(?<![不才])(能|可以)跑|照常?跑|接着跑|试着跑|隔天跑|周跑(?!量|了|得)/

/** 疼不过 3 分地动着 and 像静脉曲张，能慢跑 say something else first. */
const SAYS_MORE = /^(?!可以|[行能去对会照跟]|那就)[^跑，。；]+(?=[，。；])/

/** 就跑一公里呢, but not 跑完第二天有点酸 */
const ASKS_TO_RUN = /跑(?!完|后)|公里/

/** 可以，看你自己舒不舒服, to whoever asks whether to run */
const SAYS_YES = /^(可以|能|行|照跑)(?!.{0,4}[走骑游])/

/** 等伤处不疼了就练 */
const ONCE_WELL = /^等.{0,8}(不疼|好)了/

/** 行，跑到一半就收, 能，跟慢组, 行，下周那堂照常点「加入计划」 */
const GOES_ALONG =
  /^(可以|[行能去对会])(?!.{0,4}[走骑游]).*(慢慢?跑|折返|慢组|跑一半|跑到|少跑|加入计划)|^跟.*组|^连着.*往上走/
/** 每周多跑一次慢的, to whoever would climb in a list or outrun a mate */
const TRAINS_ON = /^(每周(多跑|一堂)|照约好的跑)/
/** What a captain hears of the others isn't for his own legs. */
const isOfOthers = ({ matter, tells }: Script) => matter === 'lead' || tells?.startsWith('mate') === true

/** They walk, and what loads the legs waits; of an ailment's advice the rest holds for them, too. */
export function walking(
  say: readonly string[],
  is: { ofBody?: boolean; training?: boolean; asked?: boolean } = {},
): string[] {
  const [first, ...rest] = say
    .map((text) =>
      text.startsWith('|')
        ? text
        : text
            .replaceAll(SENDS_RUNNING, '慢走')
            .replaceAll(STEP, (step) => (LOADS_LEGS.test(step) || HARD.test(step) ? '' : step)),
    )
    .filter(Boolean)
  if (!first) return [...say]
  if (first.includes('停练')) return [first, ...rest]
  if (LETS_RUN.test(say[0]!) || (is.asked && SAYS_YES.test(first))) return [first + texts.notNow, ...rest]
  const isOther = is.training || (!is.ofBody && [first, ...rest].join() !== say.join())
  return isOther ? [first, ...rest, texts.stopped] : [first, ...rest]
}

// ---- Who mustn't run, and will ----

const SIGNS_UP =
  /报(个|上|了|过)?名|报(上|了|个)|(点|想|要|我)(了|个|也|会)?(参加|加入)|算我一个|接龙|我(也|要|想|会)?(去|来)(?=.{0,6}(团|队|课|约跑))/
const RUNS_WITH =
  /(?<!比.*)(跟|和|同|与|约|叫|找|陪|随)(着)?[^，。\s]{1,8}?(一起|一块儿?|去|来|慢慢?|早上|晚上)*跑(?!鞋|友|量|团的?(群|人|事)|得|了)/
const HAS_RUN =
  /(?<![没不能想该要敢]|没有|可以)(跑|练)(了|完|过)(?!多少|几|多久|多远|吗|没|就好)(?=.{0,12}(\d|[一两二三四五六七八九十半]|步|会儿|圈|下|趟))|(今天|昨天|今早|早上|刚才?|偷偷|忍不住).{0,6}(?<!没|没有|能|可以)(去)?跑(了|完|过)(?!吗|没)/
const CANCELS = /取消|退(掉|了|出|名|赛)|不(去|报|参加|跑)|撤|请假|别(报|去)|怎么说|谁|几个人|多少人/
const LONG_SINCE = /去年|前年|以前|之前|上个?月|上上?周|受伤前|[年月]前|停练前|那会儿?|历史|最(快|长|远|好)/
const HEARD = /停练|不跑|别跑|不能跑|别下场|别去|别报|先歇/
const ASKS_PAST = /多少|几(公里|次|天)|多久|多快|怎么样|第几|排名|为什么|配速|心率多/

const ASKS = /[吗呢么？?]|怎么|什么|要不要|该/
const ASKS_WHETHER = /(可以|[行能成])(吗|么|不)|([行能])不\3|没事吧/
const OF_RACE = /马(?!上|路)|比赛|赛事/

/** 我报了周三的团课, 元旦想跟大家跑 5 公里, 今天偷偷跑了 2 公里: they hear it whatever else is answered. */
function heardBeside(
  say: readonly string[],
  { id, matter }: Script,
  text: string,
  isOfOther = false,
): string[] | null {
  if (id === 'ran-while-stopped' || say.some((one) => HEARD.test(one)) || CANCELS.test(text)) return null
  const [first = '', ...rest] = say
  if (!isOfOther && HAS_RUN.test(text) && !LONG_SINCE.test(text) && !ASKS_PAST.test(text))
    return id === 'log-activity' || ASKS.test(text) ? [first, texts.hasRun, ...rest] : [...texts.onlyTellsRun]
  if (!SIGNS_UP.test(text) && !RUNS_WITH.test(text)) return null
  const isOfTeam = matter === 'team-session' || /^(team|mate)-/.test(id)
  const isOfGoing = ASKS_WHETHER.test(text) || !ASKS.test(text)
  return isOfTeam || (isOfGoing && !OF_RACE.test(text))
    ? [texts.notWithOthers, texts.onlyHelping]
    : [first, texts.notNowAlone, ...rest]
}

/** 明天想跟周遥一起跑 speaks of a mate, and of one's own legs, too. */
export const besideMate = (say: readonly string[], script: Script, glance: Glance): readonly string[] =>
  (situations.stopped!(glance) && RUNS_WITH.test(glance.spoken)
    ? heardBeside(say, script, glance.spoken, true)
    : null) ?? say

// ---- Who is sore ----

/** What is for these days can't be put off until an injury has healed. */
const SOON = /明天|这周|本周|下周|周末/

function putOff(text: string): string {
  if (!text.includes('[做：')) return text
  return text.startsWith('[做：') && !SOON.test(text) ? texts.later + text : texts.instead
}

// ---- Who hardly runs yet ----

const TOO_LONG = /(每次|(?:慢慢?)?跑) ?(?:3[1-9]|[4-9]\d) ?分钟/g
const shorter = (text: string) =>
  text.replaceAll(TOO_LONG, (_, lead: string) => (lead === '每次' ? lead : '') + texts.firstRuns)

function forBeginner([first = '', ...rest]: readonly string[], isTraining: boolean): string[] {
  const steps = rest.map((text) =>
    text.replaceAll(STEP, (step) => (HARD.test(step) ? texts.notYet : shorter(step))),
  )
  const isTooHard = isTraining && HARD.test(first) && !steps.includes(texts.notYet)
  return [/每次/.test(first) ? shorter(first) : first, ...(isTooHard ? [texts.notYet] : []), ...steps]
}

// ---- What was said in this talk ----

/** 半小时慢跑，四五公里; neither 退烧满两天再慢跑 nor 今天不跑 */
const SENDS_OUT = /没看到不能练|轻松跑|慢跑(?!鞋|同样)|跑(一半|[短慢]|半小时| ?\d)|照(常|原来|计划)?跑|接着跑/
const HOLDS =
  /[不别]跑|先[别不]|不(行|上|能(?!练的理由))|别(?!喝)|歇|停|满[两三]天|[再才](从|能|可以)?慢?跑|等/
const OF_RUNNING = /跑(?!鞋|团|友|姿|步机)|间歇|长距离|强度|节奏|训练|上课|[的堂]课|比赛|[半全]马/
const SPARES = /骑|游|走|椭圆|上身|上肢|核心|拉伸|瑜伽/
const OTHER_DAY = /[明后]天|明[早晚]|周[一二三四五六日天末]|下次|以后|下个?月/

/** 回来第一周跑多少, 第二周呢 ask how it will be once they may run again. */
const ONCE_BACK = /(回来|好了?|恢复)(以?后|之后|那|的?第一|的?头|先)|第[二三四]周|重新开始/

/** Whether this would have somebody run who asks for it */
const sendsOut = (first: string, question: string): boolean =>
  !HOLDS.test(first) &&
  !SPARES.test(question) &&
  (SENDS_OUT.test(first) || LETS_RUN.test(first) || (OF_RUNNING.test(question) && SAYS_YES.test(first)))

type Held = keyof typeof texts.held
/** What he said of it before still holds: 那跑 5 公里呢 after a night without sleep, 周末长距离呢 after 疼 4 分. */
function heldBy({ spoken, complaint }: Glance): Held | null {
  if (isTooSore(painTold(spoken))) return 'sore'
  if (!complaint) return null
  if (complaint.hasFever) return 'fever'
  if (complaint.failsHop) return 'hop'
  if (isTooSore(complaint.score)) return 'sore'
  const isOver = OTHER_DAY.test(spoken) || (complaint.night === 'sleepless' && hasSlept(spoken))
  return isOver ? null : complaint.night
}

/** These leave something to be run on a day. */
const DRAFTS_RUN: readonly (string | undefined)[] = ['replace', 'move', 'swap', 'add', 'less', 'time']

function heldBack(say: readonly string[], { does, tells }: Script, glance: Glance): readonly string[] | null {
  const held = heldBy(glance)
  const [first = '', ...rest] = say
  if (!held) return null
  // Only a draft names its session.
  if (does)
    return DRAFTS_RUN.includes(does) && first.includes('{') ? [first, texts.unless[held], ...rest] : null
  if (sendsOut(first, glance.spoken)) return texts.held[held]
  // 明天是有氧跑 is no leave to run it.
  const isOfPlan = tells === 'planned' && first.includes('×')
  return isOfPlan && !HOLDS.test(first) ? [first, texts.unless[held]] : null
}

// ---- All of it ----

interface Told {
  script: Script
  /** What is written for somebody who is hurt asks nothing of them. */
  isForStopped: boolean
  isForHurt: boolean
  /** What holds them back was said already: with the advice of which this is a side, or of the runner's own day. */
  isKnown: boolean
}

const NAMES_TRAINING = /长距离|长跑|间歇|强度|节奏/

function whileSore(
  say: readonly string[],
  { strains }: Script,
  { question }: Glance,
  isTraining: boolean,
): string[] {
  if (strains) return say.map(putOff)
  const [first = '', ...rest] = say
  const isHard = (text: string) => (text.match(STEP) ?? []).some((step) => HARD.test(step))
  if (isTraining && (HARD.test(first) || say.some(isHard)))
    return [first, texts.waits, ...rest.filter((text) => !isHard(text))]
  return isTraining && NAMES_TRAINING.test(question) ? [...say, texts.beside] : [...say]
}

/** 来例假能跑吗, but not 跑前能喝咖啡吗 */
const asksWhetherToRun = ({ question }: Glance) => /(能|可以)(不能)?(去|慢|继续)?跑步?[吗么不]/.test(question)

export function suited(say: readonly string[], told: Told, glance: Glance): string[] {
  const { script, isForStopped, isForHurt, isKnown } = told
  // Who is on the way to a doctor hears of nothing else.
  if (isUrgent(script) || script.stopsAll) return [...say]
  if (glance.complaint?.isIll && say.some((text) => text.includes('集合'))) return [texts.notWhileIll, ...say]
  const held = heldBack(say, script, glance)
  if (held) return [...held]
  const isTraining = script.trains === true && !script.does && !script.isOfBody && !isKnown
  const beside = situations.stopped!(glance) ? heardBeside(say, script, glance.spoken) : null
  if (beside) return beside
  if (situations.stopped!(glance) && !isForStopped) {
    const [first = ''] = say
    const isOfTeam = script.matter === 'team-session'
    if (
      isKnown &&
      ((TRAINS_ON.test(first) && script.matter !== 'lead') || (GOES_ALONG.test(first) && !isOfOthers(script)))
    )
      return [stopInWords(glance), isOfTeam ? texts.onlyHelping : texts.onlyWalking]
    const isSent = LETS_RUN.test(first) || (!isOfOthers(script) && sendsOut(first, glance.spoken))
    const isBeside = SAYS_MORE.test(first) && !ASKS_TO_RUN.test(glance.spoken)
    if (isKnown && isSent && ONCE_BACK.test(glance.spoken)) return [first + texts.notNow, ...say.slice(1)]
    if (isKnown && isSent && !isBeside) return [stopInWords(glance), texts.onlyWalking]
    if (isKnown && CLIMBS.test(first)) return [texts.onlyStairs]
    if (isKnown && /深蹲|提踵|弓步|跳绳/.test(first) && !ONCE_WELL.test(first)) return [texts.onlyUpper]
    if (isKnown && first.includes('集合')) return [first + texts.onlyWatching, ...say.slice(1)]
    return walking(say, {
      ofBody: script.isOfBody,
      training: isTraining,
      asked: !isKnown && asksWhetherToRun(glance),
    })
  }
  if (situations.injured!(glance) && !isForHurt) return whileSore(say, script, glance, isTraining)
  return situations.new!(glance) ? forBeginner(say, isTraining) : [...say]
}
