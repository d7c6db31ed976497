import type { DateKey } from '../../src/lib/time.ts'
import type { Complaint } from '../figures/glance.ts'
import { dangerOfBoth, scriptFor, scriptsMeant } from './choosing.ts'
import type { Conversation } from './conversation.ts'
import {
  courseOf,
  failsHop,
  hasFever,
  hasSlept,
  isIll,
  isLongAgo,
  isWell,
  NAMED,
  nightTold,
  placeNamed,
  scoreTold,
} from './reading/body.ts'
import { isExpected } from './reading/following.ts'
import { plain } from './reading/plain.ts'
import { asMeant } from './reading/repair.ts'

/** What a runner has complained of, which holds for all that is said next */

const FRESH_MS = 2 * 86_400_000
const LATEST = 8

/** Of others, or of nobody: 为什么有人会晕倒 */
const OF_OTHERS =
  /会不会|怎么(预防|避免)|如果|要是|万一|怕|队员|队友|有人|朋友|同事|同学|他|她|老公|老婆|爸|妈|孩子/
/** 医生让我停跑一个月 */
const TOLD_TO_REST =
  /(医生|大夫|骨科|康复师).{0,6}(让|叫|说|要|建议|嘱咐).{0,8}((别|不要|不能|不许|先不|停|少).{0,4}(跑|练|动)|停.{0,6}(天|周|月)|歇|休息|静养)(?!.{0,8}(了?没|吗|听|好了|可以跑了|到期|满了))/
const SEEN =
  /(医生|大夫|内科|骨科|急诊|医院).{0,8}(没事|没问题|问题不大|正常|(可以|(?<!不)能)慢?慢?(跑|动|练|运动))|(查|检查|看)(过|了|完|下来).{0,6}(没事|没问题|正常)/

const isOfOthers = (text: string) => OF_OTHERS.test(text) || NAMED.ofSomeoneElse.test(text)

const SURE = 0.5

/** 停下来才好, in the middle of a talk, is only a little like what stops somebody. */
function stopIn(text: string, goesOn: boolean): string | undefined {
  const [alone] = scriptsMeant(text)
  // 医生没说 forbids nothing.
  return alone && !/没(说|问)/.test(text) && (!goesOn || alone.likelihood > SURE)
    ? alone.of.stopsAll
    : undefined
}

/** 宫缩发紧, two messages after 怀孕五个月 */
const NEAR = 3
const stopOfAll = (text: string, earlier: readonly string[]): string | undefined =>
  earlier.slice(-NEAR).flatMap((one) => dangerOfBoth(one, text)?.stopsAll ?? [])[0]

/** Until the runner says that it is over, or of a danger that a doctor has looked */
export function complaintIn(
  { messages }: Pick<Conversation, 'messages'>,
  now: Date,
  today: DateKey,
): Complaint | null {
  const told = messages
    .filter(
      ({ role, createdAt }) => role === 'USER' && now.getTime() - Date.parse(createdAt ?? '') < FRESH_MS,
    )
    .slice(-LATEST)
    .map(({ content }) => plain(content ?? ''))
  // 不是胸口，是肩膀: what was never meant stops nobody.
  const said = asMeant(told, today)
  const complaint: Complaint = {
    isIll: false,
    hasFever: false,
    site: null,
    score: null,
    failsHop: false,
    night: null,
    stop: null,
  }
  for (const [place, text] of said.entries()) {
    const course = courseOf(text)
    const before = said[place - 1]
    // 心慌怎么办 after coffee
    const isBeside = before !== undefined && isExpected(text, scriptFor(before))
    const stopsAll = isBeside
      ? scriptFor(before).stopsAll
      : (stopIn(text, before !== undefined) ?? stopOfAll(text, said.slice(0, place)))
    const walksAgain = complaint.stop === 'while-lame' && (course === 'healed' || course === 'better')
    if ((SEEN.test(text) && !isLongAgo(text)) || walksAgain) complaint.stop = null
    else if (stopsAll && !isOfOthers(text)) complaint.stop = stopsAll
    else if (TOLD_TO_REST.test(text) && !isOfOthers(text)) complaint.stop ??= 'until-allowed'
    if (hasFever(text) && !isWell(text) && !isLongAgo(text) && !isOfOthers(text)) complaint.hasFever = true
    if (isIll(text)) complaint.isIll = true
    else if (isWell(text)) complaint.isIll = false
    if (!isOfOthers(text)) complaint.night = nightTold(text) ?? complaint.night
    if (complaint.night === 'sleepless' && !nightTold(text) && hasSlept(text)) complaint.night = null
    if (failsHop(text) && !isOfOthers(text)) complaint.failsHop = true
    else if (course === 'healed' || /跳.{0,6}[不没](有)?疼/.test(text)) complaint.failsHop = false
    // 膝盖疼的人跑多少 says nothing of one's own, nor does 不是我，是队员.
    const isTheirs = NAMED.ofSomeoneElse.test(text) && !text.includes('我')
    if (/不是我(的?$|膝|腿|脚|[，,\s]|自己|疼|伤)/.test(text)) complaint.site = complaint.score = null
    else if (isTheirs) continue
    else if (course === 'hurts' || course === 'returns') complaint.site = placeNamed(text) ?? complaint.site
    else if (course === 'better' || course === 'healed') complaint.site = complaint.score = null
    if (complaint.site && !isOfOthers(text)) complaint.score = scoreTold(text) ?? complaint.score
  }
  return Object.values(complaint).some(Boolean) ? complaint : null
}
