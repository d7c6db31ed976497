import { isRecord } from '../../src/lib/checks.ts'
import type { InjuryProfile, InjuryStatus, InjurySuggestion } from '../../src/lib/api/injuries.ts'
import { isDateKey, shiftDateKey, toDateKey } from '../../src/lib/time.ts'
import { INJURY_OPTIONS, INJURY_TRAINING_STATUSES } from '../../src/training/body/injury.ts'
import { fail, ok, refuse, type Routes, type ServiceContext } from '../answers.ts'
import { people, todayOf } from '../people.ts'
import { requireUser, userOf } from '../sessions.ts'
import { activityWithId, diaryOf } from '../training/diary.ts'
import {
  changeInjuryStatus,
  injuriesOf,
  injuryRecord,
  injuryWithId,
  isPainScore,
  isSamePlace,
  looksAfter,
  openInjury,
  PROFILE_FIELDS,
  painfulOrNot,
  removeInjury,
  tellOfInjury,
  type Injury,
} from '../training/injuries.ts'
import type { World } from '../world.ts'

const isStatus = (value: unknown): value is InjuryStatus =>
  INJURY_TRAINING_STATUSES.some((status) => status.value === value)

const isText = (value: unknown, longest: number) =>
  value === null || (typeof value === 'string' && value.length <= longest)

/** A code, or a list of codes */
const isChoice = (options: readonly { value: string }[], value: unknown): boolean =>
  Array.isArray(value)
    ? value.every((one) => isChoice(options, one ?? ''))
    : value === null || options.some((option) => option.value === value)

/** What the client sent, or why it won't do. */
function readInjury(body: unknown, today: string) {
  if (!isRecord(body) || typeof body.bodySite !== 'string') return 'invalid-body-site'
  if (!body.bodySite.trim() || body.bodySite.length > 40) return 'invalid-body-site'
  if (!isStatus(body.status) || body.status === 'RECOVERED') return 'invalid-injury-status'
  const startedOn = body.startedOn ?? today
  if (!isDateKey(startedOn)) return 'invalid-injury-profile'
  if (startedOn > today) return 'injury-start-in-future'
  const { regions, sides, types, painKinds, impacts, timings, onsets, medical, treatments } = INJURY_OPTIONS
  const areChoices =
    isChoice(regions, body.bodyRegion) &&
    isChoice(sides, body.side) &&
    isChoice(types, body.injuryType) &&
    isChoice(painKinds, body.painKinds) &&
    isChoice(impacts, body.impact) &&
    isChoice(timings, body.painTiming) &&
    isChoice(onsets, body.onset) &&
    isChoice(medical, body.medical) &&
    isChoice(treatments, body.treatments)
  if (!areChoices || !isPainScore(body.painScore) || !isText(body.note, 200) || !isText(body.diagnosis, 120))
    return 'invalid-injury-profile'
  const told = Object.fromEntries(PROFILE_FIELDS.map((field) => [field, body[field]]))
  return { ...told, status: body.status, startedOn } as InjuryProfile & Pick<Injury, 'status' | 'startedOn'>
}

// ---- What a run calls for ----

const wasDismissed = (injury: Injury, prompt: string) =>
  injury.events.some(({ kind, text }) => kind === 'DISMISS' && text === prompt)

function suggestionAfter(world: World, userId: number, activityId: number): InjurySuggestion {
  const none: InjurySuggestion = { kind: 'NONE' }
  const told = painfulOrNot(world, userId)
  const run = told.find(({ id }) => id === activityId)
  if (!run) return none
  const open = injuriesOf(world, userId).filter(
    ({ status, startedOn }) => status !== 'RECOVERED' && startedOn <= run.date,
  )
  const about = (kind: InjurySuggestion['kind'], { id, bodySite }: Injury) => ({
    kind,
    injuryId: id,
    bodySite,
  })
  // The run that made somebody stop is no return to running.
  const { timezone } = people(world).get(userId)!
  const wasStoppedBefore = ({ status, events }: Injury) => {
    const stop = events.filter(({ toStatus }) => toStatus === 'STOPPED').at(-1)
    return status === 'STOPPED' && toDateKey(stop!.createdAt!, timezone) < run.date
  }
  const stopped = open.find((injury) => wasStoppedBefore(injury) && !wasDismissed(injury, 'RESUME'))
  if (stopped) return about('RESUME', stopped)

  if (!run.painPresent) {
    const lately = told.filter(({ date }) => date <= run.date).slice(-3)
    const healed = open.find(
      (injury) => lately[0]!.date >= injury.startedOn && !wasDismissed(injury, 'RECOVER'),
    )
    return healed && lately.length === 3 && lately.every(({ painPresent }) => !painPresent)
      ? about('RECOVER', healed)
      : none
  }

  const sites = (run.painLocations ?? []).map((bodySite) => ({ bodySite }))
  const known = open.find((injury) => sites.some((site) => isSamePlace(site, injury)))
  if (known) return about('ATTACHED', known)
  const painDates = told
    .filter(({ date }) => date <= run.date && date > shiftDateKey(run.date, -14))
    .filter(({ painLocations }) =>
      painLocations?.some((bodySite) => sites.some((site) => isSamePlace(site, { bodySite }))),
    )
    .map(({ date }) => date)
  const hasImpact = run.painImpact === 'REDUCED' || run.painImpact === 'STOPPED'
  const reason = hasImpact ? 'IMPACT' : run.painSeverity === 3 ? 'SEVERE' : 'REPEATED'
  if (reason === 'REPEATED' && painDates.length < 3) return none
  return {
    kind: 'OPEN',
    reason,
    bodySite: sites[0]?.bodySite ?? '',
    painDates,
    status: run.painImpact === 'STOPPED' ? 'STOPPED' : 'REDUCED',
    startedOn: painDates[0] ?? run.date,
  }
}

const routes: Routes = (api) => {
  const answer = (c: ServiceContext, injury: Injury) => ok(c, injuryRecord(c.get('world'), injury, userOf(c)))

  api.get('/injuries', requireUser, (c) => {
    const world = c.get('world')
    const wantsAll = c.req.query('includeRecovered') !== 'false'
    const found = injuriesOf(world, userOf(c)).filter(({ status }) => wantsAll || status !== 'RECOVERED')
    return ok(
      c,
      found.map((injury) => injuryRecord(world, injury, userOf(c))),
    )
  })

  api.post('/injuries', requireUser, async (c) => {
    const world = c.get('world')
    const told = readInjury(await c.req.json(), todayOf(world, userOf(c)))
    if (typeof told === 'string') return refuse(c, told)
    return answer(c, openInjury(world, userOf(c), told))
  })

  api.get('/injuries/suggestion', requireUser, (c) => {
    const world = c.get('world')
    const activityId = Number(c.req.query('trainResultId'))
    if (!activityWithId(diaryOf(world, userOf(c)), activityId)) return fail(c, 404, 'train-result-not-found')
    return ok(c, suggestionAfter(world, userOf(c), activityId))
  })

  /** The caller's own, or one of somebody whom they look after */
  const injuryFor = (c: ServiceContext): Injury | string => {
    const injury = injuryWithId(c.get('world'), Number(c.req.param('id')))
    if (!injury) return 'injury-not-found'
    const mayAct = injury.userId === userOf(c) || looksAfter(c.get('world'), userOf(c), injury.userId)
    return mayAct ? injury : 'health-not-shared'
  }
  const act =
    (action: (c: ServiceContext, injury: Injury, body: unknown) => string | void) =>
    async (c: ServiceContext) => {
      const injury = injuryFor(c)
      if (typeof injury === 'string') return refuse(c, injury)
      const problem = action(c, injury, JSON.parse((await c.req.text()) || 'null'))
      return problem ? refuse(c, problem) : answer(c, injury)
    }

  const single = '/injuries/:id{[0-9]+}'
  api.get(
    single,
    requireUser,
    act(() => {}),
  )

  api.put(
    single,
    requireUser,
    act((c, injury, body) => {
      const told = readInjury(body, todayOf(c.get('world'), injury.userId))
      if (typeof told === 'string') return told
      const { status, ...profile } = told
      Object.assign(injury, profile)
      changeInjuryStatus(c.get('world'), injury, status, userOf(c))
    }),
  )

  api.put(
    `${single}/status`,
    requireUser,
    act((c, injury, body) => {
      if (!isRecord(body) || !isStatus(body.status)) return 'invalid-injury-status'
      changeInjuryStatus(c.get('world'), injury, body.status, userOf(c))
    }),
  )

  api.post(
    `${single}/notes`,
    requireUser,
    act((c, injury, body) => {
      const text = isRecord(body) && typeof body.text === 'string' ? body.text.trim() : ''
      if (!text || text.length > 500) return 'invalid-request'
      tellOfInjury(c.get('world'), injury, { kind: 'NOTE', text, authorId: userOf(c) })
    }),
  )

  api.post(
    `${single}/ack`,
    requireUser,
    act((c, injury) => {
      if (injury.userId === userOf(c)) return 'cannot-acknowledge-own-injury'
      tellOfInjury(c.get('world'), injury, { kind: 'ACK', authorId: userOf(c) })
    }),
  )

  api.post(
    `${single}/dismiss`,
    requireUser,
    act((c, injury, body) => {
      const text = isRecord(body) ? String(body.prompt) : ''
      tellOfInjury(c.get('world'), injury, { kind: 'DISMISS', text, authorId: userOf(c) })
    }),
  )

  api.delete(
    single,
    requireUser,
    act((c, injury) => {
      if (injury.userId !== userOf(c)) return 'not-authorized'
      removeInjury(c.get('world'), injury)
    }),
  )
}

export default routes
