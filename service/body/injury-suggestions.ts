/*
 * Chooses the one suggestion that a runner gets after a run, from that run's answer about pain,
 * earlier answers and unhealed injuries. Returning after a stop comes first, then recovery after
 * painless runs, then linking pain to a known injury, and last opening a new one.
 */
import type { InjurySuggestion } from '../../src/lib/api/injuries.ts'
import { shiftDateKey, toDateKey } from '../../src/lib/time.ts'
import { people } from '../people.ts'
import type { World } from '../world.ts'
import { injuriesOf, isSameSite, runsWithPainAnswer, type Injury } from './injuries.ts'

/**
 * A dismissal holds the kind of the suggestion as its text, so each kind is dismissed separately
 * for each injury.
 */
const wasDismissed = (injury: Injury, prompt: string) =>
  injury.events.some(({ kind, text }) => kind === 'DISMISS' && text === prompt)

export function suggestionAfter(world: World, userId: number, activityId: number): InjurySuggestion {
  const none: InjurySuggestion = { kind: 'NONE' }
  const runs = runsWithPainAnswer(world, userId)
  const run = runs.find(({ id }) => id === activityId)
  if (!run) return none
  // The newest injury comes first, so the searches below prefer it.
  const open = injuriesOf(world, userId).filter(
    ({ status, startedOn }) => status !== 'RECOVERED' && startedOn <= run.date,
  )
  const about = (kind: InjurySuggestion['kind'], { id, bodySite }: Injury) => ({
    kind,
    injuryId: id,
    bodySite,
  })
  // A run on the day on which training was stopped isn't a return to running.
  const { timezone } = people(world).get(userId)!
  const wasStoppedBefore = ({ status, events }: Injury) => {
    // The status is tested before `stop` is used: a stopped injury has such an event, others may
    // not.
    const stop = events.filter(({ toStatus }) => toStatus === 'STOPPED').at(-1)
    return status === 'STOPPED' && toDateKey(stop!.createdAt!, timezone) < run.date
  }
  const stopped = open.find((injury) => wasStoppedBefore(injury) && !wasDismissed(injury, 'RESUME'))
  if (stopped) return about('RESUME', stopped)

  if (!run.painPresent) {
    // Recovery needs three painless answers in a row, this run's included, all since the injury
    // began.
    const lately = runs.filter(({ date }) => date <= run.date).slice(-3)
    const healed = open.find(
      (injury) => lately[0]!.date >= injury.startedOn && !wasDismissed(injury, 'RECOVER'),
    )
    return healed && lately.length === 3 && lately.every(({ painPresent }) => !painPresent)
      ? about('RECOVER', healed)
      : none
  }

  const sites = (run.painLocations ?? []).map((bodySite) => ({ bodySite }))
  const known = open.find((injury) => sites.some((site) => isSameSite(site, injury)))
  if (known) return about('ATTACHED', known)
  // The 14 days include the run's own: for a run on 20 June they begin on 7 June.
  const painDates = runs
    .filter(({ date }) => date <= run.date && date > shiftDateKey(run.date, -14))
    .filter(({ painLocations }) =>
      painLocations?.some((bodySite) => sites.some((site) => isSameSite(site, { bodySite }))),
    )
    .map(({ date }) => date)
  const hasImpact = run.painImpact === 'REDUCED' || run.painImpact === 'STOPPED'
  // Pain that changed the run or was severe is enough at once; milder pain needs three runs with
  // the same site.
  const reason = hasImpact ? 'IMPACT' : run.painSeverity === 3 ? 'SEVERE' : 'REPEATED'
  if (reason === 'REPEATED' && painDates.length < 3) return none
  // The dates are in order, so the first one is taken as the start. Pain without a location has no
  // dates and starts with this run.
  return {
    kind: 'OPEN',
    reason,
    bodySite: sites[0]?.bodySite ?? '',
    painDates,
    status: run.painImpact === 'STOPPED' ? 'STOPPED' : 'REDUCED',
    startedOn: painDates[0] ?? run.date,
  }
}
