/*
 * Answers single questions about one run beyond its pace: walking and stops, climbs, load,
 * records, rests between repetitions, the sleep before it, the warm-up and how to run next time.
 * Each function takes the same description of a run already chosen and returns finished sentences,
 * often with one that names the run, so that the reader can tell which was meant. Null means that
 * the figure is lacking or that the question belongs to another teller.
 */
import { bestEffortDistanceLabel } from '../../../src/home/bests/efforts.ts'
import { sumOf } from '../../../src/lib/checks.ts'
import { formatClock } from '../../../src/lib/durations.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { metricOf, METRICS } from '../../body/recovery.ts'
import { openInjuries } from '../../figures/body.ts'
import { DISTANCES } from '../../figures/gains.ts'
import { activitiesOf } from '../../figures/glance.ts'
import { piecesOnFoot } from '../../figures/on-foot.ts'
import { kilometresOf } from '../../figures/runs.ts'
import { paceText } from '../../figures/words.ts'
import { dayOf, isRun } from '../../runs/activity.ts'
import { effortsOver } from '../../runs/efforts.ts'
import { kmText, runInWords, timeText } from './amounts.ts'
import { lostAfter, repsLost, type Seen } from './seen-run.ts'
import { FADED } from './splits.ts'

/** What is known of one run besides its pace: walks, climbs, rests, the night before it */

/** Seconds per kilometre that nobody runs */
const WALKING = 510

export function walkedTold({ run, when }: Seen): string[] | null {
  const pieces = piecesOnFoot(run.activity)
  if (!pieces.length) return null
  // 200 metres in 120 seconds are 600 seconds per kilometre, above 510, and count as walked.
  const walked = pieces.filter(({ metres, seconds }) => (1000 * seconds) / metres > WALKING)
  // Pauses of five seconds or less are ignored, and so are pieces without a pause.
  const stops = pieces.flatMap(({ pause }) => (pause > 5 ? pause : []))
  const stopped = stops.length ? `停过${stops.length}次，一共${formatClock(sumOf(stops))}` : '没有停表'
  // Kilometres without a pace are dropped here. The figure is only told when no piece was walked.
  const slowest = Math.max(...kilometresOf(run).flatMap(({ pace }) => pace ?? []))
  return [
    walked.length
      ? `走了一段，大约${timeText(sumOf(walked.map(({ seconds }) => seconds)))}，中间${stopped}。`
      : `没走，最慢的一公里${paceText(slowest)}，中间${stopped}。`,
    `说的是${when}的${run.entry.name}。`,
  ]
}

/** Metres up for each metre */
const STEEP = 0.02

export function uphillTold({ run, when, kind }: Seen): string[] | null {
  // 几个上坡 asks for the repetitions.
  if (kind === 'reps') return null
  const pieces = piecesOnFoot(run.activity)
  // Net climb: 12 metres up and 2 down over 400 metres give 0.025, which is steep enough to be
  // uphill.
  const rise = ({ ascent, descent, metres }: (typeof pieces)[number]) => (ascent - descent) / metres
  // Divides total time by total distance, so a long piece weighs more than a short one; a mean of
  // the paces would not do that.
  const paceOver = (some: typeof pieces) =>
    (1000 * sumOf(some.map(({ seconds }) => seconds))) / sumOf(some.map(({ metres }) => metres))
  const up = pieces.filter((piece) => rise(piece) > STEEP)
  // Pieces that fall more steeply than this are in neither group, so downhill running doesn't
  // flatter the flat pace.
  const level = pieces.filter((piece) => Math.abs(rise(piece)) <= STEEP)
  const climb = Math.round(run.entry.elevationMeters ?? 0)
  // Both groups must have pieces, or paceOver would divide by zero below.
  if (!up.length || !level.length) return [`${when}的${run.entry.name}没什么坡，一共爬升${climb}米。`]
  const lost = Math.round(paceOver(up) - paceOver(level))
  return [
    `上坡每公里${lost > 0 ? '慢' : '快'}${Math.abs(lost)}秒：坡上${paceText(paceOver(up))}，平路${paceText(paceOver(level))}。`,
    `说的是${when}的${run.entry.name}，一共爬升${climb}米。`,
  ]
}

// ---- What else is known of it ----

export function loadTold({ run, when }: Seen): string[] | null {
  const { avgTrainLoad, relativeLoadLevel } = run.activity.item.summary ?? {}
  // A load of 0 is treated like a missing one.
  if (!avgTrainLoad) return null
  return [
    `${relativeLoadLevel ? `${relativeLoadLevel}，` : ''}${when}的${run.entry.name}负荷${Math.round(avgTrainLoad)}。`,
    '高低是跟你平时一次的负荷比出来的。',
  ]
}

/** 昨天破PB了吗 */
export function recordTold({ glance, run, when }: Seen): string[] {
  // Later runs are left out, so a record stays one for its day even if it has been beaten since.
  const all = activitiesOf(glance).filter((one) => isRun(one) && dayOf(one) <= run.day)
  const broken = DISTANCES.flatMap((metres) => {
    const [best, ...others] = effortsOver(all, metres).sort((a, b) => a.elapsedSeconds - b.elapsedSeconds)
    // There must be another effort over the distance: the first one ever has nothing to break.
    return best?.trainResultId === run.entry.id && others.length
      ? `${bestEffortDistanceLabel(metres)}${formatClockDuration(best.elapsedSeconds)}`
      : []
  })
  return [
    broken.length ? `破了，${broken.join('，')}。` : '没有，那次没破 PB。',
    `说的是${when}的${run.entry.name}，${runInWords(run)}。`,
  ]
}

/** 组间歇得太短了吗 */
export const restsTold = ({ glance, run, kind }: Seen): string[] | null => {
  // 组间休息了多久 wants the figure.
  if (kind !== 'reps' || /多[久长]|几分|多少/.test(glance.question)) return null
  // The loss is in seconds per kilometre, and positive when the last repetitions were slower.
  const lost = repsLost(run)
  return lost > FADED
    ? [`有可能，最后两组每公里慢了${lost}秒。`, '[做：下次组间多歇半分钟]，后面几组跑得出来才算数。']
    : ['不短，最后两组没掉，歇够了。']
}

const HOLDS_ON = /不(会|再|至于)?(掉|崩|垮|慢)|避免|[撑顶守]得?住/

/** 下次跑快点还是照旧, 下次怎么跑才不掉速 */
export function nextTold({ glance, run, kind }: Seen): string[] {
  // Only the first open injury is considered, and its site is told up to the first separator.
  const [injury] = openInjuries(glance)
  // Comes before the injury checks, because a question about holding the pace gets its answer even
  // then, with the injury as the second sentence.
  if (HOLDS_ON.test(glance.question))
    return [
      kind === 'reps' ? '第一组慢两三秒，后面才守得住。' : '头五公里每公里慢 5 秒，后面才守得住。',
      injury
        ? `等${injury.bodySite.split(' · ')[0]}好了再这么跑，眼下只慢跑。`
        : '过了三分之二还有劲，再加。',
    ]
  // 下次要不要少两组
  if (injury && kind === 'reps' && /组/.test(glance.question))
    return [`先不练间歇，${injury.bodySite.split(' · ')[0]}好了再从平时的一半组数开始。`]
  // From here on an open injury rules out any advice to go faster or add more, whatever the kind
  // of run.
  if (injury)
    return [`先别提速，${injury.bodySite.split(' · ')[0]}好了再说。`, '下一次只慢跑，疼过 3 分就停。']
  // Repetitions are judged by their own fading and other runs by lostAfter; in both cases only a
  // run that held its pace gets the advice to keep it and add a little.
  if (kind === 'reps')
    return repsLost(run) > FADED ? ['第一组慢两三秒，后面才守得住。'] : ['配速照旧，多跑一组，先别提速。']
  return lostAfter(run) > FADED
    ? ['下次头两公里比想跑的慢 10 秒，后面还有劲再加。']
    : ['照旧就好，想加先加十分钟，不加速度。']
}

/** The night before it */
export function sleptTold({ glance: { world, userId }, run, when }: Seen): string[] {
  const { nights = [] } = metricOf(
    world,
    userId,
    METRICS.find(({ key }) => key === 'sleep')!,
  )
  // The night is looked up under the date of the run itself and told as the one before it.
  const night = nights.find(({ date }) => date === run.day)
  // The value is in hours, while timeText takes seconds.
  return night
    ? [`那次前一晚睡了${timeText(night.value * 3600)}。`, `说的是${when}的${run.entry.name}。`]
    : [`${when}前一晚的睡眠看不到，只有最近四周的。`]
}

export function warmupTold({ run, when }: Seen): string[] {
  const pieces = piecesOnFoot(run.activity).filter(({ role }) => role === 'WARMUP')
  const metres = sumOf(pieces.map((piece) => piece.metres))
  // No warm-up pieces and pieces without distance both end in the second answer.
  return metres
    ? [`热身跑了${timeText(sumOf(pieces.map(({ seconds }) => seconds)))}，${kmText(metres / 1000)}。`]
    : [`${when}的${run.entry.name}没有单独记热身。`]
}
