/*
 * Builds a week in steps that depend on each other: days get their roles, then runs, then other
 * training, and the finished sessions yield the note, the loads and the key session. The week's
 * kilometres act as a budget, from which hard runs take their part first, easy runs next, and the
 * long run gets the rest. `soFar` carries results from week to week, so weeks must be made in
 * order, each exactly once. The note has to be written before `remember` updates that state, since
 * it compares this week with earlier ones.
 */
import { sumOf } from '../../src/lib/checks.ts'
import { loadPerMinute } from '../fitness.ts'
import type { Phase } from './aims.ts'
import { BEGINNER_KM } from './return-to-running.ts'
import { addOtherTraining } from './strength.ts'
import { assignDays, hasTag, type DayAssignment } from './days.ts'
import { fillWithEasy } from './easy.ts'
import type { PlanFrame, PlannedSoFar, Week } from './frame.ts'
import { asKeySession } from './as-key-session.ts'
import { EASY_SHARE } from './paces.ts'
import { adaptToVenue, kindPossibleAt } from './venues.ts'
import { kindsOf, themeOf } from './purpose.ts'
import { qualityRun } from './quality.ts'
import type { PlanDay, PlanSession } from './records.ts'
import {
  MIN_RUN_KM,
  loadOf,
  longestRunKm,
  longKmOf,
  longRun,
  raceRun,
  roundedRunKm,
  runOf,
  testRun,
  withStrides,
} from './runs.ts'
import { kmText, roundTo } from './texts.ts'
import { weekNoteOf } from './week-note.ts'

/** Writes one week with its days, runs and reasons. */

/** A smaller increase doesn't count as growth. */
const GROWN_FROM = 1.02
/**
 * The dosage of hard sessions in a week whose long run contains race pace
 */
const BESIDE_LONG_RACE = 0.75
/** At most this share of a week's kilometres should be hard. */
const MAX_HARD_SHARE = 0.25
/**
 * This limits the race-pace part of the long run, as a share of the whole week's kilometres.
 */
const MAX_HARD_SHARE_IN_LONG_RUN = 0.18
/** `aim.longRace` for aims without one, if no day is free for a hard session */
const LONG_RACE_INSTEAD = 0.25
/**
 * A long run with race pace is shorter than an easy one: 24 km become 21.
 */
const LONG_RACE_SHORTER = 0.88
/**
 * Two threshold sessions on one day, with the dosage of each; only on days with the tag, and from
 * this many weekly kilometres
 */
const DOUBLE_THRESHOLD = { fromKm: 80, first: 0.6, second: 0.5 }
/** The size of hard sessions in a lighter week, compared to usual ones. Test weeks use the value for 比赛. */
const DOSAGE: Record<Phase, number> = { 累积: 0.65, 转化: 0.65, 减量: 0.6, 比赛: 0.4 }

function addQuality(
  slots: DayAssignment[],
  longKm: number,
  raceKm: number,
  week: Week,
  frame: PlanFrame,
  soFar: PlannedSoFar,
) {
  const { km, phase, isLighter, isTest, isLongRace } = week
  const kinds = kindsOf(week, frame, soFar)
  // The order matters: a test week gets the smallest dosage even if it is also a lighter one.
  const usualDosage = isTest ? DOSAGE.比赛 : isLighter ? DOSAGE[phase] : isLongRace ? BESIDE_LONG_RACE : 1
  const days = slots.filter(({ role }) => role === 'quality')
  days.forEach(({ profile, sessions }, place) => {
    const isDouble = hasTag(profile, 'DOUBLE_THRESHOLD') && km >= DOUBLE_THRESHOLD.fromKm && !isLighter
    const kind = kindPossibleAt(profile?.venue, isDouble ? 'threshold' : kinds[place]!)
    // The hard kilometres in the long run come off the week's limit, and the quality days share
    // what is left. With 60 km, 5 of them at race pace in the long run, and two such days, each
    // has room for (15 − 5) / 2 = 5 km.
    const dosing = {
      // A lighter week repeats the last session of this kind, with fewer or shorter repetitions.
      count: Math.max(0, (soFar.counts[kind] ?? 0) - (isLighter ? 1 : 0)),
      usualKm: (isLighter && soFar.usualKm) || km,
      dosage: isDouble ? DOUBLE_THRESHOLD.first : usualDosage,
      weekKm: km,
      longKm,
      roomKm: (km * MAX_HARD_SHARE - raceKm) / days.length,
      maxMinutes: profile?.maxDurationMin,
    }
    const session = asKeySession(kind, qualityRun(kind, dosing, frame), week, frame, soFar)
    sessions.push(session)
    if (!isDouble) return
    const second = qualityRun(kind, { ...dosing, count: 0, dosage: DOUBLE_THRESHOLD.second }, frame)
    const { purpose, sessionRole, designKeyId, task } = session
    const coachIntent = '同一天的第二次阈值，组短一点，配速不超过上午'
    // The second session takes its identity from the first, so both appear as the same key
    // session; only its words and its size are its own.
    sessions.push({ ...second, purpose, sessionRole, designKeyId, task, coachIntent })
  })
}

/**
 * Rides and strength have no distance and count as 0.
 */
const kmIn = (sessions: readonly PlanSession[]) => sumOf(sessions.map(({ distanceKm = 0 }) => distanceKm))

const ACTIVATION_KM = 3

function addActivation(slots: readonly DayAssignment[], { isCalm }: Week, frame: PlanFrame) {
  const { runner } = frame
  const day = slots.find(({ role }) => role === 'activation')
  // Strides are fast, so beginners, injured runners and calm weeks go without.
  if (!day || isCalm || runner.weekKm < BEGINNER_KM || runner.injury) return
  const words = { purpose: '赛前激活', coachIntent: '把腿唤醒就收，别跑累' }
  const segments = withStrides(ACTIVATION_KM, 4, frame)
  day.sessions.push(runOf(segments, frame, { sessionRole: 'ACTIVATION', ...words }))
}

/** The most kilometres for any run and for the long run, the length of the long run, and its part at race pace */
function lengthsIn(week: Week, frame: PlanFrame, soFar: PlannedSoFar) {
  const { aim, trainingDays, hardDays, threshold } = frame
  const maxKm = longestRunKm(week, frame, soFar)
  const minutes = trainingDays.get(hardDays.long)!.maxDurationMin ?? Infinity
  // The time available on that day, converted to kilometres at easy pace; without a limit it is
  // infinite, and only `maxKm` counts.
  const maxLongKm = Math.min(maxKm, (minutes * 60) / (EASY_SHARE * threshold))
  const longKm = roundedRunKm(Math.min(maxLongKm, longKmOf(week, frame)))
  if (!week.isLongRace) return { maxKm, maxLongKm, longKm, raceKm: 0 }
  const shorterKm = roundTo(longKm * LONG_RACE_SHORTER, 0.5)
  // For an aim without `longRace`, 21 km in a week of 60 km give min(5.25, 10.8), rounded to 5 km.
  const raceKm = Math.min(
    shorterKm * (aim.longRace ?? LONG_RACE_INSTEAD),
    week.km * MAX_HARD_SHARE_IN_LONG_RUN,
  )
  // The shortened length is also the maximum, so that leftover kilometres can't lengthen this run
  // again.
  return { maxKm, maxLongKm: shorterKm, longKm: shorterKm, raceKm: Math.round(raceKm) }
}

/** The easy runs and the long run share the kilometres that the other runs leave. */
function fillDays(slots: DayAssignment[], week: Week, frame: PlanFrame, soFar: PlannedSoFar) {
  const long = slots.find(({ role }) => role === 'long')
  const { maxKm, maxLongKm, longKm, raceKm } = lengthsIn(week, frame, soFar)
  addQuality(slots, longKm, raceKm, week, frame, soFar)
  addActivation(slots, week, frame)
  const hasTest = long !== undefined && week.isTest
  // In a test week, the test takes the place of the long run.
  if (hasTest) long.sessions.push(asKeySession('test', testRun(frame), week, frame, soFar))

  // This must come after the hard runs, the activation and the test, whose kilometres are taken
  // off here.
  const leftKm = week.km - kmIn(slots.flatMap(({ sessions }) => sessions))
  const hasLong = long !== undefined && !hasTest
  const restKm = fillWithEasy(slots, leftKm, { longKm: hasLong ? longKm : 0, maxKm }, week, frame)
  if (hasLong) {
    // What the easy runs leave goes into the long run, within its limits: if 1 km is left, it
    // still gets 3 km, provided that the maximum allows it.
    const km = roundedRunKm(Math.min(maxLongKm, Math.max(restKm, MIN_RUN_KM)))
    const kind = week.isLongRace ? 'longRace' : 'long'
    long.sessions.push(asKeySession(kind, longRun(km, raceKm, frame), week, frame, soFar))
  }
  // Coming last, these sessions follow the run in the day's list, which makes them the PM session.
  addOtherTraining(slots, week, frame)
}

/** Records what the next weeks and their notes refer to. */
function remember(
  { dates, isLighter, backShare }: Week,
  trained: readonly PlanSession[],
  soFar: PlannedSoFar,
) {
  const runKm = kmIn(trained)
  // The 0 covers a week without sessions, for which `Math.max` would give -Infinity.
  const longestKm = Math.max(0, ...trained.map(({ distanceKm = 0 }) => distanceKm))
  // The lighter week's own note has already used this; growth is now counted afresh.
  if (isLighter) soFar.hasGrown = false
  if (isLighter || dates.length < 7) return
  const isReturning = backShare !== undefined
  // While returning, the old values are replaced instead of kept as a maximum. After 20 km before
  // the break and 8 km now, later long runs grow from 8 km.
  soFar.reachedKm = Math.max(isReturning ? 0 : soFar.reachedKm, longestKm)
  soFar.usualKm = Math.max(isReturning ? 0 : (soFar.usualKm ?? 0), runKm)
  // This needs the old `lastKm`, so it comes before the update. The first recorded week never
  // counts as growth, because it is compared with Infinity. After 40 km, 41 km count and 40.5 km
  // don't.
  soFar.hasGrown ||= runKm > (soFar.lastKm ?? Infinity) * GROWN_FROM
  soFar.lastKm = runKm
}

export function makeWeek(week: Week, frame: PlanFrame, soFar: PlannedSoFar) {
  const { runner, threshold } = frame
  const slots = assignDays(week, frame)
  fillDays(slots, week, frame, soFar)
  // Collected before the race is added, so that the race stays out of the note, the remembered
  // kilometres and the planned load.
  const trained = slots.flatMap(({ sessions }) => sessions)
  const race = slots.find(({ role }) => role === 'race')
  race?.sessions.push(raceRun(frame))
  // A day with a single session keeps its empty `slot`; from the second session on, all are PM.
  for (const { sessions } of slots.filter((slot) => slot.sessions.length > 1)) {
    sessions.forEach((session, place) => (session.slot = place ? 'PM' : 'AM'))
  }
  for (const slot of slots)
    slot.sessions = slot.sessions.map((session) => adaptToVenue(slot.profile?.venue, session))

  const runKm = kmIn(trained)
  const weekDoseNote = weekNoteOf(week, trained, race !== undefined, frame, soFar)
  remember(week, trained, soFar)

  const isHard = ({ role }: DayAssignment) => role === 'long' || role === 'quality'
  // The race if there is one, otherwise the last long or quality day in the week
  const keySlot = race ?? slots.filter(isHard).at(-1)
  const [key] = keySlot?.sessions ?? []
  const [weekPlannedLoad, weekRaceLoad] = [loadOf(trained, frame), loadOf(race?.sessions ?? [], frame)]
  // The load of the usual kilometres if all were run at easy pace, used when the runner's real
  // weekly load is unknown
  const easyLoad = ((runner.weekKm * threshold * EASY_SHARE) / 60) * loadPerMinute(1 / EASY_SHARE)
  return {
    week: week.number,
    block: week.phase,
    theme: themeOf(week),
    targetKm: roundTo(runKm + kmIn(race?.sessions ?? []), 0.1),
    keySession: key ? `${keySlot!.date.slice(5)} ${key.purpose} ${kmText(key.distanceKm!)}` : '',
    keySessionDate: keySlot?.date ?? null,
    weekDoseNote,
    intensityKeySessions: week.designs,
    loadPerception: {
      weekTotalLoad: weekPlannedLoad + weekRaceLoad,
      weekPlannedLoad,
      weekRaceLoad,
      baselineLoad: Math.round(runner.weekLoad ?? easyLoad),
    },
    days: slots.map(({ date, sessions }): PlanDay => ({ date, isRestDay: !sessions.length, sessions })),
  }
}

export type PlanWeek = ReturnType<typeof makeWeek>
