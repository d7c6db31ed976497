import type { Does } from './reading/change.ts'
import { withoutDenied } from './reading/body.ts'
import { learner, type Meant } from './reading/examples.ts'
import { basisOfSigns, dense, signsOf } from './reading/signs.ts'
import { isUrgent, knownByHeart, scripts, scriptWithId, type Script } from './scripts.ts'

/** From a question to the scripts that may answer it */

/** A button's long text is like nothing that is typed. */
const LONGEST_TYPED = 40

const examples = scripts.flatMap((script) =>
  [...script.examples.filter((text) => text.length <= LONGEST_TYPED), ...(script.asked ?? [])]
    .filter((text) => !text.includes('…'))
    .map((text) => ({ text, of: script })),
)
const learned = learner(() => examples, signsOf, basisOfSigns)
export const questionsLearned = learned.prepare

let known: ReadonlyMap<string, Script> | null = null
/** What is learned counts all signs together; an example itself leaves no doubt. */
const CERTAINLY = 0.95
/** 练什么 hangs on what was said before it. */
const LONGEST_HALF = 5

/** What is wanted for a team, and what it is for whoever speaks of none */
const FOR_ONESELF: Readonly<Record<string, string>> = {
  'team-week': 'make-plan',
  'team-add': 'single-session',
}
const NAMES_OTHERS = /队|团|群|大家|大伙|集体|[我咱]们|咱|给(新人|新手|新来的|成员|[他她]们)/

function forOneself(question: string, meant: readonly Meant<Script>[]): readonly Meant<Script>[] {
  if (NAMES_OTHERS.test(question)) return meant
  const shares = new Map<Script, number>()
  for (const { of, likelihood } of meant) {
    const own = FOR_ONESELF[of.id]
    const script = own ? scriptWithId(own) : of
    shares.set(script, (shares.get(script) ?? 0) + likelihood)
  }
  return [...shares]
    .map(([of, likelihood]) => ({ of, likelihood }))
    .sort((one, other) => other.likelihood - one.likelihood)
}

function meaningOf(question: string): readonly Meant<Script>[] {
  known ??= new Map(examples.map(({ text, of }) => [dense(text), of]))
  const text = dense(question)
  const own = text.length > LONGEST_HALF ? known.get(text) : undefined
  const meant = forOneself(question, learned.meaningOf(question))
  if (!own) return meant
  const rest = meant.filter(({ of }) => of !== own)
  return [
    { of: own, likelihood: CERTAINLY },
    ...rest.map(({ of, likelihood }) => ({ of, likelihood: likelihood * (1 - CERTAINLY) })),
  ]
}

const dangers = scripts.flatMap((script) =>
  isUrgent(script) && script.asks ? [{ pattern: new RegExp(script.asks, 'iu'), script }] : [],
)

/** 喝咖啡会不会心慌, 怕中途晕倒, 为什么有人会晕倒: nobody has it. */
const ONLY_SUPPOSED =
  /会不会(?![是有])[^\s\p{P}我现刚还但可]{0,8}|(?<![不我就也总老都时候])会(?!不会|[是有])[^\s\p{P}]{1,6}吗|(怎么|为什么|为啥|咋)会中暑|(?<!不)怕(?![冷热是])[^\s\p{P}我现刚还但可]{0,6}|(为什么|为啥|咋|怎么)(总|老|会)?有(的|些)?人[^\s\p{P}我现刚]{0,12}/gu
const WORRIES = /正常|要紧|严重|没事|有事/
/** 有个队员上次晕倒了: nobody lies there now. */
const THEIRS_IS_OVER =
  /(队[员友]|跑友|[他她]).{0,6}(上次|去年|上个?月).{0,10}([晕昏](倒|过去)|倒下)|(上次|去年|上个?月).{0,8}([晕昏](倒|过去)|倒下)了?过?的.{0,4}(队[员友]|跑友|人)|(队[员友]|跑友|[他她]).{0,8}([晕昏](倒|过去)|倒下)了?(上次|去年|上个?月)/gu
/** Whoever fears to harm himself is in danger now. */
const dangerIn = (question: string): Script | undefined => {
  const told = dense(
    withoutDenied(question)
      .replaceAll(ONLY_SUPPOSED, (part) => (WORRIES.test(part) ? part : '，'))
      .replaceAll(THEIRS_IS_OVER, '，'),
  )
  return dangers.find(({ pattern, script }) =>
    pattern.test(script.id === 'danger-life' ? dense(question) : told),
  )?.script
}

/** Less than this is a guess. */
const LIKELY = 0.08
/** 好友突然看不到了 is a little like a stroke; what surely is one has a pattern. */
const ALARMING = 0.15
/** Where what is reckoned has nothing to say, this share of the rest will do, */
const LIKELIEST_LEFT = 0.4
/** if it is more than this. */
const LEAST = 0.03
/** Nothing is changed or written down on less. */
const SURE = 0.5
/** A question that is as surely about something else names a danger only by the way. */
const CERTAIN = 0.97

/** 周三改成四组 may be fewer or another session: what is sure is that something planned shall change. */
export const CHANGES: readonly (Does | undefined)[] = [
  'free',
  'only',
  'move',
  'swap',
  'ease',
  'less',
  'more',
  'replace',
  'add',
  'time',
  'open',
]

const FAIRLY = 0.3

function changeMeant(meant: readonly Meant<Script>[], kinds = CHANGES): Meant<Script> | undefined {
  const changes = meant.filter(({ of }) => kinds.includes(of.does))
  const likelihood = changes.reduce((sum, one) => sum + one.likelihood, 0)
  return likelihood > SURE && changes[0]!.likelihood > FAIRLY ? { of: changes[0]!.of, likelihood } : undefined
}

/** What is wished of races, beside what is wished of sessions */
const OF_RACES: readonly (Does | undefined)[] = ['goal', 'enter', 'race']
/** 明天的砍一半 is a wish whatever else is said with it. */
const WISHED = 0.7
/** What only asks for the wish, or counts what was named before */
const NO_QUESTION =
  /(行不行|可以吗|行吗|好吗|好不好|成吗)|能不能|可不可以|可以吗|怎么(办|调|弄|排|改|安排)|[砍删去留](掉)?哪[个次天节堂几]|[这那好前后]几|哪天都/g

const partsOf = (question: string) => question.split(/[\s，,。；;！!？?、~～…]+/).filter(Boolean)
/** What is asked beside a wish wants an answer: 周四能跑了，跑什么 */
const asksBeside = (parts: readonly string[]) =>
  parts.some(
    (part) =>
      ASKS.test(part.replaceAll(NO_QUESTION, '')) ||
      part.includes('会不会') ||
      // 目标 122 给个每 5 公里的配速
      /^给.*(配速|分段)/.test(part),
  )

/** 只跑了一半 tells what was done. */
const TELLS_DONE = /[跑练做骑游]了(?!吧|算)|没(跑|练|做)/

/** 每年跑量 and 2025, beside two other years, are no wish for fewer. */
const ONLY_FIGURE = /^\d{4}年?$|^(每|各|平均|总|[月周年个的])*(跑量|里程|配速|心率|成绩|爬升|步频)(多少)?$/

/** 明天的砍一半，晚上要陪爸妈吃饭: the reason has words of its own, and takes nothing from the wish. */
/** 明早六点半跑 天还黑着 我有点怕 wants no hour changed. */
const isWorry = (question: string) =>
  /害?怕(?!是)|担心|心慌/.test(question) && !/[改换挪放调推删取少减]/.test(question)

function wishWithReason(question: string): Meant<Script> | undefined {
  const parts = partsOf(question)
  if (parts.length < 2 || asksBeside(parts) || isWorry(question)) return undefined
  return parts
    .filter((part) => !TELLS_DONE.test(part) && !ONLY_FIGURE.test(part))
    .flatMap((part) => [CHANGES, OF_RACES].map((kinds) => changeMeant(meaningOf(part), kinds)))
    .filter((wish) => wish !== undefined)
    .filter(({ likelihood }) => likelihood > WISHED)
    .sort((one, other) => other.likelihood - one.likelihood)[0]
}

/** 不红不肿，就是扯 looks like a danger by what isn't there. */
function meantUndenied(question: string): readonly Meant<Script>[] {
  const meant = meaningOf(question)
  const [{ of, likelihood }] = meant as [Meant<Script>]
  const rest = withoutDenied(question)
  const mayMislead = isUrgent(of) || likelihood < CERTAINLY
  return mayMislead && rest !== question && rest ? meaningOf(rest) : meant
}

/** 都躺三天了 tells of what is over, and wishes for nothing. */
const SPAN = '[\\d一二两三四五六七八九十几半]+个?(天|周|月|年|星期|礼拜|多月)'
const TELLS_SPAN = new RegExp(`了${SPAN}了?$|^(都|快|有|已经)*${SPAN}了$`)

const judged = new Map<string, readonly Meant<Script>[]>()
const MOST_KEPT = 500

function judge(question: string): readonly Meant<Script>[] {
  const script = knownByHeart(question)
  if (script) return [{ of: script, likelihood: 1 }]
  const meant = meantUndenied(question)
  const danger = dangerIn(question)
  const parts = partsOf(question)
  // Who asks something in the same breath changes nothing by the way.
  const isAsking = (parts.length > 1 && asksBeside(parts)) || /要不要|用不用|需不需要/.test(question)
  const surely = isAsking ? WISHED : SURE
  const changed = changeMeant(meant)
  const change = changed && changed.likelihood > surely ? changed.of : undefined
  let left = 1
  const likely = meant.filter(({ of, likelihood }) => {
    if (of.does && TELLS_SPAN.test(question)) return false
    const isLikely =
      of === change ||
      likelihood > (of.does ? surely : of.isExact ? SURE : isUrgent(of) ? ALARMING : LIKELY) ||
      (left < 1 &&
        likelihood > LEAST &&
        likelihood / left > LIKELIEST_LEFT &&
        !of.isExact &&
        !of.does &&
        !isUrgent(of))
    if (of.tells) left -= likelihood
    return isLikely
  })
  const [{ of: likeliest, likelihood }] = meant as [Meant<Script>]
  const isOtherMatter = likelihood > CERTAIN && !isUrgent(likeliest) && !likeliest.isOfBody
  // What is told or to be kept in mind is no wish for these days.
  const [first] = likely
  // 我上次 28 公里的配速 520 吧 surely asks for what was, whatever its end says by itself.
  const isTold = first?.of.tells !== undefined && first.likelihood > CERTAIN
  const isOther =
    first && (isTold || first.of.isExact || first.of.isReport || isUrgent(first.of)) && !first.of.does
  const reasoned = danger || isOther ? undefined : wishWithReason(question)
  // What the whole wants changed gives way only to what a part says much more surely.
  const isClearer = reasoned && first?.of.does && first.likelihood < WISHED && reasoned.likelihood > CERTAINLY
  const wish = first?.of.does && !isClearer ? undefined : reasoned
  return [
    ...(danger && !isOtherMatter ? [{ of: danger, likelihood: 1 }] : []),
    ...(wish ? [wish] : []),
    ...likely.filter(({ of }) => of !== danger && of !== wish?.of),
  ]
}

/** The likeliest first; none where the question is like nothing that he knows */
export function scriptsMeant(question: string): readonly Meant<Script>[] {
  const known = judged.get(question)
  if (known) return known
  const meant = judge(question)
  if (judged.size >= MOST_KEPT) judged.clear()
  judged.set(question, meant)
  return meant
}

/** So likely it speaks of nearly the same. */
const AKIN = 0.02
const MOST_AKIN = 4

/** What would answer nearly the same question, the likeliest first: each has sides that the others haven't. */
export const scriptsLike = (question: string): readonly Meant<Script>[] =>
  meaningOf(question)
    .slice(0, MOST_AKIN)
    .filter(({ likelihood }) => likelihood > AKIN)

export const scriptFor = (question: string): Script =>
  scriptsMeant(question)[0]?.of ?? scriptWithId('fallback')

export const isSure = (question: string, script: Script) =>
  scriptsMeant(question).some(({ of, likelihood }) => of === script && likelihood > SURE)

/** How much speaks for any of these, from 0 to 1 */
export function likelihoodOf(question: string, isMeant: (script: Script) => boolean): number {
  const script = knownByHeart(question)
  if (script) return isMeant(script) ? 1 : 0
  return meaningOf(question)
    .filter(({ of }) => isMeant(of))
    .reduce((sum, { likelihood }) => sum + likelihood, 0)
}

const LONGEST_OFFERED = 16
const MOST_OFFERED = 3

/** What might have been meant by a question that he doesn't understand, in words that he does */
export const questionsNear = (question: string): string[] =>
  meaningOf(question)
    .filter(({ of }) => !of.isExact && !of.does && !isUrgent(of))
    .flatMap(
      ({ of }) => of.examples.find((text) => text.length <= LONGEST_OFFERED && !text.includes('…')) ?? [],
    )
    .slice(0, MOST_OFFERED)

/** 他糊涂了怎么办 tells of him. */
const ASKS_HELP = /(怎么办|咋办|咋整|要紧吗|严重吗|正常吗)[？?]*$/
/** The gravest are written first. */
const graveness = (danger: Script | undefined) => {
  const place = dangers.findIndex(({ script }) => script === danger)
  return place < 0 ? dangers.length : place
}
/**
 * 摸着发热 after 小腿一边胀, 晚上有酒局 after 吃着头孢: each alone is no danger, and both together surely are. So is 有点糊涂
 * after 热得想吐 a graver one.
 */
export function dangerOfBoth(before: string, text: string): Script | null {
  if (!before || questionsIn(text.replace(ASKS_HELP, '')).length > 0) return null
  const both = dangerIn(`${before} ${text}`)
  return both && graveness(both) < graveness(dangerIn(before)) && !dangerIn(text) ? both : null
}

// ---- Several questions at once ----

const ASKS =
  /[吗呢几哪]|不[?？]*$|了没[?？]*$|多[少久快远]|(?<!没有?)(?:什么|啥)(?![也都])|(?<![不没])(?:怎么|咋)|如何|(要|能|行|是)不\1/

/** 1000 米间歇呢 配速多少 is one question. */
const ONLY_NAMES = /^\s*[^吗几哪多什怎咋]{1,9}呢[\s，,]*$/

/** 明早几点跑合适 and 要吃东西吗; what only leads up to a question belongs to it. */
export function questionsIn(text: string): string[] {
  const questions = ['']
  for (const part of text.split(/(?<=[？?！!。；;，,\n])|(?<=\p{Script=Han})(?= +[\p{Script=Han}\d])/u)) {
    if (ASKS.test(questions.at(-1)!) && !ONLY_NAMES.test(questions.at(-1)!)) questions.push('')
    questions.push(questions.pop() + part)
  }
  return questions.filter((question) => ASKS.test(question))
}
