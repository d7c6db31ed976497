/*
 * Explains how the last race went, split by split: laps on the track, kilometres elsewhere. The
 * splits are read twice, first for a reference pace and then with the slowest split marked as lost
 * if it was slower than that reference. Headline, advice and stickers come from the second
 * reading. The predicted pace is worked out separately, from the runner's state just before the
 * race.
 */
import { sumOf } from '../../../src/lib/checks.ts'
import { monthDayLabel } from '../../../src/lib/time.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import type { ActivityTrack } from '../../../src/training/track.ts'
import { evenStart, racePlot, readRace, type Race } from '../../../src/visuals/race-debrief/race.ts'
import { raceSecondsOver } from '../../figures/ability.ts'
import { lastRace } from '../../figures/which-run.ts'
import { activitiesOf, glanceAt, type Glance, type Run } from '../../figures/glance.ts'
import { EFFORT_DISTANCES } from '../../runs/efforts.ts'
import { round } from '../../numbers.ts'
import type { SignaturePicture } from '../index.ts'
import { kmSplitsOf, meanWithin, trackOf } from '../run-detail.ts'

const LAP_METRES = 400

/** The full laps of a race on the track */
function lapsOf({ filledDistance, seconds, heartRate }: ActivityTrack) {
  // A lap closes at the first sample on or past a multiple of 400 m, so overshoot doesn't shift
  // later limits. Pace uses the distance really covered: 403 m in 90 s gives 223.3 s per
  // kilometre. A last stretch short of a full lap is dropped.
  const laps: { seconds: number; pace: number; avgHr: number | null }[] = []
  let from = 0
  for (let to = 1; to < filledDistance.length; to += 1) {
    if (filledDistance[to]! < (laps.length + 1) * LAP_METRES) continue
    const time = seconds[to]! - seconds[from]!
    const beats = meanWithin(heartRate, { from, to })
    laps.push({
      seconds: time,
      pace: round((time * 1000) / (filledDistance[to]! - filledDistance[from]!), 1),
      avgHr: beats && Math.round(beats),
    })
    from = to
  }
  return laps.map((lap, column) => ({ index: column + 1, km: LAP_METRES / 1000, ...lap }))
}

/**
 * The index into EFFORT_DISTANCES, which `bestTimes` shares. Against 5000 m, 5.1 km matches and
 * 5.2 km doesn't. No match gives -1, which finds nothing in either array, so there is then no
 * prediction and no best.
 */
const numberOfDistance = ({ entry }: Run) =>
  EFFORT_DISTANCES.findIndex((metres) => Math.abs(((entry.distanceKm ?? 0) * 1000) / metres - 1) < 0.03)

/** If a race took a smaller share of the predicted time, the runs before it were no real efforts. */
const MIN_SHARE = 0.95

/** The pace that the runner's best recent run before the race predicts, in seconds per kilometre */
function predictedPace({ world, userId }: Glance, race: Run): number | null {
  const metres = EFFORT_DISTANCES[numberOfDistance(race)]
  // One millisecond before the race's own date, so that the race can't feed its own prediction.
  const before = glanceAt(world, userId, {
    now: new Date(Date.parse(race.activity.item.trainResult.date) - 1),
  })
  const seconds = metres ? raceSecondsOver(before, metres / 1000) : null
  // With a prediction of 1200 s, a race below 1140 s drops the prediction. A missing duration
  // counts as 0 and drops it as well.
  const isTooSlow = seconds && (race.entry.durationSeconds ?? 0) < seconds * MIN_SHARE
  return seconds && !isTooSlow ? round((seconds * 1000) / metres!, 1) : null
}

function isBest(glance: Glance, race: Run): boolean {
  const distance = numberOfDistance(race)
  const time = race.activity.bestTimes[distance]
  // The race may be among the activities itself, so an equal time must pass; a tie with an older
  // best therefore counts too. Activities without a time at this distance don't matter.
  return time
    ? activitiesOf(glance).every(({ bestTimes }) => !bestTimes[distance] || bestTimes[distance] >= time)
    : false
}

function messageOf(race: Race): string {
  const { ring } = racePlot(race, null)
  const unit = race.inLaps ? '圈' : '公里'
  if (!ring) return race.isFastStart ? '起跑快了，后面在还债' : '从头到尾都稳'
  // `ring.to` is exclusive, hence the step back. The text uses the splits' own numbers, not their
  // positions in the array.
  const [first, last] = [race.splits[ring.from]!.index, race.splits[ring.to - 1]!.index]
  return first === last ? `丢在第 ${first} ${unit}` : `丢在第 ${first} 到 ${last} ${unit}`
}

function meaningOf(race: Race): string | undefined {
  if (!race.isFastStart) return undefined
  const { saved } = evenStart(race, 5)
  const start = `前 ${race.early} ${race.inLaps ? '圈' : '公里'}每公里收 5 秒`
  return saved > 0 ? `${start}，大约能快 ${Math.round(saved)} 秒。` : `${start}，后面就不用还债。`
}

export default {
  kind: 'race_debrief',
  draw(glance) {
    const run = lastRace(glance)
    const track = run && trackOf(run)
    if (!track) return null
    const inLaps = run.activity.outings[0]?.route?.course === 'track'
    const splits = inLaps
      ? lapsOf(track)
      : kmSplitsOf(track).map(({ km, seconds, avgHr }) => ({ index: km, pace: seconds, seconds, avgHr }))
    if (splits.length < 2) return null
    const totalSeconds = run.entry.durationSeconds ?? 0
    const data = {
      splits,
      splitUnit: inLaps ? 'lap' : 'km',
      predictedPace: predictedPace(glance, run),
      totalSeconds,
    }
    // Among equally slow splits the earliest wins.
    const slowest = splits.reduce((worst, split) => (split.pace > worst.pace ? split : worst))
    // The first reading has no `wallSplit` and only supplies the reference. In an even race no
    // split is slower than it, and nothing gets marked.
    const isLost = slowest.pace - readRace(data).reference > 0
    const race = readRace({ ...data, wallSplit: isLost ? slowest.index : undefined })
    const early = race.splits.slice(0, race.early)
    // Seconds per kilometre by which the early splits beat the reference: 300 against early paces
    // of 290 and 294 gives 8.
    const gained = Math.round(race.reference - sumOf(early.map(({ pace }) => pace)) / early.length)
    return {
      headline: messageOf(race),
      context: `${run.entry.name} · ${monthDayLabel(run.day)} · ${formatClockDuration(totalSeconds)}`,
      stickers: [
        ...(isBest(glance, run) ? [{ text: '个人最好', tone: 'good' }] : []),
        ...(race.isFastStart ? [{ text: `起跑快 ${gained} 秒`, tone: 'warn' }] : []),
      ],
      meaning: meaningOf(race),
      method:
        '虚线是赛前近 90 天最好的一次推算的配速，没有就用全程平均。压速估算按前面多花 1 秒、后面少丢 1.6 秒来算，只是经验。',
      ...data,
      wallSplit: race.worst,
    }
  },
} satisfies SignaturePicture
