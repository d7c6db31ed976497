/*
 * Answers questions about words, stamina scores, treadmill speeds, watches, remembered facts and
 * the date with fixed sentences, found by regular expressions and tables. The exported map joins
 * these tellers with those of three neighbouring modules, and each picks the fields it needs from
 * what it is handed. Most helpers take just the question and return sentences, the first of which
 * carries the answer. A null from the notion teller means that no known word was found.
 */
import { TRAINING_GLOSSARY } from '../../../src/training/terms/glossary.ts'
import { weekdayIndex, zonedTimeOfDay } from '../../../src/lib/time.ts'
import { injuryStatusLabel } from '../../../src/training/body/injury.ts'
import { tierOf, type StaminaTier } from '../../../src/training/stamina/stamina-model.ts'
import { injuriesOf } from '../../body/injuries.ts'
import { periodsIn } from '../../figures/periods.ts'
import { dateText } from '../../figures/words.ts'
import terms from '../data/terms.json'
import watches from '../data/watches.json'
import { people, zoneOf } from '../../people.ts'
import { memoryOf } from '../memory.ts'
import { pacingTellers } from './pacing.ts'
import { shownTellers } from './shown.ts'
import { syncTellers } from './synced.ts'
import type { Tellers } from './tellers.ts'

/** What a word means, what he remembers, and what day it is */

interface Notion {
  /** Where the question names it */
  at: number
  /**
   * Exclusive, the index just after the last character, so two words that touch don't overlap.
   */
  end: number
  /**
   * The first sentence must stand by itself, because a comparison of two words takes no more than
   * that from each.
   */
  say: string[]
}

/**
 * The keys of the JSON are sources of regular expressions, and their groups fill $1, $2 and so on
 * in the sentences. A key that doesn't parse throws as the module loads.
 */
const OWN = Object.entries(terms).map(([words, say]) => ({ words: new RegExp(words, 'i'), say }))
// Whatever else a view has a word for, he explains.
const OF_VIEWS = TRAINING_GLOSSARY.flatMap(({ term, aliases = [], explanation }) =>
  [term, ...aliases]
    .filter((word) => word.length > 1)
    .map((word) => ({ words: new RegExp(word, 'i'), say: [explanation] })),
)

/** 步频180 is explained with the figure that it names: $1 */
const withItsFigures = (say: readonly string[], [, ...named]: RegExpExecArray): string[] =>
  say.map((text) => text.replaceAll(/\$(\d)/g, (_, place: string) => named[Number(place) - 1] ?? ''))

/** Of words within each other the longest: 乳酸阈值 before 阈值 */
function notionsIn(question: string): Notion[] {
  const namedOf = (notions: typeof OWN) =>
    notions.flatMap(({ words, say }) => {
      // Without the g flag exec keeps no position, so the shared patterns can be used again for
      // the next question. Just the first place of each pattern is found.
      const match = words.exec(question)
      return match?.[0]
        ? [{ at: match.index, end: match.index + match[0].length, say: withItsFigures(say, match) }]
        : []
    })
  const own = namedOf(OWN)
  // The glossary is asked only when no entry of the coach's own terms matches; the two are never
  // mixed.
  const named = own.length ? own : namedOf(OF_VIEWS)
  const found: Notion[] = []
  const isFree = ({ at, end }: Notion) => found.every((other) => end <= other.at || at >= other.end)
  // Longest first, so a short word inside a longer one finds its place taken: 乳酸阈值 at 0 to 4 keeps
  // out 阈值 at 2 to 4.
  for (const one of named.sort((a, b) => b.end - b.at - (a.end - a.at))) if (isFree(one)) found.push(one)
  return found
}

/** 节奏跑和间歇有什么区别 wants both. */
function notionTold(question: string): string[] | null {
  const found = notionsIn(question)
  const [longest] = found
  if (!longest) return null
  const [one, other] = [...found].sort((a, b) => a.at - b.at)
  // They are compared only if a single joining word stands between them. With words at 0 to 2 and
  // 3 to 5 the slice is one character, such as 和. Otherwise the longest word alone is explained.
  const areBoth = other && /^[和跟与、]$/.test(question.slice(one!.end, other.at).trim())
  return areBoth ? [one!.say[0]!, other.say[0]!] : longest.say
}

/** Of the score that the app shows */
const STAMINA: Record<StaminaTier, string> = {
  ramp: '很足，没伤就照课表练，快的也行',
  hold: '够用，没伤就照课表练',
  cut: '用掉了一截，今天慢跑就好，快的往后放',
  recover: '偏低，今天歇着，或者慢跑 20 分钟',
  stop: '见底了，今天歇，早点睡',
}

/** 体力 41 还能练吗; what it is at all is another matter. */
function staminaTold(question: string): string[] {
  // Up to eight characters that are no digits may stand between 体力 and the score. A number above
  // 100 is no score and gets the general answer.
  const [, score] = /体力\D{0,8}(\d{1,3})/.exec(question) ?? []
  if (!score || Number(score) > 100)
    return ['满分 100：70 以上照课表练，45 以下就慢跑或者歇。', '它是估的，跟身体的感觉对不上时，听身体的。']
  return [
    `体力 ${score}，${STAMINA[tierOf(Number(score))]}。`,
    '这个数是估的，跟身体的感觉对不上时，听身体的。',
  ]
}

/**
 * Taken off before it is put on again, so asking twice doesn't pile it up.
 */
const SAID_AGAIN = '就一句：'
const SOURCES = /\[资料[^\]]*\]/g

/**
 * A later sentence that matches survives the shortening, since advice to see a doctor mustn't get
 * lost.
 */
const IS_VITAL = /医生|医院|急诊|120|\[停：/

/** The sentence that answered, once more, and what mustn't be left out */
function againTold(said: string | null, more: string, instead?: string): string[] {
  const [first = '', ...rest] = (said ?? '').replaceAll(SOURCES, '').split('\n').filter(Boolean)
  // The lookbehind splits after each 。 and keeps it on its sentence. The first line is left out,
  // as it is repeated whole anyway.
  const vital = rest.flatMap((text) => text.split(/(?<=。)/)).find((text) => IS_VITAL.test(text))
  if (!first) return instead ? [instead, more] : [more]
  return [SAID_AGAIN + first.replace(SAID_AGAIN, ''), ...(vital ? [vital] : []), more]
}

const CONNECTED = Object.entries(watches.connected).map(([name, words]) => ({
  name,
  words: new RegExp(words, 'i'),
}))
const OTHER_WATCH = new RegExp(watches.others, 'i')

function watchTold(question: string): string[] {
  // The connected watches are tried before the others, so a question that names both is answered
  // with the one that can be linked.
  const known = CONNECTED.find(({ words }) => words.test(question))
  if (known?.name === 'Apple 健康')
    return ['能，在 iPhone 版 App 的「设备管理」里绑定 Apple 健康，以后打开 App 就同步。']
  if (known) return [`能，在菜单的「设备管理」里点「${known.name}」，登录授权一次就行。`]
  const [other] = OTHER_WATCH.exec(question) ?? []
  return [
    other
      ? `${other}现在还不能直接连，跑步可以用文件导进来。`
      : '佳明、高驰、华为、Suunto、Zepp、Polar 和苹果手表都能连，别的用文件导进来。',
    '在它自己的 App 里导出 FIT 或 TCX，再到菜单的「运动录入」里选「文件导入」。',
  ]
}

const paceOf = (seconds: number) => {
  // Rounded before it is split: 359.6 becomes 360 and 6:00, where rounding the rest alone would
  // give 5:60.
  const whole = Math.round(seconds)
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`
}
/**
 * The lookahead refuses a number that begins a pace or a distance, such as 5分半 or 5公里. Its \d
 * keeps 12分 from being read as 1.
 */
const SPEED =
  /(?:时速|速度|开到|调到?|设成?|跑步机)\D{0,3}(\d+(?:\.\d+)?)(?![分:：\d]|公里(?!每|\/))|(\d+(?:\.\d+)?)\s*公里(?:每|一个?|\/)(?:小时|h)/
/**
 * One digit of minutes with none before it, so 23分 doesn't yield 3, and 分钟 is left out as a length
 * of time.
 */
const PACE = /(?<!\d)(\d)[分:：](?!钟)(半|\d\d)?/
const RUN = /(\d+(?:\.\d+)?)\s*公里\D{0,6}?(\d+)(?:\s*分钟|(?:分|[:：])(\d\d|半)秒?)/

function secondsTold(question: string): number | null {
  // A distance with its time goes before a bare pace: 5公里30分钟 is 30 * 60 / 5 = 360 s per km. 半
  // counts as 30 seconds.
  const [, km, minutesRun, secondsRun = 0] = RUN.exec(question) ?? []
  if (km) return (Number(minutesRun) * 60 + (secondsRun === '半' ? 30 : Number(secondsRun))) / Number(km)
  const [, minutes, rest] = PACE.exec(question) ?? []
  return minutes ? Number(minutes) * 60 + (rest === '半' ? 30 : Number(rest ?? 0)) : null
}

/** What a treadmill shows, as a pace, or the other way round */
function speedTold(question: string): string[] {
  const [, one, other] = SPEED.exec(question) ?? []
  const speed = Number(one ?? other)
  // Outside this range, or as NaN when nothing matched, the number isn't taken for a speed and the
  // question is read as a pace. 12 gives 3600 / 12 = 300, or 5:00.
  if (speed > 3 && speed < 25) return [`时速 ${speed} 公里，就是每公里 ${paceOf(3600 / speed)}。`]
  const seconds = secondsTold(question)
  // 5 公里 23 分 59 is asked for its pace.
  if (seconds && /配/.test(question) && RUN.test(question) && !/时速|跑步机/.test(question))
    return [`配速是每公里 ${paceOf(seconds)}。`]
  // The other way round: 5:30 is 330 s, and 3600 / 330 is 10.9 km/h.
  return seconds
    ? [`每公里 ${paceOf(seconds)}，就是时速 ${(3600 / seconds).toFixed(1)} 公里，跑步机上调到这个数。`]
    : [
        '60 除以配速的分钟数就是时速：每公里 6 分，是时速 10 公里。',
        '跑步机上 8 是 7:30，9 是 6:40，12 是 5:00。',
      ]
}

const MOST_TOLD = 4

/**
 * On a name that occurs twice the later one wins, so the entries written out here go before those
 * spread in.
 */
export const wordTellers: Tellers = {
  ...pacingTellers,
  ...syncTellers,
  ...shownTellers,
  notion: ({ question }) => notionTold(question),
  remembered({ world, userId, question }) {
    // A question about pain is answered from the injury records if one isn't recovered; otherwise
    // it goes on to the remembered facts.
    const hurt = /疼|痛|伤/.test(question)
      ? injuriesOf(world, userId).find(({ status }) => status !== 'RECOVERED')
      : undefined
    if (hurt)
      return [
        `记得，是${hurt.bodySite.split(' · ')[0]}，现在${injuryStatusLabel(hurt.status)}。`,
        '记进伤病里的我都看得到；聊天里说的，让我记住的才一直记着。',
      ]
    const { facts } = memoryOf(world, userId)
    if (!facts.length)
      return ['还没有。你让我记的，我才一直记着。', '比如说一句「记住我周三晚上不能跑」。吃了什么我不记。']
    const told = facts.slice(0, MOST_TOLD).map(({ text }) => text)
    const more = facts.length > told.length ? `，一共 ${facts.length} 条` : ''
    return [`我记着：${told.join('；')}${more}。`, '排课照着它来。要改要删，打开「教练记得的事」。']
  },
  shorter: ({ said }) =>
    againTold(said, '想每次都这么短，在输入框下面的「回答设置」里选「简答」。', '好，我少说两句。'),
  simpler: ({ said }) => againTold(said, '哪个词没听懂，发给我，我换成大白话。'),
  again: ({ said }) => againTold(said, '想听细的，就问「为什么」。', '还没说过什么，你先问。'),
  speed: ({ question }) => speedTold(question),
  watch: ({ question }) => watchTold(question),
  name: ({ world, userId }) => {
    const { nickname } = people(world).get(userId)!
    // 我叫小雨，你记住
    const called = memoryOf(world, userId).facts.find(({ text }) => /^叫.{1,6}$/.test(text))
    // The fact itself begins with 叫, so 你 in front makes it a sentence. It goes before the
    // nickname, which stays unchanged.
    if (called) return [`你${called.text}。`, '是你让我这么记的，屏幕上的昵称没动。']
    return [`你叫${nickname}。`, '想让我换个叫法，在「个人设置」的「账号」里改昵称。']
  },
  stamina: ({ question }) => staminaTold(question),
  now({ world, userId, now, today, question }) {
    // 明天周几
    const other = periodsIn(question, today, 'future').find(({ of, from }) => of === 'day' && from !== today)
    // The day is named in the words of the question, cut out by its place there. A question about
    // today itself goes on to the full answer.
    if (other) return [`${question.slice(other.at, other.end)}是${dateText(other.from)}。`]
    // Number drops the leading zero, so 03 is told as 3. The weekday string below begins with
    // Monday, and weekdayIndex must count from there as 0.
    const [, month, day] = today.split('-').map(Number)
    const time = zonedTimeOfDay(now, zoneOf(world, userId)).slice(0, 5)
    return [`今天 ${month} 月 ${day} 日，周${'一二三四五六日'[weekdayIndex(today)]}，现在 ${time}。`]
  },
}
