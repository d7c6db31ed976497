import { monthDayInSentence, daysBetween, shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { CHECKIN_VALID_DAYS } from '../../src/body/status/checkin.ts'
import { injuriesOf, injuryBreaksOf } from '../body/injuries.ts'
import {
  isGettingWorse,
  lastCheckin,
  allowanceOf,
  leastAllowed,
  allowsRuns,
  type AllowedTraining,
} from '../../src/training/body/injury.ts'
import { shortSite } from '../../src/training/body/sites.ts'
import { datesFrom } from '../../src/training/load/training-weeks.ts'
import { hurtCheckin, openInjuries } from './body.ts'
import { complaintsOf, TROUBLES, type Complaint } from './complaint.ts'
import { memoize, runsOfDays, type Glance } from './glance.ts'
import { keepsPlanDespite } from './plan-answers.ts'
import { WAYS_BACK, type WayBack } from './ways-back.ts'
import { breakWithin, hasPlanSinceBreak, longestOf } from './weeks.ts'
import { isHard } from './which-run.ts'
import { dayText } from './words.ts'

/** How much training the runner's body allows, given injuries, illnesses, breaks and what the coach was told */

/** Why the runner is offered something easier than the plan */
export interface Signal {
  code: string
  title: string
  detail: string
  /** If the coach forbids only running, lifting and jumping */
  allowed?: 'no-run'
  /** The key of the runner's answer. After an answer, the same offer usually isn't repeated for a while. */
  about: string
  /** If the runner keeps to the plan, they aren't asked again for this reason before that day. */
  until?: DateKey
  /** A doctor has set the limit, so it stays even if the runner keeps to the plan. */
  isOfDoctor?: boolean
}

/** What keeps a runner from their usual training, or did so a while ago */
interface Setback {
  from: DateKey
  /** The day from which training grows again; missing while it isn't known */
  over?: DateKey
  /** How much is allowed until then */
  allowed: AllowedTraining
  wayBack: WayBack
  /** Limits the runs on the way back, too */
  maxKm?: number
  /** Known only from what the runner has told the coach */
  isTold?: true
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
  const after = (wayBack: WayBack, from: DateKey, over?: DateKey | null): Setback[] => {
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

/** The app relies on the code and on `allowed`: see `AdaptiveSignal`. */
const forbids = (allowed: AllowedTraining, at: number): Signal => ({
  ...signalOf('FORBIDDEN', `told ${at}`, '教练说先不跑', '你说过不舒服'),
  ...(allowed === 'no-run' && { allowed }),
})
/** Does the coach forbid running today, because of what the runner told him? */
export const isForbidding = ({ code }: Signal): boolean => code === 'FORBIDDEN'

function ofComplaint({ trouble, at, from, over, wayBack }: Complaint, { today }: Glance): Setback {
  const { allowed } = TROUBLES[trouble]
  const isOver = over !== null && over <= today
  const isOfDoctor = wayBack === 'onlyEasy'
  const title = isOfDoctor ? '医生说只能慢跑' : '前几天不舒服'
  const signal = isOver
    ? { ...signalOf('RESTED', `eased ${at} ${over}`, title), isOfDoctor }
    : forbids(allowed, at)
  return { from, over: over ?? undefined, allowed, wayBack, signal, isTold: true }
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
  const told = complaintsOf(glance).map((complaint) => ofComplaint(complaint, glance))
  return [...ofInjuries(glance), ...told, ...ofCheckin(glance), ...breaks, ...healing]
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
  const { from, over = '9999-12-31', allowed, wayBack, maxKm = Infinity, signal, isTold } = setback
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
  // The way back takes at most twice as long as the setback. Runners don't say how long they had been ill before.
  const most = isTold ? Infinity : 2 * daysBetween(from, back)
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
    return mayRun(glance) ? allowed !== 'all' || maxKm < Infinity : !allowsRuns(allowed)
  }
  return setbacks(glance).filter(isLimiting)
})

/** Why the runner should train less today. Somebody who keeps to the plan isn't asked again on the way back. */
export function bodySignals(glance: Glance): Signal[] {
  const signals = currentSetbacks(glance).map(({ over, wayBack, signal }) => ({
    ...signal,
    until: over && wayBack !== 'onlyEasy' ? shiftDateKey(over, WAYS_BACK.break.limitedDays) : undefined,
  }))
  return [...new Map(signals.map((signal) => [signal.about, signal])).values()]
}

/** Whether the body lets the runner run at all */
export const mayRun = (glance: Glance): boolean => allowsRuns(limitsOn(glance).allowed)

const PLANNED_DAYS = 14
/** The last day without anything hard because of what the runner told the coach; undefined if there is none */
export const easyUntil = (glance: Glance): DateKey | undefined =>
  datesFrom(glance.today, PLANNED_DAYS)
    .filter((day) =>
      setbacks(glance).some((one) => one.isTold && limitsBy(one, glance, day).allowed !== 'all'),
    )
    .at(-1)

export const limitSituations = {
  /** The runner mustn't run today. */
  stopped: (glance: Glance) => !mayRun(glance),
  /** Nothing hard yet, after a break, an illness or an injury that is over */
  returning: (glance: Glance) =>
    limitsOn(glance).allowed === 'less' &&
    currentSetbacks(glance).some(({ over }) => over && over <= glance.today),
}
