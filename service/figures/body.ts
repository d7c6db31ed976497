import {
  daysBetween,
  monthDayInSentence,
  monthDayLabel,
  shiftDateKey,
  toDateKey,
  type DateKey,
} from '../../src/lib/time.ts'
import { checkinOverallLabel, COUNTS_DAYS } from '../../src/body/status/checkin.ts'
import { injuriesOf, injuryDays, isSameSite, restsOf } from '../body/injuries.ts'
import { recoveryOf } from '../body/recovery.ts'
import { lastWordOf } from '../body/status.ts'
import {
  isWorse,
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
import { keepsPlan } from './plan-answers.ts'
import { memoize, runsOfDays, type Glance } from './glance.ts'
import { BACK_DAYS, hasCalmPlan, lastBreak } from './weeks.ts'
import { hasWrongHeart, hasWrongLaps, isHard, lastRun } from './which-run.ts'
import { dayText, tableOf } from './words.ts'

/** How the body is, as its own pages tell it, and what the runner wears */

/** What was said and measured earlier is not kept. */
export const isPresent = ({ world, userId, today }: Glance) => today === todayOf(world, userId)

// ---- Sleep ----

/** Only last night's counts. */
const lastNight = memoize((glance) => {
  const { world, userId, today } = glance
  if (!isPresent(glance)) return null
  const sleep = recoveryOf(world, userId).recovery.find(({ key }) => key === 'sleep')
  return sleep?.latest && sleep.latestDate === today ? sleep : null
})

export function sleepFigures(glance: Glance) {
  const night = lastNight(glance)
  return night?.low && night.high ? { last: night.latest, usual: `${night.low}–${night.high}` } : {}
}

// ---- The last word about how it feels ----

const checkin = memoize((glance) => {
  const { world, userId, today, isOpen } = glance
  const said = isPresent(glance) && !isOpen ? lastWordOf(world, userId) : null
  if (!said) return null
  const day = toDateKey(said.at, people(world).get(userId)!.timezone)
  return { ...said, day, daysAgo: daysBetween(day, today) }
})

export function checkinFigures(glance: Glance) {
  const said = checkin(glance)
  return said ? { day: dayText(said.day, glance.today), word: checkinOverallLabel(said.overall) } : {}
}

// ---- Injuries ----

/** Those that haven't healed, first the one that holds the runner back most */
export const openInjuries = memoize(({ world, userId, today, isOpen }) => {
  const open = (isOpen ? [] : injuriesOf(world, userId)).filter(
    ({ startedOn, recoveredOn }) => startedOn <= today && (!recoveredOn || recoveredOn > today),
  )
  const worst = worstInjury(open)
  return worst ? [worst, ...open.filter((injury) => injury !== worst)] : []
})

// ---- What it leaves of a plan ----

/** Why something is offered in place of the plan */
export interface Signal {
  code: string
  title: string
  detail: string
  /** Once the runner has answered, the same isn't brought up again for a while. */
  about: string
  /** Who keeps to the plan isn't asked again before that day. */
  until?: DateKey
}

interface Reason {
  allowed: AllowedTraining
  /** The last day on which it does, where that is known */
  to?: DateKey
  /** After a break or an illness: runs are short on the first of these days and grow from there. */
  growing?: { from: DateKey; to: DateKey }
  /** What was only said in a talk stays there. */
  signal?: Signal
}

function ofInjuries(glance: Glance): Reason | null {
  const { allowed, injury } = allowanceOf(openInjuries(glance))
  if (!injury) return null
  const { id, status, events, startedOn, bodySite } = injury
  const site = shortSite(bodySite)
  const [isStopped, hurtsMore] = [status === 'STOPPED', isWorse(injury)]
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

/** After an illness, or some days without the usual training */
export const MOST_DAYS_LESS = 7

/** 先歇两天 */
const RESTS = 2 * 24 * 3600_000

function ofTalk(glance: Glance): Reason | null {
  if (!glance.complaint) return null
  const { site, painScore, rests, at, easyUntil: to } = glance.complaint
  const isKnown = openInjuries(glance).some((injury) => site && isSameSite({ bodySite: site }, injury))
  const isFresh = rests && !isKnown && glance.now.getTime() < at + RESTS
  const { allowed } = allowanceOf([{ status: isFresh ? 'STOPPED' : site ? 'REDUCED' : 'NORMAL', painScore }])
  const growing = to ? { from: shiftDateKey(to, -MOST_DAYS_LESS), to } : undefined
  return allowed === 'all' && to ? { allowed: 'less', to, growing } : { allowed, growing }
}

/** 有伤在身, and nobody knows where */
function hurtSomewhere(glance: Glance) {
  const said = checkin(glance)
  return said?.overall === 'HURT' && !openInjuries(glance).length ? said : null
}

function ofCheckin(glance: Glance): Reason | null {
  const said = hurtSomewhere(glance)
  if (!said || said.daysAgo > COUNTS_DAYS) return null
  return {
    allowed: 'no-run',
    to: shiftDateKey(said.day, COUNTS_DAYS),
    signal: {
      code: 'CHECKIN',
      title: '打卡说有伤在身',
      detail: `${dayText(said.day, glance.today)}打卡说有伤在身，没记是哪儿`,
      about: `checkin ${said.at}`,
    },
  }
}

/** 减量练 until it was gone; whoever trained hard all the same goes on so. */
const easedUntilHealed = (glance: Glance) =>
  injuriesOf(glance.world, glance.userId)
    .filter(({ events }) =>
      events.some(({ fromStatus, toStatus }) => fromStatus === 'REDUCED' && toStatus === 'RECOVERED'),
    )
    .filter(({ startedOn }) => !runsOfDays(glance, daysBetween(startedOn, glance.today)).some(isHard))
    .map(({ startedOn, recoveredOn }) => ({ from: startedOn, to: recoveredOn }))

const EASY_DAYS_AFTER_BREAK = 14
/** After a break nothing is hard for two weeks, and runs are short at first. */
function ofBreak(glance: Glance): Reason | null {
  const away = lastBreak(glance)
  const injuries = ofInjuries(glance)
  if (glance.isOpen || !away || hasCalmPlan(glance) || (injuries && !allowsRuns(injuries.allowed)))
    return null
  const { before, days } = away
  const backOn = shiftDateKey(before, days)
  const title = `${days} 天没有跑步记录`
  const detail = `${monthDayInSentence(before)}以后 ${title}`
  return {
    allowed: 'less',
    to: shiftDateKey(backOn, EASY_DAYS_AFTER_BREAK - 1),
    growing: { from: backOn, to: shiftDateKey(backOn, BACK_DAYS) },
    signal: {
      code: 'RESTED',
      title,
      detail,
      about: `rested ${before}`,
      until: shiftDateKey(backOn, BACK_DAYS + 1),
    },
  }
}

/** Who couldn't train as usual for some days runs less for as many. */
function ofRest(glance: Glance): Reason | null {
  if (glance.isOpen || ofInjuries(glance) || ofBreak(glance)) return null
  const { world, userId, today } = glance
  const hurt = hurtSomewhere(glance)
  const [last] = [
    ...(hurt ? [{ from: hurt.day, to: shiftDateKey(hurt.day, COUNTS_DAYS + 1) }] : []),
    ...restsOf(world, userId),
    ...easedUntilHealed(glance),
  ]
    .flatMap(({ from, to }) => {
      if (!to || to > today) return []
      const days = daysBetween(from, to)
      return { from, days, until: shiftDateKey(to, Math.min(days, MOST_DAYS_LESS)) }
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

/** Whoever keeps to the plan is asked for it, as far as an injury that is written down allows. */
function asAnswered(glance: Glance, reason: Reason): Reason[] {
  const { allowed, signal } = reason
  if (allowed === 'nothing' || !signal || !keepsPlan(glance, signal.about)) return [reason]
  return allowed === 'no-run' && signal.code === 'INJURY' ? [{ ...reason, to: glance.today }] : []
}

/** All that asks a body for less than the plan: a new reason is a row here. */
const REASONS = [ofInjuries, ofTalk, ofCheckin, ofBreak, ofRest]

export const reasons = memoize((glance) =>
  REASONS.flatMap((reason) => reason(glance) ?? []).flatMap((reason) => asAnswered(glance, reason)),
)

/** No open injury says it, and yet who rests for it has missed nothing. */
export const restsUnwritten = (glance: Glance): boolean =>
  Boolean(ofCheckin(glance) ?? ofBreak(glance) ?? ofRest(glance))

/** As far as anybody can tell how the body will be */
const DAYS_AHEAD = 7
export const lastDayFelt = (today: DateKey): DateKey => shiftDateKey(today, DAYS_AHEAD)

/** How much it hurts tells of today's run alone, and then asks for less. */
export function allowedOn(glance: Glance, day = glance.today): AllowedTraining {
  const { today } = glance
  const those = reasons(glance).filter(({ to = lastDayFelt(today) }) => day >= today && day <= to)
  const left = leastAllowed(those.map((reason) => reason.allowed))
  return left === 'no-run' && day > today ? 'less' : left
}
const isStopped = (glance: Glance): boolean => !allowsRuns(allowedOn(glance))

const FIRST_RUN_KM = 8
/** The longest run that a day may ask for: each day back allows a kilometre more. */
export const longestKmOn = (glance: Glance, day: DateKey): number =>
  Math.min(
    ...reasons(glance).flatMap(({ growing }) =>
      growing && day <= growing.to ? FIRST_RUN_KM + daysBetween(growing.from, day) : [],
    ),
  )

/** Whether the body lets the runner run at all */
export const mayRun = (glance: Glance): boolean =>
  !isStopped(glance) && !glance.complaint?.danger && !glance.complaint?.isIll

const TREND_WORDS = { BETTER: '比前一次轻', SAME: '和前一次一样', WORSE: '比前一次重' }

/** The last that was noted of it: 疼 2 分，比前一次轻 */
function lastWord({ events }: ReturnType<typeof injuriesOf>[number]): string | undefined {
  const last = lastCheckin(events)
  const score = last?.painScore == null ? null : `疼 ${last.painScore} 分`
  return [score, last?.trend && TREND_WORDS[last.trend]].filter(Boolean).join('，') || undefined
}

export function injuryFigures(glance: Glance) {
  const { world, today, complaint } = glance
  const [worst] = openInjuries(glance)
  const said = complaint?.site
  // What stops them does so whatever else begins to hurt.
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
export const buildFigures = (glance: Glance) => build(glance) ?? {}

/** Kilograms for each square metre, below which nobody has any to lose */
const SLIM = 22

// ---- Shoes ----

/** Those that are worn, the oldest first */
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
  /** 有伤在身, and nobody knows where */
  placeUntold: (glance: Glance) => ofCheckin(glance) !== null,
  /** 停练, more than a little pain, or more than before */
  stopped: isStopped,
  /** Another place than those that hurt already */
  hurtsElsewhere(glance: Glance) {
    const { site } = glance.parsed
    return site !== null && !openInjuries(glance).some((injury) => isSameSite({ bodySite: site }, injury))
  },
  saysIll: ({ parsed }: Glance) => parsed.isIll === true,
  saysStomach: ({ parsed }: Glance) => /吐|拉肚子|腹泻|肠胃/.test(parsed.text),
  /** Carbon monoxide: everybody has a gas stove, which alone says nothing. */
  breathesSmoke: ({ parsed }: Glance) =>
    /炭|烧碳|煤(?!气灶)|(一家|全家|家里).{0,4}都.{0,2}晕/.test(parsed.text),
  tookMedicine: ({ parsed }: Glance) => /布洛芬|退烧药|退热|对乙酰|吃了?药/.test(parsed.text),
  feelsBetter: ({ parsed }: Glance) => parsed.course === 'better' || parsed.course === 'healed',
  /** Better, and not yet good */
  eases: ({ parsed }: Glance) => parsed.course === 'eases',
  /** Gone for a while, or back the next day */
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
    const run = lastRun(glance)
    return run !== undefined && hasWrongHeart(run)
  },
  lapsOff(glance: Glance) {
    const run = lastRun(glance)
    return run !== undefined && hasWrongLaps(run, glance)
  },
}
