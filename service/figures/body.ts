import { daysBetween, toDateKey } from '../../src/lib/time.ts'
import { checkinOverallLabel } from '../../src/body/status/checkin.ts'
import { injuriesOf, injuryDays, isSamePlace } from '../body/injuries.ts'
import { recoveryOf } from '../body/recovery.ts'
import { bodyStatusOf } from '../body/status.ts'
import { lastCheckin, leaveOf, worstInjury } from '../../src/training/body/injury.ts'
import { people, todayOf } from '../people.ts'
import { profileFormOf } from '../../src/profile/form.ts'
import { profileOf } from '../profile/athlete-profile.ts'
import { shoesOf } from '../training/shoes.ts'
import { once, type Glance } from './glance.ts'
import { hasWrongHeart, hasWrongLaps, lastRun } from './which-run.ts'
import { dayText, tableOf } from './words.ts'

/** How the body is, as its own pages tell it, and what the runner wears */

/** What was said and measured earlier is not kept. */
export const isPresent = ({ world, userId, today }: Glance) => today === todayOf(world, userId)

// ---- Sleep ----

/** Only last night's counts. */
const lastNight = once((glance) => {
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

const checkin = once((glance) => {
  const { world, userId, today } = glance
  const said = isPresent(glance) ? bodyStatusOf(world, userId).status.checkin : null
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
export const openInjuries = once(({ world, userId, today, isOpen }) => {
  const open = (isOpen ? [] : injuriesOf(world, userId)).filter(
    ({ startedOn, recoveredOn }) => startedOn <= today && (!recoveredOn || recoveredOn > today),
  )
  const worst = worstInjury(open)
  return worst ? [worst, ...open.filter((injury) => injury !== worst)] : []
})

/** 先歇两天 */
const RESTS = 2 * 24 * 3600_000

/** What the body leaves, by what was said of the pain just now too, and the known injury by which */
export const leave = once((glance) => {
  const open = openInjuries(glance)
  const { site = null, painScore = null, rests = false, at = 0 } = glance.complaint ?? {}
  const isKnown = open.some((injury) => site && isSamePlace({ bodySite: site }, injury))
  const isFresh = rests && !isKnown && glance.now.getTime() < at + RESTS
  const { left, injury } = leaveOf([
    ...open,
    { status: isFresh ? 'STOPPED' : site ? 'REDUCED' : 'NORMAL', painScore },
  ])
  return { left, injury: open.find((one) => one === injury) ?? null }
})
const isStopped = (glance: Glance): boolean => ['no-run', 'nothing'].includes(leave(glance).left)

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
  if (said && worst?.status !== 'STOPPED' && !(worst && isSamePlace({ bodySite: said }, worst)))
    return { site: said }
  return worst
    ? {
        site: worst.bodySite.split(' · ')[0],
        days: injuryDays(world, { ...worst, recoveredOn: today }),
        word: lastWord(worst),
      }
    : {}
}

// ---- Height and weight ----

const build = once(({ world, userId, today }) => {
  const { heightCm, weightKg } = profileFormOf(profileOf(world, userId), today)
  const [height, weight] = [Number(heightCm), Number(weightKg)]
  return height && weight ? { height, weight } : null
})
export const buildFigures = (glance: Glance) => build(glance) ?? {}

/** Kilograms for each square metre, below which nobody has any to lose */
const SLIM = 22

// ---- Shoes ----

/** Those that are worn, the oldest first */
const shoes = once(({ world, userId }) =>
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
  injured: (glance: Glance) => openInjuries(glance).length > 0 || Boolean(glance.complaint?.site),
  /** 停练, more than a little pain, or more than before */
  stopped: isStopped,
  /** Another place than those that hurt already */
  hurtsElsewhere(glance: Glance) {
    const { site } = glance.asked
    return site !== null && !openInjuries(glance).some((injury) => isSamePlace({ bodySite: site }, injury))
  },
  saysIll: ({ asked }: Glance) => asked.isIll === true,
  saysStomach: ({ asked }: Glance) => /吐|拉肚子|腹泻|肠胃/.test(asked.text),
  tookMedicine: ({ asked }: Glance) => /布洛芬|退烧药|退热|对乙酰|吃了?药/.test(asked.text),
  feelsBetter: ({ asked }: Glance) => asked.course === 'better' || asked.course === 'healed',
  /** Better, and not yet good */
  eases: ({ asked }: Glance) => asked.course === 'eases',
  /** Gone for a while, or back the next day */
  comesBack: ({ asked }: Glance) => asked.course === 'returns',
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
