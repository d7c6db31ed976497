/*
 * Turns a planned week into dated days with sessions, coach's texts and load figures. makeWeek
 * lays out the slots, lets fillDays put in the training, adds the race last, and takes its totals
 * from what the slots then hold rather than from the plan. The slots are filled in place by one
 * step after another. The course carries the usual week and the longest run from one call to the
 * next, so weeks have to be made in order.
 */
import { sumOf } from '../../src/lib/checks.ts'
import { loadPerMinute } from '../fitness.ts'
import type { Phase } from './aims.ts'
import { besideRunning } from './beside.ts'
import { hasTag, layOut, type Slot } from './days.ts'
import { fillWithEasy } from './easy.ts'
import type { Course, Frame, Week } from './frame.ts'
import { asKey, filled } from './keys.ts'
import { EASY_SHARE } from './paces.ts'
import { kindAt, runAt } from './places.ts'
import { kindsOf, themeOf } from './purpose.ts'
import { qualityRun } from './quality.ts'
import type { PlanDay, PlanSession } from './records.ts'
import { loadOf, longKmOf, longRun, raceRun, runOf, testRun, withStrides } from './runs.ts'
import { kmText, roundTo } from './texts.ts'
import { BEGINNER_KM } from './way.ts'

/** A week with its days, runs and reasons */

const BESIDE_LONG_RACE = 0.75
/** Of a week's kilometres */
const MOST_HARD = 0.25
/**
 * Kept below MOST_HARD so that a long run at race pace leaves something for the quality day: of 60
 * km, 15 may be hard, and the long run takes 10.8 before rounding.
 */
const MOST_HARD_IN_LONG = 0.18
/** Where no day is free for quality, the long run brings some. */
const LONG_RACE_INSTEAD = 0.25
const LONG_RACE_SHORTER = 0.88
const DOUBLE_THRESHOLD = { fromKm: 80, first: 0.6, second: 0.5 }
/** Of a usual session, in a lighter week */
const DOSAGE: Record<Phase, number> = { 累积: 0.65, 转化: 0.65, 减量: 0.6, 比赛: 0.4 }

function addQuality(slots: Slot[], longKm: number, raceKm: number, week: Week, frame: Frame, course: Course) {
  const { km, phase, isLighter, isTest, isLongRace } = week
  const kinds = kindsOf(week, frame, course)
  // The first match wins. A test week is also a lighter one, so it has to be asked about first to
  // get the smaller dose of 0.4.
  const usualDosage = isTest ? DOSAGE.比赛 : isLighter ? DOSAGE[phase] : isLongRace ? BESIDE_LONG_RACE : 1
  const days = slots.filter(({ role }) => role === 'quality')
  days.forEach(({ profile, sessions }, place) => {
    const isDouble = hasTag(profile, 'DOUBLE_THRESHOLD') && km >= DOUBLE_THRESHOLD.fromKm && !isLighter
    const kind = kindAt(profile?.venue, isDouble ? 'threshold' : kinds[place]!)
    // The room is what the long run's race pace leaves of the hard quarter, split over the quality
    // days: 60 km without race pace and two such days gives 7.5 km each.
    const dosing = {
      // A lighter week repeats the last session with fewer repeats.
      count: Math.max(0, (course.counts[kind] ?? 0) - (isLighter ? 1 : 0)),
      usualKm: isLighter ? course.usualKm : km,
      dosage: isDouble ? DOUBLE_THRESHOLD.first : usualDosage,
      weekKm: km,
      longKm,
      roomKm: (km * MOST_HARD - raceKm) / days.length,
      mostMinutes: profile?.maxDurationMin,
    }
    const session = asKey(kind, qualityRun(kind, dosing, frame), week, frame, course)
    sessions.push(session)
    if (!isDouble) return
    // Starts from a count of 0 and a dose of 0.5 against the morning's 0.6, so the second session
    // stays the shorter one.
    const second = qualityRun(kind, { ...dosing, count: 0, dosage: DOUBLE_THRESHOLD.second }, frame)
    const { purpose, sessionRole, designKeyId, task } = session
    const coachIntent = '同一天的第二次阈值，组短一点，配速不超过上午'
    // Takes over the first session's purpose and design key instead of going through asKey again,
    // so both belong to the same key session.
    sessions.push({ ...second, purpose, sessionRole, designKeyId, task, coachIntent })
  })
}

/**
 * Sessions without a distance count as 0.
 */
const kmIn = (sessions: readonly PlanSession[]) => sumOf(sessions.map(({ distanceKm = 0 }) => distanceKm))

const ACTIVATION_KM = 3
/** The hard days first, then the easy kilometres that are left, then what stands beside running */
function fillDays(slots: Slot[], week: Week, frame: Frame, course: Course) {
  const { aim, request, runner } = frame
  const { km, isTest, isLongRace } = week
  const long = slots.find(({ role }) => role === 'long')
  const longestKm = longKmOf(week.wholeKm, week.isLighter, course.longestKm, frame)
  // A long run with race pace is shorter: 25 km becomes 22. The result is rounded to half
  // kilometres.
  const longKm = roundTo(longestKm * (isLongRace ? LONG_RACE_SHORTER : 1), 0.5)
  const atRacePace = Math.min(longKm * (aim.longRace ?? LONG_RACE_INSTEAD), km * MOST_HARD_IN_LONG)
  const raceKm = isLongRace ? Math.round(atRacePace) : 0
  addQuality(slots, longKm, raceKm, week, frame, course)
  if (long) {
    // In a test week the test takes the place of the long run, except for the goal FARTHER, where
    // the long run itself stays.
    const kind = isTest && request.goal !== 'FARTHER' ? 'test' : isLongRace ? 'longRace' : 'long'
    const session = kind === 'test' ? testRun(frame) : longRun(longKm, raceKm, frame)
    long.sessions.push(asKey(kind, session, week, frame, course))
  }
  const activation = slots.find(({ role }) => role === 'activation')
  if (activation && runner.weekKm >= BEGINNER_KM && !runner.injury) {
    const words = { purpose: '赛前激活', coachIntent: '把腿叫醒就收，别练' }
    const segments = withStrides(ACTIVATION_KM, 4, frame)
    activation.sessions.push(runOf(segments, frame, { sessionRole: 'ACTIVATION', ...words }))
  }
  fillWithEasy(slots, km - kmIn(slots.flatMap(({ sessions }) => sessions)), longKm, week, frame)
  besideRunning(slots, week, frame)
}

export function makeWeek(week: Week, frame: Frame, course: Course) {
  const { runner, threshold } = frame
  const slots = layOut(week, frame)
  fillDays(slots, week, frame, course)
  // Collected before the race is added, so that the week's kilometres, its planned load and the
  // longest run so far are about training alone.
  const trained = slots.flatMap(({ sessions }) => sessions)
  const race = slots.find(({ role }) => role === 'race')
  race?.sessions.push(raceRun(frame))
  for (const { sessions } of slots.filter((slot) => slot.sessions.length > 1)) {
    sessions.forEach((session, place) => (session.slot = place ? 'PM' : 'AM'))
  }
  for (const slot of slots)
    slot.sessions = slot.sessions.map((session) => runAt(slot.profile?.venue, session))

  const runKm = kmIn(trained)
  // The texts name the kilometres actually written, which are known only now that the runs have
  // been rounded and capped.
  const known = { weekKm: kmText(Math.round(runKm)) }
  for (const design of week.designs) design.note = filled(design.note, known)
  for (const { detail } of trained) if (detail) detail.dose = filled(detail.dose, known)
  // Has to come before the course is updated: the note compares this week with the usual one, and
  // afterwards it would compare the week with itself.
  const weekDoseNote = weekNoteOf(week, runKm, race !== undefined, frame, course)
  // Lighter and partial weeks would give a false picture of the usual load. A returning week
  // replaces the old value even if it is lower, so the next rise starts from what the runner does
  // now; other weeks can only raise it.
  if (!week.isLighter && week.dates.length === 7) {
    course.usualKm = Math.max(week.isReturning ? 0 : course.usualKm, runKm)
  }
  course.longestKm = Math.max(course.longestKm, ...trained.map(({ distanceKm = 0 }) => distanceKm))

  const isHard = ({ role }: Slot) => role === 'long' || role === 'quality'
  // The race if there is one, otherwise the last long or quality day of the week.
  const keySlot = race ?? slots.filter(isHard).at(-1)
  const [key] = keySlot?.sessions ?? []
  const [weekPlannedLoad, weekRaceLoad] = [loadOf(trained, frame), loadOf(race?.sessions ?? [], frame)]
  // Stands in when the runner's weekly load is unknown: the usual kilometres become minutes at
  // easy pace, times the load of such a minute. The share slows the pace and so lowers the
  // intensity by the same factor.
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
/** The coach's word on the week's dose */
function weekNoteOf(week: Week, runKm: number, hasRace: boolean, frame: Frame, course: Course): string {
  const km = kmText(runKm)
  const { injury, weekKm } = frame.runner
  // 44 km after a usual week of 40 gives 10.
  const more = Math.round((runKm / course.usualKm - 1) * 100)
  // The order of these cases matters: a week may be several things at once, and the first match
  // speaks. Race comes before all others, and the comparison with the usual week is left for
  // ordinary full weeks.
  if (hasRace)
    return `赛前一共只跑 ${km}，保持腿感就够，力气都留给${/^\d/.test(frame.aimText) ? ' ' : ''}${frame.aimText}。`
  if (week.isReturning && !runKm) return `${injury!.site}先养好，这周不跑，用骑行和力量把体能留住。`
  if (week.isReturning) return `${injury!.site}刚恢复，这周跑 ${km}，不到疼的程度；一疼就停，第二天再看。`
  if (week.phase === '减量') return `离比赛近了，跑量降到 ${km}，快的部分还在，腿会一天比一天轻。`
  if (week.isLighter) return `前面加上去的量，这周用 ${km}来消化，变强就发生在这样的周里。`
  if (week.dates.length < 7)
    return `这周还剩 ${week.dates.length} 天，跑 ${km}，先把节奏找到，下周再按整周来。`
  if (week.number === 1) return `从你平时每周 ${kmText(weekKm)}的量起步，这周 ${km}，先把节奏稳下来。`
  if (more <= 1) return `跑量停在 ${km}，这周的进步放在重点课上。`
  // Odd and even weeks take different wording, so that neighbouring weeks don't read the same.
  return week.number % 2
    ? `这周 ${km}，比上一个正常周多 ${more}%，多出来的几乎都是轻松跑。`
    : `跑量加到 ${km}，多了 ${more}%；要是累，先砍轻松跑，别砍睡觉。`
}
