/*
 * Reads a wish in Chinese about a planned session, such as fewer repeats, another distance, a
 * slower pace or strides at the end, and returns a changed session or null. The wish is split at
 * THEN, its numerals are normalised by inDigits, and resizedOnce is folded over the parts, so that
 * a later part works on what an earlier one made. resizedOnce picks the function that fits the
 * task tree and the words, and that function asks becomes or minutesWanted for the new figure.
 * Null means that nothing changes, and object identity tells resized whether anything did, so the
 * session passed in must not be mutated.
 */
import type { TrainSetDetails, TrainTaskNode } from '../../src/lib/api/records.ts'
import { singleRepeatBlock } from '../../src/training/workout/tree.ts'
import { treeDistanceKm } from '../../src/training/workout/walk.ts'
import { formatClockDuration } from '../../src/training/format.ts'
import { adjusted } from '../plans/single.ts'
import { sessionDetails } from '../runs/planned.ts'
import { jog, work } from '../runs/sessions.ts'
import { round } from '../numbers.ts'
import { paceNamed } from '../figures/question.ts'
import { numberIn, secondsPerKm } from '../figures/words.ts'
import { THEN } from './reading/change.ts'
import { withDigits } from './reading/pace.ts'

/** A planned session as the runner would rather have it: as many repeats or kilometres as he says, as fast as he says */

// ---- What is said ----

const AMOUNT = String.raw`(\d+(?:\.\d+)?|[一两二三四五六七八九十]+)`
/**
 * 个 counts repeats only where no 小时, 半小时 or 月 follows, so 一个小时 and 3个月 are not taken for a number
 * of repeats.
 */
const UNITS = { km: '公里', reps: '(?:组|趟|次|个(?!半?小时|月))', minutes: '分钟' }
type Unit = keyof typeof UNITS

/** 二十五, where no unit told how to read it */
function valueOf(text: string): number {
  // 二十五 gives tens 二 and ones 五. A leading 十 still matches, with tens as an empty string, which
  // differs from undefined on the next line.
  const [, tens, ones] = /^([一二三四五六七八九]?)十([一二三四五六七八九]?)$/.exec(text) ?? []
  // Undefined means there was no 十 form, and numberIn reads the text whole. An empty tens counts
  // as one, so 十五 is 1 × 10 + 5.
  return tens === undefined ? numberIn(text) : numberIn(tens || '一') * 10 + (ones ? numberIn(ones) : 0)
}

/**
 * The patterns in becomes allow no gap between a figure and its unit, so 20 公里 has to arrive there
 * as 20公里.
 */
const bare = (question: string) => question.replaceAll(/\s/g, '')

/** 一个半小时, 半小时, 40 分钟 */
export function minutesNamed(text: string): number {
  // The skipped group is the 半 behind 小时, which is tested again below. 1小时20分 gives hours 1 and
  // more 20, so 80 minutes; 一个半小时 gives 90.
  const [, hours, half, , more = '0', minutes] =
    /(\d+|一|两|三)个?(半)?(?:小时|钟头)(半)?(?:零?(\d+)分)?|(\d+)\s*分钟/.exec(bare(text)) ?? []
  if (minutes) return Number(minutes)
  if (hours) return numberIn(hours) * 60 + (half || /小时半/.test(text) ? 30 : Number(more))
  // 半小时 has no number before it and fails the pattern above, so it is caught here. 0 means that no
  // duration was told, and minutesWanted turns it into null.
  return /半个?(小时|钟头)/.test(text) ? 30 : 0
}

/** 4 分 20 in 四分二十, 6 分配速 in 六分跑 */
export const inDigits = (text: string): string =>
  withDigits(
    text
      // 十二三公里, 七八公里
      .replaceAll(
        /(二?十[一二三四五六七八]|(?<![十\d点])[二三四五六七八])[二三四五六七八九](?=公里)/g,
        (_, least: string) => String(valueOf(least)),
      )
      // 六分钟一公里, 每公里 5 分半
      .replaceAll(/([三四五六七八3-8])分钟?(半|[0-5]\d)?秒?[一每]公里/g, '$1分$2配速')
      .replaceAll(/[一每]公里(?:跑|按)?([三四五六七八3-8])分钟?(半|[0-5]\d)?秒?/g, '$1分$2配速')
      // 跑完要开车三小时 says nothing of the run.
      .replaceAll(
        /(开车|坐车|开会|上课|加班|睡觉?|飞|高铁|火车)\S{0,3}?[\d一两三四五六七八九十]+个?半?(小时|分钟)/g,
        '',
      )
      .replaceAll(
        /分([二三四五]?)十([一二三四五六七八九]?)(?!公里|组|天)/g,
        (_, tens: string, ones: string) => `分${tens ? numberIn(tens) : 1}${ones ? numberIn(ones) : 0}`,
      )
      .replaceAll(/(?<![\d十])([三四五六七八3-8])分(?=跑(?!步机))/g, '$1分配速')
      // 800 的 6 个
      .replaceAll(/(?<!\d)(\d{3,4})米?的\s*(\d{1,2})[个组次]/g, '$2组$1米')
      // 再慢十秒
      .replaceAll(/([一二三四五六七八九]?十[一二三四五六七八九]?|[五六七八九])(?=秒)/g, (told) =>
        String(valueOf(told)),
      )
      // 跑个半马
      .replace(/(?<=[跑个成到])半[马程](?!马|的?(配速|比赛|赛))/, '21公里')
      .replaceAll(/配速([三四五六七八3-8])分(?![半\d钟])/g, '$1分配速'),
  )

/** 5 分配, 5 分半配速, 配速 5:10 */
export function paceWanted(asked: string): number | null {
  const question = inDigits(asked)
  // Completes a lone 配 and drops up to two characters and 到, 成 or 为 before the figure, so 配速改到5:10
  // reaches paceNamed as 配速5:10.
  const named = paceNamed(
    question.replace(/配(?!速)/, '配速').replace(/(?<=配速)[^\d]{0,2}[到成为](?=\d)/, ''),
  )
  // 8 公里 5 分 20
  const [, minutes, rest] = /(?<!\d)([3-9])分(半|[0-5]\d)(?!钟|\d)/.exec(question) ?? []
  // Without the word 配速, only 3 to 9 minutes with a second part count as a pace: 5分20 is 5 × 60 +
  // 20 = 320 seconds a kilometre, 5分半 is 330. A following 钟 marks a duration instead.
  return named ?? (minutes ? Number(minutes) * 60 + (rest === '半' ? 30 : Number(rest)) : null)
}

/**
 * The longest repeat that counts as a stride. 6组400米 gives null, so resizedOnce goes on to its
 * other branches.
 */
const SHORT_METRES = 200
/** 6 组 100 米, run fast after the rest */
export function stridesNamed(question: string) {
  const [, times, metres] = /(\d+)\s*(?:组|个|次|[×xX*乘])\s*(\d{2,3})\s*米/.exec(question) ?? []
  return times && Number(metres) <= SHORT_METRES ? { times: Number(times), metres: Number(metres) } : null
}

/** 减半, 减 20%, 减两成: what remains of it */
export function shareNamed(question: string): number | null {
  if (/一半|减半|对半|半程/.test(question)) return 0.5
  const [, whole, part] = /([二三四五])分之([一二三四])/.exec(question) ?? []
  // The whole comes first in a Chinese fraction. 减三分之一 leaves 1 − 1/3, while 跑三分之二 has no word for
  // taking off and means 2/3 itself.
  if (whole)
    return /[减砍少去掉]/.test(question)
      ? 1 - numberIn(part) / numberIn(whole)
      : numberIn(part) / numberIn(whole)
  // 按七成来 says what stays.
  const [, stays] = /(?:按|照|跑|留|剩|只)(?:平时的?|原来的?)?([一二三四五六七八九])成/.exec(question) ?? []
  // Has to return before the last pattern, which reads 成 as the size of a change: 按七成 keeps 0.7,
  // whereas 减七成 keeps 0.3.
  if (stays) return numberIn(stays) / 10
  const [, off] = new RegExp(`${AMOUNT}折`).exec(question) ?? []
  if (off) return numberIn(off) / 10
  // 减20% gives 1 − 0.2 = 0.8 and 加两成 gives 1 + 0.2 = 1.2. With no word for growth, the share is
  // taken off.
  const [, percent, tenths] = new RegExp(String.raw`(\d+)%|${AMOUNT}成`).exec(question) ?? []
  const share = percent ? Number(percent) / 100 : tenths ? numberIn(tenths) / 10 : 0
  if (!share) return null
  return /[加提增涨多]/.test(question) ? 1 + share : 1 - share
}

/** Of what it is now, as the question would have it: 减到 24 says what it becomes, 减掉 6 公里 what goes. */
function becomes(question: string, unit: Unit, now: number): number | null {
  const amount = `${AMOUNT}${UNITS[unit]}`
  // Finds an amount with its unit directly behind one of the given words. 0 stands for no such
  // phrase, so the callers can test it for truth.
  const by = (words: string) => {
    const [, told] = new RegExp(`(?:${words})掉?${amount}`).exec(question) ?? []
    return told ? valueOf(told) : 0
  }
  // A change by an amount is read before any target. Otherwise 减掉6公里 from 30 would fall through to
  // the plain amounts below and become 6 instead of 24. The lookbehinds here and in the next
  // pattern keep 太少 and 太多 as complaints, not orders.
  const less = by('[减砍降删去拿]|(?:(?<!太)少|缩短?|短)[跑做练来上]?')
  if (less) return now - less
  const more = by('(?:加|(?<!太)多|延长|长)[跑做练来上]?')
  if (more) return now + more
  const share = shareNamed(question)
  if (share) return now * share
  // Candidates come in order of preference: a figure behind a word such as 到 or 只, then one with
  // the unit, then a bare one at the end or before 行. The filter drops the present figure, so with
  // 28 planned, 28公里太长，跑24吧 yields 24.
  const told = [
    ...question.matchAll(
      new RegExp(
        `(?:[到成为就剩]|[改换变]|只|超过|控制在|最多|顶多|封顶|(?<!想)[跑做练])${AMOUNT}(?![分%:×xX*成折号]|小时|个半?小时|[天次下点些堂节])`,
        'g',
      ),
    ),
    ...question.matchAll(new RegExp(amount, 'g')),
    // 太多了，20 行不行
    ...question.matchAll(/(\d+)(?=[吧也就]?(行|可以|够|好|封顶)|吧?$)/g),
  ]
    .map(([, value]) => valueOf(value!))
    .filter((value) => value > 0 && value !== now && !(value > now && /太(多|长|远|累)/.test(question)))
  // 跑不了 28 公里 says what it is now, 还是 28 公里 what it shall stay.
  const stays = new RegExp(`(?:[改换加减降提][成到为]|还是|就)${AMOUNT}`).exec(question)?.[1]
  // Null makes withReps and withDistance take their usual step. Naming the present figure after 还是
  // returns now instead, which they see as no change.
  return told[0] ?? (stays && valueOf(stays) === now ? now : null)
}

/** 短 10 分钟 says what goes, 40 分钟 what it becomes. */
const minutesWanted = (question: string, now: number): number | null =>
  /[减砍少短长加多]\D{0,3}\d+分钟/.test(question)
    ? becomes(question, 'minutes', now)
    : minutesNamed(question) || null

/**
 * A complaint counts as a wish for the opposite, so 太长 asks for less. 太短 matches here too because
 * of its 短, which is why isMore asks saysMore first.
 */
const saysLess = (question: string) => /减|少|短|轻|松|降|调低|太(长|多|难|累|重|远|久)|缩|砍/.test(question)
const saysMore = (question: string) =>
  /加|多[跑做练来排]|延长|长一?点|不过瘾|太(少|短|轻松)|提/.test(question)

// ---- What becomes of it ----

/** All that is taken off goes off the longest stretch. */
function withKm(task: TrainTaskNode, km: number): TrainTaskNode {
  // A task without children is its own only step. The km passed in is the new total of the whole
  // task, not of the step that changes.
  const steps = task.children ?? [task]
  // A step with children, such as a block of repeats, counts as 0, so a plain stretch with a
  // distance is chosen before it. On a tie the earlier step wins.
  const lengthOf = (step: TrainTaskNode) => (step.children ? 0 : treeDistanceKm(step))
  const longest = steps.reduce((one, other) => (lengthOf(other) > lengthOf(one) ? other : one))
  // The chosen step takes the whole difference. With 2 km, 10 km and 2 km and a new total of 11,
  // it becomes 10 − 14 + 11 = 7.
  const value = round(lengthOf(longest) - treeDistanceKm(task) + km, 1)
  const shortened = { ...longest, targetValue: { targetType: 'DISTANCE', value, unit: 'KM' } }
  if (!task.children) return shortened
  return { ...task, children: steps.map((step) => (step === longest ? shortened : step)) }
}

/** A little less is a quarter. */
const LESS = 0.75
const MORE = 1.1
const LEAST_KM = 1

function withReps(
  details: TrainSetDetails,
  question: string,
  now: number,
  isMore: boolean,
): TrainSetDetails | null {
  // Without a figure, one repeat is added or dropped. A share can give a fraction: half of 5 is
  // 2.5 and rounds to 3.
  const reps = Math.round(becomes(question, 'reps', now) ?? (isMore ? now + 1 : now - 1))
  // Taking one from a single repeat gives 0, which is refused rather than leaving an empty set.
  return reps > 0 && reps !== now ? adjusted(details, { reps }) : null
}

function withDistance(details: TrainSetDetails, question: string, isMore: boolean): TrainSetDetails | null {
  const { trainTask, paceRange, name } = details
  // whole is the length of the tree and now the figure in the name. They differ where warm-up and
  // cool-down are left out of the name, so the change is worked out on now and the same difference
  // is then added to whole.
  const whole = trainTask ? treeDistanceKm(trainTask) : 0
  if (!trainTask || !whole) return null
  // 节奏跑 5 公里 is called by the stretch between warming up and cooling down.
  const now = Number(/[\d.]+(?= 公里)/.exec(name ?? '')?.[0] ?? whole)
  // Minutes turn into kilometres only with a pace; without one the question is read for kilometres
  // alone.
  const pace = secondsPerKm(paceRange ?? '')
  const minutes = pace ? minutesWanted(question, (whole * pace) / 60) : null
  // The minutes hold for the whole session. 40 minutes at 300 seconds a kilometre are 8 km, so
  // with whole 14 and now 10 the named stretch becomes 8 − 14 + 10 = 4.
  const wanted = minutes ? (minutes * 60) / pace - whole + now : becomes(question, 'km', now)
  // Growth is at least one kilometre, because a tenth of a short run would be rounded away: 4
  // becomes 5, where 4.4 would go back to 4. Less turns 12 into 9.
  const usual = isMore ? Math.max(now + 1, now * MORE) : now * LESS
  const km = Number.isInteger(wanted) ? wanted! : Math.round(wanted ?? usual)
  // 都别超过 25 leaves what is shorter.
  const isMost = /超过|最多|顶多|以内|控制在|封顶/.test(question) && km > now
  if (km < LEAST_KM || km === now || isMost) return null
  return {
    ...details,
    name: name?.replace(/[\d.]+(?= 公里)/, String(km)),
    trainTask: withKm(trainTask, round(whole + km - now, 1)),
  }
}

const LEAST_MINUTES = 5
const LONGER = 1.25
/** What goes by the clock alone: 骑行 45 分钟, 走跑交替 20 分钟 */
function withMinutes(details: TrainSetDetails, question: string, isMore: boolean): TrainSetDetails | null {
  const { trainTask, name } = details
  // The tree has no distance here, so the present length comes from the name. A name without 分钟
  // gives 0 and is refused below.
  const now = Number(/\d+(?= 分钟)/.exec(name ?? '')?.[0] ?? 0)
  const share = shareNamed(question) ?? (isMore ? LONGER : LESS)
  const minutes = Math.round(minutesWanted(question, now) ?? now * share)
  if (!trainTask || !now || minutes < LEAST_MINUTES || minutes === now) return null
  const { repeatance, children } = trainTask
  // A task with children is resized by its rounds: 5 rounds in 20 minutes cut to 12 become 5 × 12
  // / 20 = 3, and one round at least stays. A single step gets an ISO 8601 duration such as PT34M.
  const task = children
    ? { ...trainTask, repeatance: Math.max(1, Math.round(((repeatance ?? 1) * minutes) / now)) }
    : { ...trainTask, targetValue: { targetType: 'TIME', duration: `PT${minutes}M` } }
  return { ...details, name: name!.replace(/\d+(?= 分钟)/, String(minutes)), trainTask: task }
}

const STRIDE = 1.2
function withStrides(details: TrainSetDetails, times: number, metres: number): TrainSetDetails | null {
  const { trainTask, name } = details
  if (!trainTask) return null
  const steps = [work(metres, STRIDE), jog(metres)]
  // Builds an easy session of a jog and the strides just for its task tree, so that the block of
  // repeats has the shape sessionDetails gives it. That is why the texts are empty.
  const { trainTask: made } = sessionDetails(
    {
      kind: 'easy',
      sport: 'RUN',
      name: '',
      purpose: '',
      description: '',
      category: '',
      parts: [jog(1000), { times, steps }],
    },
    300,
    0,
  )
  const strides = made?.children?.at(-1)
  if (!strides) return null
  const children = [...(trainTask.children ?? [trainTask]), strides]
  // A run that is a single step has no parent to hold the strides, so the root of the built
  // session is borrowed. Its own children are replaced either way.
  const whole = trainTask.children ? trainTask : made
  return { ...details, name: `${name} + ${times} × ${metres} 米`, trainTask: { ...whole, children } }
}

const clockOf = (seconds: number) => formatClockDuration(seconds)

/** What was written of its old length or pace holds no more; how long it takes goes along. */
export function withOwnNotes(details: TrainSetDetails, before: TrainSetDetails): TrainSetDetails {
  const secondsOf = ({ trainTask, paceRange }: TrainSetDetails) =>
    (trainTask ? treeDistanceKm(trainTask) : 0) * secondsPerKm(paceRange ?? '')
  // Time is distance times pace, so 10 km cut to 8 at the same pace gives 0.8. A session without
  // distance or pace divides by zero, and the finite check below then leaves the notes alone.
  const share = secondsOf(details) / secondsOf(before)
  const { detail: _, progression: __, durationMin, ...notes } = details.planCoach ?? {}
  if (!details.planCoach || !Number.isFinite(share) || share === 1) return details
  // A missing durationMin stays missing, where multiplying it would give NaN.
  return { ...details, planCoach: { ...notes, durationMin: durationMin && Math.round(durationMin * share) } }
}

const SLOWER = 10
/** So many seconds a kilometre; null where it has no pace */
export function slowerBy(details: TrainSetDetails, seconds: number): TrainSetDetails | null {
  const slower = (_: string, minutes: string, rest: string) =>
    formatClockDuration(Number(minutes) * 60 + Number(rest) + seconds)
  // Both ends of a range move alike: 5:30 is 330 seconds and with 10 more becomes 340.
  const paceRange = details.paceRange?.replaceAll(/(\d+)[':](\d\d)/g, slower)
  return paceRange ? withOwnNotes(adjusted(details, { paceRange }), details) : null
}

/** 有氧跑 + 6 × 100 米 without what comes after the run; null where there is nothing of the kind */
function withoutStrides(details: TrainSetDetails): TrainSetDetails | null {
  const { name = '', trainTask } = details
  const [run] = name?.split(' + ') ?? []
  const children = trainTask?.children?.filter(({ repeatance }) => (repeatance ?? 1) <= 1)
  const isLess = children && children.length < trainTask!.children!.length
  // Tree and name must both show the extra part. A main set of repeats without " + " in the name
  // is therefore not removed.
  return isLess && run !== name ? { ...details, name: run, trainTask: { ...trainTask, children } } : null
}

/** 加速跑改成 4 组: the run before them stays as it is. */
function withFewerStrides(details: TrainSetDetails, question: string, now: number): TrainSetDetails | null {
  const { name, trainTask } = details
  // With no figure the count stays and null follows; unlike withReps there is no usual step.
  const reps = Math.round(becomes(question, 'reps', now) ?? now)
  if (!trainTask || reps < 1 || reps === now) return null
  const children = trainTask.children?.map((one) =>
    (one.repeatance ?? 1) > 1 ? { ...one, repeatance: reps } : one,
  )
  return { ...details, name: name?.replace(/\+ \d+ ×/, `+ ${reps} ×`), trainTask: { ...trainTask, children } }
}

function resizedOnce(details: TrainSetDetails, question: string, wantsMore: boolean): TrainSetDetails | null {
  const { trainTask } = details
  // Only a vague wish for slower counts. 慢10秒 and a named pace are left to the end of this
  // function.
  const wantsSlower =
    /慢一?[点些]|太快|(不|别)(要|想|能)?跑?(那么|这么)?快/.test(question) &&
    !/慢\D{0,2}\d+秒/.test(question) &&
    paceWanted(question) === null
  const slower = wantsSlower ? slowerBy(details, SLOWER) : null
  // 慢点跑，别超过 15, 慢点短点
  const rest = slower && /\d|短|少|近/.test(question) ? question.replace(/慢一?[点些]跑?/, '') : null
  if (slower) return (rest && resizedOnce(slower, rest, wantsMore)) || slower
  const isWithout = /去掉|不(要|做|跑)|免了|删|取消/.test(question) && /100米|冲刺|加速/.test(question)
  // Removal is settled before adding, since 去掉后面的6组100米 also contains 后面 and would otherwise
  // append another set.
  if (isWithout) return withoutStrides(details)
  const strides = /加|再来|后面/.test(question) ? stridesNamed(question) : null
  if (strides) return withStrides(details, strides.times, strides.metres)
  const repeats = trainTask && singleRepeatBlock(trainTask)?.repeats
  // Marks a run with strides behind it, such as 有氧跑 + 6 × 100 米. There a figure without a unit
  // means the kilometres of the run, not the repeats.
  const isLong = repeats && / \+ /.test(details.name ?? '')
  const pace = paceWanted(question)
  const isMore = saysMore(question) || (wantsMore && !saysLess(question))
  // 5 分半配速 says nothing of how far.
  const amount = question
    .replace(/长(距离|跑)|配速|每公里|\d{3,4}米?的/g, '')
    .replace(/(配速)?\d(分(?!钟)半?|[:：])(\d\d)?的?配?速?/, '')
    .replace(/慢\D{0,2}\d+秒/, '')
  // Tested on what is left once pace phrases are cut. 5分半配速 leaves nothing, so only the pace
  // changes; its 5 or 半 would otherwise pass for a length.
  const saysAmount = /公里|组|个|分钟|小时|半|%|\d|长|短|减|加|少|多|太|砍|缩|轻|松|降|调低|简单|折/.test(
    amount,
  )
  // A tree without distance goes by the clock. Otherwise the words decide between repeats, strides
  // and kilometres, and a unit of distance or time leads to withDistance.
  const sized = !saysAmount
    ? null
    : trainTask && !treeDistanceKm(trainTask)
      ? withMinutes(details, amount, isMore)
      : repeats && !isLong && !/公里|小时|分钟/.test(amount)
        ? withReps(details, amount, repeats, isMore)
        : isLong && repeats && /\d[组个趟次]/.test(amount) && !/公里|小时|分钟/.test(amount)
          ? withFewerStrides(details, amount, repeats)
          : withDistance(details, amount, isMore)
  const [, seconds] = /慢\D{0,2}(\d+)秒/.exec(question) ?? []
  if (seconds) return slowerBy(sized ?? details, Number(seconds))
  if (!pace) return sized
  // The pace fills both ends of the range and applies on top of any new length.
  return adjusted(sized ?? details, { paceRange: `${clockOf(pace)}-${clockOf(pace)}` })
}

/** What is said one after the other adds up; null where nothing of it would change. */
export function resized(
  details: TrainSetDetails,
  question: string,
  wantsMore = false,
): TrainSetDetails | null {
  // 改成多少好 wants a figure, and no draft.
  if (/多少|什么|(?<!那|这)几(公里|组|个|分)/.test(question)) return null
  // A part that changes nothing hands on the session as it stood, so it does not undo the parts
  // around it.
  const now = question
    .split(THEN)
    .reduce((before, wish) => resizedOnce(before, bare(inDigits(wish)), wantsMore) ?? before, details)
  return now === details ? null : withOwnNotes(now, details)
}

/** 每天只有一个小时: null where it is short enough as it is */
export function within(details: TrainSetDetails, minutes: number): TrainSetDetails | null {
  const less = resized(details, `改成${minutes}分钟`)
  const kmOf = ({ trainTask }: TrainSetDetails) => (trainTask ? treeDistanceKm(trainTask) : 0)
  // The same wish would lengthen a session shorter than the limit, so only fewer kilometres count.
  // A session without distance compares 0 with 0 and gives null.
  return less && kmOf(less) < kmOf(details) ? less : null
}
