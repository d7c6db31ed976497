/*
 * Makes a block of training weeks, together with the paces, race model and notes that go with it.
 * makePlan settles the aim, the threshold and the arc, puts them into a frame that stays the same
 * for the whole plan, and then has planWeek and makeWeek work through the weeks in order. Both
 * also get one shared record of what was planned so far, which starts from the runner and the
 * previous block. The result says where the next block has to begin.
 */
import { shiftDateKey } from '../../src/lib/time.ts'
import { paceClockText } from '../../src/training/quantities.ts'
import { storedPaceText } from '../../src/training/workout/coach-words.ts'
import { AIMS, GOAL_AIMS, type Aim } from './aims.ts'
import { returnRampOf } from './return-to-running.ts'
import { hardDaysOf, trainingDaysOf, weekdayOf } from './days.ts'
import type { PlanFrame, PlannedSoFar } from './frame.ts'
import { planNotesFor } from './notes.ts'
import { anchorOf, bandsOf, racePaceOver } from './paces.ts'
import { planWeek } from './purpose.ts'
import type { PlanAdjustment, PlanDay, PlanRequest, PlanRunner } from './records.ts'
import { designArc, lastWeekOfBlock, LONGEST_BLOCK_WEEKS, phaseOf } from './arc.ts'
import { makeWeek } from './week.ts'
import { RACE_PARTS, REFERENCE_CASES, referenceCaseOf, type KeySessionKind } from './key-sessions.ts'

/** Training may use a target pace that is up to 3 % faster than the runner's ability. */
const MIN_PACE_FACTOR = 0.97
const EARLY_IN_WEEK = 3
const HABIT_LEEWAY_SEC = 5

function paceAnchorOf(
  runner: PlanRunner,
  anchor: ReturnType<typeof anchorOf>,
  easy: { fast: number | null; text: string },
) {
  // With a band that starts at 340 and a habit of 330, the runner is 10 seconds too fast and gets
  // a reminder. At 335 the difference is exactly the leeway and nothing is said.
  const fasterSec = runner.easyPace ? Math.round(easy.fast! - runner.easyPace) : 0
  const isFaster = fasterSec > HABIT_LEEWAY_SEC
  return {
    tier: anchor.tier,
    tierLabel: anchor.tierLabel,
    source: anchor.source,
    z2Text: easy.text,
    habitEasyText: runner.easyPace ? storedPaceText(runner.easyPace) : null,
    habitFasterSec: isFaster ? fasterSec : null,
    reminder: isFaster
      ? `你平时轻松跑在 ${paceClockText(runner.easyPace!)}，比有氧区间快 ${fasterSec} 秒；轻松日慢下来，重点课才跑得出来。`
      : null,
  }
}

/** The parts of a race, with their pace and what they require */
export function raceModelOf({ km }: Pick<Aim, 'km'>) {
  if (!km) return null
  let share = 0
  // Inner borders are rounded to 100 m: half of 21.097 km is 10500. The end keeps the exact
  // distance, and the test against 0.999 allows for shares that don't add up to precisely 1.
  const metresAt = (part: number) => (part > 0.999 ? Math.round(km * 1000) : Math.round(km * 10 * part) * 100)
  const segments = RACE_PARTS.map(([id, label, length, paceOffsetSecPerKm, demand]) => {
    const fromM = metresAt(share)
    share += length
    return { id, label, fromM, toM: metresAt(share), paceOffsetSecPerKm, demand }
  })
  const eventRisk =
    km > 20 ? '多数人输在前半程抢快，后面加倍还回去。' : '头一公里抢得太快，后面只能一路掉速。'
  return { segments, decisiveSegment: 'hold', eventRisk }
}

/** How often the previous block had each kind of key session, and the work segment of the last one */
function trainedBefore(days: readonly PlanDay[] = []): Pick<PlannedSoFar, 'counts' | 'last'> {
  const [counts, last]: [PlannedSoFar['counts'], PlannedSoFar['last']] = [{}, {}]
  for (const { designKeyId, segments } of days.flatMap(({ sessions }) => sessions)) {
    // The kind is the second part of the key, between hyphens. Sessions without a key are skipped.
    const kind = designKeyId?.split('-')[1] as KeySessionKind | undefined
    if (!kind) continue
    counts[kind] = (counts[kind] ?? 0) + 1
    // Later sessions overwrite earlier ones, so the days must come in order of date for this to be
    // the latest.
    last[kind] = segments?.find(({ segmentRole }) => segmentRole === 'work')
  }
  return { counts, last }
}

/** The client gets the result's `plan` as `planResultJson`. */
export function makePlan(request: PlanRequest, runner: PlanRunner) {
  const known = AIMS[request.raceProject ?? request.goal ?? '']
  if (!known) throw new Error('A plan needs a race or a goal that is known.')
  // If the race is early in a week, the week before it is already as light as a race week.
  const isEarly = request.raceDate && weekdayOf(request.raceDate) <= EARLY_IN_WEEK
  // The first taper step is done twice: [a, b] becomes [a, a, b]. The copy leaves the shared entry
  // in AIMS unchanged.
  const aim = isEarly ? { ...known, taper: [known.taper[0]!, ...known.taper] } : known
  const anchor = anchorOf(runner)
  const { threshold } = anchor
  // An aim without a distance is given the pace of a 10 km race.
  const able = racePaceOver(aim.km ?? 10, threshold)
  // A later block brings the arc of the first one, so week numbers and phases carry on.
  const arc = request.arcDesign ?? designArc(request, runner, aim)
  const first = request.firstWeekNumber ?? 1
  const last = lastWeekOfBlock(arc, first, request.blockWeeks ?? LONGEST_BLOCK_WEEKS)
  const open = trainingDaysOf(request)
  const bands = bandsOf(threshold)
  // The race pace is the slower of the wish and the limit: for an ability of 300, a target of 280
  // becomes 291, while 310 is kept. Without a target it is the ability itself.
  const frame: PlanFrame = {
    request,
    runner,
    aim,
    aimText: request.raceProject ?? GOAL_AIMS[request.goal!]!,
    arc,
    first,
    returnRamp: returnRampOf(runner, first === 1),
    threshold,
    racePace: Math.max(request.targetPaceSecPerKm ?? able, able * MIN_PACE_FACTOR),
    bands,
    trainingDays: open,
    hardDays: hardDaysOf(open),
    notes: [],
  }
  // Someone returning starts from less: a longest run of 20 km and a last share of 0.8 give 16 km.
  // Only a later block can take the runner's weekly kilometres as already usual.
  const soFar: PlannedSoFar = {
    reachedKm: runner.longestKm * (frame.returnRamp.shares.at(-1) ?? 1),
    usualKm: first > 1 ? runner.weekKm : undefined,
    hasGrown: false,
    ...trainedBefore(request.previousBlockPlan),
  }
  // All remaining weeks are calculated to see how far the runner will get; the first ones are the block.
  const allWeeks = Array.from({ length: arc.weeks - first + 1 }, (_, index) =>
    makeWeek(planWeek(first + index, frame, soFar), frame, soFar),
  )
  // The index counts from the block's first week: weeks 9 to 12 are the first four entries.
  const weeks = allWeeks.slice(0, last - first + 1)
  // Weeks after the block were calculated too, so their notes must go. Notes without a week
  // concern the whole plan and stay. This makes a new array, so later notes have to be added
  // through the frame.
  frame.notes = frame.notes.filter(({ week }) => week === null || week <= last)

  // The second band is zone 2, against which easy running is measured.
  const paceAnchor = paceAnchorOf(runner, anchor, bands[1]!)
  planNotesFor(frame, weeks, allWeeks, paceAnchor.reminder)
  // A case is listed only if the runner wants it and the block has a key session whose id ends in
  // its kind.
  const cases = (Object.keys(REFERENCE_CASES) as KeySessionKind[]).flatMap((kind) => {
    const numbers = weeks
      .filter(({ intensityKeySessions: keys }) => keys.some(({ id }) => id.endsWith(`-${kind}`)))
      .map(({ week }) => week)
    return request.wantsEliteCasebook && numbers.length
      ? [{ ...referenceCaseOf(kind, REFERENCE_CASES[kind]!), weeks: numbers }]
      : []
  })
  if (cases.length) {
    const text = '重点课的结构参考了高水平跑者的排法，距离和配速都按你的水平调过。'
    frame.notes.push({ code: 'CASEBOOK_ATTRIBUTION', text, week: null, date: null, editable: false })
  }
  const { raceDate, raceProject, goal, goalWeeks, targetPaceSecPerKm } = request
  // Null if the block reaches the end of the arc; nextBlock is then null as well.
  const next = last < arc.weeks ? phaseOf(arc, last + 1) : null
  // After a block that ends with week 8, the next one starts 56 days after the arc's start, with
  // week 9.
  return {
    plan: {
      raceDate,
      raceProject,
      goal: raceDate ? null : (goal ?? null),
      goalWeeks: raceDate ? null : (goalWeeks ?? null),
      targetPaceSecPerKm,
      weeks,
      raceModel: raceModelOf(aim),
      raceModelIssues: [],
      paceAnchor,
      paceBandTable: bands,
      planNotes: frame.notes,
      referencedCases: cases,
      knowledgeSources: [],
      weekDiagnostics: [],
      adjustments: [] as PlanAdjustment[],
    },
    arc,
    /** Seconds per kilometre */
    threshold,
    racePace: frame.racePace,
    madeFrom: { request, runner },
    firstWeekNumber: first,
    lastWeekNumber: last,
    nextBlock: next && {
      startDate: shiftDateKey(arc.startDate, 7 * last),
      firstWeekNumber: last + 1,
      weeks: lastWeekOfBlock(arc, last + 1, request.blockWeeks ?? LONGEST_BLOCK_WEEKS) - last,
      stageName: next.name,
    },
  }
}

export type MadePlan = ReturnType<typeof makePlan>
