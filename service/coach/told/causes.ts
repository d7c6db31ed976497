/*
 * Explains in Chinese sentences why a run was slow, high in heart rate, good or fading. Each cause
 * looks at one Seen run and gives back either its sentence or something falsy when it doesn't
 * hold. CAUSES pairs a question with a denial and a list of causes, and causeTold tries the denial
 * first, then tells the first cause that holds and hasn't been said yet. The order of a list is
 * therefore its priority. Nothing is remembered here: what was already said is asked of the glance
 * through wasSaid, which is given the whole sentence.
 */
import { meanOf, sumOf } from '../../../src/lib/checks.ts'
import { shiftDateKey } from '../../../src/lib/time.ts'
import { injuriesOf } from '../../body/injuries.ts'
import { metricOf, METRICS } from '../../body/recovery.ts'
import { activitiesOf, latestRun, runOf, type Glance, type Run } from '../../figures/glance.ts'
import { isRun } from '../../runs/activity.ts'
import { halvesOf, kilometresOf } from '../../figures/runs.ts'
import { hasWrongHeart, isHard, isHilly, isLong, isRace, repsOf, runsOn } from '../../figures/which-run.ts'
import { paceText } from '../../figures/words.ts'
import type { RunSide } from '../reading/run-side.ts'
import { kmText, runInWords, timeText } from './amounts.ts'
import { courseOf, lostAfter, SAME_HEART, SAME_PACE, wasSaid, type Seen } from './seen-run.ts'
import { FADED } from './splits.ts'

/** Why one run was slow, why its heart was high, why it faded */

const ownRuns = (glance: Glance): Run[] => activitiesOf(glance).filter(isRun).map(runOf)

/** Nothing where it wasn't so */
type Cause = (seen: Seen) => string | false | null | undefined

const hills: Cause = ({ run }) =>
  isHilly(run) && `坡多，那次爬升${Math.round(run.entry.elevationMeters!)}米。`

/**
 * Only the calendar day right before counts, and the first hard or long run found on it is the one
 * named.
 */
const tiredLegs: Cause = ({ glance, run }) => {
  const before = runsOn(glance, shiftDateKey(run.day, -1)).find((one) => isHard(one) || isLong(one))
  return before && `前一天刚跑完${before.entry.name}，身体还没歇过来。`
}

const shortNight: Cause = ({ glance: { world, userId }, run }) => {
  const { metric, nights = [] } = metricOf(
    world,
    userId,
    METRICS.find(({ key }) => key === 'sleep')!,
  )
  // A night is matched by the date of the run's own day, so that is the day its record has to
  // carry for it to be told as the night before.
  const night = nights.find(({ date }) => date === run.day)
  // The value is in hours and timeText is given seconds: 5.5 becomes 19800. Without a lower bound
  // in the metric there is nothing to call short, so no cause.
  return night && metric.low && night.value < metric.low
    ? `前一晚只睡了${timeText(night.value * 3600)}，比平时少。`
    : null
}

const hurt: Cause = ({ glance: { world, userId }, run: { day } }) => {
  // Date keys compare as text. An injury counts from its first day up to the day before recovery,
  // and one without a recovery day is still open.
  const injury = injuriesOf(world, userId).find(
    ({ startedOn, recoveredOn }) => startedOn <= day && (!recoveredOn || recoveredOn > day),
  )
  return injury && `那时${injury.bodySite.split(' · ')[0]}正伤着，跑不开很正常。`
}

const summer: Cause = ({ run: { day } }) => {
  const month = Number(day.slice(5, 7))
  // June to September: the key's characters 5 and 6 give "06", so 6 passes and 10 doesn't.
  return month > 5 && month < 10 && `${month}月天热，同样使劲每公里慢十来秒，心率也高几下。`
}

const fastStart: Cause = ({ run, pace }) => {
  const all = kilometresOf(run).flatMap((one) => one.pace ?? [])
  // Kilometres without a pace were dropped above, so five with a pace are needed, and "the first
  // two" are the first two that have one.
  const begun = all.length > 4 ? meanOf(all.slice(0, 2)) : null
  return (
    begun !== null &&
    pace - begun > FADED &&
    `开头快了，头两公里${paceText(begun)}，全程平均${paceText(pace)}。`
  )
}

/** The first kilometre of a race is a crowd: the quarter after it shows how fast it was begun. */
const fastQuarter: Cause = ({ run, pace }) => {
  const all = kilometresOf(run).flatMap((one) => one.pace ?? [])
  const last = Math.ceil(all.length / 4)
  // With 10 paces last is 3 and the slice holds kilometres 2 and 3. At least 9 paces are needed
  // for last to exceed 2. Otherwise begun equals pace, and the difference of 0 tells nothing.
  const begun = isRace(run) && last > 2 ? meanOf(all.slice(1, last))! : pace
  return (
    pace - begun > FADED &&
    `前面跑快了，第2到${last}公里平均${paceText(begun)}，全程平均${paceText(pace)}，后面就还回去了。`
  )
}

const faded: Cause = ({ run }) =>
  lostAfter(run) > FADED && `慢在后半程，每公里比前半程慢了${lostAfter(run)}秒。`

const longest: Cause = ({ glance, run }) => {
  const since = shiftDateKey(run.day, -28)
  // The window ends before the run's own day, so the run can't find itself. One of equal length
  // also counts and takes the claim away.
  const isLonger = (one: Run) =>
    one.day >= since && one.day < run.day && (one.entry.distanceKm ?? 0) >= (run.entry.distanceKm ?? 0)
  return (
    isLong(run) &&
    !latestRun(glance, isLonger) &&
    `那是一个月里最长的一次，${kmText(run.entry.distanceKm!)}，腿还不习惯。`
  )
}

/** What it was, unless it wasn't so at all */
interface Reasons {
  denied: Cause
  causes: readonly Cause[]
}

const slow: readonly Cause[] = [
  ({ run, kind }) => {
    const reps = repsOf(run)
    // Repetitions without a pace are left out of the mean but still counted in the number told.
    const mean = meanOf(reps.flatMap(({ paceSecPerKm }) => paceSecPerKm ?? []))
    return kind === 'reps' && `慢在热身和组间的慢跑，${reps.length}组本身平均${paceText(mean)}。`
  },
  ({ kind, heart }) => kind === 'recovery' && `那是恢复跑，就该这么慢${heart ? `，心率${heart}` : ''}。`,
  hills,
  ({ usual, heart }) =>
    usual?.heart && heart && usual.heart - heart > SAME_HEART
      ? `你没使劲，心率${heart}，比平时低${Math.round(usual.heart - heart)}下。`
      : null,
  faded,
  tiredLegs,
  shortNight,
  hurt,
  summer,
]

/**
 * A wrong reading comes first, since it would make every other reason pointless. Then come the
 * kinds of run that are meant to be high, and only then pace, hills and weather.
 */
const high: readonly Cause[] = [
  ({ run }) => hasWrongHeart(run) && '多半是手表记错了，有一段把步频当成了心率。',
  ({ kind, heart }) => kind === 'race' && `比赛就该这么高，平均${heart}。`,
  ({ kind, heart, usual, name }) =>
    (kind === 'reps' || kind === 'tempo') &&
    `那是${name}，心率就该上去，平均${heart}${usual?.heart ? `，你平时${name}${Math.round(usual.heart)}` : ''}。`,
  ({ usual, pace }) =>
    usual &&
    usual.pace - pace > SAME_PACE &&
    `跑快了，平均${paceText(pace)}，比平时每公里快${Math.round(usual.pace - pace)}秒。`,
  hills,
  ({ run }) => {
    const { warm, second } = halvesOf(run) ?? {}
    const [before, after] = [warm?.heartRate, second?.heartRate]
    // More than 5 percent is asked for: from 150 the second half has to pass 157.5.
    return before && after && after > 1.05 * before
      ? `后半程才高上去的，从${Math.round(before)}到${Math.round(after)}，多半是热或者缺水。`
      : null
  },
  tiredLegs,
  shortNight,
  summer,
]

/** What kept the second half as fast as the first */
function kept({ run }: Seen): string {
  const [first] = kilometresOf(run)
  // Pace is in seconds per kilometre, so a larger number is a slower start.
  const isEasyStart = first?.pace && first.pace > (run.entry.paceSecondsPerKm ?? 0)
  return isEasyStart
    ? `因为起得不快，头一公里${paceText(first.pace)}，后面就守得住。`
    : '因为配速定得合适，一直在你撑得住的速度里。'
}

/** Weeks with more running than before them show later. */
const MUCH_MORE = 1.1
const trained: Cause = ({ glance, run }) => {
  // Kilometres a week between two distances back from the run. The nearer edge is excluded, so
  // weekly(56, 0) leaves out the run's own day and divides by 8 weeks.
  const weekly = (from: number, to: number) =>
    sumOf(
      ownRuns(glance)
        .filter(({ day }) => day >= shiftDateKey(run.day, -from) && day < shiftDateKey(run.day, -to))
        .map(({ entry }) => entry.distanceKm ?? 0),
    ) /
    ((from - to) / 7)
  const [late, before] = [weekly(56, 0), weekly(112, 56)]
  // 320 km in the late eight weeks is 40 a week, and 280 before is 35: 40 is over 38.5, so it is
  // told. Without earlier running there is nothing to compare with.
  return (
    before > 0 &&
    late > MUCH_MORE * before &&
    `之前八周练得多，平均一周${kmText(late)}，再往前${kmText(before)}。`
  )
}

const good: readonly Cause[] = [
  trained,
  (seen) => lostAfter(seen.run) <= FADED && `跑得匀，${courseOf(seen.run)}，一点没掉。`,
  ({ glance, run }) => !runsOn(glance, shiftDateKey(run.day, -1)).length && '前一天歇了，腿是新鲜的。',
  ({ run: { day } }) => !['06', '07', '08', '09'].includes(day.slice(5, 7)) && '那天不热，同样使劲能快几秒。',
]

/** So little of it nobody runs a race without. */
const LITTLE = 12
const little: Cause = ({ run }) =>
  isRace(run) &&
  lostAfter(run) <= LITTLE &&
  `掉得不多，后半程每公里慢了${lostAfter(run)}秒，比赛跑到后面多半都这样。`

const fading: readonly Cause[] = [
  fastStart,
  fastQuarter,
  longest,
  hills,
  tiredLegs,
  shortNight,
  hurt,
  summer,
  little,
]

export const CAUSES: Partial<Record<RunSide, Reasons>> = {
  'why-slow': {
    // With no usual pace this is falsy and the causes are tried instead. A run faster than usual
    // gives a negative difference, so it is denied as well.
    denied: ({ usual, pace, name }) =>
      usual &&
      pace - usual.pace <= SAME_PACE &&
      `不算慢，平均${paceText(pace)}，你平时${name}${paceText(usual.pace)}。`,
    causes: slow,
  },
  'why-high': {
    denied: ({ usual, heart, name }) =>
      usual?.heart && heart && heart - usual.heart <= SAME_HEART
        ? `不算高，平均${heart}，你平时${name}${Math.round(usual.heart)}。`
        : null,
    causes: high,
  },
  'why-good': { denied: () => null, causes: good },
  'why-faded': {
    // 为什么 after 没掉 asks why not.
    denied: (seen) =>
      lostAfter(seen.run) <= FADED &&
      (seen.glance.said?.startsWith('没掉') ? kept(seen) : `没掉，${courseOf(seen.run)}。`),
    causes: fading,
  },
}

/** Whoever asks again, or knows that it wasn't that, hears the next one. */
export function causeTold(seen: Seen, { denied, causes }: Reasons): string[] {
  const { glance, run, when, kind } = seen
  const which = `说的是${when}的${run.entry.name}，${runInWords(run)}。`
  // What was meant to be slow or hard needs no other word.
  const isMeant = kind === 'reps' || kind === 'recovery' || kind === 'tempo'
  const denial = isMeant ? null : denied(seen)
  // A denial ends the answer even when it was said before: the second time it is only worded
  // differently, and no cause is looked for.
  if (denial)
    return wasSaid(glance, denial) ? ['真没有，数据上跟平时一样，感觉有时候会骗人。', which] : [denial, which]
  // The empty array drops whatever a cause returned as falsy, so found holds sentences alone,
  // still in the order of the list.
  const found = causes.flatMap((cause) => cause(seen) || [])
  const open = found.find((text) => !wasSaid(glance, text))
  if (open) return [open, which]
  // Reached when each cause that holds has been said, or when none held. The first sentence tells
  // these two apart.
  return [
    found.length ? '别的原因记录里看不出来，坡和前一天都查过了。' : '记录里找不到原因。',
    '天气、吃没吃够、心里烦不烦，你比记录清楚。一次说明不了什么，看下一次。',
  ]
}
