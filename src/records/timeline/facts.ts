import type { ActivityEntry } from '@/training/entries/entries'
import { formatClockDuration, formatOneDecimal } from '@/training/format'
import { formatPaceMarks } from '@/training/quantities'
import { loadKindText } from '@/records/feed/load-text'

export interface Fact {
  label: string
  value: string
  /** The class that puts the fact into its column */
  column: string
  /** Shown with its label where it has no column heading */
  isNamed: boolean
  /** How the load was measured, if it can't be compared with others */
  kind?: string
  hint?: string
}

/** 心率 149, 负荷 31 心率 */
export const factText = ({ label, value, isNamed, kind }: Fact): string =>
  [isNamed && label, value, kind].filter(Boolean).join(' ')

/** The known facts beside an activity's distance, or beside its time if it has no distance */
export function factsOf(activity: ActivityEntry): Fact[] {
  const { distanceKm, durationSeconds, isRun, paceSecondsPerKm, speedKmh, heartRate, load } = activity
  const time = distanceKm && durationSeconds ? formatClockDuration(durationSeconds) : ''
  const speed = speedKmh && distanceKm ? formatOneDecimal(speedKmh) : ''
  const pace = isRun && paceSecondsPerKm ? formatPaceMarks(paceSecondsPerKm) : speed
  const facts: Fact[] = [
    { label: '时间', value: time, column: 'lg:col-start-6', isNamed: false },
    { label: isRun ? '配速' : '均速', value: pace, column: 'lg:col-start-7', isNamed: !isRun },
    {
      label: '心率',
      value: heartRate ? String(Math.round(heartRate)) : '',
      column: 'lg:col-start-8',
      isNamed: true,
    },
    {
      label: '负荷',
      value: load.kind === 'pending' ? '…' : String(Math.round(load.value ?? 0) || ''),
      column: 'lg:col-start-9',
      isNamed: true,
      kind: loadKindText(load),
      hint: load.hint,
    },
  ]
  return facts.filter(({ value }) => value)
}
