import {
  daysBetween,
  monthDayInSentence,
  monthDayLabel,
  shiftDateKey,
  toDateKey,
  type DateKey,
} from '../../src/lib/time.ts'
import { CHECKIN_VALID_DAYS, checkinOverallLabel } from '../../src/body/status/checkin.ts'
import { injuriesOf, injuryBreaksOf, injuryDays, isSameSite } from '../body/injuries.ts'
import { recoveryOf } from '../body/recovery.ts'
import { latestCheckin } from '../body/status.ts'
import {
  isGettingWorse,
  lastCheckin,
  allowanceOf,
  leastAllowed,
  allowsRuns,
  worstInjury,
  type AllowedTraining,
} from '../../src/training/body/injury.ts'
import { shortSite } from '../../src/training/body/sites.ts'
import { people, todayOf } from '../people.ts'
import { profileFormOf } from '../../src/profile/form.ts'
import { profileOf } from '../profile/athlete-profile.ts'
import { shoesOf } from '../training/shoes.ts'
import { keepsPlanDespite } from './plan-answers.ts'
import { memoize, runsOfDays, type Glance } from './glance.ts'
import { breakWithin, hasPlanSinceBreak } from './weeks.ts'
import { hasWrongHeartRate, hasWrongLaps, isHard, runInQuestion } from './which-run.ts'
import { dayText, tableOf } from './words.ts'

/** The runner's body and shoes: sleep, check-ins, injuries, and how much training the body allows */

/** Does the glance show today? The latest check-in and last night's sleep are only known for today. */
export const isGlanceOfToday = ({ world, userId, today }: Glance) => today === todayOf(world, userId)

// ---- Sleep ----

/** Null if last night's sleep isn't known, or if the glance is at an earlier day */
const lastNight = memoize((glance) => {
  const { world, userId, today } = glance
  if (!isGlanceOfToday(glance)) return null
  const sleep = recoveryOf(world, userId).recovery.find(({ key }) => key === 'sleep')
  return sleep?.latest && sleep.latestDate === today ? sleep : null
})

export function sleepFigures(glance: Glance) {
  const night = lastNight(glance)
  return night?.low && night.high ? { last: night.latest, usual: `${night.low}–${night.high}` } : {}
}

// ---- The latest check-in ----

const checkin = memoize((glance) => {
  const { world, userId, today, isOpen } = glance
  const said = isGlanceOfToday(glance) && !isOpen ? latestCheckin(world, userId) : null
  if (!said) return null
  const day = toDateKey(said.at, people(world).get(userId)!.timezone)
  return { ...said, day, daysAgo: daysBetween(day, today) }
})

export function checkinFigures(glance: Glance) {
  const said = checkin(glance)
  return said ? { day: dayText(said.day, glance.today), word: checkinOverallLabel(said.overall) } : {}
}

// ---- Injuries ----

/** Injuries that haven't healed, the worst first; none if other people can read the answer */
export const openInjuries = memoize(({ world, userId, today, isOpen }) => {
  const open = (isOpen ? [] : injuriesOf(world, userId)).filter(
    ({ startedOn, recoveredOn }) => startedOn <= today && (!recoveredOn || recoveredOn > today),
  )
  const worst = worstInjury(open)
  return worst ? [worst, ...open.filter((injury) => injury !== worst)] : []
})

// ---- How much of the plan is allowed ----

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

interface Reason {
  allowed: AllowedTraining
  /** The last day on which it applies, if known */
  to?: DateKey
  /** On these days the longest allowed run grows from day to day, up to `maxKm`. */
  growing?: { from: DateKey; to: DateKey; maxKm?: number }
  /** Missing for what the runner only told the coach */
  signal?: Signal
}

function ofInjuries(glance: Glance): Reason | null {
  const { allowed, injury } = allowanceOf(openInjuries(glance))
  if (!injury) return null
  const { id, status, events, startedOn, bodySite } = injury
  const site = shortSite(bodySite)
  const [isStopped, hurtsMore] = [status === 'STOPPED', isGettingWorse(injury)]
  const since = `${site}从 ${monthDayLabel(startedOn)}起不舒服`
  return {
    allowed,
    signal: {
      code: 'INJURY',
      title: site + (isStopped ? '停练' : hurtsMore ? '更疼了' : '还在疼'),
      detail: hurtsMore ? `${since}，上次打卡说加重了` : `${since}，还没恢复`,
      about: `injury ${id} ${status} ${hurtsMore ? lastCheckin(events)!.id : ''}`,
    },
  }
}

/** At most this many days with less training follow an illness, a danger or an injury; more follow a long break. */
export const LONGEST_EASING_DAYS = 7

/** How long the advice 先歇两天 applies */
const REST_MS = 2 * 24 * 3600_000

function ofTalk(glance: Glance): Reason | null {
  if (!glance.complaint) return null
  const { site, painScore, rests, at, easyUntil: to } = glance.complaint
  const isKnown = openInjuries(glance).some((injury) => site && isSameSite({ bodySite: site }, injury))
  const isFresh = rests && !isKnown && glance.now.getTime() < at + REST_MS
  const { allowed } = allowanceOf([{ status: isFresh ? 'STOPPED' : site ? 'REDUCED' : 'NORMAL', painScore }])
  const growing = to ? { from: shiftDateKey(to, -LONGEST_EASING_DAYS), to } : undefined
  return allowed === 'all' && to ? { allowed: 'less', to, growing } : { allowed, growing }
}

/** The latest check-in, if it says 有伤在身 and no open injury is recorded */
function hurtSomewhere(glance: Glance) {
  const said = checkin(glance)
  return said?.overall === 'HURT' && !openInjuries(glance).length ? said : null
}

function ofCheckin(glance: Glance): Reason | null {
  const said = hurtSomewhere(glance)
  if (!said || said.daysAgo > CHECKIN_VALID_DAYS) return null
  return {
    allowed: 'no-run',
    to: shiftDateKey(said.day, CHECKIN_VALID_DAYS),
    signal: {
      code: 'CHECKIN',
      title: '打卡说有伤在身',
      detail: `${dayText(said.day, glance.today)}打卡说有伤在身，没记是哪儿`,
      about: `checkin ${said.at}`,
    },
  }
}

/** The start and end of each injury that went from 减量练 to healed, unless the runner has run hard since it began */
const easedUntilHealed = (glance: Glance) =>
  injuriesOf(glance.world, glance.userId)
    .filter(({ events }) =>
      events.some(({ fromStatus, toStatus }) => fromStatus === 'REDUCED' && toStatus === 'RECOVERED'),
    )
    .filter(({ startedOn }) => !runsOfDays(glance, daysBetween(startedOn, glance.today)).some(isHard))
    .map(({ startedOn, recoveredOn }) => ({ from: startedOn, to: recoveredOn }))

const FIRST_RUN_KM = 8
/** The next run may be so many times as long as the longest one since a break. */
const MAX_INCREASE = 1.5

/** In whole kilometres, like the offered runs. Otherwise, those that the runner accepted would be too long again. */
function maxKmSince(glance: Glance, backOn: DateKey): number {
  const runs = runsOfDays(glance, daysBetween(backOn, glance.today) + 1)
  const longestKm = Math.max(0, ...runs.map(({ entry }) => entry.distanceKm ?? 0))
  return Math.max(FIRST_RUN_KM, Math.floor(longestKm * MAX_INCREASE))
}

const EASY_DAYS_AFTER_BREAK = 14
/** For how many days after a break the longest run since then limits the next ones */
const LIMITED_DAYS_AFTER_BREAK = 42
/** A runner who keeps to the plan despite a break isn't asked again for so many days. */
const QUIET_DAYS_AFTER_BREAK = 22

/** After a break nothing is hard for two weeks, and runs are short at first, unless a new plan has begun. */
function ofBreak(glance: Glance): Reason | null {
  const away = breakWithin(glance, LIMITED_DAYS_AFTER_BREAK)
  const injuries = ofInjuries(glance)
  if (glance.isOpen || !away || (injuries && !allowsRuns(injuries.allowed))) return null
  const { before, days, isOver } = away
  if (hasPlanSinceBreak(glance, before)) return null
  const backOn = shiftDateKey(before, days)
  const since = `${monthDayInSentence(before)}以后`
  return {
    allowed: 'less',
    to: shiftDateKey(backOn, EASY_DAYS_AFTER_BREAK - 1),
    growing: {
      from: backOn,
      to: shiftDateKey(backOn, LIMITED_DAYS_AFTER_BREAK),
      maxKm: maxKmSince(glance, backOn),
    },
    signal: {
      code: 'RESTED',
      title: isOver ? `前阵子歇了 ${days} 天` : `${days} 天没有跑步记录`,
      detail: isOver ? `${since}歇了 ${days} 天` : `${since} ${days} 天没有跑步记录`,
      about: `rested ${before}`,
      until: shiftDateKey(backOn, QUIET_DAYS_AFTER_BREAK),
    },
  }
}

/** Whether a break still rules out hard training. The length of runs stays limited for some more days. */
const isEasyAfterBreak = (glance: Glance) => (ofBreak(glance)?.to ?? '') >= glance.today

/**
 * After an injury has kept the runner from their usual training, they train less for as many days, but at most
 * `LONGEST_EASING_DAYS`.
 */
function ofRest(glance: Glance): Reason | null {
  if (glance.isOpen || ofInjuries(glance) || isEasyAfterBreak(glance)) return null
  const { world, userId, today } = glance
  const hurt = hurtSomewhere(glance)
  const [last] = [
    ...(hurt ? [{ from: hurt.day, to: shiftDateKey(hurt.day, CHECKIN_VALID_DAYS + 1) }] : []),
    ...injuryBreaksOf(world, userId),
    ...easedUntilHealed(glance),
  ]
    .flatMap(({ from, to }) => {
      if (!to || to > today) return []
      const days = daysBetween(from, to)
      return { from, days, until: shiftDateKey(to, Math.min(days, LONGEST_EASING_DAYS)) }
    })
    .filter(({ until }) => until > today)
    .sort((one, other) => other.until.localeCompare(one.until))
  if (!last) return null
  const { from, days, until } = last
  const title = `${days} 天没照常练`
  const detail = `${monthDayLabel(from)}起 ${title}`
  return {
    allowed: 'less',
    to: shiftDateKey(until, -1),
    signal: { code: 'RESTED', title, detail, about: `rested ${from}`, until },
  }
}

/**
 * A reason doesn't count while the runner keeps to the plan despite it. Exceptions: a reason that forbids all training,
 * and, for today only, an injury that forbids running.
 */
function asAnswered(glance: Glance, reason: Reason): Reason[] {
  const { allowed, signal } = reason
  if (allowed === 'nothing' || !signal || !keepsPlanDespite(glance, signal.about)) return [reason]
  return allowed === 'no-run' && signal.code === 'INJURY' ? [{ ...reason, to: glance.today }] : []
}

/** Each may limit training. A new reason is a row here. */
const REASONS = [ofInjuries, ofTalk, ofCheckin, ofBreak, ofRest]

export const reasonsForLessTraining = memoize((glance) =>
  REASONS.flatMap((reason) => reason(glance) ?? []).flatMap((reason) => asAnswered(glance, reason)),
)

/** Does a check-in, an earlier injury or a break explain why sessions were left out? Then none counts as missed. */
export const isMissedTrainingExplained = (glance: Glance): boolean =>
  Boolean(ofCheckin(glance) ?? ofRest(glance)) || isEasyAfterBreak(glance)

/** Further ahead than this, nobody knows how the body will feel. */
const DAYS_AHEAD = 7
export const lastPredictableDay = (today: DateKey): DateKey => shiftDateKey(today, DAYS_AHEAD)

/** `no-run` only applies to today; for the days after, it becomes `less`. */
export function allowedOn(glance: Glance, day = glance.today): AllowedTraining {
  const { today } = glance
  const those = reasonsForLessTraining(glance).filter(
    ({ to = lastPredictableDay(today) }) => day >= today && day <= to,
  )
  const allowed = leastAllowed(those.map((reason) => reason.allowed))
  return allowed === 'no-run' && day > today ? 'less' : allowed
}
const isStopped = (glance: Glance): boolean => !allowsRuns(allowedOn(glance))

/** In kilometres. After a break, an illness or a danger, the limit grows by one each day; otherwise it is Infinity. */
export const longestKmOn = (glance: Glance, day: DateKey): number =>
  Math.min(
    ...reasonsForLessTraining(glance).flatMap(({ growing }) =>
      growing && day <= growing.to
        ? Math.min(FIRST_RUN_KM + Math.max(0, daysBetween(growing.from, day)), growing.maxKm ?? Infinity)
        : [],
    ),
  )

/** Whether the body lets the runner run at all */
export const mayRun = (glance: Glance): boolean => !isStopped(glance) && !glance.complaint?.dangers.length

const TREND_WORDS = { BETTER: '比前一次轻', SAME: '和前一次一样', WORSE: '比前一次重' }

/** The latest check-in about an injury: 疼 2 分，比前一次轻 */
function lastWord({ events }: ReturnType<typeof injuriesOf>[number]): string | undefined {
  const last = lastCheckin(events)
  const score = last?.painScore == null ? null : `疼 ${last.painScore} 分`
  return [score, last?.trend && TREND_WORDS[last.trend]].filter(Boolean).join('，') || undefined
}

export function injuryFigures(glance: Glance) {
  const { world, today, complaint } = glance
  const [worst] = openInjuries(glance)
  const said = complaint?.site
  // An injury that stops all training comes first, whatever else the runner complains of.
  if (said && worst?.status !== 'STOPPED' && !(worst && isSameSite({ bodySite: said }, worst)))
    return { site: said }
  return worst
    ? {
        site: worst.bodySite.split(' · ')[0],
        days: injuryDays(world, { ...worst, recoveredOn: today }),
        word: lastWord(worst),
      }
    : ofCheckin(glance)
      ? { site: '身上的伤' }
      : {}
}

// ---- Height and weight ----

const build = memoize(({ world, userId, today }) => {
  const { heightCm, weightKg } = profileFormOf(profileOf(world, userId), today)
  const [height, weight] = [Number(heightCm), Number(weightKg)]
  return height && weight ? { height, weight } : null
})
export const heightAndWeightFigures = (glance: Glance) => build(glance) ?? {}

/** Below this body mass index, nobody should lose weight. */
const SLIM = 22

// ---- Shoes ----

/** Shoes in use, those with the most kilometres first */
const shoes = memoize(({ world, userId }) =>
  shoesOf(world, userId)
    .filter(({ retired }) => !retired)
    .sort((one, other) => other.totalKm - one.totalKm),
)

export function shoeFigures(glance: Glance) {
  const all = shoes(glance)
  const [most] = all
  if (!most) return {}
  const rows = all.map(({ name, totalKm }) => [name, Math.round(totalKm)])
  return { name: most.name, km: Math.round(most.totalKm), table: tableOf(['鞋', '公里'], rows) }
}

// ---- Situations ----

export const bodySituations = {
  injured: (glance: Glance) =>
    openInjuries(glance).length > 0 || Boolean(glance.complaint?.site) || ofCheckin(glance) !== null,
  /** A recent check-in says 有伤在身, but not where. */
  placeUntold: (glance: Glance) => ofCheckin(glance) !== null,
  /** Injuries or pain rule out running today. */
  stopped: isStopped,
  /** Less training because of a break, or after an illness or a danger */
  returning: (glance: Glance) =>
    reasonsForLessTraining(glance).some(({ growing, to = '' }) => growing && glance.today <= to),
  /** The question names a site where no open injury is recorded. */
  hurtsElsewhere(glance: Glance) {
    const { site } = glance.parsed
    return site !== null && !openInjuries(glance).some((injury) => isSameSite({ bodySite: site }, injury))
  },
  saysIll: ({ parsed }: Glance) => parsed.isIll === true,
  saysStomach: ({ parsed }: Glance) => /吐|拉肚子|腹泻|肠胃/.test(parsed.text),
  /** Signs of carbon monoxide. A gas stove alone doesn't count, because most homes have one. */
  breathesSmoke: ({ parsed }: Glance) =>
    /炭|烧碳|煤(?!气灶)|(一家|全家|家里).{0,4}都.{0,2}晕/.test(parsed.text),
  tookMedicine: ({ parsed }: Glance) => /布洛芬|退烧药|退热|对乙酰|吃了?药/.test(parsed.text),
  feelsBetter: ({ parsed }: Glance) => parsed.course === 'better' || parsed.course === 'healed',
  /** Better, but not yet well */
  eases: ({ parsed }: Glance) => parsed.course === 'eases',
  /** The pain is only gone for a while, or is back. */
  comesBack: ({ parsed }: Glance) => parsed.course === 'returns',
  slim(glance: Glance) {
    const { height, weight } = build(glance) ?? {}
    return height !== undefined && weight! / (height / 100) ** 2 < SLIM
  },
  tired(glance: Glance) {
    const said = checkin(glance)
    return said !== null && said.daysAgo <= 2 && (said.overall === 'TIRED' || said.overall === 'HURT')
  },
  sleepShort: (glance: Glance) => lastNight(glance)?.state === 'BELOW',
  shoeOld(glance: Glance) {
    const [most] = shoes(glance)
    return Boolean(most?.retireKm && most.totalKm >= most.retireKm)
  },
  hrSuspect(glance: Glance) {
    const run = runInQuestion(glance)
    return run !== undefined && hasWrongHeartRate(run)
  },
  lapsOff(glance: Glance) {
    const run = runInQuestion(glance)
    return run !== undefined && hasWrongLaps(run, glance)
  },
}
