import { formatClockDuration } from '../../src/training/format.ts'
import { forecastOver } from '../figures/ability.ts'
import type { Glance } from '../figures/glance.ts'
import { hopeNamed } from '../figures/race-times.ts'
import { changedBy, hoped, nextRace } from '../figures/races.ts'
import { paceText, shortNumber, spaced } from '../figures/words.ts'
import type { Conversation } from './conversation.ts'
import { plain } from './reading/plain.ts'
import { scriptWithId } from './scripts.ts'
import { isRun } from '../runs/activity.ts'
import { effortsOver } from '../runs/efforts.ts'
import { distanceText } from './told/amounts.ts'
import { daysMeant, gainsIn, onceHealed } from './told/prospects.ts'
import { ownRecords } from './told/runs.ts'

/** What is asked about a time that was just aimed at or forecast: its pace, what is missing, when to pass where */

interface Aim {
  glance: Glance
  question: string
  km: number
  /** Seconds that are aimed at, if any are, and what the best run of late says */
  wanted: number | null
  able: number | null
  /** The question that named the distance, which may name a time ahead: 四周后 */
  from: string
  /** It asks when to pass somewhere. */
  passes: boolean
  /** The time was said in this talk, and not only kept as the race's goal. */
  isSaid: boolean
}

type Teller = (aim: Aim) => string[] | null

// ---- What is talked of ----

const AIMS = ['now-able', 'goal-how-high', 'own-goal', 'goal-lower', 'goal-over']
/** They say how a race is paced. */
export const OF_PACING = [
  'pace-for-race',
  'pace-sum',
  'race-half',
  'race-marathon',
  'negative-split',
  'race-beginning',
]
const isOfRaces = (topic: string) => OF_PACING.includes(topic) || scriptWithId(topic).matter === 'race'
const isOfAims = (topic: string) => AIMS.includes(topic) || scriptWithId(topic).does === 'goal'

/** 半程 and 30 公里处 are places on the way. */
const PASSES = /半程|[过处]|时候|前\s*\d+公里/
/** 我想跑 1 小时 22，前 5 公里多少 names a place and a time for the whole. */
const WISHES = /(?:想|目标|打算)[^，,]*\d/
const PLACES = /前?\s*\d+(?:\.\d+)?公里处?|半程/g

const ONLY_DISTANCE = /^那?(半马|全马|马拉松|\d+(\.\d+)?公里)呢?[？?]*$/

const TURNS_KEPT = 6
/** The distance and the time that were named last; each may have been named by itself. */
function aimTalkedOf({ messages }: Conversation, glance: Glance): Aim | null {
  const said = messages.flatMap(({ role, content }) => (role === 'USER' && content ? plain(content) : []))
  const race = nextRace(glance)
  const ofRace = race && { km: race.km, wanted: race.wanted || null, from: '' }
  let aim: Pick<Aim, 'km' | 'wanted' | 'from'> | null = null
  let passes = false
  for (const question of [...said.slice(-TURNS_KEPT), glance.question]) {
    // 15 公里呢, after 半程几分过, is a place on the way, too.
    passes = PASSES.test(question) || (passes && ONLY_DISTANCE.test(question))
    if (passes) {
      const whole: ReturnType<typeof aimNamed> = WISHES.test(question)
        ? aimNamed(question.replaceAll(PLACES, ''), aim ?? ofRace, glance)
        : null
      if (whole?.wanted) aim = whole
      continue
    }
    // 目标放宽 10 分钟 is in the race's goal by now.
    if (changedBy(question) && ofRace) aim = ofRace
    else aim = aimNamed(question, aim, glance) ?? aim
    // 我离半马目标差多少 is of the goal that stands in the calendar.
    // So is the pace for it.
    const isOfGoal = question.includes('目标') || /配速|跑多快/.test(question)
    const isItsGoal = ofRace && aim && !aim.wanted && isOfGoal
    if (isItsGoal && Math.abs(aim!.km - ofRace.km) < 0.2) aim = ofRace
  }
  const known = aim ?? ofRace
  return (
    known && {
      glance,
      question: glance.question,
      ...known,
      passes,
      isSaid: known !== ofRace && known.wanted !== null,
      able: forecastOver(glance, known.km),
    }
  )
}

function aimNamed(question: string, before: Pick<Aim, 'km' | 'from'> | null, glance: Glance) {
  const km = kmNamed(question)
  const isWhole = km !== null || !before
  const whole = isWhole ? question : `${distanceText(before.km)}${question}`
  const hope = hopeNamed(whole)?.seconds ? hoped({ ...glance, question: whole }) : null
  if (hope) return { km: hope.km, wanted: hope.wanted, from: isWhole ? question : before.from }
  return km === null ? null : { km, wanted: null, from: question }
}

const RACE_NAMED = /半马|全马|马拉松|(?<!\d)(?:5|10)公里/
const kmNamed = (question: string) => {
  const [name] = RACE_NAMED.exec(question.replaceAll(/\s/g, '')) ?? []
  return name ? ({ 半马: 21.0975, '5公里': 5, '10公里': 10 }[name] ?? 42.195) : null
}

// ---- What is told of it ----

const clock = (seconds: number) =>
  seconds < 60 ? `${Math.round(seconds)} 秒` : formatClockDuration(Math.round(seconds))
/** Nobody runs into three hours a second a kilometre too slow. */
const paceOf = ({ km }: Aim, seconds: number) => Math.floor(seconds / km)

const paceTold: Teller = (aim) => {
  const { wanted, able, km, glance } = aim
  const seconds = wanted ?? able
  if (!seconds) return null
  return [
    `${paceText(paceOf(aim, seconds))}，${distanceText(km)} ${clock(seconds)} 就是这个配速。`,
    ...(wanted ? ['头三公里每公里慢三五秒，之后守着它。'] : onceHealed(glance)),
  ]
}

const fasterTold: Teller = (aim) => {
  const { wanted, able, glance } = aim
  if (!wanted || !able) return null
  const [now, then] = [paceOf(aim, able), paceOf(aim, wanted)]
  if (now === then && able > wanted)
    return [`每公里快不到 1 秒，守住 ${paceText(then)}。`, ...onceHealed(glance)]
  return now > then
    ? [`每公里快 ${now - then} 秒，从 ${paceText(now)}到 ${paceText(then)}。`, ...onceHealed(glance)]
    : [`不用再快，它只要 ${paceText(then)}，按最近的成绩你能跑 ${paceText(now)}。`, ...onceHealed(glance)]
}

const gapTold: Teller = ({ wanted, able, glance }) => {
  if (!wanted || !able) return null
  const by = clock(Math.abs(able - wanted))
  return able > wanted
    ? [
        `还差 ${by}：${clock(wanted)} 比你现在能跑的 ${clock(able)} 快。`,
        '差的是速度：一周一堂阈值跑，长跑最后几公里跑比赛配速。',
        ...onceHealed(glance),
      ]
    : [`不差，按最近的成绩能跑 ${clock(able)}，比 ${clock(wanted)} 还快 ${by}。`, ...onceHealed(glance)]
}

/** 比现在快多少 */
const besideTold: Teller = ({ wanted, able, glance }) =>
  wanted && able
    ? [
        `比你现在能跑的 ${clock(able)} ${wanted < able ? '快' : '慢'} ${clock(Math.abs(able - wanted))}。`,
        ...onceHealed(glance),
      ]
    : null

/** 跟我PB差多少 */
const bestTold: Teller = ({ able, km, glance }) => {
  const runs = ownRecords(glance).activities.filter(isRun)
  const efforts = effortsOver(runs, Math.round(km * 1000 - 0.5))
  if (!able || !efforts.length) return null
  const best = Math.min(...efforts.map(({ elapsedSeconds }) => elapsedSeconds))
  return [
    `${able > best ? '慢' : '快'} ${clock(Math.abs(able - best))}：${distanceText(km)}最好 ${clock(best)}，现在能跑 ${clock(able)}。`,
    ...onceHealed(glance),
  ]
}

const ableTold: Teller = ({ able, km, glance }) =>
  able ? [`${distanceText(km)}能跑 ${clock(able)}，按最近的成绩算的。`, ...onceHealed(glance)] : null

/** 那跑多少合适 */
const fittingTold: Teller = ({ able, km, glance }) =>
  able ? [`${distanceText(km)}就定 ${clock(able)}，状态好，最后四分之一再加。`, ...onceHealed(glance)] : null

/** What is left of a forecast for hard weather and bad days */
const SAFE = 1.03
/** So close to what may be run it hangs on the day. */
const NARROW = 0.003

const reachTold: Teller = ({ wanted, able, glance, from, question }) => {
  if (!wanted || !able) return null
  const healed = onceHealed(glance)
  if (able <= wanted)
    return [
      `${healed.length ? '够得着，先把伤养好' : '够得着'}，按最近的成绩能跑 ${clock(able)}。`,
      ...(wanted > able * SAFE ? ['到时候还能往快里调。'] : ['余量不多，前半程别抢。']),
    ]
  // 一个月能补上吗 names its own.
  const [days, when] = daysMeant({
    ...glance,
    question: /[月周年]|[春夏秋冬]天/.test(question) ? question : from,
  })
  const [, most] = gainsIn(glance, able, days)
  const left = able - wanted
  if (left < able * NARROW) return [`刚好在边上，只差 ${clock(left)}，看当天的天气和状态。`, ...healed]
  return [
    left > most
      ? `多半来不及，还差 ${clock(left)}，到${when}顺利也就快 ${clock(most)}。`
      : `有机会，还差 ${clock(left)}，到${when}练得顺能快 ${clock(most)}。`,
    healed.length ? '这还得伤先好，眼下只慢跑。' : '到时候按最近的成绩定，差得多就留到下一场。',
  ]
}

const cautionTold: Teller = ({ wanted, able, glance }) => {
  if (!wanted || !able) return null
  const beside = `按最近的成绩能跑 ${clock(able)}`
  if (wanted > able * SAFE)
    return [`保守，${beside}，它慢了 ${clock(wanted - able)}。`, ...onceHealed(glance)]
  return [`${wanted < able ? '不保守，还有点高' : '不保守，正合适'}，${beside}。`, ...onceHealed(glance)]
}

/** 会不会太高 */
const boldTold: Teller = ({ wanted, able, glance }) => {
  if (!wanted || !able) return null
  const beside = `按最近的成绩能跑 ${clock(able)}`
  return [
    wanted < able ? `有点高，${beside}，还差 ${clock(able - wanted)}。` : `不高，${beside}。`,
    ...onceHealed(glance),
  ]
}

/** Without a result of late only the pace that it asks for is known. */
const NEEDS_RESULT: readonly Teller[] = [fasterTold, gapTold, besideTold, reachTold, cautionTold, boldTold]
const withoutResult = (aim: Aim, wanted: number): string[] => [
  `说不准，你还没有全力跑过的成绩；${clock(wanted)} 要跑到 ${paceText(paceOf(aim, wanted))}。`,
  '先练到能连着慢跑半小时，再测一次 5 公里。',
]

const eachFiveTold: Teller = ({ wanted, able, km }) => {
  const seconds = wanted ?? able
  return seconds && km > 5
    ? [`每 5 公里 ${clock((seconds / km) * 5)}，匀着跑算的。`, '头一个 5 公里慢 15 秒。']
    : null
}

const passTold: Teller = ({ question, wanted, able, km }) => {
  const [, named] = /(\d+(?:\.\d+)?)\s*公里/.exec(question) ?? []
  const at = named ? Number(named) : km / 2
  const seconds = wanted ?? able
  return seconds && at < km
    ? [
        `${named ? `${shortNumber(at)} 公里` : '半程'} ${clock((seconds / km) * at)} 过，按 ${clock(seconds)} 匀着跑算的。`,
      ]
    : null
}

/** 那半马呢, 15 公里呢 */
const otherTold: Teller = (aim) => (aim.passes ? passTold(aim) : ableTold(aim))

/** 那平时长距离也跑这个配速吗 */
const trainingTold = () => [
  '不，平时的长跑比它每公里慢 40 到 60 秒，慢到能整句说话。',
  '比赛配速只放在长跑最后几公里，身上有疼的地方就先不跑。',
]

/** The first that is asked for answers. */
const ASKED: readonly (readonly [asked: RegExp, tell: Teller])[] = [
  [ONLY_DISTANCE, otherTold],
  [/^那?[\d:：]+(分钟?|小时)?(行不行?|行吗|可以吗|呢)$/, reachTold],
  [/(平时|长距离|长跑|慢跑|轻松跑|训练).{0,8}(配速|速度|这么快|这样跑)/, trainingTold],
  [/每(5|五)公里/, eachFiveTold],
  [/(半程|\d公里).{0,8}(多少|几分|多久|几点)|(半程|\d公里).{0,3}过/, passTold],
  [
    /(每|一)公里.{0,4}(([快慢差]|提[高速]?)(多少|几)|(?<!几分)几秒)|[快慢差]几秒|快多少秒|^那?(每|一)公里呢$/,
    fasterTold,
  ],
  [/配速|均速|均配|^那?平均|(每|一)公里.{0,6}(多少|几|多快)|^(那|这样)?(得|要|该)?跑多快/, paceTold],
  // 那秋天的比赛有戏吗
  [
    /^那?(等?到)?(明年|后年)?([春夏秋冬]天|年底|下半年|\d+月份?)的?(比赛|[半全]马)?(呢|能?行[吗不]|可以吗)/,
    reachTold,
  ],
  [/保守|太[慢低松]|低了/, cautionTold],
  [/太[高快难猛狠]|激进|冒[进险]/, boldTold],
  [
    /来得及|够[得不]着|有戏|现实吗|(能|可以)跑[得到进]+[吗不]|跑得到|做得到|有(希望|机会|可能|戏)[吗不没]|(补|追|赶|练)得?上[吗不来]|靠谱|保险|稳[吗不]|够呛|悬/,
    reachTold,
  ],
  [/(比|跟)(我)?现在.{0,6}(快|慢|差|高|低)(多少|几)/, besideTold],
  [/^[那我]*(离|比|跟|和)我?的?(最[好快佳](成绩)?|pb)(还|[快慢差])+了?(多少|几)/i, bestTold],
  [/差(在)?(哪|多少|多远|几分|什么)/, gapTold],
  [/^(那|我)*(该|应该|到底)?(跑|定)(到|在)?(多少|几)(分|比较|才)?(合适|好|稳)$/, fittingTold],
  [/^(那|我)*现在(能|可以|大概)+跑(多少|几|到?多快)/, ableTold],
  [
    /^(那|我|要是|如果|想|能)*([破进跑定]|改成).{0,2}(\d+.*[呢吗不]|[\d一二三四五]+(分钟?|小时)?)$/,
    reachTold,
  ],
]

/** 太快了，改成 325 wants another one. */
const CHANGES = /改(?:成|到|为)?(?=[\d一二三四])|改成|换成|还是|改到/
const LONGEST = 18

/** Null where nobody asks about it */
export function askedOfAim(conversation: Conversation, glance: Glance): string[] | null {
  const text = glance.question.replaceAll(/[\s？?，,。]/g, '')
  const { topic } = conversation
  if (
    !topic ||
    text.length > LONGEST ||
    (CHANGES.test(text) && !/[呢吗不]$|(.)不\1$/.test(text)) ||
    !(isOfAims(topic) || isOfRaces(topic))
  )
    return null
  const tell = ASKED.find(([asked]) => asked.test(text))?.[1]
  const aim = tell && aimTalkedOf(conversation, glance)
  // Of a race's pace only the times on the way are reckoned, and what a time asks for that was said.
  const isReckoned = aim?.passes ? OF_PACING.includes(topic) : aim?.isSaid && tell === paceTold
  if (!aim || (!isOfAims(topic) && !isReckoned)) return null
  const say =
    aim.wanted && !aim.able && NEEDS_RESULT.includes(tell) ? withoutResult(aim, aim.wanted) : tell(aim)
  return say?.map(spaced) ?? null
}
