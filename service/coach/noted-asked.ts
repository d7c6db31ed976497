/*
 * Answers short follow-up questions about the last thing a tool drafted or saved in a
 * conversation, and turns short corrections of an injury into new text and a new card. A table
 * keyed by tool name turns the stored JSON of that tool into ready sentences, and the question is
 * matched against patterns to pick one of them. The injury functions instead return a script with
 * its answer, or a fuller sentence to go on with in place of the few words typed. Null from any of
 * them means the words were about something else. One piece of shared state is written:
 * mendedInjury replaces `conversation.asked`, so that a later correction builds on the earlier
 * one.
 */
import { daysBetween, type DateKey } from '../../src/lib/time.ts'
import { parseClockTime } from '../../src/training/ability/estimate.ts'
import { formatClockDuration } from '../../src/training/format.ts'
import { injuryStatusLabel } from '../../src/training/body/injury.ts'
import type { InjuryStatus } from '../../src/lib/api/injuries.ts'
import type { LoggedExercise } from '../../src/lib/api/strength.ts'
import { isSamePlace } from '../body/injuries.ts'
import { openInjuries } from '../figures/body.ts'
import { daysNamed } from '../figures/question.ts'
import type { Glance } from '../figures/glance.ts'
import { dateText, dayText, paceText, shortNumber, spaced } from '../figures/words.ts'
import { lastAnswer, type Conversation } from './conversation.ts'
import { asking, type Read } from './going-on.ts'
import { courseOf, NAMED, placeNamed, scoreTold } from './reading/body.ts'
import hurtTexts from './data/after-hurt.json'
import { MENDS } from './record-cards.ts'
import { questionsIn } from './choosing.ts'
import { situations } from './figures.ts'
import { isAilment, scriptWithId } from './scripts.ts'

/** What is asked about something that he has just written down: which day stands there, how many points, can it go */

/** What stands there, each said by itself */
type Facts = Partial<Record<keyof typeof ASKED, string>>

/** How one asks for each, whatever was written down */
const ASKED = {
  pace: /配速|时速|均速|均配|^那?平均|(每|一)公里.{0,4}(多少|几)|^(那|这样)?(算下来)?(跑得?)?多快/,
  score: /(记|写)的是?\d+分[吗吧]|几分(?!钟)|多少分(?!钟)|几级/,
  side: /[左右].{0,2}还是|(左|右)(边|腿|脚|膝盖?)[吗吧么]$|哪(条|只|边|侧|个)?(腿|脚|膝盖?|边|侧)|左边?(还是|右)|哪里|什么(位置|部位)/,
  since:
    /(什么时候|哪天|几号|从哪天|何时)(开始|算|起|疼|伤)|从(哪天|几号|什么时候)|哪天$|(开始|起).{0,3}(哪天|几号)/,
  status: /状态|停练|减量|停跑|照常/,
  weight: /多重|重量|多少(公斤|斤|kg)|几公斤/,
  sets: /几组|多少组|几[个次下]|组数|哪些动作|什么动作/,
  km: /(多少|几)(公里|米)|多远|距离|^(那|这样)?公里数/,
  time: /多久|多长(时间)?|(多少|几)分钟?|用时|时长|^(那)?时间[呢是]?/,
  day: /几号|哪一?天|日期|周几|什么时候(?!.{0,3}[能可恢好])|(今天|昨天|前天)(?=[的吧吗还对是，,\s？?]|$)/,
  former: /(原来|之前|以前|原先)(的|那个)?(目标)?(是|慢|快|差|定)?[的了]?(多少|几)/,
  heart: /心率|步频|爬升/,
  all: /^现在呢$|(记|写|填|存)(的|了|成|着)?(我)?(是)?(什么|多少|哪些)|^(现在|改成|改完)(是|成)?(什么|多少)/,
} as const

interface Noted {
  /** The script that writes it down, and whether another may have */
  isOf: (topic: string) => boolean
  /**
   * The first parameter is `never` so that functions taking quite different results all fit this
   * one signature. The compiler therefore can't check that a tool's stored JSON has the shape its
   * function reads; the two must be kept in step by hand.
   */
  facts: (result: never, glance: Glance) => Facts
  /** Whether it can still be changed or go, and where it stands */
  undo: string[]
  where: string[]
  /** 记上了吗 */
  kept: string[]
}

/**
 * Shared by runs and strength work, as both count only after a button is pressed. The 才算 in `kept`
 * is more than wording: askedOfNoted looks for it to know that a draft can simply be left alone.
 */
const IN_RECORDS = {
  undo: [
    '没点「记入」就不作数，要改就说对的那个数。',
    '记进去了，在「训练」的「记录」里打开它，右上角的菜单能改能删。',
  ],
  where: ['点了「记入」，它就在「训练」的「记录」里。'],
  kept: ['草稿写好了，你点了「记入」才算记上。'],
}

interface RunDrafted {
  items: {
    date: DateKey
    label: string
    activityType: string
    distanceKm: number | null
    durationSeconds: number | null
    note: string | null
  }[]
}

/** Riders speak of speed, swimmers of a hundred metres. */
const SPEEDS: Record<string, ((secondsPerKm: number) => string) | undefined> = {
  // Pace comes in as seconds per kilometre, so 120 gives 3600 / 120 = 30 km an hour.
  RIDE: (pace) => `时速 ${shortNumber(3600 / pace)} 公里`,
  // A hundred metres is a tenth of a kilometre: 1200 seconds per km become 120 per 100 m.
  SWIM: (pace) => `每 100 米 ${formatClockDuration(Math.round(pace / 10))}`,
}

function factsOfRun({ items }: RunDrafted): Facts {
  // The last item is the one talked of; the list must not be empty, or this throws.
  const { date, label, activityType, distanceKm: km, durationSeconds: seconds, note } = items.at(-1)!
  const speedText = SPEEDS[activityType] ?? paceText
  // Missing or zero values stay falsy here, which drops them from `amount`. Without a duration the
  // `time` key is left out below altogether, so the lookup passes over it, whereas a missing
  // distance gets a sentence that asks for it.
  const [way, time] = [km && `${shortNumber(km)} 公里`, seconds && formatClockDuration(seconds)]
  const amount = [way, time].filter(Boolean).join('，')
  return {
    day: `${dateText(date)}。`,
    heart: note ? `${note}，写在备注里。` : '没写，没有手表的记录，这一项就空着。',
    km: way ? `${way}。` : '没写公里数，说个数我写上。',
    ...(time && { time: `${time}。` }),
    pace:
      km && seconds
        ? `${speedText(seconds / km)}，${way}用时 ${time}。`
        : `${way ? '用时' : '公里数'}还没写，说一声就算得出来。`,
    all: `${dateText(date)}，${label} ${amount}。`,
  }
}

interface StrengthDrafted {
  items: { strengthSession: { date: DateKey; durationMin: number; exercises: LoggedExercise[] } }[]
}

function factsOfStrength({ items }: StrengthDrafted): Facts {
  const { date, durationMin, exercises } = items.at(-1)!.strengthSession
  const inWords = exercises.map(({ name, sets }) => {
    // The first set speaks for all of them: 10, 8 and 6 reps are read out as 3 组 10 次. Missing or
    // zero reps and weight are left unsaid.
    const [first] = sets
    const reps = first?.reps ? ` ${first.reps} 次` : ''
    return `${name} ${sets.length} 组${reps}${first?.weightKg ? ` ${first.weightKg} 公斤` : ''}`
  })
  const weights = exercises.flatMap(({ name, sets }) =>
    sets[0]?.weightKg ? `${name} ${sets[0].weightKg} 公斤` : [],
  )
  return {
    day: `${dateText(date)}。`,
    time: `${durationMin} 分钟。`,
    sets: `${inWords.join('，')}。`,
    weight: weights.length ? `${weights.join('，')}。` : '没写重量，说一声我补上。',
    all: `${dateText(date)}，${inWords.join('，')}，一共 ${durationMin} 分钟。`,
  }
}

interface InjuryDrafted {
  changes: { bodySite?: string; status?: InjuryStatus; startedOn?: DateKey; text?: string; note?: string }
  current?: { bodySite: string; status: InjuryStatus; startedOn: DateKey }
}

function factsOfInjury({ changes, current }: InjuryDrafted, { today }: Glance): Facts {
  // Changes are spread last and so win over what stood before. Where neither has a start day it
  // counts as today, which makes `days` 0 and picks the wording for a fresh injury.
  const { bodySite, status, startedOn = today } = { ...current, ...changes }
  // The note is only looked at where there is no text at all. The lookahead keeps minutes out: 3 分
  // is a score, 30 分钟 is none.
  const [, score] = /(\d+)\s*分(?!钟)/.exec(changes.text ?? changes.note ?? '') ?? []
  const site = bodySite?.split(' · ')[0] ?? ''
  // The first day counts as day 1, so an injury that began yesterday has `days` 1 and is read out
  // as 第 2 天.
  const days = daysBetween(startedOn, today)
  const state = status ? injuryStatusLabel(status) : ''
  return {
    score: score ? `${score} 分。` : '没写几分，说个数我补上。',
    side: /[左右双]/.test(site) ? `${site}。` : `写的是${site}，没写左右，说一声我补上。`,
    since: days
      ? `${dayText(startedOn, today)}开始的，今天是第 ${days + 1} 天。`
      : '从今天算起，早就疼了就告诉我哪天。',
    day: days ? `${dateText(startedOn)}开始的。` : '写的是今天。',
    ...(state && { status: `写的是${state}。` }),
    all: `${site}${score ? `，${score} 分` : ''}${state && `，${state}`}。`,
  }
}

/** The goal before it: 比原来慢多少 */
function factsOfGoal({
  text,
  previous,
}: {
  text: string
  previous?: { targetResult?: unknown } | null
}): Facts {
  // Only a clock time at the very end of each text is taken, so a time in the middle of a goal's
  // name is not mistaken for the result.
  const [now, was] = [text, String(previous?.targetResult ?? '')].map((one) =>
    parseClockTime(/\d+:\d\d(:\d\d)?$/.exec(one)?.[0]),
  )
  // In seconds, positive where the new goal is slower: 13500 now against 13800 before gives -300,
  // read out as 快了 and five minutes. With either time missing it is 0 and no comparison is added.
  const by = now && was ? now - was : 0
  const beside = by ? `，${by > 0 ? '慢' : '快'}了 ${formatClockDuration(Math.abs(by))}` : ''
  return {
    all: `${text}。`,
    former: was ? `原来是 ${formatClockDuration(was)}${beside}。` : '原来没写成绩。',
  }
}

/** By the tool that wrote it down */
const NOTED: Record<string, Noted | undefined> = {
  proposeManualActivity: { isOf: (topic) => topic === 'log-activity', facts: factsOfRun, ...IN_RECORDS },
  saveTrainingGoal: {
    isOf: (topic) => scriptWithId(topic).does === 'goal',
    facts: factsOfGoal,
    undo: ['点上面那张卡的「撤销」就回到原来的。', '想要别的时间，说一句「目标改成」和时间。'],
    where: ['写在那场比赛上，日历里点开它就看得到。'],
    kept: ['记上了，不用再点。'],
  },
  rememberFact: {
    isOf: (topic) => topic === 'remember' || topic === 'remembered',
    facts: ({ text }: { text: string }) => ({ all: `${text}。` }),
    undo: ['打开「教练记得的事」，改和删都在那一条后面。'],
    where: ['在「教练记得的事」里，对话列表旁边点开就是。'],
    kept: ['记上了，不用再点。'],
  },
  proposeStrengthConditioningActivity: {
    isOf: (topic) => topic === 'log-strength',
    facts: factsOfStrength,
    ...IN_RECORDS,
  },
  ...Object.fromEntries(
    ['recordMyInjury', 'updateMyInjury'].map((tool) => [
      tool,
      {
        // Any ailment script will do, not just the one that drew the card, so talk may pass from
        // one ailment to another and still be about this injury.
        isOf: (topic: string) => isAilment(scriptWithId(topic)),
        facts: factsOfInjury,
        undo: ['没保存就在卡上直接改，不存就没有这一条。', '存了以后，在「伤病管理」里点那一条改。'],
        where: ['保存以后，它在「伤病管理」里。'],
        kept: ['写好了，你点了「保存」才算记上。'],
      },
    ]),
  ),
}

const TURNS_KEPT = 4
/** What he wrote down last, while it may still be talked of */
function lastNoted({ messages }: Conversation) {
  const asked = messages.flatMap(({ role }, place) => (role === 'USER' ? place : []))
  // Starts at the fourth-last user message, or at the beginning where there are fewer. Messages
  // without a tool name look up the empty key, find no entry and drop out, which is why
  // `toolName!` holds below.
  const last = messages
    .slice(asked.at(-TURNS_KEPT) ?? 0)
    .filter(({ role, toolName }) => role === 'TOOL' && NOTED[toolName ?? ''])
    .at(-1)
  // The stored content must be JSON; other text throws here.
  return last
    ? { tool: last.toolName!, noted: NOTED[last.toolName!]!, result: JSON.parse(last.content!) as never }
    : null
}

/** 你给我记的是几分, whatever was talked of since; 配速呢 only right after it */
const NAMES_IT = /(你|现在|给我|刚才?|上面|卡上|草稿).{0,4}(记|写|填)|^(记|写|填)(的|了|成)/
const ASKS_UNDO =
  /(能|可以|还能).{0,3}(改|删|撤|取消)(掉|回|销)?(日期|时间|距离|公里数?|位置)?[吗不么]|(怎么|在?哪里?)(能)?(改|删|撤|取消)|(改|删|撤销?|取消)(得?了|掉)?(行|可以)?吗$|(那|这|第.)[条句个].{0,2}(改|删|去)掉?/
/**
 * 哪 before 天 or 号 is kept out, as that asks for a date and not for a place.
 */
const ASKS_WHERE = /(记|存|写)(到|在|去)了?哪(?!天|号)|(在|去)?哪里?(能|可以)?(看|找|查|翻)/
/** 记上了吗 */
const ASKS_WHETHER = /^(那|你|现在|已经|都|帮我|给我)*(记|存|写|录)(上|进去|好|下来?)?了(没有?|吗)$/
const DROPS = /^(那|算了|还是|先)*(删|撤销?|取消|别记)(了|掉|回)?吧?(?=$|我)/
const NOTES_NOTHING = /^(那|算了|还是|先|就|这[次个条])*(别|不用?)(再|先)?记(录|上|了)*[吧啊]?$/
/** 这周总共多少公里 is of more than that. */
const OF_MORE = /[这上每一本](个)?[周月年]|今年|去年|平时|最近|总共跑/
/**
 * In characters. askedOfNoted counts them after spaces and punctuation are gone, mendedInjury
 * counts the text as typed.
 */
const LONGEST = 16
/** 比赛前要不要停跑 asks for advice. */
const ASKS_ADVICE = /要不要|该不该|用不用|能不能(?!改|删|撤)|需不需要/
/** 记的是 2 分吧 only asks. */
const TELLS = /^(就|应该|好像)?是[昨前上][^吗吧]*$|^(?!.*[记写]的是?\d+分[吗吧]$).*\d|错|不对|改成/

/** 记的是今天吧: whether it is that day */
function dayConfirmed(text: string, day: string, { today }: Glance): string | null {
  const [named] = /[吗吧么不]$/.test(text) ? daysNamed(text, today, 'past') : []
  return named ? `${day.startsWith(dateText(named)) ? '对' : '不是'}，写的是 ${day}` : null
}

/** 记的是 2 分吧 */
function scoreConfirmed(text: string, score: string): string | null {
  const [, named] = /(\d+)分[吗吧]$/.exec(text) ?? []
  // The space after the number matters: without it a guess of 1 would be confirmed by 10 分.
  return named ? `${score.startsWith(`${named} `) ? '对' : '不是'}，写的是 ${score}` : null
}

/** 你写的是左腿吧 */
function sideConfirmed(text: string, side: string): string | null {
  const [, named] = /(左|右).{1,2}[吗吧么]$/.exec(text) ?? []
  // A fact that opens with 写的是 says that no side was written, so there is nothing to confirm and
  // the plain fact is read out instead.
  return named && !side.startsWith('写的是') ? `${side.includes(named) ? '对' : '不是'}，写的是${side}` : null
}

type Confirms = (text: string, fact: string, glance: Glance) => string | null
const CONFIRMED: Partial<Record<keyof typeof ASKED, Confirms>> = {
  day: dayConfirmed,
  side: sideConfirmed,
  score: scoreConfirmed,
}

/** Null where nobody asks about it */
export function askedOfNoted(conversation: Conversation, glance: Glance): string[] | null {
  const text = glance.question.replaceAll(/[\s？?，,。]/g, '')
  // Texts that tell something new, correct, ask for advice or span a longer period are sorted out
  // before the history is searched. A null here ends in null below, save for the strength case.
  const last =
    text.length > LONGEST ||
    TELLS.test(text) ||
    MENDS.test(glance.question) ||
    OF_MORE.test(text) ||
    ASKS_ADVICE.test(text)
      ? null
      : lastNoted(conversation)
  const isTalkedOf = last && conversation.topic !== null && last.noted.isOf(conversation.topic)
  // He had only asked which exercises.
  const isNotYet =
    !last && conversation.topic === 'log-strength' && (NAMES_IT.test(text) || ASKS_UNDO.test(text))
  if (isNotYet) return ['还没记上，先说练了哪几个动作、各几组几次。']
  // Once the topic has moved on, only words that point at the record itself, such as 你记的, bring it
  // back; a bare 配速呢 does not.
  if (!last || !(isTalkedOf || NAMES_IT.test(text))) return null
  const { noted, result, tool } = last
  // 算了先不记了 wants to know of no buttons.
  if (NOTES_NOTHING.test(text) && noted.kept[0]!.includes('才算'))
    return ['好，不记了，没点就不作数。', '想记的时候再说一声。']
  // 撤了吧 takes a goal back at once.
  if (ASKS_UNDO.test(text) || (DROPS.test(text) && tool !== 'saveTrainingGoal')) {
    // The first sentence answers whether it can be changed, so it alone gets 能 in front when the
    // question ends as a yes-or-no one.
    const [first, ...more] = noted.undo
    return [`${/[吗不么]$/.test(text) ? '能，' : ''}${first}`, ...more]
  }
  if (ASKS_WHETHER.test(text)) return noted.kept
  if (ASKS_WHERE.test(text)) return noted.where
  const facts = noted.facts(result, glance)
  const names = Object.keys(ASKED) as (keyof typeof ASKED)[]
  // The order of keys in ASKED decides between patterns that overlap, and a key without a fact is
  // skipped. 哪天开始的 fits both `since` and `day`: an injury answers with the first, a run has no
  // `since` and answers with its date.
  const name = names.find((one) => facts[one] && ASKED[one].test(text))
  if (!name) return null
  const confirmed = CONFIRMED[name]?.(text, facts[name]!, glance)
  const said = confirmed ?? facts[name]!
  return [spaced(said)]
}

const ASKS_MEMORY = /记(的是|了|着|住|得)?了?(我)?(些?什么|哪些|几条|周几|哪天)/
/** 你都记了我什么, after something to remember: all of it */
export const asksForMemory = ({ topic }: Conversation, { question }: Glance): boolean =>
  (topic === 'remember' || topic === 'remembered') && ASKS_MEMORY.test(question)

/** He has just read out what stands there, or asked for what is missing. */
const READ_OUT = /我补上|下面的卡|^\d+ 分。|^(不是，)?写的是|^[左右]\S+。/
const ONLY_PART =
  /^(哎|哦|不太?|是|应该|大概|就|也就|严重|还好|很?疼|[，,\s])*(\d+\s*分疼?|[左右](边|腿|脚|侧|膝盖?)?)[吧了的呢]*$/
/**
 * This and SIDE both find the new value and mark the place to replace. They carry no g flag, so
 * repeated `exec` and `test` calls keep no position, and only the first hit is replaced.
 */
const SCORE = /(\d+)\s*分(?!钟)/
const SIDE = /左|右/
/** 是左膝盖疼，不是右边, where the right one stands in the records: that one is put right, and no other written down. */
export function otherSideHurts(glance: Glance): Read | null {
  // The denied half is cut first, so that the place is read from what is affirmed. If nothing was
  // cut there is no denial, and `place` stays null.
  const text = glance.question.replace(/不是[^，,。\s]+/, '')
  const place = text === glance.question ? null : placeNamed(text)
  const [side] = (place && SIDE.exec(place)) || []
  if (!place || !side || !/不是[^，,。\s]{0,3}[左右]/.test(glance.question)) return null
  // The records are searched for the opposite side: 左膝盖 told now means looking for an open injury
  // at 右膝盖.
  const bodySite = place.replace(side, side === '左' ? '右' : '左')
  const wrong = openInjuries(glance).find((injury) => isSamePlace({ bodySite }, injury))
  if (!wrong) return null
  const say = [
    `那就改那一条：在「伤病管理」里点开${bodySite}，点「编辑详情」，换成${place}。`,
    '两边都疼，说一声哪里、几分，我另记一条。',
  ]
  return { question: glance.question, side: { script: scriptWithId('pain'), answers: [{ say }] } }
}
const NOT_MINE =
  /不是我(的?$|的?(膝|腿|脚|伤)|自己|疼|[，,。\s])|^(是|说的是|我说的?是)(我们?)?(队员|队友|队里|别人|朋友|同事|他|她|老公|老婆|对象|[爸妈])/
/** 不对，是 4 分; 是右边: the injury's card anew, with that; 不是我，是队员: no card at all */
export function mendedInjury(conversation: Conversation, { question: text }: Glance): Read | null {
  const { topic, asked } = conversation
  if (NOT_MINE.test(text) && topic?.startsWith('lead-hurt'))
    return { question: text, side: { script: scriptWithId(topic), answers: [{ say: hurtTexts.theirs }] } }
  if (
    NOT_MINE.test(text) &&
    topic &&
    isAilment(scriptWithId(topic)) &&
    lastNoted(conversation)?.tool.endsWith('MyInjury')
  )
    return {
      question: text,
      side: { script: scriptWithId('lead-hurt'), answers: [{ say: hurtTexts.notMine }] },
    }
  // A bare 3 分 or 左边 counts as a correction only right after an answer that read out the record or
  // asked for what was missing; elsewhere it could mean anything.
  const isMend = MENDS.test(text) || (READ_OUT.test(lastAnswer(conversation)) && ONLY_PART.test(text))
  if (!isMend || !topic || !asked || text.length > LONGEST || !isAilment(scriptWithId(topic))) return null
  const tool = lastNoted(conversation)?.tool
  const told = [SCORE, SIDE].flatMap((kind) => {
    // 不是左边，是右边 loses its first half here, otherwise 左 would be found first and taken as the wish.
    const [right] = kind.exec(text.replace(/不是[^，,\s是]+/, '')) ?? []
    return right ? { kind, right } : []
  })
  // A mere 哦 gets through ONLY_PART but brings neither score nor side, so it ends here.
  if (!tool || !told.length) return null
  // An injury that stands in the records keeps its place: another leg is another injury.
  if (tool === 'updateMyInjury' && told.some(({ kind }) => kind === SIDE)) {
    const say = ['位置要在「伤病管理」里改，点开那一条就行。', '另一边也疼，说一声哪里、几分，我另记一条。']
    return { question: text, side: { script: scriptWithId(topic), answers: [{ say }] } }
  }
  // Puts the new value into the sentence first told: 右膝盖疼 2 分 with 4 分 becomes 右膝盖疼 4 分. What
  // wasn't there is appended, so 膝盖疼 with 左 becomes 膝盖疼，左边.
  conversation.asked = told.reduce(
    (whole, { kind, right }) =>
      kind.test(whole) ? whole.replace(kind, right) : `${whole}，${right}${kind === SIDE ? '边' : ''}`,
    asked,
  )
  const say = [
    `改成${told.map(({ kind, right }) => right + (kind === SIDE ? '边' : '')).join('、')}了。`,
    '[做：看下面的卡，对了就保存]。',
  ]
  const answers = [{ say: say.map(spaced), card: tool }]
  // The whole rewritten sentence goes back as the question, not the few words of the correction,
  // which wouldn't name the injury.
  return { question: conversation.asked, side: { script: scriptWithId(topic), answers } }
}

const STATE_WISHED =
  /^(?:那么?|行|好的?|就|还是|先|帮我|给我|把?(?:它|伤病)?的?状态|直接|[，,\s])*[改换调变]成?(恢复中|减量练?|已恢复|照常练?)(?:也?行|行不行?|可以吗|[吧呗吗])*$/
const DO_IT = /^(那|就|不能)*(你|直接|帮我|给我|替我)+改(一下|掉)?(不行|行|可以|好)?[吗吧呗不]*$/
const OF_STATE = ['app-body-page', 'status-less', 'injury-healed']
/** 那改成恢复中, 你直接帮我改不行吗: of the injury that is talked of, in full */
export function stateWished({ topic }: Conversation, glance: Glance): Read | null {
  if (!topic || !(OF_STATE.includes(topic) || isAilment(scriptWithId(topic)))) return null
  // 已恢复 is the default where no state was named, as in 你直接帮我改. The next line lets that through
  // only on the topics in OF_STATE; on an ailment topic the state has to be said.
  const [isState, state = '已恢复'] = STATE_WISHED.exec(glance.question) ?? []
  if (!isState && !(OF_STATE.includes(topic) && DO_IT.test(glance.question))) return null
  // Comes before the change is passed on, and holds for whichever state was wished, 减量练 as much as
  // 已恢复.
  return situations.stopped!(glance) && !glance.mayRunAgain
    ? {
        question: glance.question,
        side: { script: scriptWithId('status-less'), answers: [{ say: hurtTexts.notYet }] },
      }
    : asking(`把我的伤病状态改成${state}`)
}

const WRITE_IT =
  /^(那|就|你|好的?|嗯|麻烦|请|帮我|给我|先)*(把[它这]个?)?(记|写)(一下|下来|上|进|到|着)(我的?)?(伤病|记录)?(里|上)?/
/** 记下来, 帮我记一下 3 分, after what hurts was told: that, with what is new */
export function injuryToNote(
  { topic, messages }: Conversation,
  { question: text, complaint }: Glance,
): string | null {
  // Words that name a place themselves need nothing from earlier messages and are left to others.
  if (!topic || !isAilment(scriptWithId(topic)) || !WRITE_IT.test(text) || placeNamed(text)) return null
  const told = messages
    .flatMap(({ role, content }) => (role === 'USER' && content ? content : []))
    .filter((one) => placeNamed(one) && courseOf(one) && !NAMED.ofSomeoneElse.test(one))
    .at(-1)
  if (!told) return null
  // 膝盖疼能骑车吗 tells no more than where.
  const what = questionsIn(told).length ? `${placeNamed(told)}疼` : told
  // False where a score is already in either text, so that it isn't said twice; otherwise the one
  // known from the complaint, if there is one.
  const score = scoreTold(`${told}，${text}`) === null && complaint?.score
  // What follows the request is kept: 左膝盖跑完疼 and then 帮我记一下 3 分 become 左膝盖跑完疼，帮我记一下 3 分.
  return `${what}${score ? ` ${score} 分` : ''}，帮我记一下${text.replace(WRITE_IT, '')}`
}
