/*
 * Looks up by name the values that coach texts insert and the conditions that choose between
 * answers. A name such as `week.km` goes to `figure`, which splits it into group and field, runs
 * the group's memoized function on the glance and returns text or null. `situations` maps names
 * straight to predicates on the same glance. Groups may build on others through `figure`, as
 * `soFar` does; that works because the lookup happens at call time, after the whole module has
 * loaded. In `situations`, a later entry replaces an earlier one of the same name.
 */
import { mondayOf, monthDayInSentence, shiftDateKey } from '../../../src/lib/time.ts'
import { profileFormOf } from '../../../src/profile/form.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import {
  equivalentTimesFigures,
  abilitySituations,
  forecastOver,
  namedZoneFigures,
  abilityFigures,
  pacesFigures,
  resultFigures,
} from '../../figures/ability.ts'
import {
  bodySituations,
  checkinFigures,
  heightAndWeightFigures,
  injuryFigures,
  shoeFigures,
  sleepFigures,
} from '../../figures/body.ts'
import { easyHeartFigures } from '../../figures/easy-heart.ts'
import { complaintMeant, type Complaint } from '../../figures/complaint.ts'
import { memoize, type Glance } from '../../figures/glance.ts'
import { hoursFigures } from '../../figures/hours.ts'
import { easyUntil, limitSituations } from '../../figures/limits.ts'
import {
  aheadFigures,
  nextFigures,
  nextHardFigures,
  nextWeekFigures,
  plannedForLastRun,
  planSituations,
  remainingKmThisWeek,
  todayFigures,
} from '../../figures/plan.ts'
import { factToRemember } from '../../figures/question.ts'
import {
  DISTANCES,
  nextRace,
  paceResultFigures,
  raceFigures,
  raceSituations,
  requestedRaceTimeFigures,
} from '../../figures/races.ts'
import {
  lastDemandingRunFigures,
  lastRaceFigures,
  lastRunFigures,
  repsFigures,
  runSituations,
  sameRouteFigures,
} from '../../figures/runs.ts'
import {
  beforeBreakFigures,
  breakFigures,
  closestHardRunsFigures,
  lastWeekFigures,
  loadFigures,
  trendFigures,
  usualWeekFigures,
  weekFigures,
  weekSituations,
  yearFigures,
} from '../../figures/weeks.ts'
import { dayWithoutRun } from '../../figures/which-run.ts'
import { shortNumber } from '../../figures/words.ts'
import { hasOpenDraft } from '../../plans/draft.ts'
import { proposalsOf } from '../../plans/proposals.ts'
import { profileOf } from '../../profile/athlete-profile.ts'
import { managesTeam, teamsOf } from '../../teams/teams.ts'
import {
  changeFigures,
  changeSituations,
  dayFigures,
  kindFigures,
  moveFigures,
  requestedSessionText,
  swapFigures,
} from '../changes/figures.ts'
import { changedRaceFigures } from '../changes/races.ts'
import { reportedAmounts } from '../changes/reported.ts'
import { isOfTheHeart } from '../texts/dangers.ts'
import { scriptWithId } from '../texts/scripts.ts'

/** The figures that texts may name, and the situations on which answers may depend */

type Group = (glance: Glance) => Record<string, string | number | false | null | undefined>

function profileFigures({ world, userId, today }: Glance) {
  const { maxHeartRate, restingHeartRate } = profileFormOf(profileOf(world, userId), today)
  return { maxHr: maxHeartRate, restingHr: restingHeartRate }
}

/** This week's kilometres, the usual ones and the load ratio, as far as they are known */
function soFar(glance: Glance): string {
  // Going through `figure` turns a zero into null, so a week with 0 km reads 还没跑.
  const [km, usual, ratio] = ['week.km', 'usual.weekKm', 'load.ratio'].map((name) => figure(glance, name))
  const parts = [
    km ? `到现在 ${km} 公里` : '还没跑',
    usual && `平时一周 ${usual} 公里`,
    ratio && `负荷比 ${ratio}`,
  ]
  // Drops the parts whose figure is unknown. With 32 km, usually 40 and no ratio, the result is
  // 到现在 32 公里，平时一周 40 公里.
  return parts.filter(Boolean).join('，')
}

/** Where somebody who hasn't seen a doctor yet should go */
function placeToGo({ script }: Complaint): string {
  // The order matters: a script that stops until the emergency room outranks the advice for the
  // heart, and that outranks bones and joints.
  if (scriptWithId(script).stops === 'until-emergency') return '现在就去急诊，又难受起来就打 120'
  if (isOfTheHeart(script)) return '今天就去，又难受起来就打 120'
  // The pattern matches anywhere in the script's id, so renaming a script can change where the
  // runner is sent.
  return /bone|joint|pop/.test(script) ? '今天就去拍片子，疼得厉害就去急诊' : '今天就去，更难受了就去急诊'
}

function dangerFigures(glance: Glance) {
  const danger = complaintMeant(glance)
  // An empty object makes `danger.said` and `danger.go` unknown, which `figure` reports as null.
  return danger ? { said: danger.said, go: placeToGo(danger) } : {}
}

/** After an illness or a danger, the last day without anything hard, if that is after this week */
function easedFigures(glance: Glance) {
  const last = easyUntil(glance)
  // Monday plus 7 days is next Monday. On Wednesday 2026-12-30 the limit is 2027-01-04, so an easy
  // period that ends on 2027-01-03 gives no date. Date keys compare correctly as strings because
  // year, month and day have fixed widths.
  return last && last >= shiftDateKey(mondayOf(glance.today), 7) ? { until: monthDayInSentence(last) } : {}
}

/** The forecast for the distance that a question names, unless the next race has the same */
function namedDistanceFigures(glance: Glance) {
  const { km } = glance.parsed
  // Without a next race its distance counts as 0, so a named distance of 0.1 km or more passes. A
  // question about 21.1 km before a race of 21.0975 km differs by only 0.0025 and gives nothing.
  if (!km || Math.abs((nextRace(glance)?.km ?? 0) - km) < 0.1) return {}
  const seconds = forecastOver(glance, km)
  // `DISTANCES` is searched for exactly this number; any other distance is named by its
  // kilometres. If there is no forecast, the falsy value passes through and `figure` makes it
  // null.
  return { name: DISTANCES.get(km) ?? `${km} 公里`, forecast: seconds && formatClockDuration(seconds) }
}

/**
 * The keys are the part of a figure's name before the dot. They are plain strings, so after a
 * rename the type checker doesn't notice texts that still use the old key; `figure` just returns
 * null for them.
 */
const groups: Record<string, Group> = {
  me: abilityFigures,
  profile: profileFigures,
  able: equivalentTimesFigures,
  paces: pacesFigures,
  told: resultFigures,
  lane: namedZoneFigures,
  // `planned` comes after the spread, so it would win over a field of that name in
  // `lastRunFigures`. The same goes for `leftKm` in `week`.
  lastRun: (glance) => ({ ...lastRunFigures(glance), planned: plannedForLastRun(glance) }),
  fresh: lastDemandingRunFigures,
  same: sameRouteFigures,
  reps: repsFigures,
  lastRace: lastRaceFigures,
  week: (glance) => ({ ...weekFigures(glance), leftKm: shortNumber(remainingKmThisWeek(glance)) }),
  soFar: (glance) => ({ text: soFar(glance) }),
  usual: usualWeekFigures,
  load: loadFigures,
  trend: trendFigures,
  beats: easyHeartFigures,
  hours: hoursFigures,
  before: beforeBreakFigures,
  away: breakFigures,
  lastWeek: lastWeekFigures,
  year: yearFigures,
  closest: closestHardRunsFigures,
  today: todayFigures,
  ahead: aheadFigures,
  next: nextFigures,
  nextHard: nextHardFigures,
  nextWeek: nextWeekFigures,
  day: dayFigures,
  move: moveFigures,
  swap: swapFigures,
  change: changeFigures,
  kind: kindFigures,
  sleep: sleepFigures,
  checkin: checkinFigures,
  injury: injuryFigures,
  build: heightAndWeightFigures,
  race: raceFigures,
  entered: changedRaceFigures,
  hoped: requestedRaceTimeFigures,
  distance: namedDistanceFigures,
  sum: paceResultFigures,
  shoe: shoeFigures,
  danger: dangerFigures,
  eased: easedFigures,
  // Appends a `{book:…}` marker with the place to the quoted text, so both travel as one figure.
  cited: ({ cited }) => (cited ? { text: `${cited.text}{book:${cited.place}}` } : {}),
  // For `fact`, a correction loses its second half: 我周三有空，不是周四 is cut to 我周三有空.
  asked: (glance) => ({
    fact: factToRemember(glance.parsed.text)?.split('，不是')[0],
    amount: reportedAmounts(glance),
    session: requestedSessionText(glance),
    day: dayWithoutRun(glance),
  }),
}

/**
 * Each group is wrapped once, when the module loads, so that lookups of several fields in a group
 * share one memoized function.
 */
const reckoned = new Map(Object.entries(groups).map(([name, group]) => [name, memoize(group)]))

/** Null if the figure is unknown or 0: no text names a zero. */
export function figure(glance: Glance, name: string): string | null {
  // A name without a dot leaves the field empty, and an unknown group isn't called at all; both
  // end as null instead of an error.
  const [group = '', field = ''] = name.split('.')
  const value = reckoned.get(group)?.(glance)[field]
  // `||` removes 0, false, null and undefined. The comparison with '0' below is still needed for
  // groups that return their numbers already formatted as text.
  const text = String(value || '')
  return text && text !== '0' ? text : null
}

/** Situations that `when` in the scripts may name */
export const situations: Record<string, (glance: Glance) => boolean> = {
  ...runSituations,
  ...weekSituations,
  ...abilitySituations,
  ...raceSituations,
  ...planSituations,
  ...changeSituations,
  ...bodySituations,
  ...limitSituations,
  /** A question card below the answer asks about what the runner has complained of. */
  asksAboutBody: (glance) => complaintMeant(glance) !== undefined,
  /** The doctor's last answer was 只能慢跑. */
  onlyEasySoFar: (glance) => complaintMeant(glance)?.wayBack === 'onlyEasy',
  inTheOpen: ({ readers }) => readers !== null,
  // Managing one of several teams is enough.
  leadsTeam: ({ world, userId }) => teamsOf(world, userId).some((team) => managesTeam(team, userId)),
  /** Sessions wait for the runner's yes. */
  proposed: ({ world, userId }) => proposalsOf(world, userId).length > 0,
  // Reads `proposed` from the finished record when called. The `!` hides a missing entry from the
  // type checker, so the two names have to change together.
  planWaits: (glance) =>
    situations.proposed!(glance) || hasOpenDraft(glance.world, glance.userId, glance.today),
}
