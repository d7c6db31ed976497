import { daysBetween, toDateKey } from '../../src/lib/time.ts'
import { CHECKIN_VALID_DAYS, checkinOverallLabel } from '../../src/body/status/checkin.ts'
import { injuriesOf, injuryDays, isSameSite } from '../body/injuries.ts'
import { recoveryOf } from '../body/recovery.ts'
import { latestCheckin } from '../body/status.ts'
import { lastCheckin, worstInjury } from '../../src/training/body/injury.ts'
import { timeZoneOf, todayOf } from '../people.ts'
import { profileFormOf } from '../../src/profile/form.ts'
import { profileOf } from '../profile/athlete-profile.ts'
import { shoesOf } from '../training/shoes.ts'
import { openComplaints } from './complaint.ts'
import { memoize, type Glance } from './glance.ts'
import { hasWrongHeartRate, hasWrongLaps, runInQuestion } from './which-run.ts'
import { dayText, tableOf } from './words.ts'

/** The runner's body and shoes: sleep, check-ins, injuries, weight */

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
  const { world, userId, today, readers } = glance
  const said = isGlanceOfToday(glance) && !readers ? latestCheckin(world, userId) : null
  if (!said) return null
  const day = toDateKey(said.at, timeZoneOf(world, userId))
  return { ...said, day, daysAgo: daysBetween(day, today) }
})

export function checkinFigures(glance: Glance) {
  const said = checkin(glance)
  return said ? { day: dayText(said.day, glance.today), word: checkinOverallLabel(said.overall) } : {}
}

// ---- Injuries ----

/** Injuries that haven't healed, the worst first; none if other people can read the answer */
export const openInjuries = memoize(({ world, userId, today, readers }) => {
  const open = (readers ? [] : injuriesOf(world, userId)).filter(
    ({ startedOn, recoveredOn }) => startedOn <= today && (!recoveredOn || recoveredOn > today),
  )
  const worst = worstInjury(open)
  return worst ? [worst, ...open.filter((injury) => injury !== worst)] : []
})

/** The latest check-in, if it says 有伤在身 and no open injury is recorded */
export function hurtCheckin(glance: Glance) {
  const said = checkin(glance)
  return said?.overall === 'HURT' && !openInjuries(glance).length ? said : null
}
const saysHurt = (glance: Glance): boolean => (hurtCheckin(glance)?.daysAgo ?? Infinity) <= CHECKIN_VALID_DAYS

const TREND_WORDS = { BETTER: '比前一次轻', SAME: '和前一次一样', WORSE: '比前一次重' }

/** The latest check-in about an injury: 疼 2 分，比前一次轻 */
function lastWord({ events }: ReturnType<typeof injuriesOf>[number]): string | undefined {
  const last = lastCheckin(events)
  const score = last?.painScore == null ? null : `疼 ${last.painScore} 分`
  return [score, last?.trend && TREND_WORDS[last.trend]].filter(Boolean).join('，') || undefined
}

/** Where it hurts, according to what the runner has told the coach */
function painfulSite(glance: Glance): string | null {
  const pain = openComplaints(glance).find(({ site, script }) => site ?? script === 'pain')
  return pain ? (pain.site ?? '身上的伤') : null
}

export function injuryFigures(glance: Glance) {
  const { world, today } = glance
  const [worst] = openInjuries(glance)
  const said = painfulSite(glance)
  // An injury that stops all training comes first, whatever else the runner complains of.
  if (said && worst?.status !== 'STOPPED' && !(worst && isSameSite({ bodySite: said }, worst)))
    return { site: said }
  return worst
    ? {
        site: worst.bodySite.split(' · ')[0],
        days: injuryDays(world, { ...worst, recoveredOn: today }),
        word: lastWord(worst),
      }
    : saysHurt(glance)
      ? { site: '身上的伤' }
      : {}
}

// ---- Height and weight ----

const build = memoize(({ world, userId, today, readers }) => {
  if (readers) return null
  const { heightCm, weightKg } = profileFormOf(profileOf(world, userId), today)
  const [height, weight] = [Number(heightCm), Number(weightKg)]
  return height && weight ? { height, weight } : null
})
export const heightAndWeightFigures = (glance: Glance) => build(glance) ?? {}

/** Below this body mass index, nobody should lose weight. */
const SLIM = 22

// ---- Shoes ----

/** Shoes in use, those with the most kilometres first; none in front of others, because private runs count, too */
const shoes = memoize(({ world, userId, readers }) =>
  (readers ? [] : shoesOf(world, userId))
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
    openInjuries(glance).length > 0 || painfulSite(glance) !== null || saysHurt(glance),
  /** A recent check-in says 有伤在身, but not where. */
  placeUntold: saysHurt,
  /** The question names a site where no open injury is recorded. */
  hurtsElsewhere(glance: Glance) {
    const { site } = glance.parsed
    return site !== null && !openInjuries(glance).some((injury) => isSameSite({ bodySite: site }, injury))
  },
  saysIll: ({ parsed }: Glance) => parsed.isIll === true,
  saysStomach: ({ parsed }: Glance) => /吐|拉肚子|腹泻|肠胃/.test(parsed.text),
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
