/*
 * Drafts a training session in Chinese for someone who leads a team, with the lengths of its parts
 * worked out to fit a total. newSessionTold reads kilometres, time, repetition length and day out
 * of the question's text and hands them to one of three builders: by the clock, a long run, or
 * repeats. A follow-up is joined to the earlier question by ofNewSession, so that the same
 * patterns can read both at once. Apart from that, a teller works out interval paces from the 10
 * km time of other runners.
 */
import { sumOf } from '../../../src/lib/checks.ts'
import { weekdayIndex } from '../../../src/lib/time.ts'
import type { Glance } from '../../figures/glance.ts'
import { daysNamed, timeNamed } from '../../figures/question.ts'
import { dayText, paceText, shortNumber } from '../../figures/words.ts'
import { nextOfTeam } from './next-of-team.ts'
import { teamLedBy } from './team.ts'
import type { Tellers } from './tellers.ts'

/** 周三课给个方案 总量 8k 以内: a session for all, made anew for whoever leads the team, with every part's length */

const WANTS_NEW =
  /方案|(重新|另外?|再)(出|排|写|设计|来)一?[个份堂套]|[出设][计]?一?[个份堂套].{0,6}课|各(几|多少)(公里|分钟|km|k)/i
const OF_SESSION = /课|间歇|热身|长距离|团练|训练/
const IS_LONG = /长距离|长跑|拉练/
const SATURDAY = 5

const KM = /(\d+(?:\.\d+)?)\s*(?:公里|千米|km?(?![a-z]))/i
/**
 * The digits may not touch others, so 1200 isn't read as 200. The unit may be left out.
 */
const METRES = /(?<!\d)(200|400|600|800|1000|1200|1600|2000)(?!\d)\s*(?:米|m(?!in)|的)?/i
const ASKS_SUM = /加起来|一共|总共|合计/

/** Where nobody says how much it may be */
const USUAL_KM = 8
const AROUND_KM = [2, 1] as const
/** Of a short evening */
const LITTLE_AROUND_KM = [1, 0.5] as const
const LITTLE_KM = 6
const JOGGED_KM = 0.2
const AROUND_MINUTES = [15, 10] as const
const ROUND_MINUTES = 5

export const newSessionWished = (glance: Glance): boolean =>
  WANTS_NEW.test(glance.question) && OF_SESSION.test(glance.question) && teamLedBy(glance) !== undefined

const kmText = (km: number) => `${shortNumber(km)}公里`

function longRun(km: number): string[] {
  const [before, after] = AROUND_KM
  return [
    `一共${kmText(km)}：前${kmText(before)}慢慢跑开，中间${kmText(km - before - after)}能聊天的速度，最后${kmText(after)}放松。`,
    '慢组和新人跑到一半就折返。',
  ]
}

function byTime(minutes: number): string[] {
  const [before, after] = AROUND_MINUTES
  // 60 minutes leave 35 between warm-up and cool-down, so 7 rounds of 5. The total that is told is
  // summed from the rounds, not copied from the wish.
  const rounds = Math.max(3, Math.floor((minutes - before - after) / ROUND_MINUTES))
  return [
    `热身${before}分钟，主课${rounds}次 3 分钟快、2 分钟慢，放松${after}分钟，一共${before + after + rounds * ROUND_MINUTES}分钟。`,
    '快慢一起起、一起停，慢组少两次，有伤的只慢跑。',
  ]
}

function repeats(most: number, metres: number, asksSum: boolean): string[] {
  const [before, after] = most < LITTLE_KM ? LITTLE_AROUND_KM : AROUND_KM
  const km = metres / 1000
  // There is one jog fewer than repetitions, so one jog is added to the room before dividing. For
  // 8 km and 1000 m, (8 - 3 + 0.2) / 1.2 gives 4. Two is the least, however small the limit.
  const count = Math.max(2, Math.floor((most - before - after + JOGGED_KM) / (km + JOGGED_KM)))
  // Taken as a function because the slow group's total is needed too: 4 × 1000 m make 7.6 km, 3
  // make 6.4.
  const whole = (reps: number) => sumOf([before, after, reps * km, (reps - 1) * JOGGED_KM])
  const parts = `热身${kmText(before)}，主课${count} × ${metres}米，放松${kmText(after)}`
  return [
    asksSum
      ? `一共${kmText(whole(count))}：${parts}，组间慢跑 200 米也算在里面。`
      : `${parts}，连组间慢跑一共${kmText(whole(count))}。`,
    `组间慢跑 200 米。慢组少一组，是${kmText(whole(count - 1))}；有伤的只慢跑。`,
  ]
}

/** Null where nobody wants one */
export function newSessionTold(glance: Glance): string[] | null {
  const { question, today } = glance
  if (!newSessionWished(glance)) return null
  const [day] = daysNamed(question, today, 'future')
  const [, told] = KM.exec(question) ?? []
  // Kilometres win over a time, which is looked for when no distance was given.
  const seconds = told ? null : timeNamed(question)
  const most = Number(told ?? USUAL_KM)
  // A Saturday or Sunday makes it long even without the word, though a named repetition length
  // still leads to repeats.
  const isLong = IS_LONG.test(question) || (day !== undefined && weekdayIndex(day) >= SATURDAY)
  // The distance is cut out first, so that its digits can't pass for a repetition length.
  const [, metres] = METRES.exec(question.replace(KM, '')) ?? []
  const say = seconds
    ? byTime(seconds / 60)
    : isLong && !metres
      ? longRun(Math.max(most, LITTLE_KM))
      : repeats(most, Number(metres ?? 1000), ASKS_SUM.test(question))
  // nextOfTeam falls back to another session when the day has none, hence the comparison of days
  // before the runner is sent to open it.
  const there = day && nextOfTeam(glance, teamLedBy(glance))
  return there && there.day === day
    ? [
        ...say,
        `[做：打开${dayText(day, today)}的「${there.session.details?.name}」，点「编辑」]，照着写进去。`,
      ]
    : say
}

/** 6k 以内呢, 换成 400 的, 加起来多少, 各几公里: of the session that was just made */
const CHANGES_IT = new RegExp(`${KM.source}|${METRES.source}|${ASKS_SUM.source}|${WANTS_NEW.source}`, 'i')
/** What is said last is read first. */
export const ofNewSession = (before: string, glance: Glance): string | null =>
  newSessionWished({ ...glance, question: before }) && CHANGES_IT.test(glance.question)
    ? `${glance.question}，${before}`
    : null

// ---- How fast, for others ----

/** 他们 10k 大概 60 分钟 */
const THEIR_TEN = /10\s*(?:公里|km?)\D{0,6}?(\d{2})\s*(?:分|:)/i
const QUICKER = 10

function pacesForThem({ question }: Glance): string[] {
  const [, minutes] = THEIR_TEN.exec(question) ?? []
  if (!minutes)
    return [
      '看各人最近的 10 公里：间歇每公里比它快 10 秒，慢跑慢一分多钟。',
      '差不到 30 秒的放一组，照组里最慢的定。',
    ]
  // Minutes for 10 km become seconds per km: 60 × 60 / 10 is 60 × 6 = 360, and the repetitions go
  // at 350.
  const pace = Number(minutes) * 6
  return [
    `1000 米的间歇跑${paceText(pace - QUICKER)}左右，他们 10 公里是${paceText(pace)}。`,
    '前两组收着跑，最后一组还跑得出来就对了。新人跑两三组就收。',
  ]
}

export const newSessionTellers: Tellers = { pacesForThem }
