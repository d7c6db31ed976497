import type { AdaptivePreviewDay } from '@/lib/api/generated-plans'
import type { TrainSetDetails } from '@/lib/api/records'
import { sumOf } from '@/lib/checks'
import { amountNotInName, sessionFacts } from '../session/facts'
import { plannedKmText } from './day-text'
import type { CalendarDay } from './runner-calendar'
import { isPlanned, isUnfinished, remainingKm, type PlannedSession } from './sessions'

/** What the coach suggests for a day instead of its plan */
export interface EasedDay extends AdaptivePreviewDay {
  /** The sessions that he would replace or drop, the longest first; empty if he doesn't say clearly which */
  changed: readonly PlannedSession[]
  /** Those of them whose amount isn't right any more. A run that only loses its strides is as long as before. */
  resized: readonly PlannedSession[]
  /** The names of the changed sessions, and `km` for the whole day, if its distance changes */
  before: { name: string; km: string }
  /**
   * What replaces them, empty if nothing does, and the day's distance, empty if it isn't known. If the day stays as long
   * as before, `name` is without distances.
   */
  after: { name: string; km: string }
  /** What the day becomes: 有氧跑 11 公里 · 恢复跑 6.5 公里 */
  summary: string
}

// ---- Summaries ----

const SEPARATOR = ' · '

function itemOf(details: TrainSetDetails): string {
  const facts = sessionFacts(details)
  if (details.raceGoalId && facts.km) return `比赛 ${plannedKmText(facts.km)} 公里`
  const name = facts.title ?? '训练'
  return `${name} ${amountNotInName(name, facts)}`.trim()
}

/** A day's sessions as the service sums them up: 有氧跑 8 公里 · 比赛 21.1 公里; 休息 if there are none */
export const daySummary = (sessions: readonly TrainSetDetails[]): string =>
  sessions.map(itemOf).join(SEPARATOR) || '休息'

const itemsOf = (summary: string | null | undefined) => summary?.split(SEPARATOR) ?? []
const itemFor = ({ entry }: PlannedSession) => itemOf(entry.details)
const isIn = (items: readonly string[], session: PlannedSession) => items.includes(itemFor(session))

/** What the other list lacks. If it has an item once, one of two equal ones remains. */
function itemsMissingIn(others: readonly string[], items: readonly string[]): string[] {
  const unmatched = [...others]
  return items.filter((item) => {
    const index = unmatched.indexOf(item)
    if (index >= 0) unmatched.splice(index, 1)
    return index < 0
  })
}

const KM = /([\d.]+) ?公里/
/** 8 公里, 15 组 */
const ENDS_WITH_AMOUNT = /\d ?[^\d\s]{1,2}$/

// ---- The change ----

/**
 * A session changes if what the day becomes doesn't include it. Other services may use other words for it, so one of
 * these must be true, too:
 * - The day becomes a rest day.
 * - Before the change, the session is listed in the calendar's words, and what the day becomes is also a list.
 * - It is the only one left that can have changed. A race isn't changed without being named.
 */
function changedSessions(
  own: readonly PlannedSession[],
  { beforeSummary, afterSummary, restDay }: AdaptivePreviewDay,
): PlannedSession[] {
  const [before, after] = [itemsOf(beforeSummary), itemsOf(afterSummary)]
  const isList =
    after.length > 0 && after.every((item) => before.includes(item) || ENDS_WITH_AMOUNT.test(item))
  const missingItems = itemsMissingIn(after, own.map(itemFor))
  const missing = own.filter((session) => isIn(missingItems, session))
  // One of two equal sessions stays, and it isn't clear which.
  if (missing.some((session) => isIn(after, session))) return []
  const [only, ...others] = missing.filter(({ isRace }) => !isRace)
  return missing
    .filter((session) => restDay || (isList && isIn(before, session)) || (session === only && !others.length))
    .sort((one, other) => other.km - one.km)
}

/** 17.5; empty for 0 */
const totalText = (kms: readonly number[]) => plannedKmText(sumOf(kms)).replace(/^0$/, '')

export function easedDay({ sessions }: CalendarDay, preview: AdaptivePreviewDay): EasedDay {
  const { afterSummary, restDay } = preview
  const summary = afterSummary || (restDay ? '休息' : '调整安排')
  /** The coach changes neither a team's sessions nor those that wait for the runner's yes. */
  const mayChange = ({ entry, proposal }: PlannedSession) => entry.source === 'personal' && !proposal
  const planned = sessions
    .filter(isPlanned)
    // Sessions that are ruled out count as well: the runner sees what the plan had asked for.
    .filter(
      (session) => isUnfinished(session.outcome) || (session.outcome === 'rested' && mayChange(session)),
    )
  const own = planned.filter(mayChange)
  const changed = changedSessions(own, preview)
  if (!changed.length) {
    const before = { name: '', km: '' }
    return { ...preview, changed, resized: [], before, after: before, summary }
  }

  const ownItems = own.map(itemFor)
  // A session may have another name there, or have been edited on another device.
  const unknown = itemsMissingIn(ownItems, itemsOf(preview.beforeSummary))
  const added = itemsMissingIn([...ownItems, ...unknown], itemsOf(summary))
  const addedKms = added.map((item) => Number(KM.exec(item)?.[1] ?? 0))
  const replacement = added.join(SEPARATOR)
  const isByTime = !restDay && changed.some(({ km }) => km) && addedKms.includes(0)
  const staying = planned.filter((session) => !changed.includes(session))
  const before = totalText(planned.map(remainingKm))
  const after = isByTime ? '' : totalText([...staying.map(remainingKm), ...addedKms])
  return {
    ...preview,
    changed,
    resized: changed.filter(({ km }) => !km || !addedKms.includes(Number(plannedKmText(km)))),
    before: { name: changed.map(({ name }) => name).join(SEPARATOR), km: before === after ? '' : before },
    after: {
      name: before === after ? replacement.replace(/ [\d.]+ 公里/g, '') : replacement,
      km: after,
    },
    summary,
  }
}
