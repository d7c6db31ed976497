import { computed, type Ref } from 'vue'
import type { PageRequests } from '@/lib/navigation'
import { runnerId } from '@/lib/session'
import { readStoredJson, useStored } from '@/lib/storage'
import type { DateKey } from '@/lib/time'
import { daysPerWeek, readChoices, USUAL_CRITERIA, withDays, type PlanCriteria } from './criteria'

const RACE_FIELDS = ['raceDate', 'raceProject', 'goalTime'] as const
const DAY_FIELDS = ['weeklyDays', 'weekdays', 'qualityWeekdays'] as const
const MATRIX_FIELDS = ['dailyMatrixEnabled', 'dailyMatrix'] as const
/**
 * When the runner changes one field, the others of its group are stored, too, so that new data about the runner no
 * longer changes them.
 */
const TOGETHER: readonly (readonly (keyof PlanCriteria)[])[] = [RACE_FIELDS, DAY_FIELDS]

const without = (choices: Partial<PlanCriteria>, fields: readonly string[]): Partial<PlanCriteria> =>
  Object.fromEntries(Object.entries(choices).filter(([field]) => !fields.includes(field)))

const choicesKey = () => `klvr.plan.criteria.${runnerId.value}` as const

/** What the runner has chosen in the form; it lacks what the form only proposed. */
export const lastChoices = () => readChoices(readStoredJson(choicesKey()))

/**
 * The runner's choices, including those for an earlier plan. The rest is filled in from what is known about the runner,
 * or with the usual values. Each change is stored at once, so that the runner can stop at any time.
 */
export function useCriteria(known: Readonly<Ref<Partial<PlanCriteria>>>, today: Readonly<Ref<DateKey>>) {
  const choices = useStored(choicesKey, readChoices)
  const criteria = computed<PlanCriteria>(() => {
    const { raceDate } = choices.value
    const isOver = raceDate && raceDate < today.value
    // If the next race is known, it replaces a chosen race that is over. Otherwise only the date is dropped.
    const outdated = !isOver ? [] : known.value.raceDate ? RACE_FIELDS : ['raceDate']
    return { ...USUAL_CRITERIA, ...known.value, ...without(choices.value, outdated) }
  })

  const touched = new Set<string>()
  function put(changes: Partial<PlanCriteria>) {
    const group = TOGETHER.find((fields) => fields.some((field) => field in changes)) ?? []
    const beside = Object.fromEntries(group.map((field) => [field, criteria.value[field]]))
    choices.value = { ...choices.value, ...beside, ...changes }
  }
  function change(changes: Partial<PlanCriteria>) {
    for (const field of Object.keys(changes)) touched.add(field)
    put(changes)
  }

  /** Fills in what the page was opened with, except for race fields and days that the runner has already changed. */
  function prefill({ noRace, weeklyTrainableDays, ...wanted }: PageRequests['planRequest']) {
    const read = readChoices({ ...wanted, weeklyDays: weeklyTrainableDays })
    const { weeklyDays, ...race } = without(read, [...touched])
    if (race.raceDate && race.raceDate < today.value) delete race.raceDate
    const isOtherRace = race.raceProject && race.raceProject !== criteria.value.raceProject
    if (noRace) put({ noRace })
    else if (race.raceDate && !touched.has('noRace')) put({ noRace: false })
    if (race.raceDate || race.raceProject) put(isOtherRace ? { goalTime: '', ...race } : race)
    const isWeekTouched = MATRIX_FIELDS.some((field) => touched.has(field))
    if (!weeklyDays || isWeekTouched || weeklyDays === daysPerWeek(criteria.value)) return
    // If the detailed week was on, the simple one behind it may already have the right number of days.
    put({ dailyMatrixEnabled: false })
    if (weeklyDays !== daysPerWeek(criteria.value))
      put(withDays(criteria.value, { weeklyDays, weekdays: [] }))
  }

  return { criteria, change, prefill }
}
