import { monthDayInSentence, daysBetween, shiftDateKey, toDateKey, type DateKey } from '../../src/lib/time.ts'
import { CHECKIN_VALID_DAYS } from '../../src/body/status/checkin.ts'
import { injuriesOf, injuryBreaksOf, isSameSite, type Injury } from '../body/injuries.ts'
import {
  isGettingWorse,
  lastCheckin,
  allowanceOf,
  leastAllowed,
  allowsRuns,
  type AllowedTraining,
} from '../../src/training/body/injury.ts'
import { shortSite } from '../../src/training/body/sites.ts'
import { timeZoneOf } from '../people.ts'
import { hurtCheckin, openInjuries } from './body.ts'
import { keepsPlanDespite } from './plan-answers.ts'
import { BELIEVED_DAYS, memoize, runsOfDays, SWELLING, type Complaint, type Glance } from './glance.ts'
import { breakWithin, hasPlanSinceBreak, longestOf } from './weeks.ts'
import { isHard } from './which-run.ts'
import { dayText } from './words.ts'

/** How much training the runner's body allows, given injuries, illnesses, breaks and what the coach was told */

/** Why the runner is offered something easier than the plan */
export interface Signal {
  code: string
  title: string
  detail: string
  /** The key of the runner's answer. After an answer, the same offer usually isn't repeated for a while. */
  about: string
  /** If the runner keeps to the plan, they aren't asked again for this reason before that day. */
  until?: DateKey
}

/**
 * How training grows again after a setback: for how many days nothing is hard, for how many the length of runs is
 * limited, and to how many kilometres on the first one. Each day allows one more.
 */
const WAYS_BACK = {
  dayOff: { easyDays: 0, limitedDays: 0, firstKm: Infinity },
  lessTraining: { easyDays: 7, limitedDays: 0, firstKm: Infinity },
  rest: { easyDays: 7, limitedDays: 21, firstKm: 5 },
  cold: { easyDays: 8, limitedDays: 0, firstKm: 4 },
  illness: { easyDays: 8, limitedDays: 21, firstKm: 4 },
  break: { easyDays: 14, limitedDays: 42, firstKm: 8 },
}

/** What keeps a runner from their usual training, or did so a while ago */
interface Setback {
  from: DateKey
  /** The day from which training grows again; missing while it isn't known */
  over?: DateKey
  /** How much is allowed until then */
  allowed: AllowedTraining
  wayBack: keyof typeof WAYS_BACK
  /** Limits the runs on the way back, too */
  maxKm?: number
  signal: Signal
}

const signalOf = (code: string, about: string, title: string, detail = title): Signal => ({
  code,
  title,
  detail,
  about,
})

function ofInjuries(glance: Glance): Setback[] {
  const { allowed, injury } = allowanceOf(openInjuries(glance))
  if (!injury) return []
  const { id, status, events, startedOn, bodySite } = injury
  const site = shortSite(bodySite)
  const [isStopped, hurtsMore] = [status === 'STOPPED', isGettingWorse(injury)]
  const about = `injury ${id} ${status} ${hurtsMore ? lastCheckin(events)!.id : ''}`
  const title = site + (isStopped ? '停练' : hurtsMore ? '更疼了' : '还在疼')
  const detail = `${site}从 ${monthDayInSentence(startedOn)}起不舒服，${hurtsMore ? '上次打卡说加重了' : '还没恢复'}`
  const signal = signalOf('INJURY', about, title, detail)
  return [{ from: startedOn, allowed, wayBack: allowsRuns(allowed) ? 'lessTraining' : 'rest', signal }]
}

/** Somebody who has run hard, or as far as this, since an injury began needs no easy days after it. */
const PROOF_KM = 20

/** After days of rest because of an injury, and after injuries that went from 减量练 to healed */
function ofHealing(glance: Glance): Setback[] {
  const { world, userId, today } = glance
  const after = (wayBack: Setback['wayBack'], from: DateKey, over?: DateKey | null): Setback[] => {
    const runs = runsOfDays(glance, daysBetween(from, today))
    if (!over || over > today || runs.some((run) => isHard(run) || run.entry.distanceKm! >= PROOF_KM))
      return []
    const title = `${daysBetween(from, over)} 天没照常练`
    const signal = signalOf('RESTED', `rested ${from}`, title, `${monthDayInSentence(from)}起 ${title}`)
    return [{ from, over, allowed: 'less', wayBack, signal }]
  }
  return [
    ...injuryBreaksOf(world, userId).flatMap(({ from, to }) => after('rest', from, to)),
    ...injuriesOf(world, userId)
      .filter(({ events }) =>
        events.some(({ fromStatus, toStatus }) => fromStatus === 'REDUCED' && toStatus === 'RECOVERED'),
      )
      .flatMap(({ startedOn, recoveredOn }) => after('lessTraining', startedOn, recoveredOn)),
  ]
}

function ofCheckin(glance: Glance): Setback[] {
  const said = hurtCheckin(glance)
  if (!said) return []
  const detail = `${dayText(said.day, glance.today)}打卡说有伤在身，没记是哪儿`
  const signal = signalOf('CHECKIN', `checkin ${said.at}`, '打卡说有伤在身', detail)
  const over = shiftDateKey(said.day, CHECKIN_VALID_DAYS + 1)
  return [{ from: said.day, over, allowed: 'no-run', wayBack: 'lessTraining', signal }]
}

/** 先歇两天 */
export const REST_DAYS = 2

/** The app relies on the codes `FORBIDDEN` and `NO_RUNS`: see `AdaptiveSignal`. */
const toldCoach = (allowed: AllowedTraining, at: number): Signal =>
  allowsRuns(allowed)
    ? signalOf('TOLD', `told ${at}`, '教练说先慢跑', '你说过不舒服')
    : signalOf(allowed === 'nothing' ? 'FORBIDDEN' : 'NO_RUNS', `told ${at}`, '教练说先不跑', '你说过不舒服')
/** Does the coach forbid running today, because of what the runner told him? */
export const isForbidding = ({ code }: Signal): boolean => code === 'FORBIDDEN' || code === 'NO_RUNS'

const REST_MS = REST_DAYS * 24 * 3600_000
const recordsOf = ({ world, userId }: Glance, site: string | null): Injury[] =>
  injuriesOf(world, userId).filter((one) => site && isSameSite({ bodySite: site }, one))
const hasChangedSince = (known: readonly Injury[], moment: number): boolean =>
  known.some(({ events }) => events.some((event) => Date.parse(event.createdAt!) > moment))

/**
 * What was recorded of the same site since then is more recent, and counts instead. A record made while the coach advises
 * to rest doesn't: his own card leads to it.
 */
function ofPain(glance: Glance, from: DateKey): Setback[] {
  const { now, complaint } = glance
  const { site, painScore, rests, isSwollen, at } = complaint
  const restsUntil = rests || isSwollen ? at + REST_MS : at
  const known = recordsOf(glance, site)
  const isOutdated = hasChangedSince(known, restsUntil)
  const isFresh =
    isSwollen ||
    (now.getTime() < restsUntil &&
      known.every(({ recoveredOn, events }) => recoveredOn || Date.parse(events.at(-1)!.createdAt!) > at))
  const recorded = allowanceOf([{ status: site ? 'REDUCED' : 'NORMAL', painScore }]).allowed
  // With a sore knee, the runner may still swim.
  const allowed = isFresh ? 'no-run' : recorded
  if (isOutdated || allowed === 'all') return []
  const wayBack = allowsRuns(allowed) ? 'lessTraining' : 'rest'
  return [{ from, allowed, wayBack, signal: toldCoach(allowed, at) }]
}

/** After 只能慢跑, training only grows a week later. */
const ONLY_EASY_DAYS = 7
const growsFrom = ({ overOn, settled }: Complaint): DateKey | undefined =>
  overOn && (settled?.answer === 'only-easy' ? shiftDateKey(overOn, ONLY_EASY_DAYS) : overOn)

/** After an illness or a danger that is over: the last day without anything hard */
export function easyUntilOf(complaint: Complaint): DateKey | undefined {
  const from = growsFrom(complaint)
  return from && shiftDateKey(from, WAYS_BACK.illness.easyDays - 1)
}

function ofTalk(glance: Glance): Setback[] {
  const { dangers, overOn, settled, at } = glance.complaint
  const dayOf = (moment: number) => toDateKey(new Date(moment), timeZoneOf(glance.world, glance.userId))
  const setbacks = dangers.flatMap((danger): Setback | [] => {
    const from = dayOf(danger.at)
    const believedUntil = shiftDateKey(from, BELIEVED_DAYS)
    if (danger.isMild)
      return {
        from,
        over: believedUntil,
        allowed: 'less',
        wayBack: 'cold',
        signal: toldCoach('less', danger.at),
      }
    const signal = toldCoach('nothing', danger.at)
    if (danger.stops === 'for-today')
      return { from, over: shiftDateKey(from, 1), allowed: 'nothing', wayBack: 'dayOff', signal }
    if (danger.isAnswered || glance.today < believedUntil)
      return { from, allowed: 'nothing', wayBack: 'illness', signal }
    // 医生说别喝酒 was probably misheard. After 只能慢跑, the coach asks about the same danger again.
    if (danger.stops === 'doctor-said' || danger.at === settled?.danger.at) return []
    const fading = signalOf('RESTED', `faded ${danger.at}`, '前几天不舒服')
    return { from, over: believedUntil, allowed: 'less', wayBack: 'illness', signal: fading }
  })
  if (settled?.answer === 'only-easy') {
    const signal = signalOf('TOLD', `settled ${settled.danger.at}`, '医生说只能慢跑')
    setbacks.push({ from: dayOf(settled.danger.at), allowed: 'less', wayBack: 'lessTraining', signal })
  }
  const over = growsFrom(glance.complaint)
  const swelling = settled?.danger.script === SWELLING ? settled.danger : null
  if (over && !(swelling && hasChangedSince(recordsOf(glance, swelling.said), swelling.at + REST_MS))) {
    const wayBack = settled?.danger.isMild ? 'cold' : 'illness'
    const signal = signalOf('RESTED', `well ${overOn}`, '身体刚恢复')
    // It isn't known how long it lasted.
    setbacks.push({ from: shiftDateKey(over, -14), over, allowed: 'less', wayBack, signal })
  }
  return [...setbacks, ...ofPain(glance, dayOf(at))]
}

/** After a break, a run may be so many times as long as the longest one of the last 14 days. */
const MAX_INCREASE = 1.5

/** A plan that has begun since the break already considers it. */
function ofBreak(glance: Glance): Setback[] {
  const away = breakWithin(glance, WAYS_BACK.break.limitedDays)
  if (!away || hasPlanSinceBreak(glance, away.before)) return []
  const { before, days, isOver } = away
  const title = isOver ? `前阵子歇了 ${days} 天` : `${days} 天没有跑步记录`
  const detail = `${monthDayInSentence(before)}以后${isOver ? `歇了 ${days} 天` : ` ${title}`}`
  return [
    {
      from: before,
      over: shiftDateKey(before, days),
      allowed: 'less',
      wayBack: 'break',
      // In whole kilometres, like the offered runs. Otherwise, those that the runner accepted would be too long again.
      maxKm: Math.max(WAYS_BACK.break.firstKm, Math.floor(longestOf(runsOfDays(glance, 14)) * MAX_INCREASE)),
      signal: signalOf('RESTED', `rested ${before}`, title, detail),
    },
  ]
}

const setbacks = memoize((glance): Setback[] => {
  if (glance.readers) return []
  const breaks = ofBreak(glance)
  // An injury within a break is over with it.
  const healing = ofHealing(glance).filter(({ over }) => breaks.every((one) => over! > one.over!))
  return [...ofInjuries(glance), ...ofTalk(glance), ...ofCheckin(glance), ...breaks, ...healing]
})

interface Limits {
  allowed: AllowedTraining
  /** The longest run */
  maxKm: number
}
const NO_LIMITS: Limits = { allowed: 'all', maxKm: Infinity }

/** Further ahead than this, nobody knows how the body will feel. */
const DAYS_AHEAD = 7
export const lastPredictableDay = (today: DateKey): DateKey => shiftDateKey(today, DAYS_AHEAD)

function limitsBy(setback: Setback, glance: Glance, day: DateKey): Limits {
  const { from, over = '9999-12-31', allowed, wayBack, maxKm = Infinity, signal } = setback
  const { today } = glance
  const isRuledOut = !allowsRuns(allowed) && day < over
  // A runner who keeps to the plan still mustn't run today, unless only a check-in speaks against it.
  const isFirm = isRuledOut && day === today && signal.code !== 'CHECKIN'
  const isKept = day >= today && !isFirm && keepsPlanDespite(glance, signal.about)
  if (day < from || isKept || (!setback.over && day > lastPredictableDay(today))) return NO_LIMITS

  const { easyDays, limitedDays, firstKm } = WAYS_BACK[wayBack]
  // Rest is only planned for today and tomorrow, as if the runner could come back after that.
  const soon = shiftDateKey(today, REST_DAYS)
  const back = isRuledOut && soon < over ? soon : over
  if (day < back) return { allowed, maxKm: firstKm }
  const days = daysBetween(back, day)
  /** The way back takes at most twice as long as the setback. */
  const most = 2 * daysBetween(from, back)
  return {
    allowed: days < Math.min(easyDays, most) ? 'less' : 'all',
    maxKm: days < Math.min(limitedDays, most) ? Math.min(firstKm + days, maxKm) : Infinity,
  }
}

/** How much training the body allows on a day */
export function limitsOn(glance: Glance, day = glance.today): Limits {
  const each = setbacks(glance).map((setback) => limitsBy(setback, glance, day))
  return {
    allowed: leastAllowed(each.map(({ allowed }) => allowed)),
    maxKm: Math.min(...each.map(({ maxKm }) => maxKm)),
  }
}

/** The setbacks that limit today's training. If the runner mustn't run, only those that forbid it matter. */
const currentSetbacks = memoize((glance) => {
  const isLimiting = (setback: Setback) => {
    const { allowed, maxKm } = limitsBy(setback, glance, glance.today)
    return isStopped(glance) ? !allowsRuns(allowed) : allowed !== 'all' || maxKm < Infinity
  }
  return setbacks(glance).filter(isLimiting)
})

/** Why the runner should train less today. Somebody who keeps to the plan isn't asked again on the way back. */
export function bodySignals(glance: Glance): Signal[] {
  const signals = currentSetbacks(glance).map(({ over, signal }) => ({
    ...signal,
    until: over && shiftDateKey(over, WAYS_BACK.break.limitedDays),
  }))
  return [...new Map(signals.map((signal) => [signal.about, signal])).values()]
}

const isStopped = (glance: Glance): boolean => !allowsRuns(limitsOn(glance).allowed)

/** Whether the body lets the runner run at all */
export const mayRun = (glance: Glance): boolean => !isStopped(glance) && !glance.complaint.dangers.length

export const limitSituations = {
  /** Injuries or pain rule out running today. */
  stopped: isStopped,
  /** Less training because of a break, or after an illness or a danger */
  returning: (glance: Glance) =>
    limitsOn(glance).allowed === 'less' &&
    currentSetbacks(glance).some(({ wayBack }) => ['break', 'illness', 'cold'].includes(wayBack)),
}
