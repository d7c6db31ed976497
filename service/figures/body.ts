import { sumOf } from '../../src/lib/checks.ts'
import { daysBetween, shiftDateKey, toDateKey } from '../../src/lib/time.ts'
import { checkinOverallLabel } from '../../src/body/status/checkin.ts'
import { injuriesOf, injuryDays, isSamePlace } from '../body/injuries.ts'
import { recoveryOf } from '../body/recovery.ts'
import { bodyStatusOf } from '../body/status.ts'
import { stoppingInjury, worstInjury } from '../../src/training/body/injury.ts'
import { people, todayOf } from '../people.ts'
import { profileFormOf } from '../../src/profile/form.ts'
import { profileOf } from '../profile/athlete-profile.ts'
import { dayOf, isRun, kilometresOf, type Activity } from '../runs/activity.ts'
import { shoesOf } from '../training/shoes.ts'
import { activitiesOf, once, type Glance } from './glance.ts'
import { hasWrongHeart, hasWrongLaps, lastRun } from './which-run.ts'
import { dayText, spaced } from './words.ts'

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
export const openInjuries = once(({ world, userId, today }) => {
  const open = injuriesOf(world, userId).filter(
    ({ startedOn, recoveredOn }) => startedOn <= today && (!recoveredOn || recoveredOn > today),
  )
  const worst = worstInjury(open)
  return worst ? [worst, ...open.filter((injury) => injury !== worst)] : []
})

/** What was run since the injury began, and in as many days before it */
const runsAround = once((glance) => {
  const [worst] = openInjuries(glance)
  if (!worst) return {}
  const { startedOn } = worst
  const days = daysBetween(startedOn, glance.today) + 1
  const runs = activitiesOf(glance).filter(isRun)
  const since = runs.filter((run) => dayOf(run) >= startedOn)
  const before = runs.filter((run) => dayOf(run) < startedOn && dayOf(run) >= shiftDateKey(startedOn, -days))
  const kmOf = (some: Activity[]) => Math.round(sumOf(some.map(kilometresOf)))
  return {
    since: dayText(startedOn, glance.today),
    runs: since.length,
    km: kmOf(since),
    kmBefore: kmOf(before),
  }
})

/** How the pain went from the first to the last that was noted */
function courseOfPain({ events }: ReturnType<typeof injuriesOf>[number]) {
  const scores = events.flatMap(({ kind, painScore }) => (kind === 'CHECKIN' ? (painScore ?? []) : []))
  const [first, last] = [scores[0], scores.at(-1)]
  if (first === undefined || last === undefined) return undefined
  if (first === last) return `还没动，最近记的是疼 ${last} 分`
  return `${last < first ? '在好' : '更重了'}，从疼 ${first} 分到了 ${last} 分`
}

export function injuryFigures(glance: Glance) {
  const { world, today, complaint } = glance
  const [worst] = openInjuries(glance)
  const said = complaint?.site
  // What stops them does so whatever else begins to hurt.
  const isOther = said && !(worst && isSamePlace({ bodySite: said }, worst))
  if (isOther && !stoppingInjury(openInjuries(glance))) return { site: said }
  return worst
    ? {
        site: worst.bodySite.split(' · ')[0],
        /** 髂胫束 in 右膝 · 膝外侧（髂胫束） */
        part: /（(.+)）/.exec(worst.bodySite)?.[1],
        days: injuryDays(world, { ...worst, recoveredOn: today }),
        course: courseOfPain(worst),
        ...runsAround(glance),
      }
    : {}
}

// ---- Age, height and weight ----

const AGE_TOLD = /(?<!\d)([2-8]\d)(?=岁|了|多岁|的人|来岁)/

/** As the question says it, else as the profile has it */
const age = once(({ world, userId, today, question }) => {
  const [told] = AGE_TOLD.exec(question) ?? []
  const { birthDate } = profileOf(world, userId)
  return told ? Number(told) : birthDate ? Math.floor(daysBetween(birthDate, today) / 365.25) : null
})
/** From then on hard days need more rest. */
const MASTERS_AGE = 45
const SAYS_OLD = /年纪大|上年纪|岁数大|老了|[四五六七]十(多|几|来|岁|了)/

const build = once(({ world, userId, today }) => {
  const { heightCm, weightKg } = profileFormOf(profileOf(world, userId), today)
  const [height, weight] = [Number(heightCm), Number(weightKg)]
  return height && weight ? { height, weight } : null
})

const WEIGHT = /(?<![\d瘦减掉胖重轻了])(\d{2,3})\s*(斤|公斤|kg)/i
/** Kilograms, as the question says it: 我 104 斤 */
export function weightTold(question: string): number | null {
  const [, amount, unit] = WEIGHT.exec(question) ?? []
  return amount ? Number(amount) / (unit === '斤' ? 2 : 1) : null
}

/**
 * Grams for each kilogram: of carbohydrate on the last days before a marathon, on any day of much running or of little,
 * and of protein
 */
const LOADING = [7, 10]
const CARBS = [5, 7]
const CARBS_LITTLE = [3, 5]
const PROTEIN = [1.4, 1.7]
const gramsText = (weight: number, each: readonly number[], roundedTo: number) =>
  each.map((grams) => Math.round((grams * weight) / roundedTo) * roundedTo).join('–')

export function buildFigures(glance: Glance) {
  const known = build(glance)
  const weight = weightTold(glance.question) ?? known?.weight
  const years = age(glance)
  return {
    age: years,
    /** What is usual at that age */
    maxHr: years && Math.round(208 - 0.7 * years),
    ...known,
    ...(weight && {
      loading: gramsText(weight, LOADING, 10),
      carbs: gramsText(weight, CARBS, 10),
      carbsLittle: gramsText(weight, CARBS_LITTLE, 10),
      protein: gramsText(weight, PROTEIN, 5),
    }),
  }
}

/** Kilograms for each square metre, below which nobody has any to lose */
const SLIM = 22

// ---- Shoes ----

const shoe = once(({ world, userId }) => {
  const worn = shoesOf(world, userId).filter(({ retired }) => !retired)
  return worn.sort((a, b) => b.totalKm - a.totalKm)[0]
})

/** 那我买双啥样的, after the pair that should be replaced: one like it, beside what is still good */
function shoeInstead({ world, userId }: Glance): string | null {
  const worn = shoesOf(world, userId).filter(({ retired }) => !retired)
  const isOver = ({ retireKm, totalKm }: (typeof worn)[number]) => Boolean(retireKm && totalKm >= retireKm)
  const [old, good] = [worn.find(isOver), worn.find((one) => !isOver(one))]
  if (!old) return null
  const like = /碳板|竞速/.test(old.name)
    ? '再买一双合脚的碳板，留给比赛和快的课。'
    : '照旧买同一款，穿着不磨不疼最要紧。'
  return spaced(like + (good ? `另外那双${good.name}还能穿。` : ''))
}

export function shoeFigures(glance: Glance) {
  const most = shoe(glance)
  return most ? { name: most.name, km: Math.round(most.totalKm), instead: shoeInstead(glance) } : {}
}

// ---- Situations ----

/** Until then a fresh injury swells. */
const SWELLS_DAYS = 3

export const bodySituations = {
  pastSwelling(glance: Glance) {
    const [worst] = openInjuries(glance)
    return worst !== undefined && daysBetween(worst.startedOn, glance.today) >= SWELLS_DAYS
  },
  injured: (glance: Glance) => openInjuries(glance).length > 0 || Boolean(glance.complaint?.site),
  stopped: (glance: Glance) => stoppingInjury(openInjuries(glance)) !== null,
  masters: (glance: Glance) => SAYS_OLD.test(glance.question) || (age(glance) ?? 0) >= MASTERS_AGE,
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
    const most = shoe(glance)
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
